/*
 * Does the work that follows from a pull: one entry point reacts to the lists that were replaced,
 * another to expenses that were lost, and a third runs once the pull is applied. They share one
 * flag, which arriving rows set and the applied pull clears as it starts the repairs, so pulls
 * without new rows don't scan the records again. The repairs then run in the background, one after
 * another with pauses, while recurring expenses and the notices go ahead. Nearly every step goes
 * through `guarded` under a label of its own.
 */
import { guarded } from '#core/guard';
import type { Expense } from '#core/types';
import { wait } from '#core/waits';
import type { Replaced } from '#data/pull';
import { settingsAfterPull } from '#data/settings-store';
import { bringMessages } from '#features/crew/crew-thread';
import { backUpDaily } from '#features/backup/backup-area';
import { approvalsPulled } from '#features/documents/approvals';
import {
  backfillInvoiceScope,
  backfillQuoteInvoiceLinks,
  repairDocNumberClashes,
  repairPaidQuotes,
  repairSentInvoiceJobStates,
  repairSentNumbers,
  repairSettledTwice,
  repairUnsentInvoices,
} from '#features/documents/doc-repairs';
import { sendsPulled } from '#features/documents/unheard-sends';
import { unbill } from '#features/expenses/billing-on';
import { expensesPulled } from '#features/expenses/pulled-expenses';
import { catchUpRecurExp, loadRecurStop } from '#features/expenses/recurring-expenses';
import { repairLegacyApprovalPlaceholders } from '#features/jobs/approval-placeholders';
import { formJobPulled } from '#features/jobs/job-draft';
import { backfillSeriesQuotes, dropStoppedVisits, renewVisits } from '#features/jobs/job-series';
import { cardPaymentsPulled } from '#features/payments/card-payments';
import { savedAddressMigrate } from '#features/places/saved-address-checks';
import { endTimersOfDoneJobs } from '#features/timer/job-timer';
import { renewTrips } from '#features/travel/planned-trips';
import { ensureDefaultVehicle } from '#features/travel/vehicles';
import { noticesCaughtUp } from '#services/notifications';

const SNAPSHOT_DELAY_MS = 4000;
const REPAIR_PAUSE_MS = 50;

/** Nothing has been repaired since the start, or since rows arrived. */
let repairsDue = true;

/** A pull has changed these lists: what follows from them does, too. `./views` repaints. */
export function rowsArrived(replaced: Replaced): void {
  // A list that is missing from the pull counts as empty, while missing settings stay undefined
  // and skip their step. With only jobs replaced, visits are renewed and trips are not, but card
  // payments and approvals are still called, with empty lists.
  const { settings, docs = [], jobs = [], kms = [], crew = [] } = replaced;
  repairsDue = true;
  if (settings) guarded('settings after pull', settingsAfterPull);
  guarded('saved addresses', savedAddressMigrate);
  guarded('stopped series', loadRecurStop);
  guarded('open job form', () => formJobPulled(jobs));
  if (jobs.length) guarded('visits after a restore', () => renewVisits(jobs));
  if (kms.length) guarded('trips after a restore', () => renewTrips(kms));
  guarded('card payments', () => cardPaymentsPulled(docs));
  guarded('approvals', () => approvalsPulled(docs));
  guarded('documents that had gone out', () => sendsPulled(docs));
  guarded('lines of expenses', () => expensesPulled(replaced));
  guarded('messages to former phones', () => crew.forEach(bringMessages));
}

export function expensesLost(expenses: readonly Expense[]): void {
  guarded('lines of lost expenses', () => expenses.forEach(unbill));
}

export function pullApplied(): void {
  // The pass gets no further than its first pause before control returns here, so the recurring
  // expenses below are caught up before the first repair. The flag is cleared at the start of a
  // pass, not at its end: rows that arrive during the pauses set it again, and the next applied
  // pull starts another pass.
  if (repairsDue) void repairRecords();
  repairsDue = false;
  guarded('recurring expenses', catchUpRecurExp);
  noticesCaughtUp();
  setTimeout(() => guarded('cloud snapshot', backUpDaily), SNAPSHOT_DELAY_MS);
}

/**
 * Mend what older versions, two devices or an interrupted flow left behind; a pass that finds nothing
 * saves nothing. They wait for a merge: another device may have mended the same already.
 */
const REPAIRS = {
  'default vehicle': ensureDefaultVehicle,
  'quote links': backfillQuoteInvoiceLinks,
  'invoice scopes': backfillInvoiceScope,
  'invoices that never left': repairUnsentInvoices,
  'numbers in e-mails': repairSentNumbers,
  'document numbers': repairDocNumberClashes,
  'approval placeholders': repairLegacyApprovalPlaceholders,
  'quotes that were paid': repairPaidQuotes,
  'jobs of invoices': repairSentInvoiceJobStates,
  'payments counted twice': repairSettledTwice,
  'visits of deleted series': dropStoppedVisits,
  'prices of later visits': backfillSeriesQuotes,
  'timers of finished jobs': endTimersOfDoneJobs,
};

/** Each looks through all records, so the page gets to breathe before the next. */
async function repairRecords(): Promise<void> {
  // Goes in the order in which `REPAIRS` lists them. Thirteen entries with 50 ms before each make
  // a pass last at least 650 ms.
  for (const [what, repair] of Object.entries(REPAIRS)) {
    await wait(REPAIR_PAUSE_MS);
    // `void` drops what the repair returns, so a promise from it is not waited for: the next
    // repair may begin while that work is still going on.
    guarded(what, () => void repair());
  }
}
