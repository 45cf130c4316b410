import { notBuilt } from '#core/not-built';
import { _rpSyncBtn } from '#features/records/record-picker';
import { showSlotInputs, slotText, toggleSlotInputs } from '#features/slots/slot-inputs';
import { flashField } from '#ui/flash-field';
import { control, element } from '#ui/paint';
import { _screenStack } from '#ui/screens';
import { jobDraft } from './job-draft';

/** The step of the job form that books its day and time. */

export function syncJobWhenBtn(): void {
  const date = control('j-date').value;
  const when = slotText(date, control('j-time').value) || 'Pick a slot';
  const hint = date ? 'Tap to move it' : 'See your openings and drop it in';
  _rpSyncBtn('j-when-btn', 'j-when-main', 'j-when-sub', when, hint, date !== '');
}

/** Collapses the plain inputs and repaints the button; every opener of the form runs it. */
export function resetJobWhen(): void {
  showSlotInputs('j-when', false);
  element('j-date').classList.remove('field-flash');
  syncJobWhenBtn();
}

export function toggleJobWhenManual(): void {
  toggleSlotInputs('j-when');
}

export function openJobSlotPicker(): void {
  notBuilt('slot picker of the job form');
  showSlotInputs('j-when', true);
  flashField('j-date');
}

/** Opens the picker once the form has slid in, unless it is closed or on another job by then. */
export function autoOpenJobSlotPicker(delay = 420): void {
  const { opened } = jobDraft;
  setTimeout(() => {
    if (jobDraft.opened === opened && _screenStack.includes('m-job')) openJobSlotPicker();
  }, delay);
}
