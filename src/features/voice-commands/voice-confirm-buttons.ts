import { _voiceEndRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _voiceCommitJob } from './voice-commit';
import { _voiceConfirmRound } from './voice-confirmation';

/** What a pending record is confirmed with, and the buttons of its card. */

/** Confirming sends it to a customer: two words are asked for, never a plain yes. */
export function _voiceIsSendAction(): boolean {
  const { _voicePendingKind: kind, _voicePendingMeta: meta } = voice;
  return kind === 'send' || ((kind === 'doc' || kind === 'invjob') && !!meta?.sendIt);
}

/** It could go to the customer, and nobody has said whether it shall. */
export function _voiceCanSendUndecided(): boolean {
  const { _voicePendingKind: kind, _voicePendingMeta: meta } = voice;
  return (kind === 'doc' || kind === 'invjob') && !meta?.sendIt && !!meta?.canSend;
}

export async function voiceReadAgain(): Promise<void> {
  if (voice._voiceState === 'confirming' && !voice._voiceConfirmBusy) {
    await _voiceConfirmRound(true);
  }
}

/** "Save", "Send Now" or "Mark Done". */
export function voiceConfirmSave(): void {
  if (!voice._voicePendingJob) return;
  _voiceEndRound();
  voice._voiceToken = null;
  voice._voiceState = 'idle';
  _voiceCommitJob();
}

export function voiceSaveDraft(): void {
  if (!voice._voicePendingJob) return;
  if (voice._voicePendingMeta) voice._voicePendingMeta.sendIt = false;
  voiceConfirmSave();
  void _voiceSpeak('Saved as a draft.');
}
