/*
 * Checks that saving a section merges with what another device stored while the section was open.
 * The test plays both sides on the same shared settings: remember, change them as the other
 * device, then save the edited fields.
 */
import { expect, test } from 'vitest';
import { BIZ } from '#data/business';
import { setSetting } from '#data/settings-store';
import { rememberSettings, saveChanges } from './settings-section';

const day = (start: string) => ({ enabled: true, start, end: '16:00' });
const licence = (number: string) => ({ authority: 'QBCC', label: '', number });

test('two people can change the same section at the same time', () => {
  setSetting({ workHours: { 1: day('07:00'), 2: day('07:00') }, bank: 'Bayside', payid: '1' });
  setSetting({ licences: ['1', '2', '3'].map(licence) });
  rememberSettings();
  const shown = { workHours: BIZ.workHours, notify: BIZ.notify, bank: 'Bayside', payid: '1' };
  // Meanwhile, on another device:
  setSetting({
    workHours: { 1: day('07:00'), 2: day('09:00') },
    notify: { ...BIZ.notify, kmHome: false },
    bank: 'Harbour',
    licences: ['2', '3', '4'].map(licence),
  });
  saveChanges({
    ...shown,
    workHours: { ...shown.workHours, 1: day('06:00') },
    notify: { ...shown.notify, jobLeadMin: 15 },
    payid: '2',
    licences: ['1', '3', '5'].map(licence),
  });
  // Licence 1 was removed there and 2 here, so both go. 3 is in all three lists, 5 is new here,
  // and 4 is new there and comes last.
  expect(BIZ).toMatchObject({
    workHours: { 1: day('06:00'), 2: day('09:00') },
    notify: { kmHome: false, jobLeadMin: 15 },
    bank: 'Harbour',
    payid: '2',
    licences: ['3', '5', '4'].map(licence),
  });
});
