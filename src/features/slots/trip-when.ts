/** Books a trip that is planned ahead. */
import { _rpSyncBtn } from '#features/records/record-picker';
import { syncScheduledTripOrigin } from '#features/travel/planned-origin';
import { tripDraft } from '#features/travel/trip-draft';
import { control } from '#ui/paint';
import { pickSlot, showSlotInputs, type SlotForm, slotText, toggleSlotInputs } from './slot-inputs';
import { SLOT_TRIP_MINS } from './slot-times';

const TRIP: SlotForm = {
  id: 'k-when',
  date: 'k-date',
  time: 'k-time',
  length: 'k-duration',
  kind: 'trip',
};

export function openTripSlotPicker(): void {
  const destination = control('k-to').value.trim();
  pickSlot(TRIP, SLOT_TRIP_MINS, {
    title: control('k-date').value ? 'Move this trip' : 'When’s the trip?',
    what: destination ? `Trip · ${destination}` : 'Scheduled trip',
    excludeId: tripDraft.editKmId,
    address: destination,
  });
}

export function toggleTripWhenManual(): void {
  toggleSlotInputs(TRIP);
}

export function syncTripWhenBtn(): void {
  if (tripDraft._kmScheduled) syncScheduledTripOrigin();
  const when = slotText(TRIP);
  const length = control('k-duration').value || '30 min';
  const hint = control('k-time').value
    ? `${length} trip · tap to move`
    : 'No time set — tap to book a slot';
  _rpSyncBtn(
    'k-when-btn',
    'k-when-main',
    'k-when-sub',
    when || 'Pick a slot',
    when ? hint : 'See what else is on that day',
    when !== '',
  );
}

/** Collapses the plain inputs and repaints the button, whenever the form starts to plan a trip. */
export function resetTripWhen(): void {
  showSlotInputs(TRIP, false);
  syncTripWhenBtn();
}
