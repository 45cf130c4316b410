/** Where a planned trip will start: at the last place that the diary has before it. */
import { HOME_ADDR } from '#data/business';
import { geoRecAddr } from '#features/places/travel-estimate';
import { _slotMins } from '#features/slots/slot-times';
import { type SlotItem, slotItemsOnDate } from '#features/slots/slot-items';
import { control, html, paint } from '#ui/paint';
import { tripDraft } from './trip-draft';
import { _tripFormVehicleId } from './trip-vehicle';
import { _kmVehId } from './vehicles';
import { destinationOf } from './trips';
import type { Doc, Job, Trip } from '#core/types';

interface TripOrigin {
  readonly address: string;
  readonly label: string;
  readonly kind: SlotItem['kind'];
  readonly id: string;
}

function _plannedTripOrigin(
  date: string,
  time: string,
  excludeId: string | null,
): TripOrigin | null {
  const start = _slotMins(time);
  if (!date || start === undefined) return null;
  const earlier = slotItemsOnDate(date, excludeId, '').filter(
    (item) => item.start !== undefined && item.start < start,
  );
  for (const item of earlier.toReversed()) {
    const address = placeOf(item);
    if (address) {
      return { address, label: item.name || 'Previous stop', kind: item.kind, id: item.id };
    }
  }
  return null;
}

/** Where the vehicle is after an item; '' when that isn't known. */
function placeOf({ kind, rec }: SlotItem): string {
  if (!rec) return '';
  if (kind !== 'trip') return geoRecAddr(rec as Job | Doc);
  const trip = rec as Trip;
  const counts = trip.tripType !== 'personal' && _kmVehId(trip) === _tripFormVehicleId();
  return counts ? destinationOf(trip).trim() : '';
}

/** Works the start of the trip in the form out again; does nothing while the form logs a trip. */
export function syncScheduledTripOrigin(): TripOrigin | null {
  if (!tripDraft._kmScheduled) return null;
  const [date, time] = [control('k-date').value, control('k-time').value];
  const origin = _plannedTripOrigin(date, time, tripDraft.editKmId);
  control('k-from').value = origin?.address ?? 'Home';
  if (origin) show(`After ${origin.label}`, origin.address);
  else if (date && time) show('Home', HOME_ADDR || 'No earlier job or trip has an address');
  else show('Set automatically', 'Pick a slot and Kestravon will use the job before it');
  return origin;
}

function show(main: string, sub: string): void {
  paint('k-origin', html`<b>${main}</b><span class="hint">${sub}</span>`);
}
