import { localTimeStr, todayStr } from '#core/days';
import { isClosed } from '#core/job-statuses';
import { byText, counted, spaced } from '#core/text';
import type { Doc, Job } from '#core/types';
import { jobsOn } from '#data/day-work';
import { customerOf } from '#data/names';
import { byTime, visitQuotesOnDate } from '#features/schedule/timeline-days';
import { _voiceWordsOf } from '#features/voice/voice-answers';
import type { VoiceFields } from '#features/voice/voice-intent';
import { thoseCalled } from './voice-names';
import {
  _voiceFuzzyNameHit,
  _voiceHitScore,
  _voiceResolveJobs,
  isNamed,
  missedName,
} from './voice-records';
import { _voiceDayResolve, _voiceSpokenDate, _voiceTimeNorm } from './voice-times';

/** A quote's site visit, as a stop of the day: a copy of the quote that reads like a job. */
export type VisitStop = Omit<Doc, 'type' | 'status'> & {
  readonly _voiceScheduleKind: 'visit';
  readonly type: 'Site visit';
  readonly date: string;
  readonly time: string;
  readonly address: string;
};

export type DayStop = (Job & { readonly _voiceScheduleKind?: undefined }) | VisitStop;

type Position = 'first' | 'second' | 'third' | 'next' | 'last';

/** The one that is meant, several to choose from, or why there is none. */
type TargetJob<Stop = DayStop> =
  | { readonly job: Stop }
  | { readonly cands: readonly Stop[] }
  | { readonly err: string };

const _VOICE_ORDINAL_WORDS: Readonly<Record<string, Position>> = {
  first: 'first',
  '1st': 'first',
  one: 'first',
  second: 'second',
  '2nd': 'second',
  two: 'second',
  third: 'third',
  '3rd': 'third',
  three: 'third',
  next: 'next',
  last: 'last',
  final: 'last',
};
const PLACE_IN_DAY = /\b(next|first|1st|last|final|second|2nd|third|3rd)\s+(?:job|one|call|stop)\b/;

/** How many to offer when nothing fits what was said. */
const OFFERED = 3;

/**
 * Which job of the day is meant by its place; '' when it's named otherwise: "Take me to Dave's, that's
 * my last job".
 */
export function _voiceOrdinalOf(fields: VoiceFields, transcript: string): Position | '' {
  const { ordinal, customerName, jobKeywords } = fields;
  const given = _VOICE_ORDINAL_WORDS[ordinal?.toLowerCase().trim() ?? ''];
  if (given || customerName || jobKeywords) return given ?? '';
  const [, said] = PLACE_IN_DAY.exec(transcript.toLowerCase()) ?? [];
  return _VOICE_ORDINAL_WORDS[said ?? ''] ?? '';
}

function _voiceJobsOfDay(day: string): Job[] {
  return jobsOn(day)
    .filter((job) => !isClosed(job))
    .sort(inDayOrder);
}

/** Where a customer is met on a day: open jobs and site visits. */
export function _voiceContactStopsOfDay(day: string): DayStop[] {
  const visits = visitQuotesOnDate(day);
  return [..._voiceJobsOfDay(day), ...visits.map(_voiceVisitScheduleTarget)].toSorted(inDayOrder);
}

export function _voiceVisitScheduleTarget(quote: Doc): VisitStop {
  return {
    ...quote,
    _voiceScheduleKind: 'visit',
    type: 'Site visit',
    date: quote.visitDate || quote.date || '',
    time: quote.visitTime || '',
    address: quote.siteAddress || '',
  };
}

/** Whether a stop fits the time, the name and the words about it. Nothing said fits every stop. */
export function _voiceContactStopMatches(
  stop: DayStop,
  { customerName, jobKeywords, time }: VoiceFields,
): boolean {
  const spokenTime = _voiceTimeNorm(time);
  if (spokenTime && _voiceTimeNorm(stop.time) !== spokenTime) return false;
  const customer = customerOf(stop);
  const isMeant = isNamed(customerName, stop) || _voiceFuzzyNameHit(customerName, customer) > 0;
  if (_voiceWordsOf(customerName).length && !isMeant) return false;

  const keywords = _voiceWordsOf(jobKeywords);
  const about = [customer, stop.type, stop.address, stop.siteContact, descriptionOf(stop)];
  return !keywords.length || _voiceHitScore(keywords, spaced(...about)) > 0;
}

/** "Next" is counted from the time of day it is now, whatever day the stops are on. */
export function _voiceOrdinalJob<Stop extends DayStop>(
  position: Position | '',
  stops: readonly Stop[],
): Stop | null {
  const now = _voiceNowHM();
  const found = {
    '': undefined,
    first: stops[0],
    second: stops[1],
    third: stops[2],
    last: stops.at(-1),
    next: stops.find((stop) => byTime(stop.time, now) >= 0) ?? stops[0],
  }[position];
  return found ?? null;
}

function _voiceNowHM(): string {
  return localTimeStr(new Date());
}

/** Finds the one visit of a day that a request is about. Moving a job leaves site visits out. */
export function _voiceResolveTargetJob(
  fields: VoiceFields,
  transcript: string,
  withVisits: true,
): TargetJob;
export function _voiceResolveTargetJob(
  fields: VoiceFields,
  transcript: string,
  withVisits: false,
): TargetJob<Job>;
export function _voiceResolveTargetJob(
  fields: VoiceFields,
  transcript: string,
  withVisits: boolean,
): TargetJob {
  const today = todayStr();
  const day = _voiceDayResolve(fields.dayContext) ?? today;
  const dayWord = day === today ? 'today' : _voiceSpokenDate(day);
  const stops = withVisits ? _voiceContactStopsOfDay(day) : _voiceJobsOfDay(day);

  const position = _voiceOrdinalOf(fields, transcript);
  if (position) {
    const job = _voiceOrdinalJob(position, stops);
    if (job) return { job };
    if (!stops.length) return { err: `You have no customer stops on for ${dayWord}.` };
    const count = counted(stops.length, 'stop');
    return { err: `There is no ${position} customer stop ${dayWord} — you have ${count} on.` };
  }

  const found = withVisits ? stopsMeant(stops, fields) : jobsMeant(fields);
  const offered = found.length ? found : stops.slice(0, OFFERED);
  const [only, another] = offered;
  if (only && !another && !missedName(offered, fields)) return { job: only };
  if (only) return { cands: offered };
  const what = withVisits ? 'customer stops' : 'open jobs';
  return { err: `You have no ${what} on for ${dayWord}.` };
}

/** Whoever is met on a "measure-up" has it in the diary as something else: then the name counts. */
export function stopsMeant(stops: readonly DayStop[], fields: VoiceFields): readonly DayStop[] {
  const { customerName } = fields;
  const called = thoseCalled(customerName, stops, customerOf);
  const among = called.length ? called : stops;
  const found = among.filter((stop) => _voiceContactStopMatches(stop, fields));
  if (found.length || !customerName) return found;
  return among.filter((stop) => _voiceContactStopMatches(stop, { customerName }));
}

/** Whoever moves a job often names one that isn't on today: it's looked for on the other days. */
function jobsMeant(fields: VoiceFields): Job[] {
  const { customerName, jobKeywords } = fields;
  const days = [fields.dayContext || 'today', null];
  const found = days.map((dayContext) => _voiceResolveJobs({ ...fields, dayContext }));
  const meant = (isMeant: (job: Job) => boolean) =>
    found.map((jobs) => jobs.filter(isMeant)).find((jobs) => jobs.length);
  const fitting = (words: VoiceFields) => meant((job) => _voiceContactStopMatches(job, words));
  // The resolver answers with every job of the day where it doesn't know the name. A name counts
  // more than the work: Mary's tap on Friday isn't Steve's of today. And whoever is called so counts
  // more than somebody whose name is like it: Gary's job of tomorrow isn't Mary's of today.
  const called = thoseCalled(customerName, found.flat(), customerOf);
  const named = customerName && (meant((job) => called.includes(job)) ?? fitting({ customerName }));
  if (named) return named;
  return (jobKeywords || !customerName ? fitting({ jobKeywords }) : undefined) ?? [];
}

interface Timed {
  readonly id: string;
  readonly time?: string;
}

/** By time, and always in the same order. */
export function inDayOrder(a: Timed, b: Timed): number {
  return byTime(a.time, b.time) || byText(a.id, b.id);
}

function descriptionOf(stop: DayStop): string | undefined {
  return stop._voiceScheduleKind && stop.description;
}
