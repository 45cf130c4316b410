import { jobOccursOnDay, todayStr } from '#core/days';
import { _tokSim, nameScore } from '#core/fuzzy-names';
import { isClosed } from '#core/job-statuses';
import { docTotal } from '#core/money';
import { newestFirst } from '#core/records';
import { _digitsOnly, spaced } from '#core/text';
import type { Doc, Job } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { _voiceWordsOf } from '#features/voice/voice-answers';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceWordHit } from '#features/voice/voice-token';
import { _voiceNameWordHit, thoseCalled } from './voice-names';
import { _voiceDayResolve, _voiceTimeNorm } from './voice-times';

/**
 * Finds the jobs and documents that a request is about. Names and places arrive as they were heard,
 * so most filters only narrow: a misheard word never leaves nothing. None of several is ever
 * chosen here.
 */

const _VOICE_FUZZY_MIN = 0.72;
/** How far a guess may fall behind the best one and still be offered. */
const TIE = 0.08;
const PLACE_HIT = 0.8;
const PLACE_MIN = 0.5;
const PLACE_ALONE_MIN = 0.75;
const AMOUNT_TOLERANCE = 0.5;
const RERANK_OVER = 3;
const PLACE_FILLERS = new Set(['the', 'and', 'for', 'job', 'our', 'their']);

type Text = string | null | undefined;

/** The jobs that are meant, best first. Invoicing and adding a line take finished ones too. */
export function _voiceResolveJobs(
  fields: VoiceFields,
  isWanted = (job: Job) => !isClosed(job),
): Job[] {
  const { customerName, jobKeywords } = fields;
  const today = todayStr();
  const day = _voiceDayResolve(fields.dayContext);
  const time = _voiceTimeNorm(fields.time);
  const keywords = _voiceWordsOf(jobKeywords);

  let found = lists.jobs.filter(
    (job) => isWanted(job) && !job.seriesHidden && (!day || jobOccursOnDay(job, day, today)),
  );
  if (time) found = narrowed(found, (job) => _voiceTimeNorm(job.time) === time);
  found = byNameAndPlace(found, customerName, jobKeywords, (job) => job.address);
  found = mostHits(found, keywords, ({ type, notes, address }) => [type, notes, address]);
  found.sort(newestFirst);
  if (found.length <= RERANK_OVER) return found;
  const said = [..._voiceWordsOf(customerName), ...keywords];
  return ranked(found, (job) =>
    _voiceHitScore(said, spaced(job.customerName, job.type, job.address)),
  );
}

/**
 * The quotes and invoices that are meant, newest first. The day is the first to be doubted, then
 * the type.
 */
export function _voiceResolveDocs(fields: VoiceFields): Doc[] {
  const found = _voiceResolveDocsStrict(fields);
  if (found.length) return found;
  const withoutDay = { ...fields, dayContext: null };
  const onAnyDay = fields.dayContext ? _voiceResolveDocsStrict(withoutDay) : [];
  if (onAnyDay.length || !fields.docType) return onAnyDay;
  return _voiceResolveDocsStrict({ ...withoutDay, docType: null });
}

function _voiceResolveDocsStrict(fields: VoiceFields): Doc[] {
  const { customerName, keywords, docType, amount, dayContext } = fields;
  let found = lists.docs.filter(
    ({ type }) => (docType !== 'quote' && docType !== 'invoice') || type === docType,
  );
  const number = digitsOf(fields.docNumber);
  const numbered = found.filter((doc) => number && digitsOf(doc.number) === number);
  if (numbered.length) return numbered;

  found = byNameAndPlace(found, customerName, keywords, (doc) => doc.siteAddress);
  const day = _voiceDayResolve(dayContext);
  if (day) found = found.filter((doc) => doc.date === day);
  if (typeof amount === 'number') {
    found = narrowed(found, (doc) => Math.abs(docTotal(doc) - amount) < AMOUNT_TOLERANCE);
  }
  found = mostHits(found, _voiceWordsOf(keywords), ({ description, items }) => [
    description,
    ...(items ?? []).map((line) => line.desc),
  ]);
  found.sort(newestFirst);
  return dayContext?.toLowerCase() === 'latest' ? found.slice(0, 1) : found;
}

/** A job, a document or a stop of the day, as far as somebody may name it. */
interface Named {
  readonly number?: Text;
  readonly customerId?: Text;
  readonly customerName?: Text;
  readonly address?: Text;
  readonly siteAddress?: Text;
}

/**
 * The name, or the number, that was said and that none of the records bears; '' when one does. The
 * resolvers answer with what there is all the same, since it may have been misheard.
 */
export function missedName(
  records: readonly Named[],
  { customerName: name, docNumber, jobKeywords, keywords }: VoiceFields,
): string {
  const number = digitsOf(docNumber);
  if (number) {
    return records.some((record) => digitsOf(record.number) === number) ? '' : `number ${number}`;
  }
  const phrase = spaced(name, jobKeywords ?? keywords);
  const isMeant = (record: Named) =>
    isNamed(name, record) ||
    _voicePlaceScore(phrase, record.address ?? record.siteAddress) >= PLACE_MIN;
  return name && !records.some(isMeant) ? name : '';
}

/** Whether a record's customer may be the one who was named: one word of the name is enough. */
export function isNamed(spokenName: Text, record: Named): boolean {
  return (
    thoseCalled(spokenName, [record], customerOf).length > 0 ||
    _voiceNameScore(_voiceWordsOf(spokenName), customerOf(record)) > 0
  );
}

/** How many of the spoken words a text holds; short ones don't count. */
export function _voiceHitScore(spoken: readonly string[], text: Text): number {
  const words = _voiceWordsOf(text);
  return spoken.filter((word) => word.length >= 3 && _voiceWordHit(words, word)).length;
}

/** The same for a name, which may also only sound like it. */
function _voiceNameScore(spoken: readonly string[], name: Text): number {
  const words = _voiceWordsOf(name);
  return spoken.filter((word) => word.length >= 3 && _voiceNameWordHit(words, word)).length;
}

/** How alike two names are; 0 when they aren't alike enough. */
export function _voiceFuzzyNameHit(spoken: Text, stored: Text): number {
  const score = spoken && stored ? nameScore(spoken, stored) : 0;
  return score >= _VOICE_FUZZY_MIN ? score : 0;
}

/** Which share of the spoken place lies in an address. */
export function _voicePlaceScore(spoken: Text, address: Text): number {
  const said = _voiceWordsOf(spoken).filter((word) => word.length >= 3 && !PLACE_FILLERS.has(word));
  const words = _voiceWordsOf(address);
  const hits = said.filter((word) => words.some((other) => _tokSim(word, other) >= PLACE_HIT));
  return said.length ? hits.length / said.length : 0;
}

/** How well a record fits what was said of its name and its place, from 0 to 1. */
function _voiceRecordScore(
  spokenName: Text,
  spokenKeywords: Text,
  name: Text,
  address: Text,
): number {
  if (_voiceNameScore(_voiceWordsOf(spokenName), name)) return 1;
  const phrase = spaced(spokenName, spokenKeywords);
  const place = _voicePlaceScore(phrase, address);
  return Math.max(
    0.95 * _voiceFuzzyNameHit(spokenName, name),
    0.9 * _voiceFuzzyNameHit(phrase, name),
    place >= PLACE_MIN ? 0.55 + 0.4 * place : 0,
  );
}

function byNameAndPlace<Found extends Job | Doc>(
  records: Found[],
  spokenName: Text,
  spokenKeywords: Text,
  addressOf: (record: Found) => string | undefined,
): Found[] {
  const name = _voiceWordsOf(spokenName);
  if (!name.length) {
    return narrowed(
      records,
      (record) => _voicePlaceScore(spokenKeywords, addressOf(record)) >= PLACE_ALONE_MIN,
    );
  }
  const called = thoseCalled(spokenName, records, customerOf);
  if (called.length) return [...called];
  const scores = new Map(
    records.map((record) => [
      record,
      _voiceRecordScore(spokenName, spokenKeywords, customerOf(record), addressOf(record)),
    ]),
  );
  const best = Math.max(...scores.values());
  return narrowed(records, (record) => scores.get(record)! > Math.max(0, best - TIE));
}

/** Keeps what fits, or everything when nothing does. */
function narrowed<Found>(records: Found[], fits: (record: Found) => boolean): Found[] {
  const fitting = records.filter(fits);
  return fitting.length ? fitting : records;
}

/** Keeps the records whose texts hold the most of the spoken words. */
function mostHits<Found>(
  records: Found[],
  spoken: readonly string[],
  textsOf: (record: Found) => Text[],
): Found[] {
  if (records.length < 2 || !spoken.length) return records;
  const hits = records.map((record) => _voiceHitScore(spoken, spaced(...textsOf(record))));
  const most = Math.max(...hits);
  return records.filter((_, at) => hits[at] === most);
}

function ranked<Found>(records: readonly Found[], scoreOf: (record: Found) => number): Found[] {
  const scores = new Map(records.map((record) => [record, scoreOf(record)]));
  return records.toSorted((a, b) => scores.get(b)! - scores.get(a)!);
}

function digitsOf(number: Text): string {
  return _digitsOnly(number).replace(/^0+/, '');
}
