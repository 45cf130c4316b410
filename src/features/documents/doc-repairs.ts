/**
 * Mends documents that older versions, two devices or an interrupted flow left inconsistent. Each
 * pass changes only what its rule names, and saves and repaints only when it found something.
 */
import { guarded } from '#core/guard';
import { toNumber } from '#core/numbers';
import { withRecord } from '#core/records';
import type { Doc, Job } from '#core/types';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { crewSyncJobById } from '#features/crew/crew';
import { advanceSeries } from '#features/jobs/job-series';
import { updateNotif } from '#features/notices/bell';
import { renderWeek } from '#features/schedule/schedule';
import { renderDocs } from './doc-list';
import { _docCreatedTs, counter, isProgressPayment } from './doc-record';

/** Ties approved quotes to the invoice that their job has. */
export function backfillQuoteInvoiceLinks(): void {
  const invoices = new Map<string, string>();
  for (const { type, jobId, id } of lists.docs) {
    if (type === 'invoice' && jobId && !invoices.has(jobId)) invoices.set(jobId, id);
  }
  const mended = mendDocs((doc) => {
    const invoicedId = invoices.get(doc.jobId ?? '');
    return invoicedId && doc.type === 'quote' && doc.status === 'approved' && !doc.invoicedId
      ? { ...doc, invoicedId }
      : doc;
  });
  if (mended) guarded('bell', updateNotif);
}

/** Gives unpaid invoices the scope that their job's quote was approved with. */
export function backfillInvoiceScope(): void {
  const scopes = new Map<string, string>();
  for (const { type, status, jobId, bundle, scope } of lists.docs) {
    if (type === 'quote' && status === 'approved' && jobId && bundle && scope?.trim()) {
      if (!scopes.has(jobId)) scopes.set(jobId, scope);
    }
  }
  mendDocs((doc) => {
    const scope = scopes.get(doc.jobId ?? '');
    const untouched = !doc.bundle && !doc.scope?.trim() && toNumber(doc.amountPaid) <= 0;
    return scope && untouched && doc.type === 'invoice' && doc.status !== 'paid'
      ? { ...doc, bundle: true, scope }
      : doc;
  });
}

function mendDocs(mend: (doc: Doc) => Doc): boolean {
  const mended = lists.docs.map(mend);
  if (mended.every((doc, place) => doc === lists.docs[place])) return false;
  lists.docs = mended;
  save(K.docs, lists.docs);
  renderDocs();
  return true;
}

/**
 * Numbers come from each device's own list, so two devices can give out the same one. What has left
 * the business keeps its number, and of drafts alone the oldest does: every device decides alike.
 */
export function repairDocNumberClashes(): void {
  const groups = new Map<string, Doc[]>();
  for (const doc of lists.docs) {
    if (!/^[A-Z]+-\d+$/.test(doc.number ?? '')) continue;
    const group = groups.get(doc.number);
    if (group) group.push(doc);
    else groups.set(doc.number, [doc]);
  }

  let mended = false;
  for (const [number, group] of groups) {
    if (group.length < 2) continue;
    const drafts = group.filter(({ status }) => status === 'draft');
    const issued = drafts.length < group.length;
    drafts.sort((a, b) => _docCreatedTs(a) - _docCreatedTs(b));
    const [prefix] = number.split('-');
    for (const draft of issued ? drafts : drafts.slice(1)) {
      const renumbered = { ...draft, number: `${prefix}-${counter(prefix)}` };
      lists.docs = withRecord(lists.docs, renumbered);
      mended = true;
    }
  }
  if (!mended) return;
  save(K.docs, lists.docs);
  guarded('documents', renderDocs);
  guarded('schedule', renderWeek);
  guarded('bell', updateNotif);
}

/** Closes the jobs that stayed open although their invoice went out; answers how many. */
export function repairSentInvoiceJobStates(): number {
  const jobs = new Map(lists.jobs.map((job) => [job.id, job]));
  const closed = new Set<string>();
  for (const doc of lists.docs) {
    const job = jobs.get(doc.jobId ?? '');
    if (job && doc.type === 'invoice' && doc.status === 'sent' && missedInvoice(job, doc)) {
      closed.add(job.id);
    }
  }
  if (!closed.size) return 0;
  lists.jobs = lists.jobs.map((job) => (closed.has(job.id) ? { ...job, status: 'invoiced' } : job));
  save(K.jobs, lists.jobs);
  for (const id of closed) guarded('job to its crew member', () => crewSyncJobById(id));
  // The repaint of the Schedule that called this comes first.
  setTimeout(() => {
    for (const id of closed) guarded('next job of the series', () => advanceSeries(id));
  });
  return closed.size;
}

/** Whoever opens a job again, or puts it on hold, after its invoice went out means it. */
function missedInvoice(job: Job, invoice: Doc): boolean {
  if (!['pending', 'confirmed', 'done'].includes(job.status ?? 'pending')) return false;
  if (isProgressPayment(job, invoice)) return false;
  const changed = job._log?.findLast(({ a, f }) => a === 'set-status' || f === 'status');
  return (changed?.t ?? 0) <= sentTime(invoice);
}

/** A part payment makes a draft sent without the stamp of a sending. */
function sentTime(invoice: Doc): number {
  const payment = invoice._log?.find(({ a }) => a === 'part-paid');
  return Date.parse(invoice.sentAt ?? '') || (payment?.t ?? _docCreatedTs(invoice));
}
