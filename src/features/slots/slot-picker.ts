import { notBuilt } from '#core/not-built';
import { docType } from '#features/documents/doc-editor';
import { _rpSyncBtn } from '#features/records/record-picker';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control, element } from '#ui/paint';
import { showSlotInputs, slotText, toggleSlotInputs } from './slot-inputs';

/** The quote form's plain inputs hold the site visit, whoever writes them. */

export function openVisitSlotPicker(): void {
  notBuilt('slot picker of the site visit');
  showSlotInputs('d-visit', true);
  flashField('d-visit');
}

export function clearVisitSlot(): void {
  control('d-visit').value = '';
  control('d-visit-time').value = '';
  docType();
  syncVisitWhenBtn();
  toast('Site visit cleared');
}

export function toggleVisitWhenManual(): void {
  toggleSlotInputs('d-visit');
}

export function syncVisitWhenBtn(): void {
  const date = control('d-visit').value;
  const when = slotText(date, control('d-visit-time').value);
  const hint = date
    ? `${control('d-visit-duration').value || '1 hr'} site visit · tap to move`
    : 'Optional — book a look before you price it';
  _rpSyncBtn(
    'd-visit-btn',
    'd-visit-main',
    'd-visit-sub',
    when || 'Pick a visit slot',
    hint,
    date !== '',
  );
  element('d-visit-clear').hidden = !date;
}

/** Collapses the plain inputs and repaints the button; every opener of the form runs it. */
export function resetVisitWhen(): void {
  showSlotInputs('d-visit', false);
  syncVisitWhenBtn();
}
