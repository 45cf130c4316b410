import { midnight } from '#core/days';
import type { Photo } from '#core/types';

type DiaryKind =
  | 'change'
  | 'quote'
  | 'sent'
  | 'email'
  | 'approved'
  | 'job'
  | 'photo'
  | 'km'
  | 'expense'
  | 'done'
  | 'invoice'
  | 'payment'
  | 'paid';

/** One event; the diary has no storage of its own and is read from the records each time. */
export interface DiaryEntry {
  /** In milliseconds; 0 when nobody knows. */
  ts: number;
  /** Only the day is known. */
  dateOnly?: boolean;
  kind: DiaryKind;
  hue: 'gold' | 'blue' | 'green' | 'red' | 'orange' | 'grey';
  title: string;
  detail?: string;
  /** What a press opens. */
  opens?: { what: 'doc' | 'expense' | 'email'; id: string };
  photo?: Photo;
}

/** What comes first when two events have the same time. */
const _DIARY_ORDER: readonly DiaryKind[] = [
  'change',
  'quote',
  'sent',
  'email',
  'approved',
  'job',
  'photo',
  'km',
  'expense',
  'done',
  'invoice',
  'payment',
  'paid',
];

export function inOrder(entries: readonly DiaryEntry[]): DiaryEntry[] {
  return entries.toSorted(
    (one, other) =>
      one.ts - other.ts || _DIARY_ORDER.indexOf(one.kind) - _DIARY_ORDER.indexOf(other.kind),
  );
}

/** A timestamp's milliseconds; 0 when there is none. */
export function _diaryTs(stamp: string | number | null | undefined): number {
  return new Date(stamp || 0).getTime() || 0;
}

/** A day at a time of it, local; a change of daylight saving moves neither. */
export function _diaryDayTs(day: string | undefined, time = '00:00'): number {
  const [, hour = '0', minute = '0'] = /^(\d+):(\d+)/.exec(time) ?? [];
  const date = midnight(day ?? '');
  return date.setHours(Number(hour), Number(minute)) || 0;
}

/** Where the time wasn't recorded: the end of the day. */
export function endOfDay(day: string | undefined): Pick<DiaryEntry, 'ts' | 'dateOnly'> {
  const start = _diaryDayTs(day);
  return { ts: start && new Date(start).setHours(23, 59, 59), dateOnly: true };
}
