import { guarded } from '#core/guard';
import { resetBusiness } from '#data/business';
import { emptyLists, readLists } from '#data/lists';
import { setDemoMode, setSyncEnabled } from '#data/mode';
import { ownerTag } from '#data/session';
import { loadSettings } from '#data/settings-store';
import { removeKey } from '#data/storage';
import { K, setUnreadableAside, wipeNonKAccountKeys } from '#data/store';
import { forgetProgress, forgetSyncState } from '#data/sync';
import { loadRecurStop } from '#features/expenses/expenses';
import { _screenStack, closeM, closeScreen, getTopModal } from '#ui/screens';
import { removeDemoKeys } from './try-demo';

/** What the device holds of a business, and memory in step with it. */

export function readBusiness(): void {
  const owner = ownerTag();
  // The backend still has the records: the next pull must bring the old ones as well.
  if (setUnreadableAside() && owner) forgetProgress(owner);
  readLists();
  guarded('stopped series', loadRecurStop);
  resetBusiness();
  guarded('settings', loadSettings);
}

/**
 * Clears the business's records and its owners' sync state, on the device and in memory. What
 * belongs to the person or the device stays.
 */
export function wipeBusiness(owners: readonly (string | null)[]): void {
  closeSurfaces();
  for (const key of Object.values(K)) removeKey(key);
  guarded('device-only keys', wipeNonKAccountKeys);
  for (const owner of owners) if (owner) forgetSyncState(owner);
  emptyLists();
  resetBusiness();
}

/**
 * Ends the demo. A business may lie on the device beneath it, with changes that still have to go
 * up, so only the demo's own keys go.
 */
export function endDemo(): void {
  closeSurfaces();
  setDemoMode(false);
  setSyncEnabled(true);
  removeDemoKeys();
  readBusiness();
}

/** A form left open would save its record into the next business. */
function closeSurfaces(): void {
  for (const id of new Set(_screenStack)) closeScreen(id);
  for (let modal = getTopModal(); modal; modal = getTopModal()) closeM(modal.id);
}
