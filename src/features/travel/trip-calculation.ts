/** The trip form's Calculate button: the distance on the road between its two places. */
import { googleRouteBetween } from '#features/places/road-routing';
import { routeTrouble } from '#features/places/route-service';
import { toast } from '#ui/message-bar';
import { control, element, paint } from '#ui/paint';
import { drivesOf } from './day-drives';
import { tripDraft } from './trip-draft';
import { tripFormNow } from './trip-form';
import { addressMeant, type KnownPlace, type TripForm } from './trip-record';
import { tripsOfDay } from './trips';

const DONE_MS = 2000;

/** The kilometres that the last press has found, as the form shows them. */
let found = '';

export function resetCalculation(): void {
  found = '';
  showState('Calculate', 'Enter From and To above then tap Calculate');
}

/** Another place is another road: the old one's distance must not be saved with it. */
export function forgetCalculation(): void {
  const km = control('k-km');
  if (found && km.value === found) km.value = '';
  resetCalculation();
}

function showState(button: string, status?: string): void {
  element('k-calc').classList.toggle('busy', button !== 'Calculate');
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
  const [from, to] = wholeAddresses(form);
  googleRouteBetween(from, to, (leg, code) => {
    // The form may be open on another trip by now, or hold another place.
    const { from: fromNow, to: toNow } = tripFormNow();
    if (tripDraft.shown !== shown || fromNow !== form.from || toNow !== form.to) return;
    if (!leg) {
      const message = `${routeTrouble(code)}.`;
      toast(message);
      showState('Calculate', message);
      return;
    }
    found = String(leg.km);
    control('k-km').value = found;
    showState('✓ Done', `✓ ${leg.km} km Google road distance`);
    setTimeout(() => tripDraft.shown === shown && showState('Calculate'), DONE_MS);
  });
}

/** Where the trip in the form begins and ends. */
export function wholeAddresses(form: TripForm): [from: string, to: string] {
  const places = knownPlaces(form);
  return [addressMeant(form.from, places), addressMeant(form.to, places)];
}

/** The places whose labels the app writes into the form, the trip's own first. */
function knownPlaces({ date, vehicleId }: TripForm): KnownPlace[] {
  const { trip, drive } = tripDraft;
  return [
    { label: trip?.to, address: trip?.toFull },
    { address: drive?.toFull },
    { label: trip?.from, address: trip?.fromFull },
    ...drivesOf(date, vehicleId).map(({ to }) => ({ address: to })),
    ...tripsOfDay(date).map(({ to, toFull }) => ({ label: to, address: toFull })),
  ];
}
