import { notBuilt } from '#core/not-built';

export function _voiceDayWrap(): void {
  notBuilt('_voiceDayWrap');
}
