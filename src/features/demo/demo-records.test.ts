/*
 * One set of demo records is built once and read by both tests. The first holds document totals
 * and odometer readings against fixed figures; the second searches the records as JSON text for
 * phone numbers and mail domains outside the reserved ones.
 */
import { expect, test } from 'vitest';
import { docTotal } from '#core/money';
import { demoRecords } from './demo-records';

const { docs = [], kms = [], ...others } = demoRecords();

test('the demo’s figures agree with each other', () => {
  expect(Object.fromEntries(docs.map((doc) => [doc.number, docTotal(doc)]))).toEqual({
    'QT-001': 1573,
    'QT-002': 3080,
    'QT-003': 869,
    'INV-001': 319,
    'INV-002': 396,
  });
  // The newest trip comes first in the records, so they are turned round to follow the road.
  const odometer = kms.toReversed().map(({ odoStart, odoEnd }) => [odoStart, odoEnd]);
  expect(odometer).toEqual([
    [45050, 45080],
    [45080, 45092],
    [45092, 45136],
    [45136, 45152],
    [45152, 45188],
  ]);
});

test('nobody can be reached by what the demo’s people have', () => {
  const text = JSON.stringify([docs, kms, others]);
  // Only these two spacings are found, as in '0491 570 737' and '07 5550 0110'.
  const phones = text.match(/\b0\d(\d\d \d{3} \d{3}| \d{4} \d{4})\b/g)!;
  // Kept free for films and books.
  const isNobodys = (phone: string) => /^(0491 57\d \d{3}|07 5550 01\d\d)$/.test(phone);
  expect(phones.filter((phone) => !isNobodys(phone))).toEqual([]);
  expect(text.match(/@[\w.]+/g)!.filter((domain) => !domain.endsWith('.example'))).toEqual([]);
});
