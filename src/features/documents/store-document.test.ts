/*
 * Builds invoices from a job, stores them with storeBuilt and joins two versions as two devices
 * would. Both tests join in either order, because the result must not depend on who hears of whom
 * first. Fake timers set the ages that decide: agesOf rounds to whole seconds, so the steps lie a
 * minute apart.
 */
import { expect, test, vi } from 'vitest';
import { joined } from '#core/record-versions';
import type { Doc } from '#core/types';
import { hold } from '#data/lists';
import { amend, change, find, put } from '#data/records';
import { buildInvoiceFromJob } from './invoice-from-job';
import { storeBuilt } from './store-document';

// The quote is billed at 90, repriced to 100 a minute later and billed again, so the line of the
// second invoice carries the higher age and wins, together with its note in pieces.
test('of two prices that two people bill apart the newer one stands, with what is noted of it', () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 1, 3) });
  const line = { id: 'l', desc: 'Deck', qty: '1', price: '90' };
  const quote: Doc = { id: 'q', number: 'QT-001', type: 'quote', status: 'approved', jobId: 'j' };
  hold('jobs', [{ id: 'j', status: 'done', customerName: 'Anna' }]);
  hold('docs', []);
  put('docs', { ...quote, items: [line] });
  const billed = () => {
    vi.advanceTimersByTime(60_000);
    const invoice = storeBuilt(buildInvoiceFromJob(find('jobs', 'j'))!);
    // The other device hasn't heard of it.
    hold('docs', [{ ...find('docs', 'q')!, invoicedId: undefined }]);
    return invoice;
  };
  const ours = billed();
  vi.advanceTimersByTime(60_000);
  change('docs', 'q', { items: [{ ...line, price: '100' }] });
  const theirs = billed();
  for (const invoice of [joined(ours, theirs), joined(theirs, ours)]) {
    expect(invoice).toMatchObject({
      items: [{ price: '100' }],
      pieces: [{ id: 'q', amount: 100 }],
    });
  }
  vi.useRealTimers();
});

// Deck is repriced after the job was held, so its age is above that of Stairs, which alone would
// move it to the end. agesOf also gives the list itself the highest age of its entries, and that
// keeps the order.
test('the lines of a built invoice stay in their order, and what is added comes last', () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 1, 3) });
  const lines = ['Deck', 'Stairs'].map((desc) => ({ id: desc, desc, qty: '1', price: '90' }));
  hold('jobs', [{ id: 'j', status: 'done', customerName: 'Anna', lineItems: lines }]);
  hold('docs', []);
  vi.advanceTimersByTime(60_000);
  change('jobs', 'j', { lineItems: [{ ...lines[0]!, price: '100' }, lines[1]!] });
  const built = storeBuilt(buildInvoiceFromJob(find('jobs', 'j'))!);
  const items = [...built.items!, { id: 'Deck+90', desc: 'Deck (extra)', qty: '1', price: 10 }];
  const dearer = amend('docs', built.id, { items })!;
  for (const invoice of [joined(built, dearer), joined(dearer, built)]) {
    expect(invoice.items?.map(({ desc }) => desc)).toEqual(['Deck', 'Stairs', 'Deck (extra)']);
  }
  vi.useRealTimers();
});
