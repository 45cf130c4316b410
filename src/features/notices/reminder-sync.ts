/** When this device's reminders are worked out again, for a page that stays open for days. */
import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { _isDemoMode } from '#data/mode';
import { isEmployeeDevice } from '#data/roles';
import { backUpDaily } from '#features/backup/backup-area';
import { empSyncNotifications } from '#crew-phone/phone-reminders';
import {
  ensureNotifChannels,
  ensureNotifPerms,
  LN,
  notifCfg,
  replaceReminders,
} from '#services/reminder-service';
import type { ClickTarget } from './reminder-parts';
import { buildReminders } from './reminders';

export const reminderHooks = {
  /** Somebody has clicked on a reminder. */
  clicked: (target: ClickTarget): void => void target,
};

const SETTLED_MS = 1500;
const DAY_TICK_MS = 60_000;

export async function initNotifications(): Promise<void> {
  const service = LN();
  if (!service) return;
  ensureNotifChannels();
  service.addListener('tap', ({ notification }) => {
    if (notification.extra) reminderHooks.clicked(notification.extra as unknown as ClickTarget);
  });
  _startDayRollover();
  if (notifCfg().on && (await ensureNotifPerms())) await syncNotifications();
}

let _notifSyncT: ReturnType<typeof setTimeout> | undefined;

/** Rebuilds all reminders 1.5 s after the last call. */
export function scheduleNotifSync(): void {
  clearTimeout(_notifSyncT);
  _notifSyncT = setTimeout(() => void syncNotifications(), SETTLED_MS);
}

let lastRebuild = Promise.resolve();

/**
 * Replaces this device's reminders by those that follow from the records now. One rebuild at a time:
 * of two at once, the older could bring back what the newer has left out.
 */
export function syncNotifications(): Promise<void> {
  lastRebuild = lastRebuild.then(rebuild).catch((failure: unknown) => {
    console.warn('[NOTIF] reminders not rebuilt', failure);
  });
  return lastRebuild;
}

async function rebuild(): Promise<void> {
  // The demo leaves the reminders of the real business alone.
  if (_isDemoMode) return;
  if (isEmployeeDevice()) await empSyncNotifications();
  else await replaceReminders(buildReminders);
}

let _notifDayT: ReturnType<typeof setInterval> | undefined;

/** Each day has reminders of its own, also one on which nobody touches anything. */
function _startDayRollover(): void {
  let day = todayStr();
  _notifDayT ??= setInterval(() => {
    if (day === todayStr()) return;
    day = todayStr();
    scheduleNotifSync();
    guarded('cloud snapshot', backUpDaily);
  }, DAY_TICK_MS);
}
