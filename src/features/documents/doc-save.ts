/** The editor's save. It writes what the person changed onto the document as it is stored by now. */
import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { docTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import { freshId, withRecord } from '#core/records';
import type { Customer, Doc } from '#core/types';
import { logChanges, logLines } from '#data/change-log';
import { lists } from '#data/lists';
import { cName } from '#data/names';
import { K, save } from '#data/store';
import { sbDeleteRecord } from '#data/sync';
import { renderClients } from '#features/customers/customer-list';
import { setJobStatus } from '#features/jobs/job-status';
import { _pqDel } from '#features/photos/photo-queue';
import { geoStampDoc } from '#features/places/geocoding';
import { renderWeek } from '#features/schedule/schedule';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { generateApprovalToken } from './approvals';
import { draft } from './doc-draft';
import { editedDoc, matchMoney } from './doc-edits';
import { docFormFields } from './doc-fields';
import { flashUnpricedCrewLine } from './doc-lines';
import { renderDocs } from './doc-list';
import { moveJob, recordPayment } from './doc-payments';
import { _stampQuoteInvoiced, findDoc, markLinkedJobInvoiced } from './doc-record';
import { freshDoc } from './doc-start';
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

  // A line that was added and never filled in is nothing for the customer to see.
  const written = fields.items?.filter((line) => line.desc.trim() || toNumber(line.price));
  if (written?.length) fields.items = written;

  const { opened } = draft;
  const stored = opened && (findDoc(opened.id) ?? opened);
  const doc = opened && stored ? editedDoc(opened, stored, fields) : newRecord(fields);
  const isInvoice = doc.type === 'invoice';
  if (isInvoice) doc.depositRequired = false;
  doc.depositAmount = doc.depositRequired ? docTotal(doc) / 2 : 0;
  const missingPayment = matchMoney(doc, stored);
  if (!stored && !isInvoice) doc.approvalToken = generateApprovalToken(doc.id, doc);

  logChanges(stored && { ...BLANK, ...stored }, doc, LOGGED_FIELDS);
  if (stored) logLines(stored.items, doc.items, doc);
  lists.docs = withRecord(lists.docs, doc);
  if (isInvoice) _stampQuoteInvoiced(doc);
  save(K.docs, lists.docs);
  if (missingPayment) recordPayment(doc.id, missingPayment, 'other');
  else if (isInvoice) endJob(doc, stored);

  draft.opening.savedAs = doc.id;
  closeScreen('m-doc');
  renderDocs();
  renderWeek();
  if (doc.visitDate) guarded('place of the visit', () => geoStampDoc(doc.id));
  for (const { id, pending } of opened?.photos ?? []) {
    // Only the save takes a photo off its document: by now its bytes may have no use any more.
    if (pending) guarded('removed photo', () => _pqDel(id));
  }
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

/** An invoice ends the finished job that it is for; one that goes out ends any job. */
function endJob(invoice: Doc, before: Doc | null): void {
  const job = lists.jobs.find(({ id }) => id === invoice.jobId);
  if (!job) return;
  const wasPaid = before?.status === 'paid';
  if (invoice.status === 'paid') {
    if (!wasPaid) moveJob(job.id, true);
  } else if (job.status === 'done' || (wasPaid && job.status === 'paid')) {
    setJobStatus(job, 'invoiced');
  }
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
