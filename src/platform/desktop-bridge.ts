/** The one object that the desktop host gives the page, and the plain data that crosses it. */

/** Where a click on a notification leads; the host hands it back unread. */
export type NotificationExtra = Record<string, unknown>;

export interface BridgeReminder {
  id: number | string;
  title?: string;
  body?: string;
  extra?: NotificationExtra;
  schedule?: { at?: number };
}

export interface BridgeNotice {
  id?: number;
  title?: string;
  body?: string;
  extra?: NotificationExtra;
}

export interface PendingReminder {
  id: number;
  title?: string;
  body?: string;
  extra: NotificationExtra;
}

export interface QueueAnswer {
  ok: true;
  count: number;
}

export interface ClickEvent {
  notification: { id: number; extra: NotificationExtra };
}

export interface KestravonDesktop {
  readonly version: 1;
  readonly platform: string;
  readonly notif: {
    schedule(reminders: BridgeReminder[]): Promise<QueueAnswer>;
    cancel(entries: { id: number | string }[]): Promise<QueueAnswer>;
    getPending(): Promise<{ notifications: PendingReminder[] }>;
    now(notice: BridgeNotice): Promise<{ ok: boolean }>;
    permission(): Promise<{ display: 'granted' | 'denied' }>;
    onAction(handler: (event: ClickEvent) => void): void;
  };
  readonly tray?: {
    getAutoStart(): Promise<boolean>;
    setAutoStart(on: boolean): Promise<boolean>;
    /** Whether the app goes on when its window is closed: only where a tray icon brings it back. */
    staysOpen(): Promise<boolean>;
  };
}

declare global {
  interface Window {
    kestravonDesktop?: KestravonDesktop;
  }
}
