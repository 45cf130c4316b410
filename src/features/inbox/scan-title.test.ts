/*
 * Runs _compactWorkOrderPrefill over a table of job types and notes, and compares the title and
 * the notes that come out. Each row holds the two inputs, then the two expected results. The
 * result then goes through once more, to show that a second pass changes nothing.
 */
import { expect, test } from 'vitest';
import { emptyPrefill } from './client-match';
import { _compactWorkOrderPrefill } from './scan-title';

test.each([
  [
    'Replace the broken roller blinds in bedroom 2, measure and quote',
    '',
    'Replace Blinds',
    'Replace the broken roller blinds in bedroom 2, measure and quote',
  ],
  [
    'Paint the wall after you repair the gutter',
    'Soon',
    'Repair Gutter',
    'Soon\nPaint the wall after you repair the gutter',
  ],
  [
    'Quote to replace 3 smoke alarms, test all',
    'QUOTE to replace 3 smoke alarms, test all.',
    'Replace Smoke Alarm',
    'QUOTE to replace 3 smoke alarms, test all.',
  ],
  ['Leaking tap in the laundry and bathroom', '', 'Tap', 'Leaking tap in the laundry and bathroom'],
  [
    'Investigate noise from unit upstairs',
    '',
    'Investigate noise from unit',
    'Investigate noise from unit upstairs',
  ],
  [
    'N/A',
    'Fix the leaking shower screen seal',
    'Fix Shower Screen',
    'Fix the leaking shower screen seal',
  ],
  ['Detail', 'Work Order #12 3\nHang a door', 'Door', 'Work Order #12 3\nHang a door'],
  ['Fix tap', '', 'Fix tap', ''],
  ['', '', '', ''],
])('"%s" with the notes "%s" is titled "%s"', (jobType, notes, title, kept) => {
  const compact = _compactWorkOrderPrefill({ ...emptyPrefill(), jobType, notes });
  expect(compact).toMatchObject({ jobType: title, notes: kept });
  // The function writes into the prefill it is given, so it gets a copy here. With compact itself,
  // both sides would be one object and the check could not fail.
  expect(_compactWorkOrderPrefill({ ...compact })).toEqual(compact);
});
