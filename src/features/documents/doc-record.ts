import { guarded } from '#core/guard';
import { isBilled } from '#core/job-statuses';
import { docTotal, isSettled } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc, Job, LineItem } from '#core/types';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { change, find } from '#data/records';
import { sbUser } from '#data/session';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { advanceSeries } from '#features/jobs/job-series';
import { licLabelFor } from '#features/settings/licences';
import { byName } from '#features/team/attribution';

/** The digits of the next free document number: 'QT' or 'INV' stands in front of them. */
export function counter(prefix: string): string {
  const given = new RegExp(`^${prefix}-(\\d+)$`);
  let highest = 0;
  for (const { number } of lists.docs) {
    const [, digits] = given.exec(String(number)) ?? [];
    if (digits) highest = Math.max(highest, Number(digits));
  }
  return String(highest + 1).padStart(3, '0');
}

/** The person at the device, for the stamps of an event; '' when nobody is signed in. */
export function _who(): string {
  return sbUser() ?? '';
}

export function _byTxt(userId: string | undefined): string {
  const name = userId && guarded('person name', () => byName(userId));
  return name ? `by ${name}` : '';
}

export function _byBit(userId: string | undefined): string {
  const by = _byTxt(userId);
  return by && ` · ${by}`;
}

export function _stampCreated(doc: Doc): Doc {
  return { ...doc, createdAt: new Date().toISOString(), createdBy: _who() };
}

/** Ties the quotes that an invoice bills to it, and no others of its job. */
export function _stampQuoteInvoiced({ id, quoteIds = [] }: Doc): void {
  for (const quoteId of quoteIds) {
    if (!invoiceOfQuote(find('docs', quoteId))) change('docs', quoteId, { invoicedId: id });
  }
}

/** The invoice that bills a quote's work, while that exists. */
export function invoiceOfQuote(quote: Doc | undefined): Doc | undefined {
  return find('docs', quote?.invoicedId);
}

/** A sent invoice ends its job's place in the diary. True when the job changed. */
export function markLinkedJobInvoiced(doc: Doc): boolean {
  if (doc.type !== 'invoice' || doc.status !== 'sent') return false;
  const job = find('jobs', doc.jobId);
  if (!job || isBilled(job)) return false;
  if (isProgressPayment(job, doc)) return false;
  change('jobs', job.id, { status: 'invoiced' });
  guarded('next job of the series', () => advanceSeries(job.id));
  guarded('job to its crew member', () => crewSyncJobById(job.id));
  return true;
}

/** Ongoing work goes on while its invoice is only part-paid. */
export function isProgressPayment(job: Job, invoice: Doc): boolean {
  const paid = toNumber(invoice.amountPaid);
  return Boolean(job.ongoing) && paid > 0 && !isSettled(paid, docTotal(invoice));
}

/** The trade licences as documents print them, near the ABN. */
export function _docLicences(): { label: string; number: string }[] {
  return (BIZ.licences ?? [])
    .filter((licence) => licence.number)
    .map((licence) => ({ label: licLabelFor(licence), number: licence.number }));
}

/** The first line from a crew phone that nobody has priced yet, or -1: it must not be sent. */
export function unpricedCrewLineIdx(lines: readonly LineItem[]): number {
  return lines.findIndex((line) => line._crew && toNumber(line.price) <= 0);
}

/** When a document was created, for ordering. Only older ones lack the stamp. */
export function _docCreatedTs(doc: Doc): number {
  return Date.parse(doc.createdAt ?? '') || Number(/^d_(\d+)/.exec(doc.id)?.[1] ?? doc._u ?? 0);
}
