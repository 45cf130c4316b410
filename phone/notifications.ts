import type { ClickEvent } from '#platform/desktop-bridge';
import type { LocalNotifications, ScheduledReminder } from '#platform/local-notifications';

/** Reminders as the browser's notifications. They ring while the window is open, also behind others. */

const LOOK_MS = 500;

const pending = new Map<number, ScheduledReminder>();
const listeners = new Set<(click: ClickEvent) => void>();

function ringDue(): void {
  for (const reminder of pending.values()) {
    if (reminder.schedule.at.getTime() > Date.now()) continue;
    pending.delete(reminder.id);
    ring(reminder);
  }
}

function ring({ id, title, body, extra }: ScheduledReminder): void {
  const shown = new Notification(title, { body, tag: String(id), icon: 'icons/app-192.png' });
  shown.addEventListener('click', () => {
    window.focus();
    shown.close();
    for (const listener of listeners) listener({ notification: { id, extra } });
  });
}

function permission(answer: string): { display: string } {
  return { display: answer === 'default' ? 'prompt' : answer };
}

let clock: ReturnType<typeof setInterval> | undefined;

export const notifications: LocalNotifications = {
  async createChannel() {},
  checkPermissions: async () => permission(Notification.permission),
  requestPermissions: async () => permission(await Notification.requestPermission()),
  getPending: async () => Array.from(pending.keys(), (id) => ({ id })),
  async cancel(reminders) {
    // What is due and hasn't rung yet must not go with those that are left out of a new set.
    ringDue();
    for (const { id } of reminders) pending.delete(id);
  },
  async schedule(reminders) {
    for (const reminder of reminders) pending.set(reminder.id, reminder);
    clock ??= setInterval(ringDue, LOOK_MS);
  },
  addListener(_event, listener) {
    listeners.add(listener);
    return { remove: () => void listeners.delete(listener) };
  },
};
