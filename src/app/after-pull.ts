import { guarded } from '#core/guard';
import type { ListName, Lists } from '#data/lists';
import { settingsAfterPull } from '#data/settings-store';
import { backupCloudMaybe } from '#features/backup/cloud-snapshots';
import {
  backfillInvoiceScope,
  backfillQuoteInvoiceLinks,
  repairDocNumberClashes,
  repairSentInvoiceJobStates,
} from '#features/documents/doc-repairs';
import { loadRecurStop } from '#features/expenses/expenses';
import { cardPaymentsPulled } from '#features/payments/card-payments';
import { savedAddressMigrate } from '#features/places/saved-address-checks';
import { repairLegacyApprovalPlaceholders } from '#features/schedule/work-lists';
import { ensureDefaultVehicle } from '#features/travel/vehicles';

const SNAPSHOT_DELAY_MS = 4000;

/** Nothing has been repaired since the start, or since rows arrived. */
let repairsDue = true;

/** A pull has changed these lists: what follows from them does, too. `./views` repaints. */
export function rowsArrived(changed: ReadonlySet<ListName>, before: Lists): void {
  repairsDue = true;
  if (changed.has('settings')) guarded('settings after pull', settingsAfterPull);
  guarded('saved addresses', savedAddressMigrate);
  guarded('stopped series', loadRecurStop);
  guarded('card payments', () => cardPaymentsPulled(before.docs));
}

export function pullApplied(): void {
  if (repairsDue) repairRecords();
  repairsDue = false;
  setTimeout(() => guarded('cloud snapshot', backupCloudMaybe), SNAPSHOT_DELAY_MS);
}

/**
 * Mends what older versions, two devices or an interrupted flow left behind; a pass that finds
 * nothing saves nothing. It waits for a merge: another device may have mended the same already.
 */
function repairRecords(): void {
  guarded('default vehicle', ensureDefaultVehicle);
  guarded('quote links', backfillQuoteInvoiceLinks);
  guarded('invoice scopes', backfillInvoiceScope);
  guarded('document numbers', repairDocNumberClashes);
  guarded('approval placeholders', repairLegacyApprovalPlaceholders);
  guarded('jobs of invoices', repairSentInvoiceJobStates);
}
