import { notBuilt } from '#core/not-built';

/** The reminder set of this device and the notices of events. */

export interface EventNotice {
  title: string;
  body?: string;
  kind: string;
  id: string;
  /** The record to open in place of `id`. */
  open?: string;
}

export function initNotifications(): void {
  notBuilt('initNotifications');
}

/** Asks for the permission to show reminders, once per run of the app. */
export async function ensureNotifPerms(): Promise<boolean> {
  notBuilt('ensureNotifPerms');
  return false;
}

/** Rebuilds all reminders 1.5 s after the last call. */
export function scheduleNotifSync(): void {
  notBuilt('scheduleNotifSync');
}

/** Phone builds only. */
export function pushInit(): void {
  notBuilt('pushInit');
}

/** Phone builds only. */
export function pushResumeSync(): void {
  notBuilt('pushResumeSync');
}

/** Shows one event notice at once, each event once; true when the desktop shell took it. */
export function desktopNotify(notice: EventNotice): boolean {
  notBuilt('desktopNotify');
  void notice;
  return false;
}

/** Forgets which notices the current owner has seen, so that the next login announces nothing old. */
export function desktopNotifyReset(): void {
  notBuilt('desktopNotifyReset');
}
