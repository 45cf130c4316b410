/** What the owner can do with a document from its viewer, in the order of the buttons. */
import { isScheduledVisit } from '#core/days';
import type { Doc, DocStatus, Job } from '#core/types';
import { BIZ } from '#data/business';
import { maySave } from '#data/roles';
import { sendInvoiceToXero } from '#features/accounting/accounting-push';
import { openDocDiary } from '#features/diary/diary';
import { addExpenseFor } from '#features/expenses/expense-form';
import { openCompose } from '#features/inbox/composer';
import { viewJob } from '#features/jobs/job-detail';
import { viewSourceEmail } from '#features/jobs/source-email';
import { ttpAvailable } from '#features/payments/card-reader';
import { markPaid } from '#features/payments/invoice-payments';
import { openRecordPayment } from '#features/payments/payment-dialog';
import { tapToPay } from '#features/payments/tap-to-pay';
import { railJobForDoc } from '#features/rail/manager-reports';
import { railCreds } from '#features/rail/rail-connections';
import { logKmFromVisit } from '#features/travel/trip-logging';
import { isVisitKmTicked, kmLogged } from '#features/travel/trips';
import type { Action } from '#ui/action-bar';
import { closeScreen } from '#ui/screens';
import { invoiceOfQuote } from './quote-billing';
import { editDoc } from './doc-editor';
import { duplicateDoc, markApproved, markSent, toInvoice } from './doc-lifecycle';
import { previewInApp } from './doc-preview';
import { recipientOf } from './doc-recipient';
import { scheduleFromQuote, scheduleQuoteNow } from './schedule-approved';
import { emailWithPDF, isLeaving } from './send-document';

interface OpenDoc {
  doc: Doc;
  /** The job that the document is linked to, while that exists. */
  job: Job | undefined;
}

export const DOC_ACTIONS: readonly Action<OpenDoc>[] = [
  {
    label: 'Tap to Pay',
    icon: 'mobile',
    when: (open) => isUnpaid(open) && ttpAvailable() && BIZ.stripeChargesEnabled,
    run: ({ doc }) => tapToPay(doc.id),
  },
  { label: 'Record payment', when: isUnpaid, run: ({ doc }) => openRecordPayment(doc.id) },
  { label: 'Mark Paid', when: isUnpaid, run: ({ doc }) => markPaid(doc.id) },
  {
    label: 'Mark Sent',
    when: ({ doc }) => (doc.status ?? 'draft') === 'draft',
    run: ({ doc }) => markSent(doc.id),
  },
  {
    label: 'Approved',
    icon: 'check',
    when: ({ doc }) => isQuote(doc, 'sent') && !invoiceOfQuote(doc),
    run: ({ doc }) => markApproved(doc.id),
  },
  {
    label: 'Schedule Job',
    icon: 'cal',
    look: 'green',
    when: ({ doc, job }) => isQuote(doc, 'approved') && (!job || job.status === 'quote-pending'),
    run: ({ doc }) => scheduleQuoteNow(doc.id),
  },
  {
    label: 'View Job',
    icon: 'cal',
    when: ({ doc, job }) => doc.type === 'quote' && !!job,
    run: ({ doc }) => {
      closeScreen('m-docd');
      viewJob(doc.jobId ?? '');
    },
  },
  {
    label: 'Schedule',
    icon: 'cal',
    when: (open) => isOpenQuote(open) && !open.job,
    run: ({ doc }) => scheduleFromQuote(doc.id),
  },
  { label: 'Invoice', when: isOpenQuote, run: ({ doc }) => toInvoice(doc.id) },
  {
    label: sendLabel,
    icon: 'mail',
    look: 'gold',
    busy: ({ doc }) => isLeaving(doc.id),
    run: ({ doc }) => emailWithPDF(doc.id),
  },
  { label: 'Preview', icon: 'eye', look: 'side', run: ({ doc }) => previewInApp(doc.id) },
  { label: 'Duplicate', icon: 'copy', look: 'side', run: ({ doc }) => duplicateDoc(doc.id) },
  {
    label: 'Message',
    icon: 'mail',
    look: 'side',
    run: ({ doc }) => {
      closeScreen('m-docd');
      openCompose(recipientOf(doc), '', doc.jobId, doc.id);
    },
  },
  {
    label: '+ Expense',
    icon: 'receipt',
    look: 'side',
    when: ({ doc }) => doc.status !== 'paid' && doc.status !== 'void' && maySave('exps'),
    run: ({ doc }) => {
      closeScreen('m-docd');
      addExpenseFor('doc', doc.id);
    },
  },
  {
    label: '+ Log KM',
    icon: 'car',
    look: 'side',
    when: ({ doc }) => kmLogged() && isVisitToLog(doc),
    run: ({ doc }) => logKmFromVisit(doc.id),
  },
  { label: 'Diary', icon: 'clip', look: 'side', run: ({ doc }) => openDocDiary(doc.id) },
  {
    label: ({ doc }) => (doc.xeroInvoiceId ? 'In Xero' : 'Send to Xero'),
    icon: ({ doc }) => (doc.xeroInvoiceId ? 'check' : 'outside'),
    look: 'side',
    when: ({ doc }) => doc.type === 'invoice',
    run: ({ doc }) => sendInvoiceToXero(doc.id),
  },
  {
    label: 'Original Email',
    icon: 'mail',
    look: 'side',
    when: ({ doc }) => !!doc.sourceEmail,
    run: ({ doc }) => viewSourceEmail(doc.id),
  },
  {
    label: 'Edit',
    icon: 'edit',
    look: 'side dark',
    run: ({ doc }) => {
      closeScreen('m-docd');
      editDoc(doc.id);
    },
  },
];

function isUnpaid({ doc }: OpenDoc): boolean {
  return doc.type === 'invoice' && doc.status !== 'paid';
}

function isQuote(doc: Doc, status: DocStatus): boolean {
  return doc.type === 'quote' && doc.status === status;
}

/** Once its quote is sent, a visit has left the Schedule with its KM button. */
function isVisitToLog(doc: Doc): boolean {
  const { id, type, siteAddress, visitDate } = doc;
  if (type !== 'quote' || !siteAddress || !visitDate || isScheduledVisit(doc)) return false;
  return !isVisitKmTicked(id, visitDate);
}

/** A quote that the customer hasn't approved. */
function isOpenQuote({ doc }: OpenDoc): boolean {
  return doc.type === 'quote' && doc.status !== 'approved';
}

/** Invoices of a property manager's job go to the agency, not by e-mail. */
function sendLabel({ doc }: OpenDoc): string {
  if (doc.type !== 'invoice') return 'Email Quote';
  return railJobForDoc(doc) ? `Send Invoice to ${railCreds()?.name || 'PM'}` : 'Email Invoice';
}
