import { notBuilt } from '#core/not-built';

export function _voiceDayAgenda(): void {
  notBuilt('_voiceDayAgenda');
}
