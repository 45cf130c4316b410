/** Holds the page's reminders until they are due, and shows every notification that it asks for. */
import { type BrowserWindow, ipcMain, Notification } from 'electron';
import type {
  BridgeNotice,
  BridgeReminder,
  ClickEvent,
  NotificationExtra,
  PendingReminder,
  QueueAnswer,
} from '#platform/desktop-bridge';
import { bringForward } from './bring-forward';
import { CHANNELS } from './channels';

/** The sweep's interval, and so the worst lateness of a due reminder. */
const TICK_MS = 5000;
/** A reminder found later than this is dropped: an hour late is worse than none. */
const GRACE_MS = 300_000;

interface Message {
  id: number;
  title?: string;
  body?: string;
  extra: NotificationExtra;
}

interface QueuedReminder extends Message {
  at: number;
}

interface NotifOptions {
  getWindow?: () => BrowserWindow | undefined;
  /** Makes the app window anew when a click finds none. */
  makeWindow?: () => void;
  onFire?: (shown: Message & { now?: true }) => void;
  tick?: number;
  grace?: number;
}

interface ReminderQueue {
  size(): number;
  ids(): number[];
  clearAll(): void;
  _sweep(): void;
}

export function installNotifIpc(options: NotifOptions = {}): ReminderQueue {
  const { getWindow = () => undefined, makeWindow, onFire, grace = GRACE_MS } = options;
  const queue = new Map<number, QueuedReminder>();
  let timer: NodeJS.Timeout | undefined;
  /** The runtime forgets the click of a notification that nobody holds. */
  const shown = new Set<Notification>();
  /** Clicks for a page that is still loading; undefined while it listens. */
  let held: ClickEvent[] | undefined;

  function schedule(reminders: BridgeReminder[] = []): QueueAnswer {
    // What is due belongs to the old set: the new one leaves it out as past. By one clock reading
    // for both, or what falls due between them would be neither shown nor kept.
    const now = Date.now();
    sweep(now);
    for (const reminder of reminders) {
      if (reminder?.id == null || reminder.id === '') continue;
      const id = Number(reminder.id);
      if (!Number.isFinite(id)) {
        console.log(`[NOTIF] refused a non-numeric id: ${JSON.stringify(reminder.id)}`);
        continue;
      }
      queue.delete(id);
      const at = Number(reminder.schedule?.at ?? 0);
      if (!(at > now)) continue;
      const { title, body, extra = {} } = reminder;
      queue.set(id, { id, title, body, extra, at });
    }
    if (queue.size > 0) timer ??= setInterval(() => sweep(), options.tick || TICK_MS);
    return { ok: true, count: queue.size };
  }

  function cancel(entries: { id: number | string }[] = []): QueueAnswer {
    sweep();
    for (const entry of entries) {
      if (entry?.id != null) queue.delete(Number(entry.id));
    }
    return { ok: true, count: queue.size };
  }

  /** Compares with the wall clock: a timer that counted down would stop while the machine sleeps. */
  function sweep(now = Date.now()): void {
    for (const reminder of queue.values()) {
      if (reminder.at > now) continue;
      queue.delete(reminder.id);
      if (now - reminder.at > grace) continue;
      const { at, ...message } = reminder;
      onFire?.(message);
      present(message, 'fire', now - at);
    }
    if (queue.size === 0) stop();
  }

  function stop(): void {
    clearInterval(timer);
    timer = undefined;
  }

  function showNow(notice?: BridgeNotice): { ok: boolean } {
    if (!notice) return { ok: false };
    const { title, body, extra = {} } = notice;
    const message: Message = { id: Number(notice.id ?? 0), title, body, extra };
    const ok = present(message, 'now');
    onFire?.({ ...message, now: true });
    return { ok };
  }

  /** False when the notification could not be handed to the operating system. */
  function present(message: Message, reason: 'fire' | 'now', late?: number): boolean {
    const { id, title = '', body = '' } = message;
    const supported = Notification.isSupported();
    // A muted system reports no failure: only this line tells it from a broken schedule.
    console.log(
      `[NOTIF] ${reason} id=${id} supported=${supported}` +
        `${late === undefined ? '' : ` late=${late}ms`}  "${title} — ${body}"`,
    );
    if (!supported) {
      console.log('[NOTIF] platform reports no notification support — nothing shown');
      return false;
    }
    let notification: Notification;
    try {
      notification = new Notification({ title: title || 'Kestravon', body });
    } catch (failure) {
      console.log(`[NOTIF] constructor threw: ${failure}`);
      return false;
    }
    notification.on('click', () => {
      shown.delete(notification);
      followClick(message);
    });
    notification.on('close', (closing) => {
      // Windows keeps one whose banner has gone in its list, where it can still be clicked.
      if (closing?.reason !== 'timedOut') shown.delete(notification);
    });
    try {
      notification.show();
    } catch (failure) {
      console.log(`[NOTIF] show() threw: ${failure}`);
      return false;
    }
    shown.add(notification);
    console.log('[NOTIF] show() returned — if no banner appeared, the OS is suppressing it');
    return true;
  }

  /** Brings the window forward and tells its page what was clicked. */
  function followClick({ id, extra }: Message): void {
    const window = getWindow() ?? remakeWindow();
    if (!window) return;
    bringForward(window);
    const click: ClickEvent = { notification: { id, extra } };
    if (held) held.push(click);
    else window.webContents.send(CHANNELS.click, click);
  }

  function remakeWindow(): BrowserWindow | undefined {
    if (!makeWindow) return undefined;
    held = [];
    try {
      makeWindow();
    } catch {
      // Without a window there is nothing to open the click in.
    }
    return getWindow();
  }

  function sendHeldClicks(): void {
    const clicks = held ?? [];
    held = undefined;
    for (const click of clicks) getWindow()?.webContents.send(CHANNELS.click, click);
  }

  function pending(): { notifications: PendingReminder[] } {
    return { notifications: [...queue.values()].map(({ at: _at, ...message }) => message) };
  }

  ipcMain.handle(CHANNELS.schedule, (_event, reminders) => schedule(reminders));
  ipcMain.handle(CHANNELS.cancel, (_event, entries) => cancel(entries));
  ipcMain.handle(CHANNELS.getPending, pending);
  ipcMain.handle(CHANNELS.now, (_event, notice) => showNow(notice));
  ipcMain.handle(CHANNELS.permission, () => ({
    display: Notification.isSupported() ? 'granted' : 'denied',
  }));
  ipcMain.on(CHANNELS.listening, sendHeldClicks);

  return {
    size: () => queue.size,
    ids: () => [...queue.keys()],
    clearAll() {
      queue.clear();
      stop();
    },
    _sweep: sweep,
  };
}
