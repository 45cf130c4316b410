/*
 * Turns a snapshot of the wake listener into a verdict, a few summary numbers and a text report.
 * It keeps no state: each answer is worked out from the snapshot passed in, with default limits
 * where that has none. The verdict and the report both rest on lastSeconds, which cuts levels and
 * events to a window ending at the snapshot's time and uses -1 for “nothing there”, so callers
 * must test for it before they compare.
 */
import type { WakeEvent, WakeLevel, WakeSnapshot } from '#platform/phone-plugins';

/** What the wake word's own notes say: whether the microphone is dead, or the phrase isn't known. */

const QUIET_RMS = 25;
const SPOKEN_RMS = 400;
/**
 * Far below the default threshold of 0.5: a score between the two counts as heard but not enough,
 * and isn't called deaf.
 */
const DEAF_SCORE = 0.1;

interface Verdict {
  title: string;
  hue: '' | 'red' | 'green';
  text: string;
}

/**
 * The default here, as in the next two, stands in only for a field that is undefined; a 0 from the
 * phone is kept.
 */
export function thresholdOf({ threshold = 0.5 }: WakeSnapshot): number {
  return threshold;
}

export function deadLevelOf({ wedgeRmsMax = 10 }: WakeSnapshot): number {
  return wedgeRmsMax;
}

export function deadSecondsOf({ wedgeSeconds = 5 }: WakeSnapshot): number {
  return wedgeSeconds;
}

/** The middle of the levels of the last seconds, the loudest and the best score; -1 without any. */
export function lastSeconds(
  snapshot: WakeSnapshot,
  seconds: number,
): { median: number; loudest: number; best: number } {
  const levels = recentLevels(snapshot, seconds);
  // A level without rms counts as 0 and pulls the median down. The comparison is needed because a
  // plain sort orders numbers as text, with 100 before 20.
  const heard = levels.map(({ rms }) => Math.round(rms ?? 0)).sort((one, other) => one - other);
  const events = within(snapshot, snapshot.events, seconds);
  // Events can carry scores too, so the best one may come from either list. A record without a
  // score counts as -1.
  const scores = [...levels, ...events].map(({ score }) => score ?? -1);
  // Six levels give index 3, the upper of the two in the middle. The leading -1 keeps the best
  // score from becoming -Infinity when there are no records.
  return {
    median: heard[heard.length >> 1] ?? -1,
    loudest: heard.at(-1) ?? -1,
    best: Math.max(-1, ...scores),
  };
}

function recentLevels(snapshot: WakeSnapshot, seconds: number): WakeLevel[] {
  return within(snapshot, snapshot.levels, seconds);
}

function within<T extends WakeLevel | WakeEvent>(
  { now = Date.now() }: WakeSnapshot,
  records: readonly T[] = [],
  seconds: number,
): T[] {
  // The edge belongs to the window: with now at 1,000,000 and 20 seconds, a record at 980,000
  // still counts.
  return records.filter(({ t }) => t >= now - seconds * 1000);
}

/**
 * The order of the tests decides, as the first that fits wins. The median covers 20 seconds, so
 * one loud word doesn't hide a dead microphone; loudest and best look back 30, to catch a single
 * attempt.
 */
export function verdictOf(snapshot: WakeSnapshot): Verdict {
  const { median } = lastSeconds(snapshot, 20);
  const { loudest, best } = lastSeconds(snapshot, 30);
  const dead = deadLevelOf(snapshot);
  if (!snapshot.running) {
    return {
      title: 'NOT LISTENING',
      hue: '',
      text: 'Wake isn’t running right now, so nothing is being heard. Open the Voice screen (or re-arm) and come back.',
    };
  }
  // A median of -1 means no levels at all, which must not pass for silence. Such a snapshot goes
  // on to the later tests and, with nothing else recorded, ends as healthy.
  if (median >= 0 && median <= dead) {
    return {
      title: 'MIC DEAD',
      hue: 'red',
      text: `Input is STRANGLED — median rms ${median}, at or below ${dead}. This is the wedge. The watchdog heals after ${deadSecondsOf(snapshot)}s of this; watch “low secs” climb below.`,
    };
  }
  if (median >= 0 && median <= QUIET_RMS) {
    return {
      title: 'MIC QUIET',
      hue: '',
      text: `Input is alive but quiet (median rms ${median}). Normal for a silent room. Speak — it should jump into the hundreds.`,
    };
  }
  // A best score of -1 means nothing was scored, which proves nothing about the model. With a
  // loudest level of 400, a best of 0.099 is deaf and 0.1 is not.
  if (loudest >= SPOKEN_RMS && best >= 0 && best < DEAF_SCORE) {
    return {
      title: 'MODEL DEAF',
      hue: 'red',
      text: `The mic HEARD you (loudest rms ${loudest}) but the model scored only ${best.toFixed(3)} — essentially nothing. Audio IS reaching the engine; the wake word simply is not being recognised in it. That is the DEGRADED case, not a dead mic. Hit Copy diagnostics and send it.`,
    };
  }
  return {
    title: 'MIC HEALTHY',
    hue: 'green',
    text: `Input is healthy (median rms ${median}). Now say “Hey Kestravon” and watch the score. If the mic stays healthy but the best score stays under ${thresholdOf(snapshot).toFixed(2)}, the mic is capturing fine but the model can’t hear it — that’s DEGRADED, not dead.`,
  };
}

/** The text that is copied for the developer. */
export function wakeReport(snapshot: WakeSnapshot): string {
  // Fields printed directly show “undefined” when the phone left them out, which keeps them apart
  // from a real 0. Events are listed in full, levels only for the last 300 seconds.
  const { now = Date.now(), levels = [], events = [] } = snapshot;
  const [short, long] = [lastSeconds(snapshot, 30), lastSeconds(snapshot, 300)];
  return [
    'KESTRAVON WAKE DIAGNOSTICS',
    `captured ${utc(now)}`,
    `running=${snapshot.running} enabled=${snapshot.enabled} threshold=${thresholdOf(snapshot)}`,
    `rms=${snapshot.rms} peak=${snapshot.peak} lowSecs=${snapshot.lowSecs} dropped=${snapshot.dropped}`,
    `medRms20s=${lastSeconds(snapshot, 20).median} medRms5m=${long.median}`,
    `bestScore30s=${short.best} bestScore5m=${long.best}`,
    `fires=${snapshot.fires} nearMisses=${snapshot.nearMisses} heals=${snapshot.heals}`,
    `audioMode=${snapshot.audioMode} (0=NORMAL 2=IN_CALL 3=IN_COMMUNICATION) modeResets=${snapshot.modeResets}`,
    `lastFireAt=${snapshot.lastFireAt ? utc(snapshot.lastFireAt) : 'never'}`,
    `lastHealAt=${snapshot.lastHealAt ? utc(snapshot.lastHealAt) : 'never'}`,
    '',
    '--- EVENTS (oldest first) ---',
    ...events.map(eventLine),
    '',
    `loudestRms30s=${short.loudest} loudestRms5m=${long.loudest}`,
    '',
    '--- MIC LEVELS, last 300s (t rms peak low score) ---',
    'score=-1 => model scored NOTHING that second.',
    'high rms + score ~0 => the mic heard you, the model did not.',
    ...(levels.length ? recentLevels(snapshot, 300).map(levelLine) : []),
  ].join('\n');
}

/**
 * A score of 0 is printed as 0.000; only a missing or negative one is left out.
 */
function eventLine({ t, type, score, label, rms }: WakeEvent): string {
  const scored = score !== undefined && score >= 0 ? ` score=${score.toFixed(3)}` : '';
  return `${clock(t)} ${type}${scored}${label ? ` [${label}]` : ''} rms=${Math.round(rms ?? 0)}`;
}

function levelLine({ t, rms, peak, lowSecs, score }: WakeLevel): string {
  // Must stay “-1”, since the report's own legend explains that value.
  const scored = score !== undefined && score >= 0 ? score.toFixed(3) : '-1';
  return `${clock(t)} rms=${rms} peak=${peak} low=${lowSecs} score=${scored}`;
}

function utc(time: number): string {
  return new Date(time).toISOString();
}

/** Hours, minutes and seconds on the phone's own clock. */
export function clock(time: number): string {
  return new Date(time).toLocaleTimeString('en-GB');
}

/**
 * Each step rounds to the nearest unit: 90 seconds give “2m ago” and 3599 give “60m ago”. A time
 * of 0 counts as never.
 */
export function agoText(now: number, time: number | undefined): string {
  if (!time) return 'never';
  const seconds = Math.round((now - time) / 1000);
  if (seconds < 60) return `${seconds}s ago`;
  if (seconds < 3600) return `${Math.round(seconds / 60)}m ago`;
  return `${Math.round(seconds / 3600)}h ago`;
}
