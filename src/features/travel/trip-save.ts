/** Saves and deletes the trip that is open in the form. */
import { editedRecord, freshId } from '#core/records';
import type { Trip } from '#core/types';
import { lists } from '#data/lists';
import { find, put, remove } from '#data/records';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { closeScreen } from '#ui/screens';
import { placeInDay } from './day-drives';
import { syncScheduledTripOrigin } from './planned-origin';
import { realizeTrip } from './planned-trips';
import { wholeAddresses } from './trip-calculation';
import { driveId, placeLabel, removeTrip, settleDay } from './trip-distances';
import { tripDraft } from './trip-draft';
import { plannedFields, tripFormNow } from './trip-form';
import { autoLogKmHomeIfDayFinished } from './trip-home';
import { loggedFields, type TripForm } from './trip-record';
import { isBooked } from './trips';
import { setActiveVehicle } from './vehicles';

/** The form's Save button, in both of its modes. */
export function saveKm(): void {
  if (tripDraft._kmScheduled) saveScheduledTrip();
  else saveLoggedTrip();
}

/**
 * Merges what the form changes into the trip as it is stored now, then works out its place in the
 * day from the merged result, stores it and settles the days concerned. Nothing is stored while
 * loggedFields returns null.
 */
function saveLoggedTrip(): void {
  const { editKmId, trip: opened, drive, shown } = tripDraft;
  const form = tripFormNow();
  // Deleted on another device meanwhile, it comes back.
  const before = find('kms', editKmId) ?? opened ?? undefined;
  // Without a shown form the current one stands in for it, so that on a stored trip no field
  // counts as changed.
  const fields = loggedFields(form, shown ?? form, before);
  if (!fields) {
    toast('Date, from, to and km required');
    flashField(missing(form));
    return;
  }
  // Used only for a trip that isn't stored yet; an existing one keeps its own id. A drive to a job
  // gets an id made from the date and the job, so the same drive gives the same id again.
  const id = drive?.jobId ? driveId(form.date, drive.jobId) : freshId('k_');
  // The changed fields come last, so those set to undefined wipe what the trip had.
  const edited = { ...(before ?? { ...drive, id, loggedAt: Date.now() }), ...fields };
  const trip = { ...edited, ...placeFields(edited, fields, form) };
  put('kms', trip);
  // An edit may move a trip to another day or vehicle. Moved from 23 to 24 June, it leaves a gap
  // on the first day and needs room on the second, so both states are settled, after the trip is
  // stored.
  if (before) settleDay(before);
  else setActiveVehicle(form.vehicleId);
  settleDay(trip);
  closeScreen('m-km');
  if (drive) autoLogKmHomeIfDayFinished(form.date);
}

/** The fields that say where in which day a trip has its place. */
const PLACING = [
  'date',
  'from',
  'tripType',
  'vehicleId',
] as const satisfies readonly (keyof Trip)[];

/** A drive to a job or a visit, a planned one and the one home have a time of day instead. */
function placeFields(trip: Trip, changed: Partial<Trip>, form: TripForm): Partial<Trip> {
  const { cardLogged, jobId, docId, scheduled, homeReturn } = trip;
  if ((cardLogged && (jobId || docId)) || scheduled || homeReturn) return {};
  const [fromFull, toFull] = wholeAddresses(form);
  // Looks for the key and not the value, since a changed field may hold anything. On a new trip
  // all four are present, so it always gets a place.
  const isMoved = PLACING.some((field) => field in changed);
  return {
    // The drives after it are measured from there.
    ...('to' in changed && { toFull }),
    ...(isMoved && { fromFull, after: placeInDay({ ...trip, fromFull }) }),
  };
}

/**
 * Called after loggedFields gave null, and checks in the order of the form. With date, from and to
 * filled in, only the distance can be lacking.
 */
function missing({ date, from, to }: TripForm): string {
  if (!date) return 'k-date';
  if (!from) return 'k-from';
  return to ? 'k-km' : 'k-to';
}

function saveScheduledTrip(): void {
  // Comes before the form is read, because the from taken next is stored as the trip's start.
  syncScheduledTripOrigin();
  const { from } = tripFormNow();
  const fields = plannedFields();
  const { date, time, toFull, seriesId } = fields;
  if (!date || !toFull) {
    toast('Add a date and a destination');
    // With both lacking, the destination is the one that flashes.
    flashField(toFull ? 'k-when-btn' : 'k-to');
    return;
  }
  const { editKmId, trip: opened, planned } = tripDraft;
  const before = find('kms', editKmId) ?? opened;
  // An existing trip is edited against what the form was opened with; a new one starts from
  // BOOKED, and the form's fields win over those defaults.
  const trip: Trip = {
    ...(before
      ? editedRecord(lists.kms, before, planned, fields)
      : { id: freshId('t_'), ...BOOKED, ...fields }),
    // Follows from the diary as it is by now.
    from: placeLabel(from),
    fromFull: from,
  };
  put('kms', trip);
  if (before) settleDay(before);
  settleDay(trip);
  closeScreen('m-km');
  // Read as local time. Without a time the trip counts as past only from 23:59 of its day, so one
  // planned for today stays booked until then.
  const isPast = new Date(`${date}T${time || '23:59'}`).getTime() <= Date.now();
  // Not awaited: the form is closed already. A trip that isn't booked any more is not realized
  // again, whatever its date.
  if (isPast && isBooked(trip)) void realizeTrip(trip.id);
  else toast(`Trip added to your schedule${seriesId ? ' — repeating' : ''}`);
}

/**
 * isBooked needs both scheduled and this status; without either the trip would count as driven.
 */
const BOOKED = {
  scheduled: true,
  status: 'booked',
  km: 0,
  totalKm: 0,
  cardLogged: false,
} as const satisfies Partial<Trip>;

/**
 * Deletes the open trip after a confirmation. For a repeating one it also removes the trips of its
 * series that are still booked, while those already driven stay in the logbook.
 */
export async function delKm(): Promise<void> {
  const trip = find('kms', tripDraft.editKmId);
  if (!trip) return;
  const repeats = Boolean(trip.scheduled && trip.seriesId);
  const question = repeats ? 'Delete this trip and stop it repeating?' : 'Delete this trip?';
  if (!(await ask(question, { yes: 'Delete', danger: true }))) return;
  removeTrip(trip);
  // Empty unless the trip repeats. That check matters: two trips without a series would both have
  // undefined as seriesId and so match.
  const others = lists.kms.filter(
    (other) => repeats && other.seriesId === trip.seriesId && isBooked(other),
  );
  remove('kms', ...others.map(({ id }) => id));
  closeScreen('m-km');
}
