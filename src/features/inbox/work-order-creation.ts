/** Makes a quote, a site visit or a job of a work order. */
import { fmtShort, fmtTime, todayStr } from '#core/days';
import { lined } from '#core/text';
import type { WorkOrderPrefill } from '#core/work-order';
import { draft } from '#features/documents/doc-draft';
import { type DocPrefill, newDoc } from '#features/documents/doc-editor';
import { jobDraft } from '#features/jobs/job-draft';
import { type JobPrefill, newJob } from '#features/jobs/job-form';
import { _slotDurLabel } from '#features/slots/slot-times';
import { openGoQuoteSlotPicker } from '#features/slots/visit-when';
import { formToast, toast } from '#ui/message-bar';
import { _contactLine } from './client-match';
import { parseScanDate, shownDue } from './due-dates';

/** `goquote` books a look at the work before it is priced. */
export type Destination = 'goquote' | 'quote' | 'job';

export interface OrderInHand {
  /** The id of a forwarded one. */
  readonly id?: string;
  readonly prefill: Readonly<WorkOrderPrefill>;
  /** Puts the order away. */
  readonly used: () => void;
}

const USUAL_TERMS = 'Payment within 7 days. EFT preferred.';

/** The open form that an order went into: whoever goes back from it still has the order. */
let filled: { form: { savedAs: string }; used: () => void } | null = null;

export function jobFromEmail(order: OrderInHand, destination: Destination): void {
  const { prefill } = order;
  const { dueDate, from, address } = prefill;
  const day = parseScanDate(dueDate);
  if (destination === 'goquote') {
    openGoQuoteSlotPicker(day, from, address, (date, time, minutes) => {
      const visit = { visitDate: date, visitTime: time, visitDuration: _slotDurLabel(minutes) };
      newDoc('quote', null, { ...quotePrefill(prefill, destination), ...visit });
      fill(draft.opening, order);
      formToast(`${fmtShort(date)} ${fmtTime(time)} — save to book it`);
    });
    return;
  }
  if (destination === 'quote') {
    newDoc('quote', null, quotePrefill(prefill, destination));
    fill(draft.opening, order);
  } else {
    newJob(day || todayStr(), jobPrefill(prefill));
    fill(jobDraft.opened, order);
  }
  toast('Pre-filled from email');
}

function fill(form: typeof draft.opening, { id = '', used }: OrderInHand): void {
  form.madeFrom = id;
  filled = { form, used };
}

/** An order has had its use once what was made of it is saved. */
export function putUsedOrderAway(): void {
  if (!filled?.form.savedAs) return;
  const { used } = filled;
  filled = null;
  used();
}

function quotePrefill(prefill: Readonly<WorkOrderPrefill>, destination: Destination): DocPrefill {
  return {
    ...whoAndWhere(prefill),
    description: prefill.jobType,
    notes: notesFor(prefill, destination) || USUAL_TERMS,
  };
}

function jobPrefill(prefill: Readonly<WorkOrderPrefill>): JobPrefill {
  return {
    ...whoAndWhere(prefill),
    type: prefill.jobType,
    phone: isOnSite(prefill) ? '' : prefill.phone,
    notes: notesFor(prefill, 'job'),
  };
}

/** The tenant's number stands with their name. As the customer's they'd get the agency's invoices. */
function isOnSite({ siteContact, phone }: Readonly<WorkOrderPrefill>): boolean {
  return _contactLine(siteContact, phone) === siteContact;
}

function whoAndWhere(prefill: Readonly<WorkOrderPrefill>) {
  const { from, customerId, custEmail, clientPhone, clientAddress } = prefill;
  const { address, siteContact, senderEmail, sourceEmail } = prefill;
  return {
    customerName: from,
    customerId,
    custEmail,
    clientPhone,
    clientAddress,
    address,
    siteContact,
    senderEmail,
    sourceEmail,
  };
}

/** What has no field of its own in the form. */
function notesFor(
  { dueDate, phone, notes }: Readonly<WorkOrderPrefill>,
  destination: Destination,
): string {
  // 'ASAP' is no day that the work could be booked on.
  const isBookedForIt = destination !== 'quote' && parseScanDate(dueDate) !== '';
  return lined(
    dueDate && !isBookedForIt && `Due: ${shownDue(dueDate)}`,
    phone && destination !== 'job' && `Contact phone: ${phone}`,
    notes,
  ).trim();
}
