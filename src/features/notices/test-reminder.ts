/**
 * No app can ask the system whether it mutes its notifications: only a person sees whether one comes.
 * The test takes the way of every reminder.
 */
import { IS_DESKTOP_APP } from '#platform/desktop-adapter';
import {
  ensureNotifPerms,
  LN,
  NOTIF_CH_ALERTS,
  NOTIF_SELFTEST_ID,
  phoneLook,
} from '#services/reminder-service';
import { toast } from '#ui/message-bar';
import { html, nothing, type TemplateResult } from '#ui/paint';

const DELAY_MS = 2000;

/** The button with what to do when nothing comes. */
export function testReminderBlock(): TemplateResult {
  // The platform is read only in the desktop app, and a missing `kestravonDesktop` simply counts
  // as not a Mac.
  const onMac = IS_DESKTOP_APP && window.kestravonDesktop?.platform === 'darwin';
  return html`<div class="field">
    <button type="button" class="btn" @click=${notifSelfTest}>Send a test reminder</button>
    <span class="hint">
      It should appear within a few seconds. If nothing shows, notifications are switched off for
      the app in your device settings — the app can’t tell, so it’s worth checking there first.
    </span>
    ${
      onMac
        ? html`<span class="hint">
            On a Mac: System Settings › Notifications › Kestravon (it may be listed as Electron).
            Check also that no Focus is on.
          </span>`
        : nothing
    }
  </div>`;
}

/**
 * Each early return explains itself with a message. The service is looked up first, so a browser
 * tab hears that it needs the app and is never asked for permission.
 */
export async function notifSelfTest(): Promise<void> {
  const service = LN();
  if (!service) {
    toast('Reminders only work in the app, not a browser tab');
    return;
  }
  if (!(await ensureNotifPerms())) {
    toast(
      'This device says notifications are blocked for Kestravon — turn them on in your device settings',
    );
    return;
  }
  // The `await` matters: without it a rejected `schedule` would slip past the `catch`, and the
  // message of success would follow a failure.
  try {
    // The id is fixed, not hashed from a key as in `buildReminders`, so each test carries the same
    // one. The alerts channel is the one that jobs, visits and To-Dos use.
    await service.schedule([
      {
        id: NOTIF_SELFTEST_ID,
        title: 'Kestravon',
        body: 'Test reminder — notifications are working.',
        schedule: { at: new Date(Date.now() + DELAY_MS), allowWhileIdle: true },
        extra: { kind: 'selftest' },
        ...phoneLook(NOTIF_CH_ALERTS),
      },
    ]);
    // This says only that the service took the request. Whether the notification appears is left
    // to the person, which is why the wording stays at “should”.
    toast('Test reminder sent — it should appear in a few seconds');
  } catch (failure) {
    console.warn('[NOTIF] test reminder', failure);
    toast('Couldn’t send the test reminder — the app could not reach the notification service');
  }
}
