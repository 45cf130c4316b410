import { fmtDate, fmtTime } from '#core/days';
import { notBuilt } from '#core/not-built';
import { _rpSyncBtn } from '#features/records/record-picker';
import { flashField } from '#ui/flash-field';
import { control, element, paint } from '#ui/paint';
import { _screenStack } from '#ui/screens';

/** The step of the job form that books its day and time. The plain inputs hold the answer. */

export function syncJobWhenBtn(): void {
  const date = control('j-date').value;
  const time = control('j-time').value;
  const when = date ? [fmtDate(date), fmtTime(time)].filter(Boolean).join(' · ') : 'Pick a slot';
  const hint = date ? 'Tap to move it' : 'See your openings and drop it in';
  _rpSyncBtn('j-when-btn', 'j-when-main', 'j-when-sub', when, hint, date !== '');
}

/** Collapses the plain inputs and repaints the button; every opener of the form runs it. */
export function resetJobWhen(): void {
  showInputs(false);
  element('j-date').classList.remove('field-flash');
  syncJobWhenBtn();
}

export function toggleJobWhenManual(): void {
  showInputs(Boolean(element('j-when-manual').hidden));
}

function showInputs(shown: boolean): void {
  element('j-when-manual').hidden = !shown;
  paint('j-when-toggle', shown ? 'hide date & time fields' : 'type it in instead');
}

export function openJobSlotPicker(): void {
  notBuilt('slot picker of the job form');
  showInputs(true);
  flashField('j-date');
}

/** Opens the picker once the form has slid in, unless it is closed again by then. */
export function autoOpenJobSlotPicker(delay = 420): void {
  setTimeout(() => {
    if (_screenStack.includes('m-job')) openJobSlotPicker();
  }, delay);
}
