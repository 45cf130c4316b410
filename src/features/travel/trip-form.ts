/** Opens the trip form: to log a trip that was driven, or to book one on the Schedule. */
import { todayStr } from '#core/days';
import { kmDayOf, kmTimeOf } from '#core/drive-days';
import { freshId } from '#core/records';
import { streetOf } from '#core/text';
import type { Job, SeriesFrequency, Trip } from '#core/types';
import { find } from '#data/records';
import { customerOf } from '#data/names';
import { supervisorFeatureDenied } from '#data/roles';
import { SLOT_DURS } from '#features/slots/slot-times';
import { resetTripWhen } from '#features/slots/trip-when';
import { fillTexts, readTexts } from '#ui/form-texts';
import { control, element, paint } from '#ui/paint';
import { openScreen } from '#ui/screens';
import { originOf, whereIs } from './day-drives';
import { resetCalculation } from './trip-calculation';
import { placeLabel } from './trip-distances';
import { tripDraft } from './trip-draft';
import { kmRecurToggle } from './trip-form-screen';
import type { TripForm } from './trip-record';
import { _tripFormVehicleId, updateTripVehRow } from './trip-vehicle';
import { destinationOf, isBooked, lacksKm } from './trips';
import { _activeVehicleId, _kmVehId } from './vehicles';

/**
 * One map for both directions: `fillTexts` writes a trip into these inputs and `readTexts` reads
 * them back under the same keys. A new text field needs its key here and an input with that id in
 * the form's screen.
 */
const TEXTS = {
  date: 'k-date',
  time: 'k-time',
  from: 'k-from',
  to: 'k-to',
  purpose: 'k-purpose',
  km: 'k-km',
  odoStart: 'k-odo-start',
  odoEnd: 'k-odo-end',
} as const;

export function newKm(): void {
  if (supervisorFeatureDenied('Kilometre logging')) return;
  // People mostly log where they went on to.
  const date = todayStr();
  openTripForm('Log Trip', { date, from: whereIs(date, _activeVehicleId()) });
}

/** Opens the log-trip form filled in for a job. */
export function newKmForJob(job: Job, date = kmDayOf(job) || todayStr()): void {
  if (supervisorFeatureDenied('Kilometre logging')) return;
  const { id, type, address } = job;
  // `jobId` and `cardLogged` are what `loggedTrip` in trip-logging.ts looks for when it decides
  // whether a job's drive is already there.
  const drive = { jobId: id, time: kmTimeOf(job, date), toFull: address, cardLogged: true };
  // `originOf` is asked about a trip that doesn't exist yet, so it gets the drive with a made-up
  // id, the day and the vehicle in use. Just the `from` of its answer is kept.
  openTripForm('Log Trip', {
    date,
    from: originOf({ ...drive, id: 'new', date, vehicleId: _activeVehicleId() }).from,
    to: streetOf(address),
    purpose: type || customerOf(job) || 'Work',
  });
  // This has to follow `openTripForm`, which sets `drive` back to null.
  tripDraft.drive = drive;
}

export function editKm(tripId: string): void {
  const trip = find('kms', tripId);
  if (!trip || supervisorFeatureDenied('Kilometre logging')) return;
  openTripForm('Edit Trip', trip, trip);
}

export function openNewTrip(): void {
  if (supervisorFeatureDenied('Scheduled trips')) return;
  openTripForm('New Trip', { date: todayStr(), scheduled: true });
}

/**
 * The form gets `destinationOf(trip)` in place of the stored `to`, because `plannedFields`
 * shortens `to` with `placeLabel` and keeps the full text in `toFull`.
 */
export function editScheduledTrip(tripId: string): void {
  const trip = find('kms', tripId);
  if (!trip || supervisorFeatureDenied('Scheduled trips')) return;
  // One that has been driven has a distance, which the planning form knows nothing of.
  if (isBooked(trip)) openTripForm('Edit Trip', { ...trip, to: destinationOf(trip) }, trip);
  else editKm(tripId);
}

/** Fills the form and opens it: on a stored trip, or on what a new one starts with. */
function openTripForm(title: string, shown: Partial<Trip>, trip: Trip | null = null): void {
  // A stored trip decides its mode by whether it is still booked, whichever function opened it. A
  // new one is planned just when it was passed `scheduled: true`.
  const planning = trip ? isBooked(trip) : shown.scheduled === true;
  Object.assign(tripDraft, { editKmId: trip?.id ?? null, trip, drive: null });
  paint('k-title', title);
  element('k-del').hidden = !trip;
  // Zero is a valid distance, so it must not look like a missing one. A trip of 12.3 km shows
  // 12.3, a stored trip with a known distance of 0 shows 0, and a new trip or one that lacks its
  // distance shows an empty field.
  const km = shown.km || (trip && !lacksKm(trip) ? 0 : '');
  fillTexts(TEXTS, {
    ...shown,
    km,
    odoStart: shown.odoStart || '',
    odoEnd: shown.odoEnd || '',
  });
  control('k-return').checked = shown.isReturn === true;
  control('k-type').value = shown.tripType ?? 'work';
  fillLengths(shown.duration || '30 min');
  control('k-recur').checked = Boolean(shown.seriesId);
  control('k-freq').value = shown.seriesFreq ?? '7';
  kmRecurToggle();
  updateTripVehRow(trip ? _kmVehId(trip) : undefined);
  resetCalculation();
  _kmFormMode(planning);
  // Both snapshots are read back from the controls, not copied from the trip, so defaults that the
  // form adds itself don't count as changes. They have to come after the vehicle row and the mode
  // are set; otherwise the form's own set-up would look like an edit.
  tripDraft.shown = tripFormNow();
  tripDraft.planned = plannedFields();
  openScreen('m-km');
}

/** A length that was spoken may not be among the choices. */
function fillLengths(chosen: string): void {
  // The set keeps the order of the choices and drops a repeat: a known length stays in its place,
  // an unknown one is added at the end. Without its own option, the select would show nothing for
  // it.
  const lengths = new Set([...SLOT_DURS.map(([, label]) => label), chosen]);
  element('k-duration').replaceChildren(...[...lengths].map((label) => new Option(label, label)));
  control('k-duration').value = chosen;
}

function _kmFormMode(planning: boolean): void {
  tripDraft._kmScheduled = planning;
  // Rows without `data-mode` are left alone and so show in both modes.
  for (const row of element('m-km').querySelectorAll<HTMLElement>('[data-mode]')) {
    row.hidden = row.dataset.mode !== (planning ? 'plan' : 'log');
  }
  // The block holds the date, which logging needs too, so it is shown again on each opening.
  // `resetTripWhen` runs after this, and what it does to the block in planning stands.
  element('k-when-manual').hidden = false;
  if (planning) resetTripWhen();
}

export function tripFormNow(): TripForm {
  return {
    ...readTexts(TEXTS),
    isReturn: control('k-return').checked,
    tripType: control('k-type').value === 'personal' ? 'personal' : 'work',
    vehicleId: _tripFormVehicleId(),
  };
}

/** The fields of a planned trip as the form holds them; one that stops repeating leaves its series. */
export function plannedFields(): Partial<Trip> {
  const { date, to, purpose, isReturn, tripType, vehicleId } = tripFormNow();
  const repeats = control('k-recur').checked;
  // A trip that already repeats keeps its `seriesId`. One that is newly ticked gets a fresh id on
  // each call, so two calls don't agree and a save should use a single result. With the tick off,
  // the three series fields are present as undefined, which is how leaving the series shows up as
  // a change.
  return {
    date,
    time: control('k-time').value,
    duration: control('k-duration').value || '30 min',
    to: placeLabel(to),
    toFull: to,
    purpose,
    isReturn,
    tripType,
    vehicleId,
    seriesId: repeats ? tripDraft.trip?.seriesId || freshId('ts_') : undefined,
    seriesFreq: repeats ? (control('k-freq').value as SeriesFrequency) : undefined,
    seriesStart: repeats ? date : undefined,
  };
}
