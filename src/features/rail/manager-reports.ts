import { guarded } from '#core/guard';
import { docTotal, hasGst, lineTotal, shownTotal } from '#core/money';
import { toCents } from '#core/numbers';
import type { RepairStatus } from '#core/rail-events';
import type { Doc, Job, JobStatus } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { SETTINGS } from '#platform/build-settings';
import { railLinked, railPmConn } from './rail-connections';
import { waitingEvents } from './rail-outbox';
import { railPush } from './rail-push';
import { _railSentMap, reportedOf } from './rail-reported';

/** What goes back to the property manager who sent a job: its status, its quote, its invoice. */

/** A property manager has no word for the other statuses. */
const RAIL_STATUS_MAP: { readonly [Status in JobStatus]?: RepairStatus } = {
  pending: 'scheduled',
  confirmed: 'scheduled',
  done: 'completed',
  invoiced: 'invoiced',
  finalised: 'paid',
  cancelled: 'cancelled',
};

const HOSTING_MS = 15_000;

export function repairStatus({ status }: Pick<Job, 'status'>): RepairStatus | undefined {
  return status && RAIL_STATUS_MAP[status];
}

/**
 * Reports every job whose status the property manager doesn't know yet. Statuses change in many
 * places: comparing them here misses none.
 */
export function railSyncStatuses(): void {
  if (!railLinked()) return;
  const sent = _railSentMap();
  for (const job of lists.jobs) {
    const status = repairStatus(job);
    const known = reportedOf(job, sent);
    // As it arrived: another device has taken it in.
    const isUntouched = !known && job.status === 'pending';
    if (!job.railRepairId || !status || known === status || isUntouched) continue;
    if (isOfAnotherManager(job)) continue;
    if (!isWaiting(job.railRepairId, status)) guarded('job status', () => railPushStatus(job));
  }
}

/** The outbox sends it by itself. */
function isWaiting(repairId: string, status: RepairStatus): boolean {
  return waitingEvents().some(
    ({ payload }) =>
      'changed_at' in payload && payload.repair_id === repairId && payload.status === status,
  );
}

async function railPushStatus(job: Job): Promise<number | boolean> {
  const { railRepairId: repair_id, _u = Date.now() } = job;
  const status = repairStatus(job);
  if (!repair_id || !status) return false;
  const changed_at = new Date().toISOString();
  const eventId = `kv-status-${repair_id}-${status}-${_u}`;
  return railPush('status.changed', { repair_id, status, changed_at }, eventId);
}

/** The job of a document when it came from a property manager: its documents go there, too. */
export function railJobForDoc(doc: Pick<Doc, 'jobId'>): Job | null {
  const job = find('jobs', doc.jobId);
  return job?.railRepairId && !isOfAnotherManager(job) ? job : null;
}

/** The business has changed its property manager since: the new one must not get what isn't theirs. */
function isOfAnotherManager({ railManager }: Job): boolean {
  const link = railPmConn();
  return !!link && !!railManager && railManager !== link.name;
}

/** Sends an invoice, with a link to its PDF where that can be hosted. */
export async function railSendInvoice(
  doc: Doc | undefined,
  job: Job | null,
  pdf?: Uint8Array<ArrayBuffer>,
): Promise<number | boolean> {
  if (!doc || !job?.railRepairId || !railLinked()) return false;
  const name = (doc.number || 'invoice').replace(/[^A-Za-z0-9-]/g, '');
  const address = pdf && (await _railUploadPdf(pdf, name));
  const invoice = {
    repair_id: job.railRepairId,
    invoice_ref: doc.number || '',
    invoice_amount: docTotal(doc),
    issued_at: new Date().toISOString(),
    ...(address && { invoice_url: address }),
  };
  return railPush('invoice.issued', invoice, eventIdOf('invoice', doc, job), undefined, doc.id);
}

/** Sends a quote as data: the property manager's limits are checked line by line. */
export async function railSendQuote(
  doc: Doc | undefined,
  job: Job | null,
): Promise<number | boolean> {
  if (!doc || !job?.railRepairId || !railLinked()) return false;
  const quote = {
    repair_id: job.railRepairId,
    quote_ref: doc.number || '',
    quoted_price: shownTotal(doc),
    lines: pricedLines(doc),
    submitted_at: new Date().toISOString(),
  };
  return railPush('quote.submitted', quote, eventIdOf('quote', doc, job), undefined, doc.id);
}

/** A corrected document goes out again, a repeated one lands once. */
function eventIdOf(what: string, { id, number, _u = Date.now() }: Doc, job: Job): string {
  return `kv-${what}-${job.railRepairId}-${number || id}-${_u}`;
}

/** With the GST as a line of its own they add up to the total, also where lines were rounded. */
function pricedLines(doc: Doc): { description: string; amount: number }[] {
  const lines = (doc.items ?? [])
    .map((line) => ({ description: line.desc || '', amount: toCents(lineTotal(line)) }))
    .filter(({ description, amount }) => description || amount);
  if (!hasGst(doc)) return lines;
  const sum = lines.reduce((total, { amount }) => total + amount, 0);
  return [...lines, { description: 'GST', amount: toCents(docTotal(doc) - sum) }];
}

/** Answers where the PDF can be fetched, or null: an invoice goes out without its link, too. */
async function _railUploadPdf(pdf: Uint8Array<ArrayBuffer>, name: string): Promise<string | null> {
  const signal = AbortSignal.timeout(HOSTING_MS);
  const form = new FormData();
  form.set('file', new Blob([pdf], { type: 'application/pdf' }), `${name || 'invoice'}.pdf`);
  form.set('upload_preset', SETTINGS.IMAGE_UPLOAD_PRESET);
  form.set('folder', 'rail_invoices');
  try {
    const place = SETTINGS.IMAGE_UPLOAD_URL.replace(/\/image\/upload$/, '/raw/upload');
    const reply = await fetch(place, { method: 'POST', body: form, signal });
    const { secure_url: address } = (await reply.json()) as { secure_url?: string };
    // The host may take a PDF and still refuse to deliver it.
    const isThere = !!address && (await fetch(address, { method: 'HEAD', signal })).ok;
    return isThere ? address : null;
  } catch {
    return null;
  }
}
