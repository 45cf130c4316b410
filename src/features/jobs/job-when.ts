/** The step of the job form that books its day and time. */
import { durToMins } from '#core/days';
import { dotted } from '#core/text';
import { cName } from '#data/names';
import { jobFormSetWho } from '#features/crew/crew-assignee';
import { _rpSyncBtn } from '#features/records/record-picker';
import {
  pickSlot,
  showSlotInputs,
  type SlotForm,
  slotText,
  toggleSlotInputs,
} from '#features/slots/slot-inputs';
import { _slotWhenSub } from '#features/slots/slot-note';
import { diaryOf } from '#features/slots/slot-people';
import { SLOT_DEFAULT_MINS } from '#features/slots/slot-times';
import { control, element } from '#ui/paint';
import { _screenStack } from '#ui/screens';
import { jobDraft } from './job-draft';

/**
 * The ids of the form's controls. The slot helpers get this one object, so they and the button
 * text work on the same inputs.
 */
const JOB: SlotForm = {
  id: 'j-when',
  date: 'j-date',
  time: 'j-time',
  length: 'j-dur',
  kind: 'job',
};
/**
 * A text of 60 characters stays whole; a longer one is cut to 57 and an ellipsis.
 */
const WHAT_LENGTH = 60;

export function openJobSlotPicker(): void {
  const { editJobId, _jobFormWho } = jobDraft;
  // A name typed into the form wins over that of the chosen customer.
  const customer = control('j-cname').value.trim() || cName(control('j-cust').value);
  const what = dotted(customer, control('j-type').value.trim());
  pickSlot(JOB, SLOT_DEFAULT_MINS, {
    title: editJobId ? 'Move this job' : 'Pick a slot',
    what: what.length > WHAT_LENGTH ? `${what.slice(0, WHAT_LENGTH - 3)}…` : what,
    excludeId: editJobId,
    address: control('j-addr').value.trim(),
    crew: true,
    crewId: _jobFormWho,
    // Day, time and length go unused here because `syncJobWhenBtn` reads them from the controls.
    // The person is set before that call, as the hint depends on whose diary is looked at;
    // undefined leaves the person as is.
    onPick: (_date, _time, _minutes, crewId) => {
      element('j-date').classList.remove('field-flash');
      if (crewId !== undefined) jobFormSetWho(crewId);
      syncJobWhenBtn();
    },
  });
}

/**
 * Nothing here watches the inputs, so code that changes day, time, length or person has to call
 * this afterwards.
 */
export function syncJobWhenBtn(): void {
  const when = slotText(JOB);
  const { editJobId, _jobFormWho } = jobDraft;
  const [date, time] = [control('j-date').value, control('j-time').value];
  // A length that comes out as 0 minutes falls back to the default, so the hint has a span to work
  // with.
  const minutes = durToMins(control('j-dur').value) || SLOT_DEFAULT_MINS;
  const hint = when
    ? _slotWhenSub(date, time, minutes, editJobId, diaryOf(_jobFormWho))
    : 'See your openings and drop it in';
  _rpSyncBtn('j-when-btn', 'j-when-main', 'j-when-sub', when || 'Pick a slot', hint, when !== '');
}

/** Collapses the plain inputs and repaints the button; every opener of the form runs it. */
export function resetJobWhen(): void {
  showSlotInputs(JOB, false);
  element('j-date').classList.remove('field-flash');
  syncJobWhenBtn();
}

export function toggleJobWhenManual(): void {
  toggleSlotInputs(JOB);
}

/** Opens the picker once the form has slid in, unless it is closed or on another job by then. */
export function autoOpenJobSlotPicker(delay = 420): void {
  // Kept by reference and compared when the timer fires. The check for the screen is needed as
  // well, since closing the form may leave the same object in place.
  const { opened } = jobDraft;
  setTimeout(() => {
    if (jobDraft.opened === opened && _screenStack.includes('m-job')) openJobSlotPicker();
  }, delay);
}
