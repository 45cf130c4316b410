/** The editor's save. It writes what the person changed onto the document as it is stored by now. */
import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { docTotal, isSettled } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { editedList, editedRecord, freshId, withRecord } from '#core/records';
import type { Customer, Doc, LineItem } from '#core/types';
import { lists } from '#data/lists';
import { cName } from '#data/names';
import { K, logChanges, logLines, save } from '#data/store';
import { sbDeleteRecord } from '#data/sync';
import { renderClients } from '#features/customers/customer-list';
import { setJobStatus } from '#features/jobs/job-status';
import { geoStampDoc } from '#features/places/geocoding';
import { renderWeek } from '#features/schedule/schedule';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { generateApprovalToken } from './approvals';
import { draft } from './doc-draft';
import { docFormFields } from './doc-fields';
import { flashUnpricedCrewLine } from './doc-lines';
import { renderDocs } from './doc-list';
import { recordPayment } from './doc-payments';
import { _stampQuoteInvoiced, markLinkedJobInvoiced } from './doc-record';
import { dueDateFor, freshDoc } from './doc-start';
import { viewDoc } from './doc-viewer';
import { emailWithPDF } from './send-document';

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
  commit();
}

export function saveAndSendDoc(): void {
  if (flashUnpricedCrewLine()) return;
  const docId = commit();
  if (docId) void emailWithPDF(docId);
}

export function saveAndPreviewDoc(): void {
  const docId = commit();
  if (docId) viewDoc(docId);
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
    fields.customerId = saveCustomer(fields);
  }

  const stored = lists.docs.find(({ id }) => id === draft.editDocId) ?? draft.opened;
  const doc = draft.opened && stored ? editedDoc(draft.opened, stored, fields) : newRecord(fields);
  const isInvoice = doc.type === 'invoice';
  // The other type's form has no control for it.
  if (isInvoice) doc.depositRequired = false;
  else doc.amountPaid = 0;
  doc.depositAmount = doc.depositRequired ? docTotal(doc) / 2 : 0;
  if (!stored && !isInvoice) doc.approvalToken = generateApprovalToken(doc.id, doc);

  // Set to Paid by hand: what is missing is a payment like any other, so it is recorded as one.
  const isNewlyPaid = isInvoice && doc.status === 'paid' && stored?.status !== 'paid';
  const missing = isNewlyPaid ? toCents(docTotal(doc) - toNumber(doc.amountPaid)) : 0;
  if (missing > 0) doc.status = stored?.status ?? 'draft';

  logChanges(stored && { ...BLANK, ...stored }, doc, LOGGED_FIELDS);
  if (stored) logLines(stored.items, doc.items, doc);
  lists.docs = withRecord(lists.docs, doc);
  if (isInvoice) _stampQuoteInvoiced(doc);
  save(K.docs, lists.docs);
  if (missing > 0) recordPayment(doc.id, missing, 'other');
  else if (isInvoice) endJob(doc, stored);

  closeScreen('m-doc');
  renderDocs();
  renderWeek();
  if (doc.visitDate) guarded('place of the visit', () => geoStampDoc(doc.id));
  return doc.id;
}

function newRecord(fields: FormFields): Doc {
  const date = fields.date || todayStr();
  return {
    ...freshDoc(fields.type, 0, date),
    ...BLANK,
    ...fields,
    date,
  };
}

/** What the person changed, on the document as it is stored by now. */
function editedDoc(opened: Doc, stored: Doc, fields: FormFields): Doc {
  const doc = editedRecord(lists.docs, opened, opened, fields);
  doc.items = editedLines(opened.items, fields.items, stored.items);
  doc.photos = editedList(
    stored.photos ?? [],
    opened.photos ?? [],
    fields.photos ?? [],
    ({ id }) => id,
  );
  doc.date ||= stored.date;
  doc.dueDate ||= dueDateFor(doc.date ?? '');
  if (doc.type !== 'invoice') return doc;

  if (doc.status === 'approved') doc.status = 'draft';
  const isPaidMeanwhile = stored.status === 'paid' && opened.status !== 'paid';
  if (isPaidMeanwhile || toNumber(stored.amountPaid) !== toNumber(opened.amountPaid)) {
    // A payment that came in while the form was open stands.
    doc.amountPaid = stored.amountPaid;
    if (isPaidMeanwhile) doc.status = 'paid';
  } else if (doc.status === 'paid' && stored.status === 'paid') {
    // Somebody corrected a payment downwards: the invoice owes again.
    const isCorrected = toNumber(doc.amountPaid) < toNumber(stored.amountPaid);
    if (isCorrected && !isSettled(toNumber(doc.amountPaid), docTotal(doc))) doc.status = 'sent';
  }
  return doc;
}

/**
 * The lines in the form's order. What the person left alone follows the stored line, and lines that
 * reached the document since the form opened join at the end.
 */
function editedLines(
  opened: LineItem[] = [],
  form: LineItem[] = [],
  stored: LineItem[] = [],
): LineItem[] {
  const before = linesByName(opened);
  const now = linesByName(stored);
  const kept = [...linesByName(form)].flatMap(([name, line]) => {
    const isUntouched = JSON.stringify(line) === JSON.stringify(before.get(name));
    return (isUntouched ? now.get(name) : line) ?? [];
  });
  const arrived = [...now].filter(([name]) => !before.has(name)).map(([, line]) => line);
  return [...kept, ...arrived];
}

/** Lines have no id: those that share a name are told apart by their order. */
function linesByName(lines: readonly LineItem[]): Map<string, LineItem> {
  const named = new Map<string, LineItem>();
  for (const line of lines) {
    const { fromExpense, _crew, desc } = line;
    let name = String(fromExpense || _crew || desc || '')
      .trim()
      .toLowerCase();
    while (named.has(name)) name += '+';
    named.set(name, line);
  }
  return named;
}

/** An invoice ends the finished job that it is for; one that goes out ends any job. */
function endJob(invoice: Doc, before: Doc | null): void {
  const job = lists.jobs.find(({ id }) => id === invoice.jobId);
  if (!job || invoice.status === 'paid') return;
  if (job.status === 'done') setJobStatus(job, 'invoiced');
  // A job that was opened again since stays open when its invoice is only edited.
  else if (before?.status !== 'sent') markLinkedJobInvoiced(invoice);
}

function saveCustomer({ customerName = '', phone, custEmail }: FormFields): string {
  const customer: Customer = {
    id: freshId('c_', lists.custs),
    name: customerName,
    type: '',
    phone,
    email: custEmail,
    address: control('d-caddr').value.trim(),
    custTaxNo: '',
    notes: '',
  };
  lists.custs = [...lists.custs, customer];
  save(K.cust, lists.custs);
  renderClients();
  return customer.id;
}

export async function delDoc(): Promise<void> {
  const id = draft.editDocId;
  if (!id || !(await ask('Delete this document?', { yes: 'Delete', danger: true }))) return;
  lists.docs = lists.docs.filter((doc) => doc.id !== id);
  save(K.docs, lists.docs);
  sbDeleteRecord(K.docs, id);
  closeScreen('m-doc');
  renderDocs();
  renderWeek();
}
