/*
 * Checks which calendar day a written due date names, and how it is shown.
 */
import { expect, test, vi } from 'vitest';
import { parseScanDate, shownDue } from './due-dates';

test.each([
  ['5/8/26', '2026-08-05'],
  ['20-08-2026', '2026-08-20'],
  ['2026-09-05', '2026-09-05'],
  ['by Friday 3rd of September 2027, 4 pm', '2027-09-03'],
  ['September 3, 2027', '2027-09-03'],
  ['15 January', '2027-01-15'],
  ['1 Nov', '2026-11-01'],
  ['ASAP', ''],
  ['31/02/2027', ''],
  ['within 14 days', ''],
  ['', ''],
])('the due date “%s” is the day “%s”', (text, day) => {
  // 183 days before this is 23 June 2026, so '1 Nov' falls in 2026 but '15 January' in 2027.
  vi.useFakeTimers({ now: new Date('2026-12-23T09:00:00') });
  expect(parseScanDate(text)).toBe(day);
  vi.useRealTimers();
});

test.each([
  ['2027-01-15', 'Fri 15 Jan 2027'],
  ['12 January', '12 January'],
  ['ASAP', 'ASAP'],
])('the due date “%s” is shown as “%s”', (text, shown) => {
  expect(shownDue(text)).toBe(shown);
});
