/**
 * Notices of what has just happened, shown by the desktop's system at once: the message bar reaches
 * nobody whose window is away. Phones are told by push.
 */
import { guarded } from '#core/guard';
import { parseList } from '#core/text';
import { _isDemoMode } from '#data/mode';
import { dataOwner, uidKey } from '#data/session';
import { readText, removeKey, writeText } from '#data/storage';
import { cancelReminders, nHash, notifCfg } from './reminder-service';

export interface EventNotice {
  title: string;
  body?: string;
  /** What a click opens: a key of the table in #features/notices/notice-clicks. */
  kind: string;
  /** Names the event: one that has been shown is never shown again. Empty for one that may be. */
  id: string;
  /** The record to open in place of `id`. */
  open?: string;
}

const DN_SEEN_KEY = 'vlm_desknotif_seen';
const DN_SEEN_MAX = 200;
/** What was outstanding at the start arrives within this time of the first pull. */
const DN_QUIET_MS = 10_000;

/** From when on events of a business are news, on the page's own clock. */
let news = { owner: null as string | null, from: 0 };
/** Events that the host is being told of. */
const underWay = new Set<string>();

/** Shows one event notice at once, each event once; true when the desktop shell took it. */
export function desktopNotify(notice: EventNotice): boolean {
  const { title, body = '', kind, id, open } = notice;
  const bridge = globalThis.window?.kestravonDesktop?.notif;
  if (!bridge || _isDemoMode || !notifCfg().on) return false;
  const key = `${kind}:${id}`;
  if (id && (_dnSeen(key) || underWay.has(key))) return false;
  if (_dnQuietPeriod()) {
    if (id) _dnMark(key);
    return false;
  }
  underWay.add(key);
  const extra = { kind, id: open || id };
  bridge
    .now({ id: nHash(`evt${key}`), title, body, extra })
    .then(
      () => id && _dnMark(key),
      // Not marked: whoever finds the event again tries again.
      (failure: unknown) => console.warn('[DESKTOP-NOTIFY] not shown', failure),
    )
    .finally(() => underWay.delete(key));
  return true;
}

/** A pull has brought what was outstanding: soon after the first one, events are news. */
export function noticesCaughtUp(): void {
  const owner = dataOwner();
  if (news.owner !== owner) news = { owner, from: performance.now() + DN_QUIET_MS };
}

/**
 * The business leaves the device: its reminders go, and what the next login finds outstanding is no
 * news.
 */
export function desktopNotifyReset(): void {
  removeKey(uidKey(DN_SEEN_KEY));
  news.owner = null;
  guarded('reminders of the business', cancelReminders);
}

function _dnQuietPeriod(): boolean {
  return news.owner === null || news.owner !== dataOwner() || performance.now() < news.from;
}

/** The events shown so far, the oldest first. */
function seenKeys(): string[] {
  return parseList(readText(uidKey(DN_SEEN_KEY)));
}

function _dnSeen(key: string): boolean {
  return seenKeys().includes(key);
}

function _dnMark(key: string): void {
  writeText(uidKey(DN_SEEN_KEY), JSON.stringify([...seenKeys(), key].slice(-DN_SEEN_MAX)));
}
