/*
 * Checks the payment terms, due days and quote numbers that new documents begin with. Each test
 * first writes what it needs into shared state, the BIZ settings or the held docs, and then reads
 * the result back. Nothing resets that state here, so a test has to set for itself every value
 * that its result rests on.
 */
import { expect, test, vi } from 'vitest';
import type { Doc } from '#core/types';
import { BIZ, businessDefaults } from '#data/business';
import { hold } from '#data/lists';
import { counter } from './doc-numbers';
import { dueDateFor, dueWhenSent, usualNotes } from './doc-start';

test.each([
  { days: 14, notes: undefined, due: '2026-02-17', says: 'Payment within 14 days. EFT preferred.' },
  { days: 1, notes: '', due: '2026-02-04', says: 'Payment within 1 day. EFT preferred.' },
  { days: 0, notes: undefined, due: '2026-02-10', says: 'Payment within 7 days. EFT preferred.' },
  { days: -3, notes: undefined, due: '2026-02-10', says: 'Payment within 7 days. EFT preferred.' },
  { days: 14, notes: 'Cash, 7 days', due: '2026-02-17', says: 'Cash, 7 days' },
])('terms of $days days with the note $notes', ({ days, notes, due, says }) => {
  Object.assign(BIZ, businessDefaults(), { defaultPaymentDays: days });
  if (notes !== undefined) BIZ.defaultNotes = notes;
  expect(dueDateFor('2026-02-03')).toBe(due);
  expect(usualNotes()).toBe(says);
});

// With 14 days from 12 February the soonest day is the 26th. A draft due on the 10th moves there,
// one due on 15 March keeps its later day, and a sent one keeps the 10th.
test.each<[string, Partial<Doc>, string]>([
  ['begun days ago', {}, '2026-02-26'],
  ['dated ahead', { dueDate: '2026-03-15' }, '2026-03-15'],
  ['whose customer has it', { status: 'sent' }, '2026-02-10'],
])('on 12 February an invoice %s is due in time', (_, fields, due) => {
  vi.useFakeTimers({ now: new Date(2026, 1, 12, 9) });
  BIZ.defaultPaymentDays = 14;
  const invoice: Doc = { id: 'd', number: 'INV-1', type: 'invoice', dueDate: '2026-02-10' };
  expect(dueWhenSent({ ...invoice, ...fields })).toBe(due);
  vi.useRealTimers();
});

// Only numbers that are wholly QT- and digits count, so QT-002 leads to 003 despite QT-060a.
test.each([
  { held: [], next: '001' },
  { held: ['QT-7', 'INV-041'], next: '008' },
  { held: ['QT-999'], next: '1000' },
  { held: ['QT-002', 'qt-050', 'QT-060a', 'QT 070', 'XQT-080', 'QT-'], next: '003' },
])('after $held the next quote is number $next', ({ held, next }) => {
  hold(
    'docs',
    held.map((number) => ({ id: number, type: 'quote', number })),
  );
  expect(counter('QT')).toBe(next);
});
