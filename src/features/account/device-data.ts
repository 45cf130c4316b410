import { guarded } from '#core/guard';
import { resetBusiness } from '#data/business';
import { forgetLists } from '#data/held-lists';
import { forgetDeletes, readDeletes } from '#data/known-deletes';
import { readLists } from '#data/lists';
import { setDemoMode, setSyncEnabled } from '#data/mode';
import { readOutbox } from '#data/outbox';
import { ownerTag, setSession } from '#data/session';
import { loadSettings } from '#data/settings-store';
import { bringTextsBack, openStorage, removeKey, setTextsAside } from '#data/storage';
import { K, wipeNonKAccountKeys } from '#data/store';
import { forgetProgress, forgetSyncState, noteStrays } from '#data/sync';
import { resetDocFilter } from '#features/documents/doc-filter';
import { loadRecurStop } from '#features/expenses/recurring-expenses';
import { forgetScans } from '#features/inbox/order-reading';
import { resetJobFilter } from '#features/jobs/job-list';
import { forgetCursors } from '#features/rail/rail-device';
import { resetTodoFilter } from '#features/todos/todo-list';
import { _odoMigrate } from '#features/travel/odometer-readings';
import { ensureDefaultVehicle } from '#features/travel/vehicles';
import { _screenStack, closeScreen, closeSurface, getTopModal } from '#ui/screens';
import { removeDemoKeys } from './try-demo';

/** What the device holds of a business, and memory in step with it. */

/** Reads what the first picture shows. */
export async function openDevice(): Promise<void> {
  await openStorage();
  guarded('changes that never left', noteStrays);
  await readDeletes();
  await takeIn(readOutbox());
  await takeIn(readLists('first'));
  takeSettings();
}

/** Reads the rest. Until it's done nobody may press anything. */
export async function readOthers(): Promise<void> {
  await takeIn(readLists('rest'));
  guarded('stopped series', loadRecurStop);
  guarded('odometer of older versions', _odoMigrate);
  guarded('default vehicle', ensureDefaultVehicle);
}

async function takeIn(reading: Promise<boolean>): Promise<void> {
  const owner = ownerTag();
  // The backend still has what can't be read here: the next pull must bring the old records as well.
  if (!(await reading) && owner) forgetProgress(owner);
}

/**
 * What a supervisor's device noted of the crew's work stayed on it. In another role it reads everything
 * again, and sends what the business lacks before it tells how far it has read.
 */
export function startInNewRole(): void {
  const owner = ownerTag();
  if (owner) forgetProgress(owner);
  forgetCursors();
}

function takeSettings(): void {
  resetBusiness();
  guarded('settings', loadSettings);
}

/**
 * Clears the business's records and its owners' sync state, on the device and in memory. What
 * belongs to the person or the device stays.
 */
export function wipeBusiness(owners: readonly (string | null)[]): void {
  clearPage();
  for (const key of Object.values(K)) removeKey(key);
  guarded('device-only keys', wipeNonKAccountKeys);
  for (const owner of owners) {
    if (!owner) continue;
    forgetSyncState(owner);
    forgetScans(owner);
  }
  forgetLists('vlm_');
  forgetDeletes();
  resetBusiness();
}

/**
 * Begins the demo, with nobody signed in and an empty device. A business may lie beneath it whose
 * session has ended, with changes that still have to go up.
 */
export function startDemo(): void {
  clearPage();
  setSession(null);
  setSyncEnabled(false);
  removeDemoKeys();
  setTextsAside();
  setDemoMode(true);
  takeSettings();
}

/** Ends the demo: only its own keys go, and the device is as it was before. */
export function endDemo(): void {
  clearPage();
  setDemoMode(false);
  bringTextsBack();
  removeDemoKeys();
  setSyncEnabled(true);
  takeSettings();
}

function clearPage(): void {
  closeSurfaces();
  resetFilters();
}

/** One that somebody has left on would hide what the next business has. */
export function resetFilters(): void {
  resetJobFilter();
  resetDocFilter();
  resetTodoFilter();
}

/** A form left open would save its record into the next business. */
export function closeSurfaces(): void {
  for (const id of new Set(_screenStack)) closeScreen(id);
  for (let modal = getTopModal(); modal; modal = getTopModal()) closeSurface(modal);
}
