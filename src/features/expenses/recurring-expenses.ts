/**
 * A monthly or quarterly expense is a series of ordinary ones. Each appears when its day has come, so
 * that no figure ever holds a cost that isn't due.
 */
import { _localDay, localDayStr, todayStr } from '#core/days';
import type { Expense, StoppedSeries } from '#core/types';
import { hold, lists } from '#data/lists';
import { _sbPulled, SB_ENABLED } from '#data/mode';
import { amend, find, put, remove, seed } from '#data/records';
import { maySave } from '#data/roles';
import { dk } from '#data/store';
import { writeText } from '#data/storage';

const MONTHS = { monthly: 1, quarterly: 3 } as const;

export type SeriesFrequency = keyof typeof MONTHS;

/** A mistyped start would otherwise fill the device. */
const MOST_PERIODS = 3000;

const RECURSTOP_LEGACY_KEY = 'vlm_recur_stop_legacy';

/** What belongs to one entry only: the next one has its own receipt, history and customer. */
const OF_ONE_ENTRY = [
  'receiptUrl',
  'receiptPending',
  'billedTo',
  'seriesDoneTo',
  '_crewBy',
  '_crewNew',
  '_log',
  '_u',
  '_by',
  '_when',
] as const satisfies readonly (keyof Expense)[];

/** The days on which a series falls due, up to a day. */
function seriesDays(start: string, frequency: SeriesFrequency, until: string): string[] {
  const days: string[] = [];
  for (let period = 0; period < MOST_PERIODS; period++) {
    const day = monthsLater(start, period * MONTHS[frequency]);
    if (!day || day > until) break;
    days.push(day);
  }
  return days;
}

/** In a shorter month it's the last day: what is due on 31 May must not move into the next year. */
export function monthsLater(day: string, months: number): string {
  const [year = NaN, month = NaN, date = NaN] = _localDay(day).split('-').map(Number);
  const later = new Date(year, month + months, 0);
  later.setDate(Math.min(date, later.getDate()));
  return localDayStr(later);
}

/** Makes an expense the first of a series, with an entry for each period until today; their count. */
export function startSeries(expense: Expense, recurFreq: SeriesFrequency): number {
  const first: Expense = {
    ...expense,
    recurring: true,
    recurFreq,
    // Two people may set it up before they hear of each other: each cost counts once.
    seriesId: `se_${expense.id}`,
    seriesStart: expense.date,
  };
  put('exps', first);
  const [, ...later] = seriesDays(first.date ?? '', recurFreq, todayStr());
  for (const day of later) seed('exps', entryOf(first, day));
  return 1 + later.length;
}

/** Every device that gets this far makes the same entry, under the same id. */
function entryOf(template: Expense, day: string): Expense {
  const entry = { ...template, id: `e_${template.seriesId}_${day}`, date: day, seriesDay: day };
  for (const field of OF_ONE_ENTRY) delete entry[field];
  return entry;
}

/** Its date may have been corrected since. */
export function seriesDayOf({ seriesDay, date }: Expense): string {
  return _localDay(seriesDay ?? date);
}

/** Adds what has fallen due since the latest entry of each series. */
export function catchUpRecurExp(): void {
  // Others may have stopped a series, or deleted its latest entry.
  const isBehind = SB_ENABLED && !_sbPulled;
  if (isBehind || !maySave('exps')) return;
  const today = todayStr();
  for (const entries of liveSeries().values()) {
    const latest = entries.reduce((a, b) => (seriesDayOf(b) > seriesDayOf(a) ? b : a));
    const doneTo = doneToOf(entries);
    const start = latest.seriesStart ?? entries.map(seriesDayOf).toSorted()[0]!;
    for (const day of seriesDays(start, latest.recurFreq as SeriesFrequency, today)) {
      if (day > doneTo) seed('exps', entryOf(latest, day));
    }
  }
}

function liveSeries(): Map<string, Expense[]> {
  const series = new Map<string, Expense[]>();
  for (const expense of lists.exps) {
    const { seriesId, recurFreq } = expense;
    if (!seriesId || !(recurFreq === 'monthly' || recurFreq === 'quarterly')) continue;
    const entries = series.get(seriesId);
    if (entries) entries.push(expense);
    else if (!find('stoppedSeries', seriesId)) series.set(seriesId, [expense]);
  }
  return series;
}

/** The last day that a series has had its entry for, whether or not that is still there. */
function doneToOf(entries: readonly Expense[]): string {
  const days = entries.flatMap((entry) => [seriesDayOf(entry), entry.seriesDoneTo ?? '']);
  return days.toSorted().at(-1) ?? '';
}

function entriesOf(seriesId: string): Expense[] {
  return lists.exps.filter((expense) => expense.seriesId === seriesId);
}

/** Keeps what there is; nothing new comes. */
export function stopSeries(seriesId: string): void {
  if (!find('stoppedSeries', seriesId)) put('stoppedSeries', { id: seriesId });
}

export function deleteEntry({ id, seriesId }: Expense): void {
  const entries = entriesOf(seriesId ?? '');
  const seriesDoneTo = doneToOf(entries);
  remove('exps', id);
  const others = entries.filter((entry) => entry.id !== id);
  if (doneToOf(others) >= seriesDoneTo) return;
  // The series would make its latest entry again. Somebody else may be deleting any of the others.
  for (const other of others) amend('exps', other.id, { seriesDoneTo });
}

/** Stopped first: another device may hold entries that this one hasn't heard of. */
export function deleteSeries(seriesId: string): readonly Expense[] {
  stopSeries(seriesId);
  const entries = entriesOf(seriesId);
  remove('exps', ...entries.map(({ id }) => id));
  return entries;
}

/**
 * Older versions stored the stopped series as bare ids. As records they carry the oldest stamp, so
 * that any other copy of the same stop wins.
 */
export function loadRecurStop(): void {
  const stored: readonly (StoppedSeries | string)[] = lists.stoppedSeries;
  if (!stored.some((entry) => typeof entry === 'string')) return;
  writeText(dk(RECURSTOP_LEGACY_KEY), JSON.stringify(stored));
  const ids = stored.flatMap((entry) => (typeof entry === 'string' ? entry : (entry?.id ?? [])));
  hold('stoppedSeries', []);
  for (const id of ids) seed('stoppedSeries', { id });
}
