/** Ties quotes and the invoices that bill their work. */
import { billsQuote } from '#core/billed-amounts';
import { noteOf } from '#core/job-account';
import { docSubtotal } from '#core/money';
import { toCents } from '#core/numbers';
import type { BilledPiece, Doc } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { change, find } from '#data/records';

/** Ties the quotes that an invoice bills to it, and no others of its job. */
export function _stampQuoteInvoiced({ id, pieces = [] }: Doc): void {
  for (const piece of pieces) {
    // One that was made an invoice itself may have gone out as a quote meanwhile.
    const quote = piece.id === id ? undefined : find('docs', piece.id);
    if (quote && !invoiceOfQuote(quote)) change('docs', quote.id, { invoicedId: id });
  }
}

/** The invoice that bills a quote's work, while that exists. */
export function invoiceOfQuote(quote: Doc | undefined): Doc | undefined {
  const invoice = find('docs', quote?.invoicedId);
  return quote && invoice && billsQuote(invoice, quote) ? invoice : undefined;
}

/** What an invoice notes that is made of one quote. */
export function piecesOfQuote(quote: Doc): BilledPiece[] {
  const job = find('jobs', quote.jobId);
  const piece = { id: quote.id, amount: toCents(docSubtotal(quote)), ongoing: true };
  return job ? noteOf(job, accountOf(job), [piece]) : [piece];
}
