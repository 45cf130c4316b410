import { afterEach, describe, expect, test, vi } from 'vitest';
import {
  _localDay,
  addDays,
  addMins,
  durToMins,
  fmtDate,
  fmtMoment,
  fmtShort,
  fmtTime,
  isScheduledVisit,
  jobEnd,
  jobOccursOnDay,
  todayStr,
} from './days';
import type { Doc, Job } from './types';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test('early in the morning it is already today', () => {
  vi.useFakeTimers({ now: new Date('2026-06-30T21:00:00Z') });
  expect(todayStr()).toBe('2026-07-01');
});

test.each([
  ['2026-06-30', '2026-06-30'],
  ['2026-06-30T22:15:00Z', '2026-07-01'],
  ['2026-06-30T22:15:00', '2026-07-01'],
  ['2026-06-30 22:15:00', '2026-07-01'],
  ['2026-06-30 22:15:00+10', '2026-06-30'],
  ['2026-06-30 22:15:00.123456+00:00', '2026-07-01'],
  ['2026-06-30T22:15:00+1000', '2026-06-30'],
  ['2026-06-30Tgarbage', '2026-06-30'],
  [undefined, ''],
])('%s falls on %s', (value, day) => {
  expect(_localDay(value)).toBe(day);
});

describe('days on the calendar', () => {
  test.each([
    ['2026-01-31', 1, '2026-02-01'],
    ['2026-03-01', -1, '2026-02-28'],
    ['2026-06-30T22:15:00Z', 1, '2026-07-02'],
    ['', 1, ''],
  ])('%s and %i days is %s', (day, n, later) => {
    expect(addDays(day, n)).toBe(later);
  });

  test('a change of daylight saving never skips or repeats a day', () => {
    vi.stubEnv('TZ', 'Australia/Sydney');
    expect(new Date('2026-01-01T00:00:00Z').getHours()).toBe(11);
    expect(addDays('2026-04-04', 1)).toBe('2026-04-05');
    expect(addDays('2026-04-05', 1)).toBe('2026-04-06');
    expect(addDays('2026-10-05', -1)).toBe('2026-10-04');
  });

  test('days are written for people', () => {
    expect(fmtDate('2026-02-03')).toBe('Tue 3 Feb 2026');
    expect(fmtDate('2026-06-30T22:15:00Z')).toBe('Wed 1 Jul 2026');
    expect(fmtDate('')).toBe('-');
    expect(fmtDate('next week')).toBe('next week');
    expect(fmtShort('2026-02-03')).toBe('03/02/2026');
    expect(fmtShort('')).toBe('');
  });
});

describe('times of day', () => {
  test.each([
    ['2026-02-02T23:05:00Z', '3 Feb 2026 at 9:05am'],
    ['2026-02-02T14:00:00.000Z', '3 Feb 2026 at 12:00am'],
    ['2026-02-03T02:30:00Z', '3 Feb 2026 at 12:30pm'],
    ['soon', ''],
    [undefined, ''],
  ])('the moment %s is written as %s', (stamp, text) => {
    expect(fmtMoment(stamp)).toBe(text);
  });

  test.each([
    ['23:30', 90, '01:00'],
    ['00:15', -30, '23:45'],
    ['', 30, ''],
  ])('%s and %i minutes is %s', (time, minutes, later) => {
    expect(addMins(time, minutes)).toBe(later);
  });

  test.each([
    ['14:05', '2:05pm'],
    ['00:30', '12:30am'],
    ['12:00:00', '12:00pm'],
    ['', ''],
  ])('%s is written as %s', (time, text) => {
    expect(fmtTime(time)).toBe(text);
  });

  test.each([
    ['30 min', 30],
    ['1.5 hr', 90],
    ['2 Hours', 120],
    ['Half day', 240],
    ['full day', 480],
    ['3', 180],
    ['', 0],
  ])('%s lasts %i minutes', (duration, minutes) => {
    expect(durToMins(duration)).toBe(minutes);
  });

  test('a job ends only when it has a start and a length', () => {
    expect(jobEnd({ id: 'j', time: '10:30', duration: '1.5 hr' })).toBe('12:00');
    expect(jobEnd({ id: 'j', time: '10:30', duration: '0 min' })).toBe('');
    expect(jobEnd({ id: 'j', duration: '1 hr' })).toBe('');
  });
});

describe('jobs on the calendar', () => {
  const week = [1, 2, 3, 4, 5, 6].map((day) => `2026-03-0${day}`);
  const daysOf = (job: Partial<Job>, today: string) =>
    week.filter((day) => jobOccursOnDay({ id: 'j', ...job }, day, today)).map((day) => day.at(-1));

  test.each<[string, Partial<Job>, string, string[]]>([
    ['open-ended, still ahead', { date: '2026-03-04', ongoing: true }, '2026-03-02', ['4']],
    ['open-ended, begun', { date: '2026-03-02', ongoing: true }, '2026-03-05', ['5']],
    [
      'several days',
      { date: '2026-03-02', dateTo: '2026-03-04', multiDay: true },
      '2026-03-01',
      ['2', '3', '4'],
    ],
    ['an end date but no flag', { date: '2026-03-02', dateTo: '2026-03-04' }, '2026-03-01', ['2']],
    ['several days without an end', { date: '2026-03-02', multiDay: true }, '2026-03-01', ['2']],
    ['no date', { ongoing: true }, '2026-03-01', []],
  ])('%s', (_, job, today, days) => {
    expect(daysOf(job, today)).toEqual(days);
  });

  test('a sent quote keeps its visit date but is no visit any more', () => {
    const quote: Doc = { id: 'd', number: 'QT-1', type: 'quote', visitDate: '2026-03-02' };
    expect(isScheduledVisit(quote)).toBe(true);
    expect(isScheduledVisit({ ...quote, status: 'sent' })).toBe(false);
    expect(isScheduledVisit({ ...quote, type: 'invoice' })).toBe(false);
  });
});
