/** What the forms that book something share: a button over plain inputs, which hold the answer. */
import { fmtDate, fmtTime } from '#core/days';
import { element, paint } from '#ui/paint';

/** Shows or hides the plain inputs of a form's slot, and names the link that does so. */
export function showSlotInputs(slot: 'j-when' | 'd-visit', shown: boolean): void {
  element(`${slot}-manual`).hidden = !shown;
  paint(`${slot}-toggle`, shown ? 'hide date & time fields' : 'type it in instead');
}

export function toggleSlotInputs(slot: 'j-when' | 'd-visit'): void {
  showSlotInputs(slot, Boolean(element(`${slot}-manual`).hidden));
}

/** 'Tue 3 Feb 2026 · 8:00am'; '' without a day. */
export function slotText(date: string, time: string): string {
  return date && [fmtDate(date), fmtTime(time)].filter(Boolean).join(' · ');
}
