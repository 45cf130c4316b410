/** The editor's save. It writes what the person changed onto the document as it is stored by now. */
import { fmtDate, todayStr } from '#core/days';
import { billsPart } from '#core/billed-amounts';
import { depositOf } from '#core/document-figures';
import { guarded } from '#core/guard';
import { noteOf } from '#core/job-account';
import { unbilledStatus } from '#core/job-statuses';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { draftOf } from '#core/record-versions';
import { freshId } from '#core/records';
import { paragraphs } from '#core/text';
import type { BilledPiece, Doc, Draft } from '#core/types';
import { logChanges, logLines } from '#data/change-log';
import { lists } from '#data/lists';
import { accountOf } from '#data/job-accounts';
import { cName } from '#data/names';
import { change, find, put, putShared, remove } from '#data/records';
import { amendJobStatus } from '#features/jobs/job-status';
import { recordPayment } from '#features/payments/invoice-payments';
import { _pqDel } from '#features/photos/photo-queue';
import { geoStampDoc } from '#features/places/geocoding';
import { ask, tell } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { _stampQuoteInvoiced, piecesOfQuote } from './quote-billing';
import { tellDearerInvoice, worthOf } from './cheaper-work';
import { generateApprovalToken } from './customer-links';
import { draft } from './doc-draft';
import { editedDoc } from './doc-edits';
import { docFormFields } from './doc-fields';
import { flashUnpricedCrewLine } from './doc-lines';
import { forgottenCharges, matchApproval, matchMoney } from './doc-money';
import { previewInApp } from './doc-preview';
import { freshDoc } from './doc-start';
import { viewDoc } from './doc-viewer';
import { mayAddGst } from './invoice-gst';
import { billAgain, endBilledJob } from './job-billing';
import { shouldSeeMissing } from './missing-details';
import { emailWithPDF, tellSent } from './send-document';
import { forgottenPayments, goesWith } from './what-goes-with';

/** The fields whose changes the history shows; the lines have entries of their own. */
const LOGGED_FIELDS = [
  'status',
  'date',
  'dueDate',
  'customerName',
  'siteAddress',
  'gst',
  'notes',
  'amountPaid',
  'depositRequired',
  'depositAmount',
  'description',
];

/** What a document holds where nothing was written yet; older ones may lack it. */
const BLANK = {
  amountPaid: 0,
  depositRequired: false,
  depositAmount: 0,
  visitDate: '',
  visitTime: '',
  visitDuration: '1 hr',
  visitNotes: '',
} satisfies Partial<Doc>;

type FormFields = ReturnType<typeof docFormFields>;

export function saveDoc(): void {
  onceAgreed(commit);
}

export function saveAndSendDoc(): void {
  if (flashUnpricedCrewLine()) return;
  onceAgreed(() => {
    const doc = find('docs', commit());
    if (!doc) return;
    if (shouldSeeMissing(doc)) previewInApp(doc.id);
    else void emailWithPDF(doc.id);
  });
}

export function saveAndPreviewDoc(): void {
  onceAgreed(() => {
    const docId = commit();
    if (docId) viewDoc(docId);
  });
}

/** Whoever makes a quote of an invoice has to know first what that forgets. */
function onceAgreed(save: () => void): void {
  const stored = find('docs', draft.opened?.id);
  const lost = stored && control('d-type').value === 'quote' && forgottenPayments(stored);
  if (!lost) {
    save();
    return;
  }
  const question = paragraphs(`Make a quote of ${stored.number}?`, lost);
  void ask(question, { yes: 'Make a quote', danger: true }).then((agreed) => agreed && save());
}

/** Stores what the form says and closes it; answers the document's id, null when a name is missing. */
function commit(): string | null {
  const fields = docFormFields();
  fields.customerName ||= cName(fields.customerId) ?? '';
  if (!fields.customerName && !fields.customerId) {
    toast('Customer name required');
    flashField('d-cname');
    return null;
  }
  if (!fields.customerId && control('d-saveclient').checked) {
    Object.assign(fields, { customerId: saveCustomer(fields), custEmailTyped: false });
  }
  // A line that was added and never filled in is nothing for the customer to see.
  const written = fields.items?.filter((line) => line.desc.trim() || toNumber(line.price));
  if (written?.length) fields.items = written;

  const { opened } = draft;
  const stored = opened && (find('docs', opened.id) ?? opened);
  const edited: Draft<Doc> =
    opened && stored ? editedDoc(opened, stored, fields) : newRecord(fields);
  const isInvoice = edited.type === 'invoice';
  const wasInvoice = stored?.type === 'invoice';
  if (isInvoice && !wasInvoice) edited.pieces = [...(draft.pieces ?? workOf(edited, stored))];
  if (isInvoice) edited.depositRequired = false;
  if (!mayAddGst(edited.type, stored)) edited.gst = '0';
  edited.depositAmount = depositOf(edited);
  const missingPayment = matchMoney(edited, stored);
  matchApproval(edited, stored);
  if (!stored && !isInvoice) edited.approvalToken = generateApprovalToken(edited.id, edited);

  const doc = logged(stored, edited);
  const worth = worthOf(doc.jobId);
  // Somebody else may be making a quote of the same order: it's one.
  if (!stored && draft.opening.madeFrom) putShared('docs', doc);
  else put('docs', doc);
  draft.opening.savedAs = doc.id;
  closeScreen('m-doc');
  followUp(doc, stored, missingPayment);
  // What an invoice comes to is no news for whoever has just written it.
  if (!isInvoice) tellDearerInvoice(doc.jobId, worth);
  for (const { id, pending } of opened?.photos ?? []) {
    // Only the save takes a photo off its document: by now its bytes may have no use any more.
    if (pending) guarded('removed photo', () => _pqDel(id));
  }
  return doc.id;
}

/** Nothing that follows can undo the save. */
function followUp(doc: Doc, before: Doc | null, missingPayment: number): void {
  const isInvoice = doc.type === 'invoice';
  if (isInvoice) guarded('invoiced quotes', () => _stampQuoteInvoiced(doc));
  else if (before?.type === 'invoice') guarded('freed work', () => freeWork(doc));
  if (isInvoice && before) guarded('work that is still ahead', () => leaveWork(doc, before));
  if (missingPayment) recordPayment(doc.id, missingPayment, 'other');
  else if (isInvoice) guarded('invoiced job', () => endJob(doc, before));
  else if (!before) guarded('job of the quote', () => awaitQuote(doc));
  for (const { date, amount } of forgottenCharges(doc, before)) {
    const charge = `the card payment of ${dollars(-toNumber(amount))} from ${fmtDate(date)}`;
    void tell(`${doc.number} doesn’t count ${charge} any more. Your customer was still charged.`);
  }
  if (before?.sentAt && before.sentAt !== draft.opened?.sentAt) tellSent(doc, before);
  if (doc.visitDate) guarded('place of the visit', () => geoStampDoc(doc.id));
}

function newRecord(fields: FormFields): Draft<Doc> {
  const date = fields.date || todayStr();
  const { madeFrom } = draft.opening;
  const id = `${madeFrom}_${fields.type}`;
  return draftOf<Doc>({
    ...freshDoc(fields.type, 0, date),
    ...(madeFrom && !find('docs', id) && { id }),
    ...BLANK,
    ...fields,
    date,
  });
}

function logged(before: Doc | null, doc: Doc): Doc {
  const changed = logChanges(before && { ...BLANK, ...before }, doc, LOGGED_FIELDS);
  return before ? logLines(before.items, doc.items, changed) : changed;
}

/**
 * Written by hand for a job, an invoice holds all that the job has by then. A quote that becomes one in the
 * form holds its own work.
 */
function workOf({ jobId }: Doc, quote: Doc | null): BilledPiece[] {
  if (quote) return piecesOfQuote(quote);
  const job = find('jobs', jobId);
  if (!job) return [];
  const account = accountOf(job);
  return noteOf(
    job,
    account,
    account.pieces.filter(({ invoices }) => !invoices.length),
  );
}

/** A booked job that gets its price by quote after all waits for the customer's answer. */
function awaitQuote({ id, jobId }: Doc): void {
  const job = find('jobs', jobId);
  if (!job || !['pending', 'confirmed'].includes(job.status ?? 'pending')) return;
  const { pieces } = accountOf(job);
  const isPriced = pieces.some((piece) => piece.id === job.id || (piece.quote && piece.id !== id));
  if (!isPriced) amendJobStatus(job, 'quote-pending');
}

/** An invoice that went out before the work had ended its job. Lowered to a part, it doesn't any more. */
function leaveWork(invoice: Doc, before: Doc): void {
  const job = find('jobs', invoice.jobId);
  const isLowered = billsPart(invoice) && !billsPart(before);
  if (isLowered && job?.status === 'invoiced' && !job.doneAt) {
    amendJobStatus(job, unbilledStatus(job));
  }
}

/** An invoice ends the finished job that it is for; one that goes out ends any job. */
function endJob({ jobId, status }: Doc, before: Doc | null): void {
  const job = find('jobs', jobId);
  const isOver = job?.status === 'done' || job?.status === 'paid';
  // A job that was opened again since stays open when its invoice is only edited.
  const goesOut = status !== 'draft' && status !== before?.status;
  if (isOver || goesOut) endBilledJob(jobId);
}

function saveCustomer({ customerName = '', phone, custEmail }: FormFields): string {
  const id = freshId('c_');
  put('custs', {
    id,
    name: customerName,
    type: '',
    phone,
    email: custEmail,
    address: control('d-caddr').value.trim(),
    custTaxNo: '',
    notes: '',
  });
  return id;
}

export async function delDoc(): Promise<void> {
  const id = draft.editDocId;
  const shown = find('docs', id);
  const question = paragraphs('Delete this document?', shown && goesWith(shown));
  if (!id || !(await ask(question, { yes: 'Delete', danger: true }))) return;
  const doc = find('docs', id);
  remove('docs', id);
  if (doc?.type === 'invoice') freeWork(doc);
  closeScreen('m-doc');
}

/** What an invoice billed can be billed again; the field stays, as a sign that it was before. */
function freeWork({ id, jobId }: Doc): void {
  for (const quote of lists.docs.filter(({ invoicedId }) => invoicedId === id)) {
    change('docs', quote.id, { invoicedId: '' });
  }
  guarded('job without its invoice', () => billAgain(jobId, id));
}
