import { fmtDate, fmtTime } from '#core/days';
import { notBuilt } from '#core/not-built';
import { docType } from '#features/documents/doc-editor';
import { _rpSyncBtn } from '#features/records/record-picker';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control, element, paint } from '#ui/paint';

/** The quote form's plain inputs hold the site visit, whoever writes them. */

export function openVisitSlotPicker(): void {
  notBuilt('slot picker of the site visit');
  showVisitInputs(true);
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
  showVisitInputs(Boolean(element('d-visit-manual').hidden));
}

export function syncVisitWhenBtn(): void {
  const date = control('d-visit').value;
  const time = control('d-visit-time').value;
  const when = date && [fmtDate(date), fmtTime(time)].filter(Boolean).join(' · ');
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
  showVisitInputs(false);
  syncVisitWhenBtn();
}

function showVisitInputs(shown: boolean): void {
  element('d-visit-manual').hidden = !shown;
  paint('d-visit-toggle', shown ? 'hide date & time fields' : 'type it in instead');
}
