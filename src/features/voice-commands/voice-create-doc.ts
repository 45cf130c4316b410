import { notBuilt } from '#core/not-built';
import type { DocType } from '#core/types';
import type { VoiceDialogue } from '#features/voice/voice-intent';

export function _voiceCreateDoc(type: DocType, ...request: Parameters<VoiceDialogue>): void {
  notBuilt('_voiceCreateDoc');
  void [type, request];
}
