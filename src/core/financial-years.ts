import { _localDay, isDay, todayStr } from './days';

/**
 * A financial year runs from 1 July to 30 June and is known by the year in which it starts: 2025 is
 * FY 2025/26.
 */

export interface Period {
  /** Local days, both included. */
  readonly start: string;
  readonly end: string;
}

/** The financial year of a day or timestamp; today's for anything that isn't one. */
export function getFY(value: string | undefined): number {
  const local = _localDay(value);
  const day = isDay(local) ? local : todayStr();
  const year = Number(day.slice(0, 4));
  return Number(day.slice(5, 7)) >= 7 ? year : year - 1;
}

/** 2025 as 'FY 2025/26' */
export function fyLabel(fy: number): string {
  return `FY ${fy}/${String(fy + 1).slice(-2)}`;
}

export function fyPeriod(fy: number): Period {
  return { start: `${fy}-07-01`, end: `${fy + 1}-06-30` };
}

type QuarterLabel = 'Q1' | 'Q2' | 'Q3' | 'Q4';

export interface Quarter extends Period {
  readonly label: QuarterLabel;
  /** Its first and its last month. */
  readonly months: readonly [string, string];
}

/** The quarters of the activity statement. */
export function quartersOf(fy: number): Quarter[] {
  return [
    { label: 'Q1', months: ['Jul', 'Sep'], start: `${fy}-07-01`, end: `${fy}-09-30` },
    { label: 'Q2', months: ['Oct', 'Dec'], start: `${fy}-10-01`, end: `${fy}-12-31` },
    { label: 'Q3', months: ['Jan', 'Mar'], start: `${fy + 1}-01-01`, end: `${fy + 1}-03-31` },
    { label: 'Q4', months: ['Apr', 'Jun'], start: `${fy + 1}-04-01`, end: `${fy + 1}-06-30` },
  ];
}

/** The financial years of these days and today's, each once, newest first. */
export function yearsOf(days: Iterable<string | undefined>): number[] {
  const years = new Set([getFY(todayStr())]);
  for (const day of days) if (day) years.add(getFY(day));
  return [...years].sort((a, b) => b - a);
}
