/** The trip form's Calculate button: the distance on the road between its two places. */
import { googleRouteBetween } from '#features/places/road-routing';
import { routeTrouble } from '#features/places/route-service';
import { toast } from '#ui/message-bar';
import { control, paint } from '#ui/paint';
import { _dayStops, _prevStopAddr } from './day-stops';
import { tripDraft } from './trip-draft';
import { tripFormNow } from './trip-form';
import { addressMeant, type KnownPlace, type TripForm } from './trip-record';
import { tripsOfDay } from './trips';

const DONE_MS = 2000;

export function resetCalculation(): void {
  showState('Calculate', 'Enter From and To above then tap Calculate');
}

function showState(button: string, status?: string): void {
  control('k-calc').disabled = button !== 'Calculate';
  paint('k-calc', button);
  if (status) paint('k-km-status', status);
}

export function calcKmAuto(): void {
  const form = tripFormNow();
  if (!form.from || !form.to) {
    toast('Enter From and To addresses first');
    return;
  }
  const { shown } = tripDraft;
  showState('Calculating...', 'Calculating Google road route...');
  const places = knownPlaces(form);
  const [from, to] = [form.from, form.to].map((text) => addressMeant(text, places));
  googleRouteBetween(from!, to!, (leg, code) => {
    // The form may be open on another trip by now.
    if (tripDraft.shown !== shown) return;
    if (!leg) {
      const message = `${routeTrouble(code)}.`;
      toast(message);
      showState('Calculate', message);
      return;
    }
    control('k-km').value = String(leg.km);
    showState('✓ Done', `✓ ${leg.km} km Google road distance`);
    setTimeout(() => tripDraft.shown === shown && showState('Calculate'), DONE_MS);
  });
}

/** The places whose labels the app writes into the form, the trip's own first. */
function knownPlaces({ date, vehicleId }: TripForm): KnownPlace[] {
  const { trip, drive } = tripDraft;
  const stopId = trip?.jobId || trip?.docId;
  return [
    { label: trip?.to, address: trip?.toFull },
    { address: drive?.toFull },
    { label: trip?.from, address: trip?.fromFull },
    { address: stopId && _prevStopAddr(date, '', stopId, vehicleId) },
    ..._dayStops(date, vehicleId).map(({ addr }) => ({ address: addr })),
    ...tripsOfDay(date).map(({ to, toFull }) => ({ label: to, address: toFull })),
  ];
}
