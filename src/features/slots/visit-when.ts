/** Books the site visit of a quote. */
import { todayStr } from '#core/days';
import { draft } from '#features/documents/doc-draft';
import { docType } from '#features/documents/doc-form-look';
import { _rpSyncBtn } from '#features/records/record-picker';
import { toast } from '#ui/message-bar';
import { control, element } from '#ui/paint';
import { pickSlot, showSlotInputs, type SlotForm, slotText, toggleSlotInputs } from './slot-inputs';
import { openSlotPicker, type SlotPickerOptions } from './slot-picker';
import { SLOT_VISIT_MINS } from './slot-times';

const VISIT: SlotForm = {
  id: 'd-visit',
  date: 'd-visit',
  time: 'd-visit-time',
  length: 'd-visit-duration',
  kind: 'visit',
};

export function openVisitSlotPicker(): void {
  const name = control('d-cname').value.trim();
  pickSlot(VISIT, SLOT_VISIT_MINS, {
    title: control('d-visit').value ? 'Move this visit' : 'Pick a visit slot',
    what: name ? `Quote visit · ${name}` : 'Quote visit',
    excludeId: draft.editDocId,
    address: control('d-addr').value.trim(),
  });
}

/** Books a look at a job that came by e-mail; the caller writes the quote once there is a slot. */
export function openGoQuoteSlotPicker(
  prefillDate: string,
  who: string,
  address: string,
  onPick: NonNullable<SlotPickerOptions['onPick']>,
): void {
  openSlotPicker({
    title: 'When’s the site visit?',
    what: who ? `Quote visit · ${who}` : 'Quote visit — price it up after you’ve been',
    durMins: SLOT_VISIT_MINS,
    date: prefillDate >= todayStr() ? prefillDate : '',
    address,
    onPick,
  });
}

export function clearVisitSlot(): void {
  control('d-visit').value = '';
  control('d-visit-time').value = '';
  docType();
  syncVisitWhenBtn();
  toast('Site visit cleared');
}

export function toggleVisitWhenManual(): void {
  toggleSlotInputs(VISIT);
}

export function syncVisitWhenBtn(): void {
  const when = slotText(VISIT);
  const hint = when
    ? `${control('d-visit-duration').value || '1 hr'} site visit · tap to move`
    : 'Optional — book a look before you price it';
  _rpSyncBtn(
    'd-visit-btn',
    'd-visit-main',
    'd-visit-sub',
    when || 'Pick a visit slot',
    hint,
    when !== '',
  );
  element('d-visit-clear').hidden = !when;
}

/** Collapses the plain inputs and repaints the button; every opener of the form runs it. */
export function resetVisitWhen(): void {
  showSlotInputs(VISIT, false);
  syncVisitWhenBtn();
}
