/** Between the document form's controls and the fields of a document. */
import { hasGst } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc, DocStatus, DocType, Draft } from '#core/types';
import { fillTexts, readTexts } from '#ui/form-texts';
import { control } from '#ui/paint';
import { draft } from './doc-draft';
import { isChosenAddress } from './doc-recipient';

const TEXTS = {
  customerName: 'd-cname',
  custEmail: 'd-cemail',
  phone: 'd-cphone',
  ccEmail: 'd-ccemail',
  siteAddress: 'd-addr',
  siteContact: 'd-scontact',
  description: 'd-desc',
  notes: 'd-notes',
} as const;

const STATUSES: Record<string, string> = { draft: 'Draft', sent: 'Sent', paid: 'Paid' };

/** The site visit's lengths, as every form offers them. */
const VISIT_LENGTHS = ['30 min', '1 hr', '1.5 hr', '2 hr', '3 hr', '4 hr', '6 hr', '8 hr'];

/** Shows a document's fields; the customer list and the working copy are the editor's. */
export function fillDocForm(doc: Partial<Doc>): void {
  fillTexts(TEXTS, doc);
  control('d-type').value = doc.type === 'invoice' ? 'invoice' : 'quote';
  control('d-date').value = doc.date ?? '';
  control('d-jobid').value = doc.jobId ?? '';
  control('d-gst').value = hasGst(doc) ? '10' : '0';
  control('d-visit').value = doc.visitDate ?? '';
  control('d-visit-time').value = doc.visitTime ?? '';
  control('d-paid').value = String(doc.amountPaid || '');
  control('d-deposit-req').checked = Boolean(doc.depositRequired);
  // A quote that becomes an invoice in the form starts as a draft.
  const status = (doc.type === 'invoice' && doc.status) || 'draft';
  offerChoices('d-status', Object.entries(STATUSES), status);
  const lengths = VISIT_LENGTHS.map((length) => [length, length]);
  offerChoices('d-visit-duration', lengths, doc.visitDuration || '1 hr');
}

/** A value that the list lacks, such as a void invoice's, is offered as it is: it must survive. */
function offerChoices(id: string, choices: string[][], chosen: string): void {
  const known = choices.some(([value]) => value === chosen);
  const all = known ? choices : [...choices, [chosen, chosen]];
  control(id).replaceChildren(...all.map(([value, label]) => new Option(label, value)));
  control(id).value = chosen;
}

/** What the form says by now, as a document holds it. A quote has no status and payment there. */
export function docFormFields(): Draft<Partial<Doc>> & { type: DocType } {
  const type = control('d-type').value as DocType;
  const ofType: Draft<Partial<Doc>> =
    type === 'invoice'
      ? {
          status: control('d-status').value as DocStatus,
          amountPaid: Math.max(0, toNumber(control('d-paid').value)),
        }
      : {
          visitDate: control('d-visit').value,
          visitTime: control('d-visit-time').value,
          visitDuration: control('d-visit-duration').value,
          depositRequired: control('d-deposit-req').checked,
        };
  const customerId = control('d-cust').value || null;
  const texts = readTexts(TEXTS);
  return {
    type,
    date: control('d-date').value,
    customerId,
    jobId: control('d-jobid').value || null,
    gst: control('d-gst').value,
    ...texts,
    custEmailTyped: isChosenAddress({ ...texts, customerId }, draft.address),
    items: structuredClone(draft.lineItems),
    photos: [...draft._docPhotos],
    bundle: draft._docBundle,
    scope: draft._docScope.trim(),
    sourceEmail: draft._docSourceEmail,
    ...ofType,
  };
}
