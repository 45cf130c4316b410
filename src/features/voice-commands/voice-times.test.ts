/*
 * Pins down how words become days and times, and how days, times and amounts become words for
 * speech. The clock is frozen before each test, because "today", "tomorrow" and the next weekday
 * are all counted from it. Most tests are tables of input and expected result, in which null means
 * that the word isn't understood.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  _voiceDayResolve,
  _voiceSpokenDate,
  _voiceSpokenMoney,
  _voiceSpokenTime,
  _voiceSpokenWhen,
  _voiceTimeNorm,
  nextWeekday,
} from './voice-times';

beforeEach(() => {
  // A Wednesday, at an hour when it's still Tuesday in UTC.
  vi.useFakeTimers({ now: new Date('2026-12-23T07:30:00+10:00') });
});
afterEach(() => vi.useRealTimers());

// Case doesn't matter for the three words, but a space in front does, as nothing is trimmed here.
// Weekdays give null because `nextWeekday` deals with them.
test.each([
  ['TODAY', '2026-12-23'],
  ['yesterday', '2026-12-22'],
  ['Tomorrow', '2026-12-24'],
  ['2027-01-05', '2027-01-05'],
  ['2027-1-5', null],
  ['friday', null],
  ['latest', null],
  [' today', null],
  ['', null],
])('the day of “%s”', (word, day) => {
  expect(_voiceDayResolve(word)).toBe(day);
});

// Counted from Wednesday the 23rd: Tuesday is (2 − 3 + 7) % 7 = 6 days ahead, the 29th. Wednesday
// gives 0, which becomes 7, so it's the 30th and not today.
test.each([
  ['friday', '2026-12-25'],
  ['Tuesday', '2026-12-29'],
  ['wednesday', '2026-12-30'],
  ['tomorrow', null],
])('the next %s', (name, day) => {
  expect(nextWeekday(name)).toBe(day);
});

// The pattern is tied only to the start, so "14:30 sharp" passes. Without a colon, "am" or "pm"
// has to follow the hour, which is why "6a.m." fails.
test.each([
  ['6:00', '06:00'],
  ['06:30', '06:30'],
  ['6:30pm', '18:30'],
  ['12:30 am', '00:30'],
  ['6am', '06:00'],
  ['6 PM', '18:00'],
  ['12pm', '12:00'],
  ['0am', '00:00'],
  ['14:30 sharp', '14:30'],
  ['25:00', null],
  ['13:60', null],
  ['6a.m.', null],
  ['noon', null],
  ['seven', null],
])('the time of “%s”', (text, time) => {
  expect(_voiceTimeNorm(text)).toBe(time);
});

test('dates, times and amounts are read out as words', () => {
  expect(['', '2026-12-23', '2026-12-24', '2026-08-28'].map(_voiceSpokenDate)).toEqual([
    '',
    'today',
    'tomorrow',
    'Friday the 28 of August',
  ]);
  expect(['', '07:00', '14:05', '14:30', '00:15', '12:00'].map(_voiceSpokenTime)).toEqual([
    '',
    '7 a m',
    '2 oh 5 p m',
    '2 30 p m',
    '12 15 a m',
    '12 p m',
  ]);
  expect(_voiceSpokenWhen('2026-12-25', '07:00')).toBe('Friday at 7 a.m.');
  expect(_voiceSpokenWhen('2026-12-23', '14:30')).toBe('today at 2 30 p.m.');
  expect(_voiceSpokenWhen(null, '07:05')).toBe('at 7 05 a.m.');
  expect(_voiceSpokenWhen('2026-12-24', null)).toBe('tomorrow');
  // Cents are read as a bare number, so 12.05 ends in "5". −0.001 rounds to zero before the sign
  // is looked at and gets no "minus".
  const amounts = [450, 1234.5, '12.05', 9.999, -3.5, -0.001, 'plenty'];
  expect(amounts.map(_voiceSpokenMoney)).toEqual([
    '450 dollars',
    '1234 dollars 50',
    '12 dollars 5',
    '10 dollars',
    'minus 3 dollars 50',
    '0 dollars',
    '0 dollars',
  ]);
});
