/**
 * On phones a push message ends the wait for the next poll: it carries no data, only which poll to
 * run. For that, whoever may knock gets this phone's push token, again every day, since tokens change.
 */
import { guarded } from '#core/guard';
import { parseObject } from '#core/text';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { _isDemoMode } from '#data/mode';
import { dataOwner } from '#data/session';
import { readText, writeText } from '#data/storage';
import { pollApprovals } from '#features/documents/approvals';
import { pollInboxEmails } from '#features/inbox/forwarded-orders';
import { pollStripePayments } from '#features/payments/card-payments';
import { railCall } from '#features/rail/rail-call';
import { railConns } from '#features/rail/rail-connections';
import { railPull } from '#features/rail/rail-pull';
import { _webIsNative, plugin } from '#platform/browser-adapter';
import { SETTINGS } from '#platform/build-settings';
import type { PushNotifications } from '#platform/phone-plugins';

const STATE_KEY = 'vlm_push_v1';
const PUSH_RESYNC_MS = 22 * 3_600_000;

interface Registration {
  token: string;
  /** In milliseconds. */
  at: number;
}

interface PushState {
  /** What each rail connection was last told, by its id. */
  byConn?: Record<string, Registration>;
  /** What the backend was last told, and for which business. */
  solo?: Registration & { uid: string };
}

const KNOCKS: Readonly<Record<string, () => unknown>> = {
  rail: () => railPull(),
  inbox: () => pollInboxEmails(),
  paid: () => pollStripePayments(),
  approved: () => pollApprovals(),
};

let _pushToken = '';
let _pushSyncing = false;

export function pushInit(): void {
  const push = _webIsNative() ? plugin('PushNotifications') : undefined;
  if (!push) return;
  push.addListener('token', ({ value }) => {
    _pushToken = value ?? '';
    pushResumeSync();
  });
  push.addListener('refused', (failure) => console.warn('[P-REG]', failure));
  push.addListener('received', ({ data }) => _pushKnock(data));
  push.addListener('tapped', ({ data }) => _pushKnock(data));
  void register(push);
}

async function register(push: PushNotifications): Promise<void> {
  try {
    let { receive } = await push.checkPermissions();
    if (receive !== 'granted') ({ receive } = await push.requestPermissions());
    if (receive === 'granted') await push.register();
  } catch (failure) {
    console.warn('[P-PERM]', failure);
  }
}

/** Runs the poll that the knock names, or all of them. */
function _pushKnock({ kind = '' }: { kind?: string } = {}): void {
  const polls = Object.hasOwn(KNOCKS, kind) ? [KNOCKS[kind]!] : Object.values(KNOCKS);
  for (const poll of polls) guarded('push knock', poll);
}

/** A new connection can be knocked at once. */
export function pushConnAdded(): void {
  pushResumeSync();
}

/** Tells everybody who doesn't know it yet where this phone can be knocked. */
export function pushResumeSync(): void {
  if (!_pushToken) return;
  guarded('push token to the rail', _pushSyncTokens);
  guarded('push token to the backend', _pushSyncSolo);
}

function readState(): PushState {
  return parseObject(readText(STATE_KEY)) ?? {};
}

/** Each registration is written into what is stored by then: both kinds run side by side. */
function keep(part: PushState): void {
  writeText(STATE_KEY, JSON.stringify({ ...readState(), ...part }));
}

function isFresh(registration: Registration | undefined): boolean {
  return (
    registration?.token === _pushToken && Date.now() - Number(registration.at) < PUSH_RESYNC_MS
  );
}

async function _pushSyncTokens(): Promise<void> {
  if (_pushSyncing) return;
  const byConn = { ...readState().byConn };
  const due = railConns().filter(({ connection_id: id }) => !isFresh(byConn[id]));
  if (!due.length) return;
  _pushSyncing = true;
  const pushToken = _pushToken;
  try {
    for (const { connection_id: id, token } of due) {
      const { status, body } = await railCall('register-push', {
        connection_id: id,
        token,
        push_token: pushToken,
        platform: platform(),
      });
      if (status === 200 && body?.ok) byConn[id] = { token: pushToken, at: Date.now() };
      // The connection has been ended from the other side.
      else if (status === 401 || status === 403) delete byConn[id];
    }
  } finally {
    // Without an answer the others wait for the next time, too.
    _pushSyncing = false;
    keep({ byConn });
  }
}

async function _pushSyncSolo(): Promise<void> {
  const uid = dataOwner();
  const { solo } = readState();
  if (!uid || _isDemoMode || (solo?.uid === uid && isFresh(solo))) return;
  const token = _pushToken;
  const response = await sbFetch(`${SETTINGS.SB_URL}/rest/v1/push_tokens`, {
    method: 'POST',
    headers: { ...sbHeaders(), Prefer: 'resolution=merge-duplicates' },
    body: JSON.stringify({
      user_id: uid,
      token,
      platform: platform(),
      updated_at: new Date().toISOString(),
    }),
  });
  if (response.ok) keep({ solo: { token, uid, at: Date.now() } });
}

function platform(): string {
  return globalThis.phoneBridge?.getPlatform() || 'android';
}
