/*
 * Checks which e-mail address wins when a record and its saved customer each have one. An address
 * that somebody chose beats the customer's, and one that was only filled in gives way to it. The
 * cases follow this from the form, through the lookup, to an invoice made from a job.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold } from '#data/lists';
import { isChosenAddress, recipientOf, shownAddress } from './doc-recipient';
import { buildInvoiceFromJob } from './invoice-from-job';

beforeEach(() => {
  hold('docs', []);
  hold('custs', [{ id: 'c_1', name: 'Anna', email: 'anna@reed.example' }]);
});

// Here now is what the form holds and shown is what it opened with. An unchanged address keeps the
// flag it had; a changed one counts as chosen if it is valid and differs from the customer's.
test.each<[what: string, now: string, shown: Partial<Doc>, isChosen: boolean]>([
  ['filled in with the customer', 'anna@reed.example', {}, false],
  ['typed', 'site@reed.example', {}, true],
  ['no address at all', 'ask Anna', {}, false],
  ['left as it was filled in', 'old@reed.example', { custEmail: 'old@reed.example' }, false],
  ['left as it was chosen', 'a@b', { custEmail: 'a@b', custEmailTyped: true }, true],
  [
    'the customer’s own again',
    'anna@reed.example',
    { custEmail: 'a@b', custEmailTyped: true },
    false,
  ],
])('an address that is %s', (_what, custEmail, shown, isChosen) => {
  expect(isChosenAddress({ customerId: 'c_1', custEmail }, shown)).toBe(isChosen);
});

test('an address that can’t be right is none, but is there to be put right', () => {
  const invoice = { customerId: 'c_1', custEmail: 'anna@home.example' };
  // The comma makes the saved address invalid: sending skips it, but a form still shows it when
  // there is nothing better.
  hold('custs', [{ id: 'c_1', name: 'Anna', email: 'anna@reed,example' }]);
  expect(recipientOf({ customerId: 'c_1' })).toBe('');
  expect(shownAddress({ customerId: 'c_1' })).toBe('anna@reed,example');
  expect(recipientOf(invoice)).toBe('anna@home.example');
  expect(shownAddress(invoice)).toBe('anna@home.example');
  hold('custs', [{ id: 'c_1', name: 'Anna', email: 'anna@reed.example, jo@reed.example' }]);
  expect(recipientOf(invoice)).toBe('anna@reed.example, jo@reed.example');
});

test('a job’s mail and its invoice go where somebody chose, else to the saved customer', () => {
  const job: Job = { id: 'j_1', customerId: 'c_1', custEmail: 'accounts@reed.example', price: 90 };
  for (const [record, to] of [
    [job, 'anna@reed.example'],
    [{ ...job, custEmailTyped: true }, 'accounts@reed.example'],
  ] as const) {
    // The invoice must carry the choice along, or its own lookup would fall back to the saved
    // customer.
    const invoice = buildInvoiceFromJob(record)!;
    expect([recipientOf(record), invoice.custEmail, recipientOf(invoice)]).toEqual([to, to, to]);
  }
});
