/**
 * Which hints a person has dismissed on this device. The device keeps it, and the backend keeps a
 * copy for each of their devices: after a reinstall nobody has to dismiss everything again.
 */
import { isObject, parseObject } from '#core/text';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { BIZ } from '#data/business';
import { _isDemoMode } from '#data/mode';
import { HUNG_MS } from '#data/patient-request';
import { sbUser } from '#data/session';
import { SETTINGS_COACH_KEY } from '#data/settings-store';
import { readText, removeKey, writeText } from '#data/storage';
import { dk } from '#data/store';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { _coachResolveDevice } from './coach-device';

/** Ids of dismissed hints. */
type CoachSeen = Record<string, 1>;

const MOST_IDS = 160;
const HINT_ID = /^[\w-]{1,80}$/;
const PUSH_DELAY_MS = 250;

/** Whose progress on which device it is; the keys are known once the device is. */
interface Progress {
  person: string;
  device: string;
  seenKey: string;
  /** Holds '1' while a reset for this device waits to go up. */
  resetKey: string;
}

let progress: Progress | null = null;
/** Whose hints may show: until the backend has been asked, a fresh install knows of no dismissals. */
let readyFor: string | null = null;
/** Counts set-ups and resets: what an older one still waits for changes nothing any more. */
let sequence = 0;
let pushTimer: ReturnType<typeof setTimeout> | undefined;
/** The last upload: an older set must not arrive after a newer one. */
let lastPush: Promise<boolean> = Promise.resolve(false);

/** Whether hints may show at all. */
export function _coachProgressReady(): boolean {
  return _isDemoMode || (readyFor !== null && readyFor === sbUser());
}

/** The ids that may be stored: whatever else a stored set holds isn't passed on. */
export function _coachSeenObject(source: unknown): CoachSeen {
  const seen: CoachSeen = {};
  if (!isObject(source)) return seen;
  for (const [id, value] of Object.entries(source).slice(0, MOST_IDS)) {
    if (value && HINT_ID.test(id)) seen[id] = 1;
  }
  return seen;
}

function _coachReadKey(key: string): CoachSeen {
  return _coachSeenObject(parseObject(readText(key)));
}

/** Until the person's own progress is known, what older versions kept for the whole device counts. */
function seenKey(): string {
  return progress && progress.person === sbUser() ? progress.seenKey : dk(SETTINGS_COACH_KEY);
}

export function coachSeenLoad(): CoachSeen {
  return _coachReadKey(seenKey());
}

export function coachSeenSave(seen: unknown): void {
  writeText(seenKey(), JSON.stringify(_coachSeenObject(seen)));
}

/** Brings this person's progress on this device together with the backend's copy of it. */
export async function coachProgressInit(): Promise<boolean> {
  const run = ++sequence;
  readyFor = null;
  const person = sbUser();
  if (_isDemoMode || !person) return false;
  const device = await _coachResolveDevice().catch(() => '');
  if (run !== sequence || !device) return false;

  const keys = `${person}_${device}`;
  const [seenKey, resetKey] = [`vlm_coach_seen_v2_${keys}`, `vlm_coach_reset_v2_${keys}`];
  progress = { person, device, seenKey, resetKey };
  const isKnown = readText(seenKey) !== null;
  keep(_coachReadKey(isKnown ? seenKey : dk(SETTINGS_COACH_KEY)));

  // The backend's copy may still hold what the reset has brought back.
  if (readText(resetKey) === '1') {
    readyFor = person;
    return coachProgressPush();
  }
  const stored = navigator.onLine ? await storedSeen(progress) : undefined;
  if (run !== sequence) return false;
  if (stored === undefined) {
    if (isKnown) readyFor = person;
    return false;
  }
  // Something may have been noted as seen while the backend was being asked.
  const merged = { ...stored, ...coachSeenLoad() };
  keep(merged);
  readyFor = person;
  if (!stored || Object.keys(merged).some((id) => !(id in stored))) _coachProgressQueuePush();
  return true;
}

function keep(seen: CoachSeen): void {
  BIZ.coachSeen = { ...seen };
  coachSeenSave(seen);
}

/** What the backend has: null without a row, undefined when it doesn't answer. */
async function storedSeen({ person, device }: Progress): Promise<CoachSeen | null | undefined> {
  const of = (id: string) => `eq.${encodeURIComponent(id)}`;
  const query = `?select=seen&user_id=${of(person)}&device_id=${of(device)}&limit=1`;
  try {
    const response = await sbFetch(address(query), {
      headers: { Accept: 'application/json' },
      signal: AbortSignal.timeout(HUNG_MS),
    });
    if (!response.ok) return undefined;
    const [row] = (await response.json()) as { seen?: unknown }[];
    return row ? _coachSeenObject(row.seen) : null;
  } catch {
    return undefined;
  }
}

function address(query: string): string {
  return `${SETTINGS.SB_URL}/rest/v1/user_device_hint_progress${query}`;
}

/** The network is back. */
export function coachBackOnline(): void {
  void (_coachProgressReady() ? coachProgressPush() : coachProgressInit());
}

/** Several hints are often dismissed in a row. */
export function _coachProgressQueuePush(): void {
  clearTimeout(pushTimer);
  pushTimer = setTimeout(coachProgressPush, PUSH_DELAY_MS);
}

/** Sends the whole set; true when the backend has taken it. */
export function coachProgressPush(): Promise<boolean> {
  const before = lastPush;
  lastPush = before.then(push);
  return lastPush;
}

async function push(): Promise<boolean> {
  if (!progress || progress.person !== sbUser()) return false;
  const { person, device, resetKey } = progress;
  const run = sequence;
  const row = {
    user_id: person,
    device_id: device,
    seen: _coachSeenObject(BIZ.coachSeen),
    updated_at: new Date().toISOString(),
  };
  try {
    const response = await sbFetch(address('?on_conflict=user_id%2Cdevice_id'), {
      method: 'POST',
      headers: { ...sbHeaders(), Prefer: 'resolution=merge-duplicates,return=minimal' },
      body: JSON.stringify(row),
      signal: AbortSignal.timeout(HUNG_MS),
    });
    // A reset that came meanwhile still has to go up.
    if (response.ok && run === sequence) removeKey(resetKey);
    return response.ok;
  } catch {
    return false;
  }
}

/** Shows this person all hints again, on this device alone. */
export async function coachResetForThisDevice(): Promise<void> {
  const person = sbUser();
  if (!person) {
    toast('Log in to show hints again');
    return;
  }
  if (progress?.person !== person) await coachProgressInit();
  if (progress?.person !== person) {
    toast("Couldn't identify this device yet — try again in a moment");
    return;
  }
  sequence++;
  keep({});
  readyFor = person;
  writeText(progress.resetKey, '1');
  void coachProgressPush();
  toast('Hints will show again on this device');
}
