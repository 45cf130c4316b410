/** The trips that a member logs. Kilometres are estimated until somebody types them. */
import { todayStr } from '#core/days';
import { toNumber } from '#core/numbers';
import { folded } from '#core/text';
import type { Coordinates } from '#core/types';
import { geocodeAddress } from '#features/places/public-geocoder';
import { haversineKm, ROAD_FACTOR } from '#features/places/straight-line';
import { byTime } from '#features/schedule/timeline-days';
import { toast } from '#ui/message-bar';
import { control, html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { setupAutocomplete } from '#ui/type-ahead';
import { dayOfDrive, stopsOfDay } from './phone-days';
import { coordinatesOf } from './phone-events';
import { _empSendHome, empOpenSetup } from './phone-home';
import { empPush, toastSent } from './phone-outbox';
import { empAddrs, empId, empJobById, empJobs, empMe, phoneId, type PhoneJob } from './phone-store';
import { tickHomeTrip, tickTrip } from './trip-ticks';

const SCREEN = 'm-emptrip';
const MOST_SUGGESTIONS = 200;

const IDS = {
  date: 'emp-trip-date',
  from: 'emp-trip-from',
  to: 'emp-trip-to',
  km: 'emp-trip-km',
  isReturn: 'emp-trip-return',
  purpose: 'emp-trip-why',
} as const;

/** '' for a trip that belongs to no job. */
let _empTripJob = '';
/** The kilometres are an estimate: nobody has typed them. */
let _empKmAuto = false;
/** Counts the estimates asked for: only the last one's answer may fill the field. */
let _empKmSeq = 0;

export function phoneTripScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: 'Log a trip',
    body: html`<label class="field">
        <span class="label">Date</span>
        <input id=${IDS.date} type="date" />
      </label>
      ${placeField('From', IDS.from, 'Home')}
      ${placeField('To', IDS.to, 'e.g. Hardware store, Bardon')}
      <label class="field">
        <span class="label">Kilometres</span>
        <input
          id=${IDS.km}
          type="number"
          inputmode="decimal"
          min="0"
          step="0.1"
          placeholder="0"
          @input=${empTripKmTyped}
        />
        <span class="hint" id="emp-trip-note" role="status"></span>
      </label>
      <span class="label">Return trip?</span>
      <label class="switch">
        <input type="checkbox" id=${IDS.isReturn} /><span>Both ways</span>
      </label>
      <label class="field">
        <span class="label">What for</span>
        <input id=${IDS.purpose} autocomplete="off" placeholder="e.g. Picked up fittings" />
      </label>
      <p class="soft" id="emp-trip-vehicle"></p>`,
    footer: html`<button type="button" class="btn gold" @click=${empSaveTrip}>
      Send to your boss
    </button>`,
  });
}

/**
 * The suggestion box's id is the field's id with -ac added; openForm builds the same name to
 * attach the suggestions, so the two must change together.
 */
function placeField(label: string, id: string, example: string): TemplateResult {
  return html`<label class="field">
    <span class="label">${label}</span>
    <input id=${id} placeholder=${example} @input=${empTripAutoKm} />
    <div class="acd" id="${id}-ac"></div>
  </label>`;
}

/** The first trip asks where the member starts from. */
export function empOpenTrip(jobId: string): void {
  // Kept before the questions are asked, because _empTripForm takes no argument and reads the job
  // from here whenever it opens.
  _empTripJob = jobId;
  if (empMe().setupDone) _empTripForm();
  else empOpenSetup();
}

export function _empTripForm(): void {
  const job = empJobById(_empTripJob);
  openForm({
    date: dayOfDrive(job),
    from: (job && previousStop(job)) || empMe().homeAddr,
    to: job?.address ?? '',
    purpose: job?.type ?? '',
  });
}

/** From the last job of the day. */
export function empTripHome(): void {
  // Cleared so that the trip home isn't sent under, or ticked off for, the job whose form was
  // opened last.
  _empTripJob = '';
  const today = todayStr();
  const from = stopsOfDay(today).at(-1)?.address ?? '';
  openForm({ date: today, from, to: empMe().homeAddr, purpose: 'Trip home' });
}

function openForm(shown: { date: string; from: string; to: string; purpose: string }): void {
  control(IDS.date).value = shown.date;
  control(IDS.from).value = shown.from;
  control(IDS.to).value = shown.to;
  control(IDS.purpose).value = shown.purpose;
  control(IDS.km).value = '';
  control(IDS.isReturn).checked = false;
  const { vehicleName } = empMe();
  paint(
    'emp-trip-vehicle',
    vehicleName
      ? `This goes on the ${vehicleName}’s logbook.`
      : 'Your boss hasn’t set your vehicle yet — they’ll sort which logbook it lands on.',
  );
  for (const id of [IDS.from, IDS.to]) {
    setupAutocomplete(id, `${id}-ac`, { items: knownPlaces, onPick: () => void empTripAutoKm() });
  }
  // With the kilometres emptied above, this makes the field count as untyped. Both must happen
  // before the estimate is asked for, or a number left from the trip before would block it.
  _empKmAuto = false;
  _empKmSay('');
  // Values set by code raise no input event, so the first estimate has to be started here. It also
  // takes a new number, which makes any answer still due for the form's previous contents
  // worthless.
  void empTripAutoKm();
  openScreen(SCREEN);
}

/** Where the member comes from: the job before this one on its day. */
function previousStop(job: PhoneJob): string {
  // Takes the last of the stops with a strictly earlier time: with stops listed at 08:15 and
  // 12:00, a job at 14:00 starts from the 12:00 address. With none earlier the result is empty,
  // and the form falls back to the home address.
  const earlier = stopsOfDay(dayOfDrive(job)).filter(
    ({ id, time }) => id !== job.id && byTime(time, job.time) < 0,
  );
  return earlier.at(-1)?.address ?? '';
}

function knownPlaces(): string[] {
  const places = [
    ...empAddrs().flatMap(({ label, address }) => [label, address]),
    empMe().homeAddr,
    ...empJobs().flatMap(({ empState, address }) => (empState === 'done' ? [] : (address ?? ''))),
  ];
  // Empty texts and repeats go before the cut, so they use up none of the places. Saved addresses
  // and home come first, so a long list loses job addresses.
  return [...new Set(places.filter(Boolean))].slice(0, MOST_SUGGESTIONS);
}

function _empNorm(text: string | undefined): string {
  return folded(text).replace(/\s+/g, ' ');
}

/** Where an address is, as far as the phone knows without asking anybody. */
function _empCoordsFor(text: string, jobId = _empTripJob): Coordinates | null {
  const wanted = _empNorm(text);
  // Needed because home and jobs carry an empty label below: an empty text would match all of
  // them.
  if (!wanted) return null;
  const { homeAddr, homeLat, homeLng } = empMe();
  // The order decides between equal addresses: home, the trip's own job, the other jobs, then
  // saved addresses. A match without usable coordinates is passed over, and the search goes on to
  // the next one.
  const known = [
    { address: homeAddr, label: '', lat: homeLat, lng: homeLng },
    ...[empJobById(jobId), ...empJobs()].map((job) => ({ ...job, label: '' })),
    ...empAddrs(),
  ];
  return (
    known
      .filter(({ address, label }) => [_empNorm(address), _empNorm(label)].includes(wanted))
      .map(coordinatesOf)
      .find((place) => place !== null) ?? null
  );
}

/** Null between equal places: nobody drives 0 km. */
function _empKmEstimate(from: Coordinates, to: Coordinates): number | null {
  const straight = haversineKm(from.lat, from.lng, to.lat, to.lng);
  // Rounded to a tenth of a kilometre: 12.34 becomes 12.3, while 0.04 becomes 0 and so null.
  const km = Math.round(straight * ROAD_FACTOR * 10) / 10;
  return km > 0 ? km : null;
}

/** Fills the kilometres while nobody has typed any. */
async function empTripAutoKm(): Promise<void> {
  if (isKmTyped()) return;
  // Typing starts overlapping lookups. If call 1 is still waiting when call 2 begins, it finds the
  // counter at 2 and drops its answer. The number is taken before the fields are checked for
  // blanks, so emptying an address also discards a lookup under way.
  const own = ++_empKmSeq;
  const [from, to] = [control(IDS.from).value, control(IDS.to).value];
  const places =
    from.trim() && to.trim() ? await Promise.all([locate(from), locate(to)]) : [null, null];
  // Typed kilometres are checked for again, because the member may have entered them during the
  // wait.
  if (own !== _empKmSeq || isKmTyped()) return;
  const km = places[0] && places[1] ? _empKmEstimate(places[0], places[1]) : null;
  _empKmAuto = km !== null;
  control(IDS.km).value = String(km ?? '');
  _empKmSay(km ? 'Estimated from the addresses — fix it if the tripmeter says different.' : '');
}

function isKmTyped(): boolean {
  // An emptied field counts as untyped, so deleting the number lets the next change of address
  // estimate again.
  return control(IDS.km).value !== '' && !_empKmAuto;
}

async function locate(text: string): Promise<Coordinates | null> {
  // What the phone knows comes first; the geocoder is asked only for a place without known
  // coordinates.
  const known = _empCoordsFor(text);
  if (known) return known;
  const place = await new Promise<Coordinates | null>(
    (resolve) => void geocodeAddress(text, resolve),
  );
  const { homeAddr } = empMe();
  // It was typed where there was no signal: the owner doesn't know the place either.
  if (place && _empNorm(text) === _empNorm(homeAddr)) _empSendHome(homeAddr, place);
  return place;
}

function _empKmSay(note: string): void {
  paint('emp-trip-note', note);
}

function empTripKmTyped(): void {
  _empKmAuto = false;
  _empKmSay('');
}

function empSaveTrip(): void {
  const to = control(IDS.to).value.trim();
  const km = toNumber(control(IDS.km).value);
  if (!to) {
    missing('Where did you go?', IDS.to);
    return;
  }
  if (km <= 0) {
    missing('How many kilometres?', IDS.km);
    return;
  }
  const isReturn = control(IDS.isReturn).checked;
  // Only the total is rounded; km goes out as entered. 12.34 both ways is 24.68, sent as 24.7
  // beside a km of 12.34.
  const totalKm = Math.round(km * (isReturn ? 2 : 1) * 10) / 10;
  const trip = {
    date: control(IDS.date).value || todayStr(),
    from: control(IDS.from).value.trim() || 'Start',
    to,
    km,
    isReturn,
    totalKm,
    purpose: control(IDS.purpose).value.trim() || 'Work',
    jobId: _empTripJob,
    vehicleId: empMe().vehicleId,
    who: empId(),
    at: Date.now(),
  };
  // A fresh id for each saved trip lets two identical trips on one day both count.
  void empPush('trip.added', trip, phoneId('trip'));
  if (_empTripJob) tickTrip(_empTripJob);
  // A trip home is recognised by its destination, not by how the form was opened. A job's trip
  // redirected to the home address therefore ticks both.
  if (_empNorm(to) === _empNorm(empMe().homeAddr)) tickHomeTrip();
  closeScreen(SCREEN);
  toastSent(`${totalKm}km sent to your boss`);
}

function missing(message: string, fieldId: string): void {
  toast(message);
  control(fieldId).focus();
}
