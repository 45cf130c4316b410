/** Saves and deletes the trip that is open in the form. */
import { freshId } from '#core/records';
import type { SeriesFrequency, Trip } from '#core/types';
import { lists } from '#data/lists';
import { find, put, remove } from '#data/records';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { reconcileDayOdo } from './odometer-days';
import { syncScheduledTripOrigin } from './planned-origin';
import { realizeTrip } from './planned-trips';
import { driveId, noteDeleted, placeLabel } from './trip-distances';
import { tripDraft } from './trip-draft';
import { tripFormNow } from './trip-form';
import { autoLogKmHomeIfDayFinished } from './trip-home';
import { loggedFields, type TripForm } from './trip-record';
import { isBooked } from './trips';
import { _kmVehId, setActiveVehicle } from './vehicles';

/** The form's Save button, in both of its modes. */
export function saveKm(): void {
  if (tripDraft._kmScheduled) saveScheduledTrip();
  else saveLoggedTrip();
}

function saveLoggedTrip(): void {
  const { editKmId, trip: opened, drive, shown } = tripDraft;
  const form = tripFormNow();
  // Deleted on another device meanwhile, it comes back.
  const before = find('kms', editKmId) ?? opened ?? undefined;
  const fields = loggedFields(form, shown ?? form, before);
  if (!fields) {
    toast('Date, from, to and km required');
    flashField(missing(form));
    return;
  }
  if (before) {
    put('kms', { ...before, ...fields });
    reconcileDayOdo(before.date ?? '', _kmVehId(before));
  } else {
    const id = drive?.jobId ? driveId(form.date, drive.jobId) : freshId('k_', lists.kms);
    put('kms', { ...drive, ...fields, id, loggedAt: Date.now() });
    setActiveVehicle(form.vehicleId);
  }
  reconcileDayOdo(form.date, form.vehicleId);
  closeScreen('m-km');
  if (drive) autoLogKmHomeIfDayFinished(form.date);
}

function missing({ date, from, to }: TripForm): string {
  if (!date) return 'k-date';
  if (!from) return 'k-from';
  return to ? 'k-km' : 'k-to';
}

export function saveScheduledTrip(): void {
  syncScheduledTripOrigin();
  const { date, from, to, purpose, isReturn, tripType, vehicleId } = tripFormNow();
  if (!date || !to) {
    toast('Add a date and a destination');
    flashField(to ? 'k-when-btn' : 'k-to');
    return;
  }
  const before = find('kms', tripDraft.editKmId) ?? tripDraft.trip;
  const time = control('k-time').value;
  const repeats = control('k-recur').checked;
  const trip: Trip = {
    ...(before ?? { id: freshId('t_', lists.kms), ...BOOKED }),
    date,
    time,
    duration: control('k-duration').value || '30 min',
    from: placeLabel(from),
    fromFull: from,
    to: placeLabel(to),
    toFull: to,
    purpose,
    isReturn,
    tripType,
    vehicleId,
    ...seriesFields(repeats, date, before?.seriesId),
  };
  put('kms', trip);
  closeScreen('m-km');
  const isPast = new Date(`${date}T${time || '23:59'}`).getTime() <= Date.now();
  if (isPast && isBooked(trip)) realizeTrip(trip.id);
  else toast(`Trip added to your schedule${repeats ? ' — repeating' : ''}`);
}

const BOOKED = {
  scheduled: true,
  status: 'booked',
  km: 0,
  totalKm: 0,
  cardLogged: false,
} as const satisfies Partial<Trip>;

/** A trip that stops repeating leaves its series; the others keep theirs. */
function seriesFields(repeats: boolean, date: string, seriesId?: string): Partial<Trip> {
  if (!repeats) return { seriesId: undefined, seriesFreq: undefined, seriesStart: undefined };
  return {
    seriesId: seriesId || freshId('ts_', []),
    seriesFreq: control('k-freq').value as SeriesFrequency,
    seriesStart: date,
  };
}

export async function delKm(): Promise<void> {
  const trip = find('kms', tripDraft.editKmId);
  if (!trip) return;
  const repeats = Boolean(trip.scheduled && trip.seriesId);
  const question = repeats ? 'Delete this trip and stop it repeating?' : 'Delete this trip?';
  if (!(await ask(question, { yes: 'Delete', danger: true }))) return;
  const others = lists.kms.filter(
    (other) => repeats && other.seriesId === trip.seriesId && isBooked(other),
  );
  remove('kms', ...new Set([trip.id, ...others.map(({ id }) => id)]));
  noteDeleted(trip.id);
  reconcileDayOdo(trip.date ?? '', _kmVehId(trip));
  closeScreen('m-km');
}
