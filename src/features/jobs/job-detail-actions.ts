/** What the owner can do with a job from its screen, in the order of the buttons. */
import { neverLeft } from '#core/document-figures';
import { guarded } from '#core/guard';
import { isOpen } from '#core/job-account';
import type { Doc, Job, JobStatus } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { find } from '#data/records';
import { maySave } from '#data/roles';
import { openJobDiary } from '#features/diary/diary';
import { checkAutoInvoice } from '#features/documents/auto-invoice';
import { newDoc } from '#features/documents/doc-editor';
import { invoiceFromJob } from '#features/documents/doc-lifecycle';
import { askAgain } from '#features/documents/job-billing';
import { emailWithPDF } from '#features/documents/send-document';
import { addExpenseFor } from '#features/expenses/expense-form';
import { openCompose } from '#features/inbox/composer';
import { offerToRemoveDrive } from '#features/travel/trip-logging';
import type { Action } from '#ui/action-bar';
import { ask } from '#ui/dialogs';
import { closeScreen } from '#ui/screens';
import { delJobSeries } from './job-deletion';
import { editJob } from './job-form';
import { setJobStatus } from './job-status';
import { viewSourceEmail } from './source-email';
import { unfinished } from './unfinished-jobs';

interface OpenJob {
  job: Job;
  /** Of its documents those to send, or the last ones that went out. */
  invoice: Doc | undefined;
  quote: Doc | undefined;
  /** Its next step is an invoice. */
  isDue?: boolean;
}

/** The form has opened by then. */
const DELETE_DELAY_MS = 100;
const INVOICE_DELAY_MS = 400;

export const JOB_ACTIONS: readonly Action<OpenJob>[] = [
  {
    label: 'Done',
    icon: 'check',
    look: 'gold',
    when: (open) => !is(open, 'done', 'invoiced', 'paid', 'finalised'),
    run: ({ job }) => quickJobStatus(job.id, 'done'),
  },
  {
    label: 'Re-open',
    when: (open) => is(open, 'done', 'invoiced'),
    run: ({ job }) => {
      quickJobStatus(job.id, 'confirmed');
      offerToRemoveDrive(job);
    },
  },
  {
    label: 'Confirm',
    when: (open) => is(open, 'pending'),
    run: ({ job }) => quickJobStatus(job.id, 'confirmed'),
  },
  {
    label: 'Quote',
    // Also once more, when its quote was left without being saved: the job still waits for it.
    when: (open) => is(open, 'pending', 'confirmed') || (is(open, 'quote-pending') && !open.quote),
    run: ({ job }) => {
      leave();
      quoteFromJob(job.id);
    },
  },
  {
    label: 'Invoice',
    look: ({ isDue }) => (isDue ? 'gold' : undefined),
    run: ({ job }) => invoiceFromJob(job.id),
  },
  {
    label: '+ Expense',
    when: () => maySave('exps'),
    run: ({ job }) => {
      leave();
      addExpenseFor('job', job.id);
    },
  },
  {
    label: 'Send Invoice',
    icon: 'mail',
    when: ({ invoice }) => !!invoice,
    run: ({ job, invoice }) => invoice && sendInvoice(job, invoice),
  },
  {
    label: 'Send Quote',
    icon: 'mail',
    when: ({ quote }) => !!quote,
    run: ({ quote }) => quote && emailWithPDF(quote.id),
  },
  { label: 'Diary', icon: 'clip', look: 'side', run: ({ job }) => openJobDiary(job.id) },
  {
    label: 'Del Series',
    icon: 'trash',
    look: 'side',
    when: ({ job }) => !!job.seriesId,
    run: ({ job }) => {
      leave();
      editJob(job.id);
      setTimeout(delJobSeries, DELETE_DELAY_MS);
    },
  },
  {
    label: 'Original Email',
    icon: 'mail',
    look: 'side',
    when: ({ job }) => !!job.sourceEmail,
    run: ({ job }) => viewSourceEmail(job.id),
  },
  {
    label: 'Edit',
    icon: 'edit',
    look: 'side dark',
    run: ({ job }) => {
      leave();
      editJob(job.id);
    },
  },
];

function is({ job }: OpenJob, ...statuses: JobStatus[]): boolean {
  return statuses.includes(job.status ?? 'pending');
}

/** The status buttons. */
function quickJobStatus(jobId: string, status: JobStatus): void {
  const job = find('jobs', jobId);
  if (!job) return;
  const changed = setJobStatus(job, status);
  askAgain(job, changed);
  if (status !== 'done' || job.status === 'done') return;
  // The invoice offer would lie behind this screen.
  closeScreen('m-jobd');
  setTimeout(() => guarded('invoice offer', () => checkAutoInvoice(changed)), INVOICE_DELAY_MS);
}

/** While some of the job is still to bill, somebody may mean an invoice for that. */
async function sendInvoice(job: Job, invoice: Doc): Promise<void> {
  const { id, number, status } = invoice;
  const mayMeanNext = status === 'paid' && isOpen(accountOf(job));
  const question = `${number} is paid. Send it${neverLeft(invoice) ? '' : ' again'}?`;
  if (!mayMeanNext || (await ask(question, { yes: 'Send' }))) await emailWithPDF(id);
}

/** Opens a new quote for a job, which waits for it once the quote is saved. */
function quoteFromJob(jobId: string): void {
  if (find('jobs', jobId)) newDoc('quote', jobId);
}

/** Writes to the job's customer; the message shows in the job's diary. */
export function emailCustomer(job: Job, address: string): void {
  leave();
  openCompose(address, '', job.id);
}

/** The next of several unfinished jobs must not open over the screen that follows. */
function leave(): void {
  unfinished._unfinishedQueue = [];
  closeScreen('m-jobd');
}
