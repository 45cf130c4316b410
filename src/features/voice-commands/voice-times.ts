import { addDays, isDay, localTimeStr, midnight, todayStr, weekdayOf } from '#core/days';
import { toCents, toNumber } from '#core/numbers';
import { spaced } from '#core/text';

/** Days, times and amounts: from the words of a request, and into words that can be read aloud. */

export const _VOICE_DAYS = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
] as const;
const _VOICE_MONTHS = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
] as const;

/** How often a series repeats, after "every". */
const _VOICE_FREQ_SPOKEN: Readonly<Record<string, string>> = {
  1: 'day',
  weekday: 'weekday',
  7: 'week',
  14: 'fortnight',
  21: 'three weeks',
  28: 'four weeks',
  monthly: 'month',
};

export function spokenFrequency(frequency: string): string {
  return _VOICE_FREQ_SPOKEN[frequency] ?? `${frequency} days`;
}

/** The day that a word of a request names; null for weekdays and "latest", which mean more. */
export function _voiceDayResolve(word: string | null | undefined): string | null {
  const today = todayStr();
  switch (word?.toLowerCase()) {
    case 'today':
      return today;
    case 'yesterday':
      return addDays(today, -1);
    case 'tomorrow':
      return addDays(today, 1);
    default:
      return isDay(word) ? word : null;
  }
}

/** A day as the AI gives them; undefined for anything else. */
export function dayOf(text: string | null | undefined): string | undefined {
  return isDay(text) ? text : undefined;
}

/** The same for a time of day. */
export function timeOf(text: string | null | undefined): string | undefined {
  return text && /^(?:[01]\d|2[0-3]):[0-5]\d$/.test(text) ? text : undefined;
}

/** The next such weekday: never today. Null for any other word. */
export function nextWeekday(name: string | null | undefined): string | null {
  const weekday = _VOICE_DAYS.findIndex((day) => day.toLowerCase() === name?.trim().toLowerCase());
  if (weekday < 0) return null;
  const ahead = (weekday - weekdayOf(todayStr()) + 7) % 7;
  return addDays(todayStr(), ahead || 7);
}

/** Today, while that time of day is still to come: "at six", said at night, is tomorrow. */
export function nextDayWith(time: string | undefined): string {
  const isOver = time !== undefined && time <= localTimeStr(new Date());
  return isOver ? addDays(todayStr(), 1) : todayStr();
}

/** '6:30pm' and '6 am' as 'HH:MM'; null for what isn't a time. */
export function _voiceTimeNorm(text: string | null | undefined): string | null {
  const said = (text ?? '').trim().toLowerCase();
  const [, hourText, minutes = '00', half] =
    /^(\d\d?):(\d\d)(?:\s*(am|pm)\b)?/.exec(said) ?? /^(\d\d?)()\s*(am|pm)\b/.exec(said) ?? [];
  if (!hourText) return null;
  const hour = twentyFour(Number(hourText), half);
  if (hour > 23 || Number(minutes) > 59) return null;
  return `${String(hour).padStart(2, '0')}:${minutes || '00'}`;
}

function twentyFour(hour: number, half: string | undefined): number {
  if (half === 'pm') return hour < 12 ? hour + 12 : hour;
  return half === 'am' && hour === 12 ? 0 : hour;
}

/** "today", "tomorrow" or "Friday the 28 of August". */
export function _voiceSpokenDate(day: string | null | undefined): string {
  if (!day) return '';
  const near = nearDay(day);
  if (near) return near;
  const date = midnight(day);
  if (Number.isNaN(date.getTime())) return '';
  return `${_VOICE_DAYS[date.getDay()]} the ${date.getDate()} of ${_VOICE_MONTHS[date.getMonth()]}`;
}

/** '14:05' as "2 oh 5 p m": speech engines read these letter by letter. */
export function _voiceSpokenTime(time: string | null | undefined): string {
  const [, hourText, minutes] = /^(\d+):(\d+)/.exec(time ?? '') ?? [];
  if (!hourText) return '';
  const hour = Number(hourText);
  const past = Number(minutes);
  const spokenMinutes = past ? `${past < 10 ? 'oh ' : ''}${past} ` : '';
  return `${hour % 12 || 12} ${spokenMinutes}${hour < 12 ? 'a m' : 'p m'}`;
}

/** "Friday at 7 a.m."; day and time may each be missing. */
export function _voiceSpokenWhen(day: string | null, time: string | null): string {
  const onDay = day ? nearDay(day) || _VOICE_DAYS[weekdayOf(day)] : '';
  const clock = _voiceSpokenClock(time);
  return spaced(onDay, clock && `at ${clock}`);
}

/** '07:00' as "7 a.m.", '14:30' as "2 30 p.m." */
export function _voiceSpokenClock(time: string | null | undefined): string {
  const [, hour, minutes] = /^(\d+):(\d\d)/.exec(time ?? '') ?? [];
  if (!hour) return '';
  const past = minutes === '00' ? '' : ` ${minutes}`;
  return `${Number(hour) % 12 || 12}${past} ${Number(hour) < 12 ? 'a.m.' : 'p.m.'}`;
}

/** "1234 dollars 50", and "minus 50 dollars" for a discount */
export function _voiceSpokenMoney(amount: unknown): string {
  const cents = Math.round(toCents(toNumber(amount)) * 100);
  const size = Math.abs(cents);
  const rest = size % 100;
  return `${cents < 0 ? 'minus ' : ''}${Math.floor(size / 100)} dollars${rest ? ` ${rest}` : ''}`;
}

function nearDay(day: string): string {
  const today = todayStr();
  if (day === today) return 'today';
  return day === addDays(today, 1) ? 'tomorrow' : '';
}
