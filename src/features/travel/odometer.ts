/** Asks once a day, on phones, for the odometer: the tax logbook wants it, and it shows missed km. */
import { addDays, fmtDate, todayStr } from '#core/days';
import { byText, counted } from '#core/text';
import type { OdometerReading } from '#core/types';
import { _isDemoMode } from '#data/mode';
import { lists } from '#data/lists';
import { put } from '#data/records';
import { readText, writeText } from '#data/storage';
import { IS_WEB_APP } from '#platform/browser-adapter';
import { _openExternal } from '#platform/outside-links';
import { ICO } from '#ui/icons';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { control, element, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';
import { drivenTrips } from './day-drives';
import { FARTHEST_KM, reconcileDayOdo } from './odometer-days';
import { odoReading, setOdoReading } from './odometer-readings';
import { driveId } from './trip-distances';
import { countedKm, kmLogged, lacksKm, UNKNOWN } from './trips';
import { _activeVehicleId, _multiVehicle, DEFAULT_VEHICLE_ID, vehLabelForId } from './vehicles';

const PROMPT = 'odo-prompt';
const GAP_PROMPT = 'm-odogap';
/** Holds the day on which this device was told to leave it for today. */
const SKIPPED_KEY = 'odo_skipped';
/** Fewer km than this get lost in the rounding of a day's trips. */
const WORTH_ASKING_KM = 5;

export const odometer = {
  /** When the page was last hidden, in milliseconds. */
  _odoHiddenAt: 0,
  /** Directions that open once the prompt is answered or skipped. */
  _pendingNavUrl: null as string | null,
};

/** Today's reading is open once more to be put right. */
let isCorrecting = false;

/** What the odometer shows beyond the trips of a day, while somebody is asked about it. */
let gap: { date: string; vehicleId: string; km: number } | null = null;

export function odometerScreens(): TemplateResult {
  return html`${promptDialog()} ${gapDialog()}`;
}

function promptDialog(): TemplateResult {
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    // The same press would answer the question that may come up.
    event.preventDefault();
    void submitOdometerReading();
  };
  return modal({
    id: PROMPT,
    title: html`${ICO.car} Today's Odometer`,
    z: 420,
    onClosed: endCorrection,
    body: html`
      <p id="odo-vehicle" class="soft" hidden></p>
      <label class="field">
        <span class="label">
          Enter your current odometer reading to keep your ATO logbook compliant.
        </span>
        <input
          id="odo-reading"
          type="number"
          inputmode="numeric"
          min="0"
          placeholder="e.g. 45230"
          @keydown=${onKey}
        />
      </label>
      <button type="button" class="btn gold wide" @click=${() => submitOdometerReading()}>
        Save Odometer Reading
      </button>
      <button type="button" class="btn quiet wide" @click=${skipOdoToday}>Skip for today</button>
      <p class="hint">
        For ATO compliance, odometer readings should be recorded at the time of each trip or as soon
        as possible after. You are responsible for your own tax records.
      </p>
    `,
  });
}

function gapDialog(): TemplateResult {
  return modal({
    id: GAP_PROMPT,
    title: 'Unaccounted KM',
    z: 421,
    body: html`<p id="odo-gap-text"></p>
      <p>Was this a personal trip?</p>
      <button type="button" class="btn gold wide" @click=${logDiscrepancyAsPersonal}>
        Yes — Log as Personal Trip
      </button>
      <button type="button" class="btn quiet wide" @click=${correctReading}>
        No — I'll sort it manually
      </button>`,
  });
}

/** Only phones ride along: a desktop would ask somebody who sits at home. */
export function isOdometerDue(): boolean {
  if (_isDemoMode || IS_WEB_APP || !kmLogged()) return false;
  const today = todayStr();
  return !odoReading(_activeVehicleId(), today) && readText(SKIPPED_KEY) !== today;
}

export function checkOdometerPrompt(): void {
  if (!isOdometerDue()) return;
  _odoPromptShowVeh();
  openM(PROMPT);
}

/** More km than anybody drove: most likely the reading is mistyped. */
function correctReading(): void {
  closeM(GAP_PROMPT);
  _odoPromptShowVeh();
  control('odo-reading').value = String(odoReading(_activeVehicleId(), todayStr())?.start ?? '');
  isCorrecting = true;
  openM(PROMPT);
}

function endCorrection(): void {
  // Tomorrow's prompt begins empty.
  if (isCorrecting) control('odo-reading').value = '';
  isCorrecting = false;
}

/** Somebody else has read it this morning: a second reading would take the place of theirs. */
export function closeAnsweredPrompt(): void {
  if (isOdometerDue() || isCorrecting) return;
  closeM(PROMPT);
  runPendingNav();
}

/** Keeps directions back while the day's reading is due; true when it does. */
export function asksOdometerFirst(link: string): boolean {
  if (!isOdometerDue()) return false;
  odometer._pendingNavUrl = link;
  checkOdometerPrompt();
  return true;
}

function _odoPromptShowVeh(): void {
  element('odo-vehicle').hidden = !_multiVehicle();
  paint('odo-vehicle', vehLabelForId(_activeVehicleId()));
}

function skipOdoToday(): void {
  writeText(SKIPPED_KEY, todayStr());
  closeM(PROMPT);
  runPendingNav();
}

function runPendingNav(): void {
  const link = odometer._pendingNavUrl;
  odometer._pendingNavUrl = null;
  if (link) _openExternal(link);
}

/**
 * Records what the odometer shows now as the start of today's driving and, where that is open, as
 * the end of yesterday's. Answers the reading in whole km, or false for what isn't one.
 */
export async function submitOdometerReading(given?: number | string): Promise<number | false> {
  const text = String(given ?? control('odo-reading').value).trim();
  const reading = Math.round(Number(text));
  if (!text || !(reading > 0)) {
    toast('Please enter a valid odometer reading');
    return false;
  }
  const vehicleId = _activeVehicleId();
  if (!(await isMeant(reading, vehicleId))) return false;
  const today = todayStr();
  const yesterday = addDays(today, -1);
  const corrected = odoReading(vehicleId, today)?.start;
  setOdoReading(vehicleId, today, reading, null);
  const closed = closeDay(yesterday, vehicleId, reading, corrected);
  // First: whatever is still missing afterwards belongs to no trip that is logged already.
  reconcileDayOdo(yesterday, vehicleId);
  reconcileDayOdo(today, vehicleId);

  closeM(PROMPT);
  control('odo-reading').value = '';
  toast(`Odometer recorded: ${reading.toLocaleString('en-AU')} ✓`);
  if (closed) checkOdometerDiscrepancy(yesterday, closed.start, closed.end, vehicleId);
  runPendingNav();
  return reading;
}

/** A digit too many or too few would turn up as thousands of km that nobody has driven. */
async function isMeant(reading: number, vehicleId: string): Promise<boolean> {
  const last = lastReading(vehicleId);
  if (!last || (reading >= last.km && reading - last.km < FARTHEST_KM)) return true;
  const [was, is] = [last.km, reading].map((km) => km.toLocaleString('en-AU'));
  const question = `The last reading was ${was} km, on ${fmtDate(last.date)}. Is ${is} km right?`;
  if (!(await ask(question, { yes: 'Yes, save it', no: 'Change it' }))) return false;
  // Nobody drives backwards: then the last one was mistyped.
  if (reading < last.km) forgetReading(last.km, vehicleId);
  return true;
}

/** Removes a reading from the day that it began and from the one that it closed, and what trips took from it. */
function forgetReading(km: number, vehicleId: string): void {
  for (const { vid, date = '', start, end, startFound } of lists.odo) {
    if ((vid || DEFAULT_VEHICLE_ID) !== vehicleId || (start !== km && end !== km)) continue;
    const isStartGone = start === km || startFound;
    setOdoReading(vehicleId, date, isStartGone ? null : start, end === km ? null : end);
    reconcileDayOdo(date, vehicleId);
  }
}

/** The latest from before today that somebody has read; today's own may be what is put right. */
function lastReading(vehicleId: string): { date: string; km: number } | undefined {
  const today = todayStr();
  const todays = odoReading(vehicleId, today)?.start;
  return lists.odo
    .filter(({ vid }) => (vid || DEFAULT_VEHICLE_ID) === vehicleId)
    .flatMap(({ date = '', start, end, startFound }) => {
      const km = end != null && end !== todays ? end : startFound ? undefined : start;
      return date < today && km != null ? { date, km } : [];
    })
    .toSorted((one, other) => byText(other.date, one.date))[0];
}

/**
 * Ends a day with the reading of the morning after; `corrected` is what that was before, if this
 * one puts it right. Answers the day's reading when it has changed.
 */
function closeDay(
  date: string,
  vehicleId: string,
  end: number,
  corrected: number | undefined,
): OdometerReading | undefined {
  const stored = odoReading(vehicleId, date);
  if (stored?.end && stored.end !== corrected) return undefined;
  // One of the two is mistyped, and nobody has driven backwards: the next reading closes the day.
  if (stored?.start && !stored.startFound && end < stored.start) return undefined;
  let start = stored?.start;
  // Somebody has just said that the end is right, so a start that far away isn't.
  const isOpen = !stored || stored.startFound || end - (start ?? end) >= FARTHEST_KM;
  if (isOpen) {
    const trips = drivenTrips(date, vehicleId);
    const driven = Math.round(trips.reduce((sum, trip) => sum + countedKm(trip), 0));
    const unmeasured = trips.filter(lacksKm).length;
    if (unmeasured) {
      toast(
        `Yesterday has ${counted(unmeasured, 'trip')} with no km — add the distance and the odometer will sort itself out.`,
      );
    }
    if (unmeasured || driven <= 0 || driven >= end) return undefined;
    start = end - driven;
    toast('Yesterday odometer estimated from trip data');
  }
  setOdoReading(vehicleId, date, start, end, isOpen);
  return odoReading(vehicleId, date);
}

/** Asks about km that the odometer has and the day's trips lack. */
function checkOdometerDiscrepancy(
  date: string,
  start: number | undefined,
  end: number | undefined,
  vehicleId = _activeVehicleId(),
): void {
  if (!start || !end) return;
  const trips = drivenTrips(date, vehicleId);
  // They may well belong to the trip whose distance nobody knows.
  if (trips.some(lacksKm)) return;
  const logged = trips.reduce((sum, trip) => sum + countedKm(trip), 0);
  const km = Math.round(end - start - logged);
  if (km < WORTH_ASKING_KM || km >= FARTHEST_KM) return;
  gap = { date, vehicleId, km };
  paint(
    'odo-gap-text',
    `Your odometer shows ${km}km on ${fmtDate(date)} that isn't in your trip log.`,
  );
  openM(GAP_PROMPT);
}

export function logDiscrepancyAsPersonal(): void {
  closeM(GAP_PROMPT);
  if (!gap) return;
  const { date, vehicleId, km } = gap;
  gap = null;
  put('kms', {
    id: driveId(date, `gap_${vehicleId}`),
    date,
    from: UNKNOWN,
    to: UNKNOWN,
    purpose: 'Personal travel',
    km,
    isReturn: false,
    totalKm: km,
    kmMethod: 'odometer',
    tripType: 'personal',
    vehicleId,
    loggedAt: Date.now(),
  });
  reconcileDayOdo(date, vehicleId);
  toast(`${km}km logged as personal trip ✓`);
}
