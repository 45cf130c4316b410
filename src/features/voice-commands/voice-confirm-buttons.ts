import { _voiceEndRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { toast } from '#ui/message-bar';
import { _voiceCommitJob, type Committed } from './voice-commit';
import { _voiceRenderConfirmCard } from './voice-confirm-card';
import { _voiceConfirmRound } from './voice-confirmation';
import { _voiceDocHasUnpricedCrew, isDoc } from './voice-doc-checks';
import { _voiceSlotNext } from './voice-slot-words';
import { asksForOtherHour } from './voice-taken-hour';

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

/** A new quote or invoice that could go to its customer: keeping it is always a way out. */
export function canKeepAsDraft(): boolean {
  const isNew = voice._voicePendingKind !== 'send';
  return isNew && (_voiceIsSendAction() || _voiceCanSendUndecided());
}

/** The job could as well stand elsewhere. */
export function canFindAnother(): boolean {
  const { _voicePendingKind: kind, _voiceSlotCtx: offer } = voice;
  return kind === 'job' && offer?.kind === 'job' && offer.list.length > 1;
}

export async function voiceReadAgain(): Promise<void> {
  if (voice._voiceState !== 'confirming') return;
  _voiceEndRound();
  await _voiceConfirmRound(true);
}

/** Commits what was confirmed; null when something else has the last word. */
export function commitPending(): Committed | null {
  voice._voiceToken = null;
  voice._voiceState = 'idle';
  return asksForOtherHour() ? null : _voiceCommitJob();
}

/** "Save", "Send Now" or "Mark Done". */
export function voiceConfirmSave(): void {
  if (!voice._voicePendingJob) return;
  _voiceEndRound();
  commitPending();
}

export function voiceSaveDraft(): void {
  if (!voice._voicePendingJob) return;
  if (voice._voicePendingMeta) voice._voicePendingMeta.sendIt = false;
  _voiceEndRound();
  if (commitPending()) void _voiceSpeak('Saved as a draft.');
}

export function voiceConfirmSendNow(): void {
  const record = voice._voicePendingJob;
  if (!record) return;
  if (isDoc(record) && _voiceDocHasUnpricedCrew(record)) {
    toast('Price the crew-added line before sending');
    return;
  }
  voice._voicePendingMeta = { ...voice._voicePendingMeta, sendIt: true };
  voiceConfirmSave();
}

export async function voiceSlotAnother(): Promise<void> {
  const { _voiceState, _voicePendingJob, _voiceSlotCtx } = voice;
  if (_voiceState !== 'confirming' || !_voicePendingJob || !_voiceSlotCtx) return;
  if (_voiceSlotCtx.list.length < 2) {
    toast('That’s the only opening I found');
    return;
  }
  await proposeNext();
}

/** Shows and reads the next slot; an answer to the one before doesn't count any more. */
export async function proposeNext(): Promise<void> {
  _voiceEndRound();
  _voiceSlotNext();
  voice._voiceConfirmTries = 0;
  _voiceRenderConfirmCard();
  await _voiceConfirmRound('slot');
}
