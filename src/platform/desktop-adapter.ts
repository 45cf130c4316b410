/** Gives the page's reminder engine, which is the same on every platform, the desktop's service. */
import type { BridgeReminder, KestravonDesktop } from './desktop-bridge';
import type { LocalNotifications, ScheduledReminder } from './local-notifications';

export const IS_DESKTOP_APP = !!globalThis.window?.kestravonDesktop?.notif;

/** Adds the service to the web bridge's plugins; runs after `webPlatformInit`. */
export function desktopPlatformInit(): void {
  const notif = globalThis.window?.kestravonDesktop?.notif;
  if (!notif) return;
  // The page tells from the bridge that it is no phone, so the bridge itself stays as it is.
  globalThis.phoneBridge ??= {
    isNativePlatform: () => false,
    getPlatform: () => 'web',
    Plugins: {},
  };
  globalThis.phoneBridge.Plugins.LocalNotifications = desktopNotifications(notif);
  document.documentElement.classList.add('is-desktop');
}

function desktopNotifications(notif: KestravonDesktop['notif']): LocalNotifications {
  return {
    async createChannel() {},
    checkPermissions: () => notif.permission(),
    requestPermissions: () => notif.permission(),
    async getPending() {
      try {
        return (await notif.getPending()).notifications;
      } catch (failure) {
        console.warn(
          '[DESKTOP-SHIM] no answer on the queue: treated as empty, reminders may duplicate',
          failure,
        );
        return [];
      }
    },
    async cancel(reminders) {
      try {
        await notif.cancel(reminders.map(({ id }) => ({ id })));
      } catch (failure) {
        console.warn('[DESKTOP-SHIM] cancel failed: stale reminders may survive', failure);
      }
    },
    async schedule(reminders) {
      try {
        await notif.schedule(reminders.map(asBridgeReminder));
      } catch (failure) {
        console.warn(`[DESKTOP-SHIM] ${reminders.length} reminders were not queued`, failure);
        throw failure;
      }
    },
    addListener(event, listener) {
      if (event === 'tap') notif.onAction(listener);
      return { remove() {} };
    },
  };
}

/** Icon, colour and channel matter only on phones. A missing time becomes 0: dropped as past. */
function asBridgeReminder({ id, title, body, extra, schedule }: ScheduledReminder): BridgeReminder {
  return {
    id,
    title: title || 'Kestravon',
    body: body || '',
    extra: extra ?? {},
    schedule: { at: Number(schedule?.at ?? 0) },
  };
}
