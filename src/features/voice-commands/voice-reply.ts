import { addDays, isDay } from '#core/days';
import { isObject } from '#core/text';
import {
  VOICE_INTENTS,
  type VoiceFields,
  type VoiceIntent,
  type VoiceLine,
} from '#features/voice/voice-intent';
import { _voiceTimeNorm } from './voice-times';

/** Reads what the AI has answered. Models wrap their JSON in prose at times, and mistake kinds. */

/** The first whole object in a text, or the first list; null when there is none. */
export function _voiceExtractJson(text: string, arrayMode: true): unknown[] | null;
export function _voiceExtractJson(text: string, arrayMode?: false): Record<string, unknown> | null;
export function _voiceExtractJson(text: string, arrayMode = false): unknown {
  const [opener, closer] = arrayMode ? '[]' : '{}';
  for (let start = text.indexOf(opener!); start >= 0; start = text.indexOf(opener!, start + 1)) {
    const end = endOfJson(text, start, opener!, closer!);
    try {
      if (end) return JSON.parse(text.slice(start, end));
    } catch {
      // Prose may hold brackets too: the answer comes further on.
    }
  }
  return null;
}

/** Where what opens at `start` closes again; 0 when it doesn't. Brackets inside texts don't count. */
function endOfJson(text: string, start: number, opener: string, closer: string): number {
  let depth = 0;
  let inText = false;
  for (let at = start; at < text.length; at++) {
    const character = text[at];
    if (inText && character === '\\') at++;
    else if (character === '"') inText = !inText;
    else if (inText) continue;
    else if (character === opener) depth++;
    else if (character === closer && --depth === 0) return at + 1;
  }
  return 0;
}

/** What each detail has to be: one of another kind would stop the dialogue that reads it. */
const READERS: { readonly [Field in keyof VoiceFields]-?: (value: unknown) => VoiceFields[Field] } =
  {
    customerName: readText,
    jobKeywords: readText,
    keywords: readText,
    dayContext: readText,
    time: readTime,
    ordinal: readText,
    sendIt: readFlag,
    markDone: readFlag,
    docType: readText,
    docNumber: readText,
    amount: readNumber,
    method: readText,
    desc: readText,
    qty: readNumber,
    price: readNumber,
    target: readText,
    newDate: readText,
    newTime: readTime,
    from: readText,
    to: readText,
    tripType: readText,
    isReturn: readFlag,
    purpose: readText,
    reading: readNumber,
    text: readText,
    subject: readText,
    body: readText,
    address: readText,
    date: readText,
    phone: readText,
    lineItems: readLines,
    jobType: readText,
    duration: readLength,
    autoSlot: readFlag,
    windowStart: readText,
    windowEnd: readText,
    partOfDay: readText,
    recurring: readText,
    notes: readText,
    description: readText,
    gstFree: readFlag,
    visitDate: readText,
    visitTime: readTime,
    visitAutoSlot: readFlag,
    visitDuration: readLength,
    siteContact: readText,
  };

/** The answer as an intent; one that nobody knows is `other`. */
export function readVoiceIntent(answer: Readonly<Record<string, unknown>>): VoiceIntent {
  const ratings = Object.entries(isObject(answer.confidence) ? answer.confidence : {});
  return {
    intent: VOICE_INTENTS.find((name) => name === answer.intent) ?? 'other',
    fields: isObject(answer.fields) ? readFields(answer.fields) : null,
    confidence: Object.fromEntries(
      ratings.filter(([, rating]) => rating === 'high' || rating === 'low'),
    ),
    ...(answer.more === true && { more: true }),
  };
}

function readFields(answer: Readonly<Record<string, unknown>>): VoiceFields {
  const given = Object.entries(READERS).filter(([field]) => field in answer);
  return Object.fromEntries(given.map(([field, read]) => [field, read(answer[field])]));
}

function readText(value: unknown): string | null {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
  return text && isPossibleDay(text) ? text : null;
}

/** "9:00" would be no time to whoever compares it with 'HH:MM'. */
function readTime(value: unknown): string | null {
  return _voiceTimeNorm(readText(value));
}

/** A job on the 30th of February would stand on no day of the schedule. */
function isPossibleDay(text: string): boolean {
  return !isDay(text) || addDays(text, 0) === text;
}

function readNumber(value: unknown): number | null {
  const number = typeof value === 'string' ? parseFloat(value.replace(/[$,\s]/g, '')) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}

function readFlag(value: unknown): boolean | null {
  return typeof value === 'boolean' ? value : null;
}

/** Minutes, or a text such as "2 hours". */
function readLength(value: unknown): number | string | null {
  return typeof value === 'number' ? value : readText(value);
}

function readLines(value: unknown): VoiceLine[] | null {
  if (!Array.isArray(value)) return null;
  return value.filter(isObject).map((line) => ({
    desc: readText(line.desc),
    qty: readNumber(line.qty),
    price: readNumber(line.price),
    basePrice: readNumber(line.basePrice),
    markupPct: readNumber(line.markupPct),
    vl: readText(line.vl),
  }));
}
