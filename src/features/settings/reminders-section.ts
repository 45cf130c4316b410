/** The Reminders section of the settings: what this business wants to be reminded of. */
import { guarded } from '#core/guard';
import type { NotifyPreferences } from '#core/types';
import { BIZ } from '#data/business';
import { syncNotifications } from '#features/notices/reminder-sync';
import { testReminderBlock } from '#features/notices/test-reminder';
import { plugin } from '#platform/browser-adapter';
import { ensureNotifPerms, LEAD_MINUTES, leadMinutes } from '#services/reminder-service';
import { toast } from '#ui/message-bar';
import { control, html, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen } from '#ui/screens';
import { _businessSettingsDenied } from './settings-access';
import { _sc, _sv, saveChanges, settingsHead } from './settings-section';
import { readStartAtLogin, startAtLoginBlock } from './start-at-login';

/**
 * The lead time is the one preference that is not a yes or no. As the others are derived by
 * exclusion, a preference added to NotifyPreferences fails to compile until SWITCHES has a label
 * for it.
 */
type Switch = Exclude<keyof NotifyPreferences, 'jobLeadMin'>;

const SWITCHES: Record<Switch, string> = {
  on: 'Enable notifications',
  jobReminder: 'Job reminder before each job',
  kmHome: 'Remind me to log trip home (6pm)',
  quoteFollowup: 'Quote follow-up (after 3 days)',
  invoiceOverdue: 'Overdue invoice reminder',
  dailySummary: 'End-of-day summary',
  lookahead: 'Tomorrow’s first job (5:30pm)',
};

/**
 * In a browser tab the switches are hidden but still drawn, so fillReminders finds its controls
 * there too. Only the Save button is left out.
 */
export function remindersSection(): TemplateResult {
  const inApp = !!plugin('LocalNotifications');
  // These two are placed by hand because a hint and the lead time field stand between them and the
  // rest, which follow in the order of SWITCHES.
  const { on, jobReminder, ...others } = SWITCHES;
  return screen({
    id: 'm-set-reminders',
    title: 'Reminders',
    body: html`${settingsHead('Reminders', 'notify')}
      <p class="notice" ?hidden=${inApp}>Reminders only work in the app, not a browser tab</p>
      <div ?hidden=${!inApp}>
        <div class="field">
          ${reminderSwitch('on', on)}
          <span class="hint">
            These switches hold for all of the business’s devices. Turn off any you don't want.
          </span>
        </div>
        ${reminderSwitch('jobReminder', jobReminder)}
        <label class="field">
          <span class="label">Remind me this many minutes before</span>
          <input
            id="s-lead"
            type="number"
            inputmode="numeric"
            min="5"
            max="240"
            step="5"
            placeholder="30"
          />
        </label>
        ${Object.entries(others).map(([field, label]) => reminderSwitch(field as Switch, label))}
        ${startAtLoginBlock()} ${testReminderBlock()}
      </div>`,
    footer: inApp
      ? html`<button type="button" class="btn gold" @click=${saveSetReminders}>
          ✓ Save Settings
        </button>`
      : undefined,
  });
}

/**
 * Filling and saving build the same id from the field's name, so the prefix must match in all
 * three places.
 */
function reminderSwitch(field: Switch, label: string): TemplateResult {
  return html`<label class="switch">
    <input type="checkbox" id="s-notify-${field}" /><span>${label}</span>
  </label>`;
}

export function fillReminders(): void {
  for (const field of Object.keys(SWITCHES) as Switch[]) {
    // A preference that was never stored shows as on. Saving then writes it as a plain true.
    control(`s-notify-${field}`).checked = BIZ.notify[field] !== false;
  }
  control('s-lead').value = String(BIZ.notify.jobLeadMin || LEAD_MINUTES);
  // Starting at login is not part of BIZ.notify, so it is read separately and the other controls
  // do not wait for it.
  void readStartAtLogin();
}

function saveSetReminders(): void {
  if (_businessSettingsDenied()) return;
  // Makes pairs such as “kmHome” with false, which Object.fromEntries below turns back into
  // fields. The stored preferences are spread first, so the pairs and the lead time win over them;
  // the other way round, the old values would undo the new choice.
  const switches = Object.keys(SWITCHES).map((field) => [field, _sc(`s-notify-${field}`)]);
  saveChanges({
    notify: {
      ...BIZ.notify,
      ...Object.fromEntries(switches),
      jobLeadMin: leadMinutes(_sv('s-lead')),
    },
  });
  // Must follow saveChanges, because rebuildReminders goes by BIZ.notify and not by the form.
  guarded('reminders', rebuildReminders);
  closeScreen('m-set-reminders');
  toast('Settings saved ✓');
}

/** With reminders switched off the new set is empty, and what was pending goes. */
async function rebuildReminders(): Promise<void> {
  // Permission is asked for only while reminders are on. The sync runs whatever the answer is,
  // unlike on the personal screen, where a refusal skips it.
  if (BIZ.notify.on) await ensureNotifPerms();
  await syncNotifications();
}
