import type { VoiceConfidence, VoiceFields, VoiceIntent } from '#features/voice/voice-intent';

/** The words that the fast matcher knows, each a group of its whole-utterance patterns. */

export const _VF_DAY = '(todays?|tonights?|tomorrows?|yesterdays?)';
/** A bare number is none: it may be a document's. */
export const _VF_TIME = '(midday|mid day|noon|\\d\\d?(?::\\d\\d)? ?(?:am|pm|oclock))';
export const _VF_ORD = '(first|1st|second|2nd|third|3rd|next|last)';

type Day = 'today' | 'tomorrow' | 'yesterday';

const COURTESY_BEFORE = /^(?:(?:please|can you|could you|will you|mate) )+/;
const COURTESY_AFTER = /(?: (?:please|mate|thanks|thank you|cheers|for me|now))+$/;

/** What was said without punctuation, the wake phrase and courtesy. */
export function _vfNorm(text: string | null | undefined): string {
  return (text ?? '')
    .toLowerCase()
    .replace(/['‘’ʼ]/g, '')
    .replace(/[.,!?;"“”]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^(?:(?:hey|okay|ok|oi) )?kestravon */, '')
    .replace(COURTESY_BEFORE, '')
    .replace(COURTESY_AFTER, '')
    .trim();
}

export function _vfDay(word: string | undefined): Day | null {
  if (!word) return null;
  if (word.startsWith('tomorrow')) return 'tomorrow';
  // Somebody who does a job tonight finishes today's work late.
  return word.startsWith('yesterday') ? 'yesterday' : 'today';
}

export function _vfOrd(word: string | undefined): string | null {
  const written: Readonly<Record<string, string>> = {
    '1st': 'first',
    '2nd': 'second',
    '3rd': 'third',
  };
  return word ? (written[word] ?? word) : null;
}

/** "2 o'clock" is an afternoon job, "7 o'clock" a morning one. */
export function _vfTime(text: string | undefined): string | null {
  const said = (text ?? '').replace(/\s/g, '');
  if (said === 'midday' || said === 'noon') return '12:00';
  const [, hourText, minutes = '00', half] = /^(\d\d?)(?::(\d\d))?(am|pm|oclock)$/.exec(said) ?? [];
  const hour = Number(hourText);
  if (!(hour >= 1 && hour <= 12)) return null;
  const isAfternoon = half === 'pm' || (half === 'oclock' && hour <= 6);
  const passed = hour === 12 && half !== 'oclock' ? 0 : hour;
  return `${String(isAfternoon ? passed + 12 : passed).padStart(2, '0')}:${minutes}`;
}

export function _vfHit(intent: VoiceIntent['intent'], fields: VoiceFields): VoiceIntent {
  return { intent, fields, confidence: _vfConf(fields), _fast: true };
}

/** A literal match is sure of whatever it has read. */
function _vfConf(fields: VoiceFields): VoiceConfidence {
  const read = Object.entries(fields).filter(([, value]) => value !== null && value !== '');
  return Object.fromEntries(read.map(([field]) => [field, 'high']));
}
