/** The service that keeps this device's reminders: what it's asked for, and by which preferences. */
import { guarded } from '#core/guard';
import { hashOf } from '#core/text';
import type { NotifyPreferences } from '#core/types';
import { BIZ } from '#data/business';
import { _personalSettingsKind, personalNotifyCfg } from '#data/personal-settings';
import { plugin } from '#platform/browser-adapter';
import type { LocalNotifications, ScheduledReminder } from '#platform/local-notifications';

/** The test reminder has an id above those that `nHash` gives, so that neither replaces the other. */
export const NOTIF_SELFTEST_ID = 2_000_000_001;
const HIGHEST_ID = 2_000_000_000;

/**
 * Phones keep a channel's importance as it was when the channel was made: another importance needs
 * another id.
 */
export const NOTIF_CH_ALERTS = 'kestravon_alerts_v1';
export const NOTIF_CH_NUDGES = 'kestravon_nudges_v1';

/** How long before a job somebody hears of it who has set nothing else. */
export const LEAD_MINUTES = 30;

/** How long before an item its reminder comes, as somebody has typed it. */
export function leadMinutes(typed: string): number {
  return Math.min(240, Math.max(5, parseInt(typed, 10) || LEAD_MINUTES));
}

const GOLD = '#C8A24A';
const CHANNELS = [
  {
    id: NOTIF_CH_ALERTS,
    name: 'Job & reminder alerts',
    description: 'Upcoming jobs and to-do reminders',
    importance: 5,
    visibility: 1,
    vibration: true,
    lights: true,
    lightColor: GOLD,
  },
  {
    id: NOTIF_CH_NUDGES,
    name: 'Follow-ups & nudges',
    description: 'Quote follow-ups, overdue invoices and other reminders',
    importance: 3,
    visibility: 1,
    vibration: false,
  },
];

/** Undefined in a browser, which has none. */
export function LN(): LocalNotifications | undefined {
  return plugin('LocalNotifications');
}

/** The same text always gives the same id, so that a reminder replaces its older version. */
export function nHash(text: string): number {
  return (Math.abs(hashOf(text)) % HIGHEST_ID) + 1;
}

/** What this device's user wants to hear of. */
export function notifCfg(): NotifyPreferences {
  return _personalSettingsKind() ? personalNotifyCfg() : BIZ.notify;
}

export function ensureNotifChannels(): void {
  for (const channel of CHANNELS) guarded('channel', () => LN()?.createChannel(channel));
}

let _notifPermAsked = false;

/** Whether this device may show reminders. The person is asked once per run of the app. */
export async function ensureNotifPerms(): Promise<boolean> {
  const service = LN();
  if (!service) return false;
  try {
    if ((await service.checkPermissions()).display === 'granted') return true;
    if (_notifPermAsked) return false;
    _notifPermAsked = true;
    return (await service.requestPermissions()).display === 'granted';
  } catch {
    return false;
  }
}

/** How phones show a reminder. */
export function phoneLook(
  channelId: string,
): Pick<ScheduledReminder, 'smallIcon' | 'iconColor' | 'channelId'> {
  return { smallIcon: 'ic_stat_kestravon', iconColor: GOLD, channelId };
}

/** Takes back whatever waits to be shown, except a test that somebody is looking out for; never fails. */
export function cancelReminders(): Promise<void> {
  return replaceReminders(() => []);
}

/**
 * Puts what is to come now in the place of all reminders but that test. Those that stay are replaced
 * where they wait: taken back first, one that falls due in between would never be shown. It never
 * fails.
 */
export async function replaceReminders(toCome: () => ScheduledReminder[]): Promise<void> {
  const service = LN();
  if (!service) return;
  const pending = (await service.getPending().catch(noted('old reminders may be left'))) ?? [];
  // Only now: while the service answered, the business may have left the device.
  const reminders = toCome();
  const staying = new Set([NOTIF_SELFTEST_ID, ...reminders.map(({ id }) => id)]);
  const left = pending.filter(({ id }) => !staying.has(id)).map(({ id }) => ({ id }));
  await Promise.all([
    left.length && service.cancel(left).catch(noted('old reminders may be left')),
    reminders.length &&
      service.schedule(reminders).catch(noted(`${reminders.length} reminders are missing`)),
  ]);
}

/** The next rebuild makes good what has failed. */
function noted(consequence: string): (failure: unknown) => undefined {
  return (failure) => void console.warn(`[NOTIF] ${consequence}`, failure);
}
