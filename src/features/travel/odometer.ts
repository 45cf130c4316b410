/** Asks once a day, on phones, for the odometer: the tax logbook wants it, and it shows missed km. */
import { addDays, fmtDate, todayStr } from '#core/days';
import { _isDemoMode } from '#data/mode';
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
import { reconcileDayOdo } from './odometer-days';
import { forgetLastReading, type Gap, lastReading, noteReading, settleGaps } from './odometer-gaps';
import { follows, odoReading } from './odometer-readings';
import { driveId } from './trip-distances';
import { kmLogged, UNKNOWN } from './trips';
import { _activeVehicleId, _multiVehicle, vehLabelForId } from './vehicles';

const PROMPT = 'odo-prompt';
const GAP_PROMPT = 'm-odogap';
/** Holds the day on which this device was told to leave it for today. */
const SKIPPED_KEY = 'odo_skipped';

export const odometer = {
  /** When the page was last hidden, in milliseconds. */
  _odoHiddenAt: 0,
  /** Directions that open once the prompt is answered or skipped. */
  _pendingNavUrl: null as string | null,
};

/** Today's reading is open once more to be put right. */
let isCorrecting = false;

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
      <p id="odo-gap-question"></p>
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

/** Whoever leaves the reading as it was has said that these km weren't private. */
function endCorrection(): void {
  if (!isCorrecting) return;
  isCorrecting = false;
  // Tomorrow's prompt begins empty.
  control('odo-reading').value = '';
  settleGaps(_activeVehicleId());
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
 * Records what the odometer shows now, and asks about km since it was last read that no trip explains. Answers
 * the reading in whole km, or false for what isn't one.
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
  // The question may be yesterday's: then this is no correction.
  const before = odoReading(vehicleId, todayStr())?.start ?? reading;
  if (reading !== before) isCorrecting = false;
  closeM(PROMPT);
  control('odo-reading').value = '';
  const gaps = noteReading(vehicleId, reading);
  toast(`Odometer recorded: ${reading.toLocaleString('en-AU')} ✓`);
  if (gaps.length) askAboutGaps(gaps);
  runPendingNav();
  return reading;
}

/** A digit too many or too few would turn up as thousands of km that nobody has driven. */
async function isMeant(reading: number, vehicleId: string): Promise<boolean> {
  const last = lastReading(vehicleId);
  if (!last || follows(last, { date: todayStr(), start: reading })) return true;
  const [was, is] = [last.start, reading].map((km) => km.toLocaleString('en-AU'));
  const question = `The last reading was ${was} km, on ${fmtDate(last.date)}. Is ${is} km right?`;
  if (!(await ask(question, { yes: 'Yes, save it', no: 'Change it' }))) return false;
  forgetLastReading(vehicleId, reading);
  return true;
}

function askAboutGaps(gaps: readonly Gap[]): void {
  const [{ date }] = gaps as [Gap];
  const [since, question] =
    date === addDays(todayStr(), -1)
      ? ['on', 'Was this a personal trip?']
      : ['since', 'Were these private km?'];
  paint('odo-gap-question', question);
  paint(
    'odo-gap-text',
    `Your odometer shows ${sumOf(gaps)}km ${since} ${fmtDate(date)} that isn't in your trip log.`,
  );
  openM(GAP_PROMPT);
}

function sumOf(gaps: readonly Gap[]): number {
  return gaps.reduce((sum, { km }) => sum + km, 0);
}

export function logDiscrepancyAsPersonal(): void {
  closeM(GAP_PROMPT);
  const vehicleId = _activeVehicleId();
  // Another device may have logged them since the question came up.
  const gaps = settleGaps(vehicleId);
  if (!gaps.length) return;
  for (const { date, km } of gaps) {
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
  }
  toast(`${sumOf(gaps)}km logged as personal trip ✓`);
}
