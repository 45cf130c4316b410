/** The service that keeps this device's reminders: the phone's own, or the desktop adapter's. */
import type { ClickEvent, NotificationExtra } from './desktop-bridge';

export interface ScheduledReminder {
  id: number;
  title: string;
  body: string;
  schedule: { at: Date; allowWhileIdle: true };
  extra: NotificationExtra;
  smallIcon: string;
  iconColor: string;
  channelId: string;
}

export interface LocalNotifications {
  createChannel(channel: object): Promise<void>;
  checkPermissions(): Promise<{ display: string }>;
  requestPermissions(): Promise<{ display: string }>;
  getPending(): Promise<{ id: number }[]>;
  cancel(reminders: { id: number }[]): Promise<void>;
  /** Fails when the reminders could not be queued. */
  schedule(reminders: ScheduledReminder[]): Promise<void>;
  addListener(event: 'tap', listener: (click: ClickEvent) => void): { remove(): void };
}
