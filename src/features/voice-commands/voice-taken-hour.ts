import type { Doc, Job } from '#core/types';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { sameTake, voice } from '#features/voice/voice-session';
import { toast } from '#ui/message-bar';
import { nothing } from '#ui/paint';
import { _voiceConfirmStart } from './voice-confirmation';
import { isDoc } from './voice-doc-checks';
import { _voiceSlotPlace, _voiceSlotPlaceVisit, holderOf } from './voice-slots';

/**
 * Somebody else may take the hour of a booking while its card waits. Then nobody has agreed to any
 * other: the next opening is read back, and answers true.
 */
export function asksForOtherHour(): boolean {
  const { _voicePendingKind: kind, _voicePendingJob: record, _voiceSlotCtx: offer } = voice;
  const isBooking = kind === 'job' || kind === 'doc';
  // Where nothing was free, it stands on a taken hour on purpose.
  const isOnPurpose = offer?.list.length === 0;
  if (!record || !isBooking || isOnPurpose || !holderOf(record)) return false;
  void readBackOther(record);
  return true;
}

async function readBackOther(record: Job | Doc): Promise<void> {
  const isOn = sameTake();
  const checks = voice._voicePendingChecks ?? [];
  // A second tap must not save it.
  voice._voicePendingJob = null;
  voice._voiceState = 'processing';
  _voiceShowResult(nothing);
  _voiceSetStatus('That time has just been taken…');
  const moved = isDoc(record)
    ? await _voiceSlotPlaceVisit(record, {}, checks)
    : await _voiceSlotPlace(record, {}, checks, { dateSpoken: true, timeSpoken: true });
  if (!isOn()) {
    toast('That time was taken: the booking was not saved');
    return;
  }
  voice._voicePendingJob = moved;
  voice._voicePendingChecks = checks;
  _voiceConfirmStart();
}
