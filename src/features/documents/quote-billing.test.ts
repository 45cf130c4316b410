/*
 * Stamps one invoice that names several pieces, then reads from the docs list which invoice each
 * quote is tied to.
 */
import { expect, test } from 'vitest';
import type { Doc } from '#core/types';
import { hold, lists } from '#data/lists';
import { _stampQuoteInvoiced } from './quote-billing';

const invoice: Doc = {
  id: 'd_1',
  number: 'INV-001',
  type: 'invoice',
  status: 'sent',
  jobId: 'j_1',
  gst: '10',
  items: [{ desc: 'Labour', qty: '1', price: '100' }],
};

test('an invoice is tied to the quotes that it bills, unless another one bills them', () => {
  const quote: Doc = { ...invoice, type: 'quote', status: 'approved' };
  hold('docs', [
    invoice,
    { ...invoice, id: 'd_2' },
    { ...quote, id: 'q_1' },
    { ...quote, id: 'q_2', invoicedId: 'd_2' },
    { ...quote, id: 'q_3', invoicedId: 'd_deleted' },
    { ...quote, id: 'q_4' },
  ]);
  _stampQuoteInvoiced({
    ...invoice,
    pieces: [{ id: 'q_1' }, { id: 'q_2' }, { id: 'q_3' }, { id: 'j_1' }],
  });
  // The slice skips the two invoices. q_2 stays with d_2, q_3 moves to d_1 because no d_deleted is
  // held, and q_4 isn't among the pieces.
  const billedBy = lists.docs.slice(2).map(({ invoicedId }) => invoicedId);
  expect(billedBy).toEqual(['d_1', 'd_2', 'd_1', undefined]);
});
