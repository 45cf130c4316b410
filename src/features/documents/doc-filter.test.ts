/*
 * Runs sequences of filter chips against a fixed set of quotes, invoices and jobs and compares the
 * numbers listed, in order. The chips act on one shared filter object, so it is reset before each
 * case and a case's result depends on the order of its chips.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Doc } from '#core/types';
import { hold } from '#data/lists';
import { applyChip, type DocChip, filter, listedDocs } from './doc-filter';

/**
 * The number doubles as the id, and its prefix sets the type, so the expected strings below can be
 * read without looking up the records.
 */
const doc = (number: string, more: Partial<Doc>): Doc => ({
  id: number,
  number,
  type: number.startsWith('INV') ? 'invoice' : 'quote',
  ...more,
});

beforeEach(() => {
  Object.assign(filter, { docTypeF: 'all', docStateF: 'active', docUrgent: null });
  hold('jobs', [
    { id: 'booked', status: 'confirmed' },
    { id: 'over', status: 'finalised' },
  ]);
  // Three approved quotes differ by their job: none, a confirmed one and a finalised one.
  // QT-billed has become an invoice, so it counts as finalised although its status is approved.
  hold('docs', [
    doc('QT-draft', { status: 'draft', date: '2026-03-01' }),
    doc('QT-sent', { status: 'sent', date: '2026-03-09' }),
    doc('QT-approved', { status: 'approved', date: '2026-03-02' }),
    doc('QT-booked', { status: 'approved', date: '2026-03-02', jobId: 'booked' }),
    doc('QT-over', { status: 'approved', date: '2026-03-04', jobId: 'over' }),
    doc('QT-billed', { status: 'approved', date: '2026-03-05', invoicedId: 'INV-sent' }),
    doc('INV-sent', { status: 'sent', date: '2026-03-06' }),
    doc('INV-paid', { status: 'paid', date: '2026-03-07' }),
    doc('INV-void', { status: 'cancelled', date: '2026-03-08' }),
  ]);
});

// The lists run from newest to oldest. QT-over stands under both active and finalised, because its
// job is over but it has not been billed; the void invoice counts as unpaid because its status
// isn't 'paid'.
test.each<[DocChip[], string]>([
  [[], 'QT-sent INV-sent QT-over QT-booked QT-approved QT-draft'],
  [['pending'], 'QT-sent QT-draft'],
  [['approved'], 'QT-over QT-booked QT-approved'],
  [['unpaid'], 'INV-void INV-sent'],
  [['finalised'], 'INV-void INV-paid QT-billed QT-over'],
  [['finalised', 'invoice'], 'INV-void INV-paid'],
  [['needs-sched'], 'QT-approved'],
  [['attention'], 'QT-sent'],
  // What stands under an urgent list comes back with the next chip.
  [['finalised', 'attention', 'invoice'], 'INV-void INV-paid'],
  // A state that says nothing about the new type gives way; one that fits stays.
  [['unpaid', 'quote'], 'QT-sent QT-over QT-booked QT-approved QT-draft'],
  [['pending', 'invoice', 'all'], 'QT-sent INV-sent QT-over QT-booked QT-approved QT-draft'],
  [['quote', 'unpaid', 'invoice'], 'INV-void INV-sent'],
  [['invoice', 'pending'], ''],
])('after the chips %j: %s', (chips, listed) => {
  // Each chip builds on the filter the one before it left, as successive taps would.
  chips.forEach(applyChip);
  const numbers = listedDocs().map(({ number }) => number);
  expect(numbers.join(' ')).toBe(listed);
});
