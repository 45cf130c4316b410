/** Asks what to delete of an expense that comes again. */
import type { Expense } from '#core/types';
import { ask } from '#ui/dialogs';
import { html, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, closeScreen, openM } from '#ui/screens';
import { type Charge, chargesFor, tellCharged } from './charged-customers';
import { deleteEntry, deleteSeries, stopSeries } from './recurring-expenses';

const SHEET = 'recur-del-sheet';

/** The entry that is open in the form. */
let entry: Expense | null = null;

export function recurDelSheet(): TemplateResult {
  return modal({
    id: SHEET,
    title: 'Recurring expense',
    z: 400,
    sheet: true,
    body: html`<p>This expense repeats. What would you like to do?</p>
      ${choice('Stop recurring', 'Keep all existing records, create no new ones', recurStopSeries)}
      ${choice('Delete this one', 'Remove just this single entry', recurDelOne)}
      ${choice(
        'Delete all records',
        'Remove the entire series and its history',
        recurDelAll,
        'danger',
      )}
      <button type="button" class="btn quiet wide" @click=${closeRecurDelSheet}>Cancel</button>`,
  });
}

/**
 * The look is an extra class on the button; only deleting the whole series uses it.
 */
function choice(name: string, hint: string, run: () => void, look = ''): TemplateResult {
  return html`<button type="button" class="btn wide ${look}" @click=${run}>
    <span>${name}<span class="recur-hint">${hint}</span></span>
  </button>`;
}

/**
 * The entry is set before the sheet opens, because the buttons take no argument and act on
 * whatever is held here. Closing doesn't clear it; the next opening replaces it.
 */
export function openRecurDelSheet(expense: Expense): void {
  entry = expense;
  openM(SHEET);
}

function closeRecurDelSheet(): void {
  closeM(SHEET);
}

function recurStopSeries(): void {
  if (entry?.seriesId) stopSeries(entry.seriesId);
  finish('Stopped — records kept');
}

function recurDelOne(): void {
  // This also marks the remaining entries where needed, so that catching up doesn't make the
  // deleted one again.
  if (entry) deleteEntry(entry);
  finish('Entry deleted', entry ? chargesFor(entry.id) : []);
}

async function recurDelAll(): Promise<void> {
  const question = 'Delete ALL records for this recurring expense? This cannot be undone.';
  // Only this choice asks first. After a no, the sheet stays open and nothing has changed.
  if (!entry?.seriesId || !(await ask(question, { yes: 'Delete all', danger: true }))) return;
  // The deleted entries are handed back because their ids are still needed to look up charges, and
  // the list no longer has them.
  const deleted = deleteSeries(entry.seriesId);
  finish(
    'All records deleted',
    deleted.flatMap(({ id }) => chargesFor(id)),
  );
}

/**
 * The form beneath closes as well, since its expense may be gone. Stopping passes no charges, as
 * its records stay.
 */
function finish(message: string, stillCharged: readonly Charge[] = []): void {
  closeRecurDelSheet();
  closeScreen('m-exp');
  tellCharged(message, stillCharged);
}
