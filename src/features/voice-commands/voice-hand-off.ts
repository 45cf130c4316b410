import { customerOf } from '#data/names';
import { navJob, navVisit, omwSms, omwSmsVisit } from '#features/schedule/on-my-way';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceShowTranscript } from '#features/voice/voice-panel';
import { sameTake, voice } from '#features/voice/voice-session';
import { toast } from '#ui/message-bar';
import { _voiceJobDesc } from './voice-labels';
import { isSaid } from './voice-names';
import { _voiceHandOffReset, giveUp } from './voice-outcome';
import { _voiceDisambiguate } from './voice-pick-list';
import { type DayStop, _voiceResolveTargetJob } from './voice-stops';

/** Directions and messages end in another app, which opens for the stop of the day that is meant. */

interface HandOff {
  kind: 'nav' | 'omw';
  /** When there is no such stop. */
  status: string;
  start: Start;
  /** Where the name that was said isn't exactly the customer's. */
  startGuessed?: Start;
}

type Start = (stop: DayStop, transcript: string) => void | Promise<void>;

export function handOff(
  { kind, status, start, startGuessed = start }: HandOff,
  fields: VoiceFields,
  transcript: string,
): void | Promise<void> {
  const found = _voiceResolveTargetJob(fields, transcript, true);
  if ('job' in found) {
    const { customerName } = fields;
    const isGuessed = customerName && !isSaid(customerName, customerOf(found.job));
    return (isGuessed ? startGuessed : start)(found.job, transcript);
  }
  if ('cands' in found) {
    return _voiceDisambiguate(found.cands, fields, stopDesc, (stop) => start(stop, transcript));
  }
  giveUp(
    { outcome: `${kind}-nomatch`, status, spoken: found.err },
    transcript,
    `${found.err} Your words are saved below.`,
  );
}

export function stopDesc(stop: DayStop): string {
  // The list reads jobs; a visit has all that they're told apart by.
  const { id, type, date, customerId, customerName } = stop;
  return _voiceJobDesc({ id, type, date, customerId, customerName });
}

/** Remembers where it leads: the button of its card opens it again. */
export function noteHandOff(kind: HandOff['kind'], stop: DayStop, transcript: string): void {
  voice._voiceHandOffJobId = stop.id;
  voice._voiceHandOffKind = kind;
  voice._voiceHandOffTargetKind = stop._voiceScheduleKind ?? 'job';
  _voiceShowTranscript(transcript);
}

/** Says where it leads, and opens it unless somebody has left or begun another take meanwhile. */
export async function sayAndOpen(line: string): Promise<void> {
  const isOn = sameTake();
  await _voiceHandOffReset(line);
  if (isOn()) voiceHandOffAgain();
}

/** Where something is missing, this opens the record at the field that lacks it. */
export function voiceHandOffAgain(): void {
  const { _voiceHandOffJobId: id, _voiceHandOffKind: kind } = voice;
  if (!id) {
    toast('Nothing to reopen');
    return;
  }
  const isVisit = voice._voiceHandOffTargetKind === 'visit';
  if (kind === 'omw') (isVisit ? omwSmsVisit : omwSms)(id);
  else (isVisit ? navVisit : navJob)(id);
}
