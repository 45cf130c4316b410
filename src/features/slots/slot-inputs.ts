/**
 * What the forms that book something share: a button over plain inputs, which hold the answer
 * whoever writes them.
 */
import { durToMins, fmtTime } from '#core/days';
import { dotted } from '#core/text';
import { logEvent } from '#data/usage-events';
import { formToast } from '#ui/message-bar';
import { control, element, paint } from '#ui/paint';
import { openSlotPicker, type SlotPickerOptions } from './slot-picker';
import { slotPeople } from './slot-people';
import { _slotDayName, _slotDurLabel } from './slot-times';

export interface SlotForm {
  /** What the ids of its button, its link and its row of inputs begin with. */
  id: 'j-when' | 'd-visit' | 'k-when' | 't-when';
  /** Ids of the inputs. */
  date: string;
  time: string;
  length?: string;
  /** The name under which picks are counted. */
  kind: 'job' | 'visit' | 'trip' | 'todo';
}

/** Shows or hides the plain inputs of a form's slot, and names the link that does so. */
export function showSlotInputs({ id }: SlotForm, shown: boolean): void {
  element(`${id}-manual`).hidden = !shown;
  paint(`${id}-toggle`, shown ? 'hide date & time fields' : 'type it in instead');
}

export function toggleSlotInputs(form: SlotForm): void {
  const inputs = element(`${form.id}-manual`);
  showSlotInputs(form, Boolean(inputs.hidden));
  // On a phone they'd appear out of sight, beneath the screen's foot.
  inputs.scrollIntoView({ block: 'nearest' });
}

/** 'Today · 8:00am'; '' without a day. */
export function slotText({ date, time }: SlotForm): string {
  const day = _slotDayName(control(date).value);
  return day && dotted(day, fmtTime(control(time).value));
}

/** Opens the picker on what the form holds; a pick goes into its inputs. */
export function pickSlot(form: SlotForm, usualMins: number, options: SlotPickerOptions): void {
  const { date, time, length } = form;
  openSlotPicker({
    date: control(date).value,
    time: control(time).value,
    durMins: lengthOf(form) || usualMins,
    onDuration: (_minutes, label) => length && choose(length, label),
    ...options,
    onPick: (day, start, minutes, crewId) => {
      enter(date, day);
      enter(time, start);
      // A length that the picker doesn't offer stays unless another one was picked.
      if (length && lengthOf(form) !== minutes) choose(length, _slotDurLabel(minutes));
      const person = crewId && slotPeople().find(({ id }) => id === crewId)?.name;
      const slot = dotted(`${_slotDayName(day)} ${fmtTime(start)}`, person);
      // Whoever goes back from the form drops it.
      formToast(`${slot} — save to ${form.kind === 'todo' ? 'set' : 'book'} it`);
      logEvent('slot_picked', form.kind);
      options.onPick?.(day, start, minutes, crewId);
    },
  });
}

function lengthOf({ length }: SlotForm): number {
  return length ? durToMins(control(length).value) : 0;
}

function choose(id: string, label: string): void {
  const { options } = element<HTMLSelectElement>(id);
  if ([...options].some(({ value }) => value === label)) enter(id, label);
}

/** As if it had been typed: the form follows its inputs. */
function enter(id: string, value: string): void {
  const input = control(id);
  input.value = value;
  input.dispatchEvent(new Event('change', { bubbles: true }));
}
