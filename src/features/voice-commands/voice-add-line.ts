import { notBuilt } from '#core/not-built';

export function _voiceAddLine(): void {
  notBuilt('_voiceAddLine');
}
