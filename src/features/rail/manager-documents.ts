import { docTotal, hasGst, lineTotal, shownTotal } from '#core/money';
import { toCents } from '#core/numbers';
import { changedAt } from '#core/record-versions';
import type { Doc, Job } from '#core/types';
import { amend, find } from '#data/records';
import { pullLatest } from '#data/sync';
import { logEvent } from '#data/usage-events';
import { shortForm } from '#features/crew/crew-catch-up';
import { ensureApprovalTokenSaved } from '#features/documents/customer-links';
import { buildPDF } from '#features/documents/doc-pdf';
import { autoMarkSent } from '#features/documents/sent-mark';
import { SETTINGS } from '#platform/build-settings';
import { railJobForDoc } from './manager-reports';
import { railPmConn } from './rail-connections';
import { type RailOutboxEntry, updateEvent } from './rail-outbox';
import { railPushEntry } from './rail-push';

/**
 * The quotes and invoices of a property manager's jobs. One that waits for signal may be corrected or
 * deleted meanwhile, also on another device: it's read when its turn comes, and goes out as it stands.
 */

type DocumentEntry = RailOutboxEntry<'invoice.issued' | 'quote.submitted'>;

/**
 * What an invoice or a quote says: with any of it changed, it's another version. When it's due isn't among it:
 * that follows the day on which it goes out, and one that waited overnight may have arrived before.
 */
const WORDING = [
  'type',
  'number',
  'date',
  'customerId',
  'customerName',
  'siteAddress',
  'siteContact',
  'notes',
  'description',
  'gst',
  'bundle',
  'scope',
  'amountPaid',
] as const satisfies (keyof Doc)[];

const HOSTING_MS = 15_000;

/** Sends a document to the property manager of its job; answers like `railPush`. */
export async function railSendDoc(doc: Doc, job: Job): Promise<number | boolean> {
  const link = railPmConn();
  if (!link) return false;
  const { connection_id: connectionId } = link;
  return railPushEntry({ connectionId, at: Date.now(), ...eventOf(doc, job) }, link);
}

/** The event that brings the property manager a document, an invoice still without its PDF. */
function eventOf(doc: Doc, job: Job): Omit<DocumentEntry, 'connectionId' | 'at'> {
  const { id: docId, number = '', railLanded = [] } = doc;
  const { railRepairId: repair_id = '' } = job;
  const as = versionOf(doc);
  const version = { docId, as, landed: railLanded.length };
  const now = new Date().toISOString();
  // A colleague who sends the same version without having heard that it has arrived repeats the event.
  const changes = [...WORDING, 'items', 'payments'].map((field) => changedAt(doc, field));
  const time = `${Math.max(...changes)}-${railLanded.length}`;
  const cid = (what: string) => `kv-${what}-${repair_id}-${number || docId}-${time}-${as}`;
  if (doc.type === 'invoice') {
    const invoice = { repair_id, invoice_ref: number, invoice_amount: docTotal(doc) };
    const payload = { ...invoice, issued_at: now };
    return { type: 'invoice.issued', payload, cid: cid('invoice'), ...version };
  }
  // As data: the property manager's limits are checked line by line.
  const quote = { repair_id, quote_ref: number, quoted_price: shownTotal(doc) };
  const payload = { ...quote, lines: pricedLines(doc), submitted_at: now };
  return { type: 'quote.submitted', payload, cid: cid('quote'), ...version };
}

/** Whatever the order of the fields within a line: the backend has one of its own. */
function versionOf(doc: Doc): string {
  const { items = [], payments = [] } = doc;
  return shortForm([
    WORDING.map((field) => doc[field]),
    items.map(({ desc, qty, price, unit }) => [desc, qty, price, unit]),
    payments.map(({ amount, date, method }) => [amount, date, method]),
  ]);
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

/**
 * The event of a document as that stands by now. `waits` while nobody can tell how it stands,
 * `withdrawn` when it isn't to go any more, `replaced` when another device has sent this version.
 */
export async function asItStands(
  entry: RailOutboxEntry,
): Promise<RailOutboxEntry | 'waits' | 'withdrawn' | 'replaced'> {
  if (!(await pullLatest())) return 'waits';
  const asked = find('docs', entry.docId);
  // An invoice's number is given out with its link, and may be another one afterwards.
  const isNumbered = asked?.type !== 'invoice' || (await ensureApprovalTokenSaved(asked)) === true;
  if (!isNumbered) return 'waits';
  const doc = find('docs', entry.docId);
  const job = doc && railJobForDoc(doc);
  if (!job || doc.status === 'cancelled' || doc.status === 'void') return 'withdrawn';
  const as = versionOf(doc);
  const { railLanded: landed = [] } = doc;
  if (landed.length > (entry.landed ?? 0) && landed.at(-1)!.as === as) {
    // It may have been corrected on the way, and corrected back.
    autoMarkSent(doc.id);
    return 'replaced';
  }
  // From now on the property manager may have it, whoever hears of that.
  amend('docs', doc.id, { numberGiven: doc.number });
  // The version that was tried before may have arrived: another one needs an id of its own.
  const current = entry.as === as ? entry : { ...entry, ...eventOf(doc, job) };
  const isDueLater = asked?.dueDate !== doc.dueDate;
  return updateEvent(entry, await withPdf(current, doc, isDueLater)) ?? 'replaced';
}

async function withPdf(
  entry: RailOutboxEntry,
  doc: Doc,
  isDueLater: boolean,
): Promise<RailOutboxEntry> {
  const { payload } = entry;
  if (!('invoice_ref' in payload) || (payload.invoice_url && !isDueLater)) return entry;
  return { ...entry, payload: { ...payload, invoice_url: await hostPdf(doc) } };
}

/** Answers where the PDF can be fetched, if anywhere: an invoice goes out without its link, too. */
async function hostPdf(doc: Doc): Promise<string | undefined> {
  try {
    const pdf = (await buildPDF(doc)).output('blob');
    const signal = AbortSignal.timeout(HOSTING_MS);
    const form = new FormData();
    const name = (doc.number || 'invoice').replace(/[^A-Za-z0-9-]/g, '');
    form.set('file', pdf, `${name || 'invoice'}.pdf`);
    form.set('upload_preset', SETTINGS.IMAGE_UPLOAD_PRESET);
    form.set('folder', 'rail_invoices');
    const place = SETTINGS.IMAGE_UPLOAD_URL.replace(/\/image\/upload$/, '/raw/upload');
    const reply = await fetch(place, { method: 'POST', body: form, signal });
    const { secure_url: address } = (await reply.json()) as { secure_url?: string };
    // The host may take a PDF and still refuse to deliver it.
    const isThere = !!address && (await fetch(address, { method: 'HEAD', signal })).ok;
    return isThere ? address : undefined;
  } catch (failure) {
    console.warn('[RAIL] the PDF of an invoice', failure);
    return undefined;
  }
}

/**
 * Notes the version that has arrived. Only as such a one does a document count as sent: false when it has
 * been corrected on the way.
 */
export function noteDocLanded(entry: RailOutboxEntry, seq: number | true): boolean {
  const { docId, connectionId: connection, as = '', payload } = entry as DocumentEntry;
  const doc = find('docs', docId);
  if (!doc) return true;
  const { railLanded: landed = [] } = doc;
  const isNews = !landed.some((one) => one.connection === connection && one.seq === seq);
  if (seq !== true && isNews) {
    const total = 'quoted_price' in payload ? payload.quoted_price : payload.invoice_amount;
    amend('docs', doc.id, { railLanded: [...landed, { connection, seq, as, total }] });
  }
  if (versionOf(doc) !== as) return false;
  autoMarkSent(doc.id);
  logEvent(doc.type === 'invoice' ? 'invoice_sent' : 'quote_sent');
  return true;
}

/** Once the link has ended, the next version reaches the property manager by e-mail. */
export function noteMailed(doc: Doc): void {
  if (!doc.railLanded) return;
  const mailed = { connection: '', seq: 0, as: versionOf(doc), total: shownTotal(doc) };
  amend('docs', doc.id, { railLanded: [...doc.railLanded, mailed] });
}

/** What an invoice came to when it last reached the property manager, where that's another amount by now. */
export function outdatedTotal(doc: Doc): number | undefined {
  const total = doc.type === 'invoice' ? doc.railLanded?.at(-1)?.total : undefined;
  return total === undefined || toCents(total) === shownTotal(doc) ? undefined : total;
}
