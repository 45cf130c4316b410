/*
 * Shows a developer what the phone's wake listener has recorded, on a screen that refreshes itself
 * while it is open. openWakeDiag starts a timer; each poll asks the plug-in for a snapshot, keeps
 * it in _wakeDiagLast and paints it into the body, and closing the screen stops the timer.
 * Verdict, time windows and report text come from wake-figures, while labels and colours are
 * chosen here. Marking and clearing go to the plug-in and then poll early; copying uses the kept
 * snapshot without asking again.
 */
import { guarded } from '#core/guard';
import { sbUser } from '#data/session';
import { readText } from '#data/storage';
import { SETTINGS } from '#platform/build-settings';
import type { WakeEvent, WakePlugin, WakeSnapshot } from '#platform/phone-plugins';
import { copyText } from '#ui/copy-text';
import { ask } from '#ui/dialogs';
import { type Figure, figureTiles } from '#ui/figures';
import { toast } from '#ui/message-bar';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { openScreen } from '#ui/screens';
import {
  agoText,
  clock,
  deadLevelOf,
  deadSecondsOf,
  lastSeconds,
  thresholdOf,
  verdictOf,
  wakeReport,
} from './wake-figures';
import { _wakeNativeAvail } from './wake-plugin';

/** For the developer, on the phone itself: why the wake word doesn't answer. */

const POLL_MS = 700;
/**
 * The plug-in gets this long to take in a mark or a clear before the extra poll, which can then
 * show the effect sooner than the next regular one, up to 700 ms away.
 */
const AFTER_MARK_MS = 120;
/**
 * Counted from the end of the list, which is then reversed: of 50 events the first ten drop out
 * and the last one stands on top.
 */
const SHOWN_EVENTS = 40;

let _wakeDiagTimer: ReturnType<typeof setInterval> | undefined;
/**
 * The last snapshot that came back ok. A failed poll leaves it alone, so copying still works when
 * the plug-in stops answering, and also after the screen was closed and opened again.
 */
let _wakeDiagLast: WakeSnapshot | null = null;

/** Whoever maintains the app, and devices where the switch was set by hand. */
export function _isDevUser(): boolean {
  if (readText('vlm_dev') === '1') return true;
  // An empty DEVELOPER_UID matches nobody, whatever sbUser() returns.
  return SETTINGS.DEVELOPER_UID !== '' && sbUser() === SETTINGS.DEVELOPER_UID;
}

/**
 * The body is an empty element on purpose: poll fills it by its id, so the buttons and the hint
 * stay outside what is repainted.
 */
export function wakeDiagScreen(): TemplateResult {
  const button = (label: string, press: () => void) =>
    html`<button type="button" class="btn" @click=${press}>${label}</button>`;
  return screen({
    id: 'm-wakediag',
    title: 'Wake Diagnostics',
    // Without this the phone would be asked on and on after the screen has gone.
    onClosed: () => clearInterval(_wakeDiagTimer),
    body: html`<div id="wakediag-body"></div>
      <div class="voice-buttons">
        ${button('Copy diagnostics', wakeDiagCopy)} ${button('Said it', wakeDiagSaidIt)}
        ${button('False fire', wakeDiagFalse)} ${button('Mark after call', wakeDiagMark)}
        ${button('Clear', wakeDiagClear)}
      </div>
      <p class="hint">
        Recording runs in the background whenever wake is listening — you don’t need this screen
        open to capture a failure. When it ignores you: tap Said it then say “Hey Kestravon” — that
        timestamps the attempt even if the model scores zero, so “nothing happened” becomes evidence
        instead of an empty log. Then hit Copy diagnostics.
      </p>`,
  });
}

export function openWakeDiag(): void {
  if (!_isDevUser()) return;
  const wake = _wakeNativeAvail();
  if (!wake?.getDiag) {
    toast('Wake diagnostics need the native build');
    return;
  }
  openScreen('m-wakediag');
  // There is one handle for the timer. Opening twice without closing would otherwise leave the
  // first timer running, and nothing could stop it.
  clearInterval(_wakeDiagTimer);
  _wakeDiagTimer = setInterval(() => void poll(wake), POLL_MS);
  // The first figures come at once instead of after a whole interval.
  void poll(wake);
}

async function poll(wake: WakePlugin): Promise<void> {
  // A plug-in without getDiag and a rejected call both end as no snapshot, so the figures painted
  // last stay on the screen.
  const snapshot = await wake.getDiag?.().catch(() => null);
  if (!snapshot?.ok) return;
  _wakeDiagLast = snapshot;
  paint('wakediag-body', snapshotView(snapshot));
}

function snapshotView(snapshot: WakeSnapshot): TemplateResult {
  // Ages are counted from the snapshot's own time where it has one, so they fit the moment it
  // describes and not the moment of painting.
  const { now = Date.now(), audioMode = -1, events = [] } = snapshot;
  const verdict = verdictOf(snapshot);
  // Mode 1 has an empty name and -1 has no entry, so both fall back to the number: 2 gives
  // “IN_CALL”, 1 gives “mode 1”, and a missing audioMode gives “mode -1”.
  const mode = ['NORMAL', '', 'IN_CALL', 'IN_COMMUNICATION'][audioMode] || `mode ${audioMode}`;
  return html`<div class="notice ${verdict.hue}">
      <b>${verdict.title}</b>
      <p>${verdict.text}</p>
    </div>
    ${figureTiles(levelFigures(snapshot))} ${figureTiles(countFigures(snapshot))}
    <p>Audio route: <b>${mode}</b> · mode resets: ${snapshot.modeResets ?? 0}</p>
    ${
      audioMode > 0
        ? html`<p class="notice red">
            Capture is going through the call-audio path — this is what kills the scores. The engine
            will force it back.
          </p>`
        : nothing
    }
    <p>
      Last fire: ${agoText(now, snapshot.lastFireAt)} · last heal:
      ${agoText(now, snapshot.lastHealAt)} · dropped: ${snapshot.dropped ?? 0}
    </p>
    <h2>RECENT</h2>
    ${
      events.length
        ? html`<ul class="wake-events">
            ${events
              .slice(-SHOWN_EVENTS)
              .toReversed()
              .map((event) => eventRow(event, thresholdOf(snapshot)))}
          </ul>`
        : html`<p class="hint">
            Nothing recorded yet. Say “Hey Kestravon” — every attempt above
            ${snapshot.nearMissFloor ?? 0.1} is logged here, even the ones that don’t fire.
          </p>`
    }`;
}

function levelFigures(snapshot: WakeSnapshot): Figure[] {
  const { rms = 0, peak = 0, lowSecs = 0 } = snapshot;
  // Both are -1 when the last 30 seconds hold nothing, which becomes a dash without colour. A real
  // score of 0 is shown as 0.000, in red with the default threshold.
  const { loudest, best } = lastSeconds(snapshot, 30);
  return [
    { label: 'rms now', value: String(rms), hue: levelHue(rms, deadLevelOf(snapshot)) },
    { label: 'peak', value: String(peak) },
    {
      label: 'low secs',
      value: `${lowSecs}/${deadSecondsOf(snapshot)}`,
      hue: lowSecs > 0 ? 'red' : '',
    },
    {
      label: 'best score 30s',
      value: best < 0 ? '—' : best.toFixed(3),
      hue: best < 0 ? '' : scoreHue(best, snapshot),
    },
    {
      label: 'loudest 30s',
      value: loudest < 0 ? '-' : String(loudest),
      hue: loudest >= 400 ? 'green' : '',
    },
  ];
}

/**
 * The dead level is tested first, so it wins if it is ever set above 25. With the default of 10,
 * an rms of 10 is red, 25 has no colour and 26 is green. The 25 repeats QUIET_RMS of wake-figures,
 * so the two belong together.
 */
function levelHue(rms: number, dead: number): string {
  if (rms <= dead) return 'red';
  return rms > 25 ? 'green' : '';
}

function scoreHue(score: number, snapshot: WakeSnapshot): string {
  return score >= thresholdOf(snapshot) ? 'green' : 'red';
}

function countFigures(snapshot: WakeSnapshot): Figure[] {
  const { fires = 0, nearMisses = 0, heals = 0 } = snapshot;
  return [
    { label: 'fires', value: String(fires), hue: 'green' },
    { label: 'near misses', value: String(nearMisses) },
    { label: 'heals', value: String(heals), hue: heals > 0 ? 'red' : '' },
    { label: 'threshold', value: thresholdOf(snapshot).toFixed(2) },
  ];
}

function eventRow(event: WakeEvent, threshold: number): TemplateResult {
  const { label, value, hue } = eventLook(event, threshold);
  return html`<li>
    <span>${clock(event.t)}</span><b class="badge ${hue}">${label}</b><span>${value}</span>
    <span>rms ${Math.round(event.rms ?? 0)}</span>
  </li>`;
}

/**
 * A “heard” row can be green without a fire: the colour only says that the score reached the
 * current threshold. A type without a case of its own appears under its raw name.
 */
function eventLook(
  { type, score = 0, label }: WakeEvent,
  threshold: number,
): { label: string; value: string; hue: string } {
  switch (type) {
    case 'fire':
      return { label: 'FIRED', value: score.toFixed(3), hue: 'green' };
    case 'score':
      return { label: 'heard', value: score.toFixed(3), hue: score >= threshold ? 'green' : '' };
    case 'heal':
      return { label: 'WEDGE-HEAL', value: 'mic cycled', hue: 'red' };
    case 'mark':
      // The red depends on the exact text that wakeDiagFalse sends; any other label is blue.
      return {
        label: `◉ ${label || 'mark'}`,
        value: '',
        hue: label === 'FALSE FIRE' ? 'red' : 'blue',
      };
    case 'start':
      return { label: 'listening started', value: '', hue: '' };
    case 'stop':
      return { label: 'listening stopped', value: '', hue: '' };
    default:
      return { label: type, value: '', hue: '' };
  }
}

async function wakeDiagCopy(): Promise<void> {
  if (!_wakeDiagLast) {
    toast('Nothing to copy yet');
    return;
  }
  // Building the report is inside the try as well, since a time that is no valid date makes
  // toISOString throw; that too ends in “Copy failed”.
  try {
    await copyText(wakeReport(_wakeDiagLast), 'Wake diagnostics copied — paste it to Orlesk');
  } catch {
    toast('Copy failed');
  }
}

function wakeDiagSaidIt(): void {
  mark('SAID IT', 'Marked — now say it');
}

function wakeDiagFalse(): void {
  mark('FALSE FIRE', 'Marked false');
}

function wakeDiagMark(): void {
  mark('after call', 'Marked');
}

/**
 * Shared by the three marking buttons. The label is stored with the event and comes back in the
 * list and the report, while the message is only for the toast, which doesn't wait for the
 * plug-in's answer.
 */
function mark(label: string, message: string): void {
  const wake = _wakeNativeAvail();
  if (!wake?.mark) return;
  guarded('wake mark', () => wake.mark!({ label }));
  toast(message);
  setTimeout(() => void poll(wake), AFTER_MARK_MS);
}

async function wakeDiagClear(): Promise<void> {
  const wake = _wakeNativeAvail();
  // Checked before asking, so nobody confirms a clearing that this plug-in can't do.
  if (!wake?.clearDiag) return;
  const question = 'Clear the wake diagnostics history?';
  if (!(await ask(question, { yes: 'Clear', danger: true }))) return;
  guarded('clear the wake diagnostics', () => wake.clearDiag!());
  toast('Diagnostics cleared');
  setTimeout(() => void poll(wake), AFTER_MARK_MS);
}
