/** Opens the quote and invoice form, empty, filled or on a saved document. */
import { fmtShort, todayStr } from '#core/days';
import { draftOf } from '#core/record-versions';
import { TRADE_SCOPES } from '#core/trades';
import type { Customer, Doc, DocType, Job } from '#core/types';
import { BIZ } from '#data/business';
import { cName } from '#data/names';
import { find } from '#data/records';
import { coachAnchor } from '#features/coach/coach-marks';
import { fillCustDD } from '#features/customers/customer-book';
import { matchPrefillCustomer, readAddress } from '#features/customers/prefill-matching';
import { syncDocClientBtn } from '#features/records/customer-pickers';
import { _rpSetSelect } from '#features/records/record-picker';
import { resetVisitWhen } from '#features/slots/visit-when';
import { flashField } from '#ui/flash-field';
import { control, element } from '#ui/paint';
import { openScreen } from '#ui/screens';
import { setupAutocomplete } from '#ui/type-ahead';
import { _toggleSaveClientRow } from './doc-customer';
import { draft, isStillOpen } from './doc-draft';
import { docFormFields, fillDocForm } from './doc-fields';
import { renderBundleToggle } from './doc-form-look';
import { emptyLine, flashUnpricedCrewLine, renderLI } from './doc-lines';
import { renderDocPhotoPreview } from './doc-photos';
import { shownAddress } from './doc-recipient';
import { notesFor } from './doc-start';
import { resetScopeButton } from './doc-wording';

/** What a new document may start with: from a work order, a voice request or a job. */
export interface DocPrefill {
  customerId?: string;
  customerName?: string;
  custEmail?: string;
  senderEmail?: string;
  clientPhone?: string;
  clientAddress?: string;
  address?: string;
  siteContact?: string;
  description?: string;
  notes?: string;
  visitDate?: string;
  visitTime?: string;
  visitDuration?: string;
  sourceEmail?: string;
}

/** The form has slid in by then. */
const COACH_DELAY_MS = 450;

export function newDoc(
  type: DocType = 'quote',
  jobId?: string | null,
  prefill: DocPrefill = {},
): void {
  const job = find('jobs', jobId);
  const { customerName, address, description } = prefill;
  const isFilled = Boolean(customerName || address || description);
  openForm(
    {
      type,
      date: todayStr(),
      gst: BIZ.gstRegistered ? '10' : '0',
      notes: notesFor(job, prefill.notes || undefined),
      visitDate: prefill.visitDate,
      visitTime: prefill.visitTime,
      visitDuration: prefill.visitDuration,
      jobId,
      items: [emptyLine()],
      ...(job
        ? fieldsOfJob(job)
        : {
            customerName,
            custEmail: readAddress(prefill.custEmail, prefill.senderEmail),
            phone: prefill.clientPhone,
            siteAddress: address,
            siteContact: prefill.siteContact,
            description,
            sourceEmail: prefill.sourceEmail,
          }),
    },
    prefill.clientAddress,
  );
  const customer = !jobId && isFilled ? matchPrefillCustomer(prefill) : null;
  if (customer) showCustomer(customer);
  if (!jobId && !isFilled) {
    const { opening } = draft;
    setTimeout(() => isStillOpen(opening) && showClientHint(), COACH_DELAY_MS);
  }
}

function fieldsOfJob(job: Job): Partial<Doc> {
  const days =
    job.ongoing && job.dateTo ? ` — ${fmtShort(job.date)} to ${fmtShort(job.dateTo)}` : '';
  return {
    customerId: job.customerId,
    customerName: job.customerName || (cName(job.customerId) ?? ''),
    custEmail: shownAddress(job),
    custEmailTyped: job.custEmailTyped,
    phone: job.phone,
    siteAddress: job.address,
    siteContact: job.siteContact,
    description: (job.type ?? '') + days,
    photos: job.photos,
    sourceEmail: job.sourceEmail,
  };
}

/** The customer's own details count for more than a work order's; its site stays. */
function showCustomer({ id, name, email }: Customer): void {
  _rpSetSelect('d-cust', id);
  control('d-cname').value = name;
  control('d-cemail').value = readAddress(email, control('d-cemail').value);
  syncDocClientBtn();
}

function showClientHint(): void {
  coachAnchor(
    'b2_client',
    '#d-cust-btn',
    'Pick a saved client to reuse their details — or add a new one. Saving a client now means they auto-fill on every job after.',
  );
}

/** The quick-add menu's site visit: a quote that starts with a look at the job. */
export function newVisitQuote(): void {
  newDoc('quote');
  flashField('d-visit-btn');
}

export function editDoc(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) return;
  const customer = find('custs', doc.customerId);
  const shown = { phone: doc.phone || customer?.phone, custEmail: shownAddress(doc) };
  openForm({ ...doc, ...shown }, customer?.address, doc);
  flashUnpricedCrewLine();
}

/** Every opening replaces the whole working copy. */
function openForm(doc: Partial<Doc>, clientAddress = '', saved: Doc | null = null): void {
  const { items = [], photos = [] } = draftOf({ id: '', ...doc });
  Object.assign(draft, {
    editDocId: saved?.id ?? null,
    // A line that came from elsewhere may lack its text.
    lineItems: items.map((line) => ({ ...line, desc: String(line.desc ?? '') })),
    pieces: undefined,
    _docPhotos: photos,
    _docBundle: Boolean(doc.bundle),
    _docScope: doc.scope ?? '',
    _docSourceEmail: doc.sourceEmail ?? '',
    address: { custEmail: doc.custEmail, custEmailTyped: doc.custEmailTyped },
    opened: null,
    opening: { madeFrom: '', savedAs: '' },
  } satisfies typeof draft);
  fillDocForm(doc);
  fillCustDD('d-cust', doc.customerId);
  if (saved) draft.opened = { ...saved, ...docFormFields() };
  control('d-caddr').value = clientAddress;
  control('d-saveclient').checked = false;
  element('d-delete').hidden = !saved;
  setupAutocomplete('d-desc', 'd-desc-ac', { items: () => TRADE_SCOPES[BIZ.trade] ?? [] });
  resetVisitWhen();
  syncDocClientBtn();
  _toggleSaveClientRow();
  resetScopeButton();
  renderBundleToggle();
  renderDocPhotoPreview();
  renderLI();
  openScreen('m-doc');
}
