import { guarded } from '#core/guard';
import { lists, readLists } from '#data/lists';
import { settingsAfterPull } from '#data/settings-store';
import { K } from '#data/store';
import { backupCloudMaybe } from '#features/backup/cloud-snapshots';
import { renderClients } from '#features/customers/customer-list';
import { cardPaymentsPulled } from '#features/documents/card-payments';
import { renderDocs } from '#features/documents/doc-list';
import {
  backfillInvoiceScope,
  backfillQuoteInvoiceLinks,
  repairDocNumberClashes,
  repairSentInvoiceJobStates,
} from '#features/documents/doc-repairs';
import { loadRecurStop, renderExp } from '#features/expenses/expenses';
import { renderJobs } from '#features/jobs/job-list';
import { updateNotif } from '#features/notices/bell';
import { savedAddressMigrate } from '#features/places/saved-addresses';
import { renderWeek } from '#features/schedule/schedule';
import { repairLegacyApprovalPlaceholders } from '#features/schedule/work-lists';
import { renderSubbies } from '#features/subbies/subbie-list';
import { ensureDefaultVehicle } from '#features/travel/vehicles';
import { scheduleNotifSync } from '#services/notifications';

const SNAPSHOT_DELAY_MS = 4000;

/** Nothing has been repaired since the start, or since rows arrived. */
let repairsDue = true;

/** A pull has changed what is stored under these keys: memory and screens follow. */
export function rowsArrived(changed: ReadonlySet<string>): void {
  repairsDue = true;
  guarded('settings after pull', () => settingsAfterPull(changed.has(K.settings)));
  const docsBefore = lists.docs;
  readLists(changed);
  guarded('saved addresses', savedAddressMigrate);
  guarded('stopped series', loadRecurStop);
  guarded('card payments', () => cardPaymentsPulled(docsBefore));
  // One screen that can't be drawn must not keep the others from showing what came.
  guarded('schedule', renderWeek);
  guarded('jobs', renderJobs);
  guarded('documents', renderDocs);
  guarded('customers', renderClients);
  guarded('subcontractors', renderSubbies);
  guarded('expenses', renderExp);
  guarded('bell', updateNotif);
  guarded('reminders', scheduleNotifSync);
}

export function pullApplied(): void {
  if (repairsDue) repairRecords();
  repairsDue = false;
  setTimeout(() => guarded('cloud snapshot', backupCloudMaybe), SNAPSHOT_DELAY_MS);
}

/**
 * Mends what older versions, two devices or an interrupted flow left behind; a pass that finds
 * nothing saves nothing. A repair counts as a change made now, so it waits for a merge: before one
 * it would win over what another device has changed in the meantime.
 */
function repairRecords(): void {
  guarded('default vehicle', ensureDefaultVehicle);
  guarded('quote links', backfillQuoteInvoiceLinks);
  guarded('invoice scopes', backfillInvoiceScope);
  guarded('document numbers', repairDocNumberClashes);
  guarded('jobs of documents', () => {
    if (repairLegacyApprovalPlaceholders() + repairSentInvoiceJobStates()) renderWeek();
  });
}
