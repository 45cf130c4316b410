/** Gives a to-do its reminder. On this form the plain inputs are always in view. */
import { _rpSyncBtn } from '#features/records/record-picker';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import { pickSlot, type SlotForm, slotText } from './slot-inputs';
import { SLOT_TODO_MINS } from './slot-times';

const TODO: SlotForm = {
  id: 't-when',
  date: 't-date',
  time: 't-time',
  kind: 'todo',
};

export function openTodoSlotPicker(): void {
  const text = control('t-text').value.trim();
  pickSlot(TODO, SLOT_TODO_MINS, {
    title: control('t-date').value ? 'Move this reminder' : 'When should this remind you?',
    what: text ? `Reminder · ${text}` : 'Reminder',
    allowDuration: false,
    respectWorkHours: false,
    recs: false,
  });
}

export function clearTodoSlot(): void {
  control('t-date').value = '';
  control('t-time').value = '';
  syncTodoWhenBtn();
  toast('Reminder date cleared');
}

/** Every opener of the form runs it, and every change of its day and time. */
export function syncTodoWhenBtn(): void {
  const when = slotText(TODO);
  const hint = control('t-time').value
    ? 'Reminder · tap to move'
    : 'No reminder time — tap to set one';
  _rpSyncBtn(
    't-when-btn',
    't-when-main',
    't-when-sub',
    when || 'No date',
    when ? hint : 'Or pick a day from the schedule',
    when !== '',
  );
}

export function resetTodoWhen(): void {
  syncTodoWhenBtn();
}
