/**
 * The settings of those who may not touch the business's: a crew phone and a restricted supervisor
 * choose what this device reminds them of, and a supervisor looks after her own login.
 */
import type { NotifyPreferences } from '#core/types';
import {
  _personalSettingsKey,
  _personalSettingsKind,
  type PersonalKind,
  personalNotifyCfg,
} from '#data/personal-settings';
import { SB_SESSION } from '#data/session';
import { writesSettled, writeText } from '#data/storage';
import { authLogout } from '#features/account/log-out';
import { loginForms, showAccountForm } from '#features/account/login-forms';
import { empLeaveCrew } from '#crew-phone/leave-crew';
import { openHelp } from '#features/help/help-screen';
import { syncNotifications } from '#features/notices/reminder-sync';
import { notifSelfTest } from '#features/notices/test-reminder';
import { ensureNotifPerms, LEAD_MINUTES, leadMinutes, LN } from '#services/reminder-service';
import { legalLink } from '#ui/legal-link';
import { toast } from '#ui/message-bar';
import { control, element, html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { _sc, _sv } from './settings-section';

/**
 * These names are fields of NotifyPreferences as well as the endings of the control ids.
 */
type Switch = 'on' | 'jobReminder' | 'lookahead';

/**
 * The list that openPersonalSettings goes through. The Record type has the compiler ask for a
 * label for each Switch, so a new one cannot be left without its text.
 */
const SWITCHES: Record<Switch, string> = {
  on: 'Enable notifications',
  jobReminder: 'Job and site visit reminders',
  lookahead: 'Tomorrow’s first job at 5:30pm',
};

/**
 * Draws the parts for both kinds of user, since the kind is not known here. Those marked with
 * data-for are shown or hidden by openPersonalSettings each time the screen opens.
 */
export function personalSettingsScreen(): TemplateResult {
  return screen({
    id: 'm-personal-settings',
    title: 'My settings',
    body: html`<p class="settings-intro" id="ps-intro"></p>
      <div class="section-head"><h2>Notifications</h2></div>
      ${reminderSwitch('on')} ${reminderSwitch('jobReminder')}
      <label class="field">
        <span class="label">Remind me this many minutes before</span>
        <input id="ps-lead" type="number" inputmode="numeric" min="5" max="240" step="5" />
      </label>
      <div data-for="supervisor">${reminderSwitch('lookahead')}</div>
      <p class="soft" id="ps-permission"></p>
      <button type="button" class="btn" @click=${notifSelfTest}>Send a test reminder</button>
      <div data-for="supervisor">${supervisorBlock()}</div>
      <div data-for="crew">${crewBlock()}</div>`,
    footer: html`<button type="button" class="btn gold" @click=${savePersonalSettings}>
      ✓ Save Settings
    </button>`,
  });
}

/**
 * The id built here, such as ps-lookahead, is what opening and saving look up.
 */
function reminderSwitch(field: Switch): TemplateResult {
  return html`<label class="switch">
    <input type="checkbox" id="ps-${field}" /><span>${SWITCHES[field]}</span>
  </label>`;
}

/**
 * The id given to loginForms is the one openPersonalSettings hands to showAccountForm, so the two
 * must stay equal. The arrow functions keep the click event from being passed on as an argument to
 * openHelp and authLogout.
 */
function supervisorBlock(): TemplateResult {
  return html`<div class="section-head"><h2>Account security</h2></div>
    <div class="field">
      <span class="label">Signed in as</span>
      <span id="ps-who"></span>
    </div>
    <div class="account-actions">${loginForms('m-personal-settings')}</div>
    <div class="section-head"><h2>Help & legal</h2></div>
    <div class="field">
      <button type="button" class="btn" @click=${() => openHelp()}>Kestravon Help</button>
    </div>
    <div class="settings-legal">
      ${legalLink('terms', 'Terms of Service')} ${legalLink('privacy', 'Privacy Policy')}
    </div>
    <button type="button" class="btn danger settings-last" @click=${() => authLogout()}>
      Log Out
    </button>`;
}

/**
 * For a supervisor this block is on the page as well, hidden by its data-for wrapper.
 */
function crewBlock(): TemplateResult {
  return html`<div class="section-head"><h2>Crew</h2></div>
    <p class="settings-intro">
      Leaving unlinks this phone from the crew. Work you already sent stays with the business.
    </p>
    <button type="button" class="btn danger" @click=${empLeaveCrew}>Leave this crew</button>`;
}

/**
 * The caller has to settle the kind beforehand; the type rules out the empty one. All the controls
 * are set before the screen opens, so entries left unsaved earlier do not show again.
 */
export function openPersonalSettings(kind: Exclude<PersonalKind, ''>): void {
  const isCrew = kind === 'crew';
  const chosen = personalNotifyCfg();
  for (const field of Object.keys(SWITCHES) as Switch[]) {
    // A field missing from the stored choice shows as on; only false clears it. The lookahead box
    // is set on a crew phone too, where it is hidden and the save ignores it.
    control(`ps-${field}`).checked = chosen[field] !== false;
  }
  // A missing or zero lead time shows the default.
  control('ps-lead').value = String(chosen.jobLeadMin || LEAD_MINUTES);
  paint('m-personal-settings-title', isCrew ? 'Crew settings' : 'My settings');
  paint(
    'ps-intro',
    isCrew
      ? 'Choose when this phone reminds you about work assigned to you.'
      : 'These settings affect this device and your own login. Business settings stay with the owner and office.',
  );
  // For “crew” this hides the lookahead switch and the account block and shows the crew block; for
  // “supervisor” it is the other way round.
  for (const part of element('m-personal-settings').querySelectorAll<HTMLElement>('[data-for]')) {
    part.hidden = part.dataset.for !== kind;
  }
  // Without a session the line is painted empty, which also removes an address shown earlier.
  paint('ps-who', SB_SESSION?.user?.email ?? '');
  showAccountForm('m-personal-settings');
  // Not awaited, so the screen opens at once and the line about permission changes when the answer
  // comes.
  void _personalNotifStatus();
  openScreen('m-personal-settings');
}

/** Says whether this device lets reminders through at all. */
async function _personalNotifStatus(): Promise<void> {
  const service = LN();
  if (!service) {
    paint('ps-permission', 'Local reminders are available in the installed app.');
    return;
  }
  paint('ps-permission', 'Checking notification permission…');
  // A check that fails gets a message of its own instead of counting as blocked. It is caught here
  // because openPersonalSettings does not wait for the result.
  try {
    const { display } = await service.checkPermissions();
    paint(
      'ps-permission',
      display === 'granted'
        ? 'Notifications are allowed on this device.'
        : 'Notifications are blocked by this device. Turn them on in the phone or tablet settings.',
    );
  } catch {
    paint('ps-permission', 'Could not read this device’s notification permission.');
  }
}

async function savePersonalSettings(): Promise<void> {
  // Asked again at saving, not remembered from the opening, so a device that is neither kind by
  // then stores nothing.
  const kind = _personalSettingsKind();
  if (!kind) {
    toast('These settings are only for crew and supervisors');
    return;
  }
  // The full set is written. The four reminders this screen does not offer are set to false
  // outright, and lookahead is false on a crew phone whatever its hidden box says.
  const chosen: NotifyPreferences = {
    on: _sc('ps-on'),
    jobReminder: _sc('ps-jobReminder'),
    jobLeadMin: leadMinutes(_sv('ps-lead')),
    lookahead: kind === 'supervisor' && _sc('ps-lookahead'),
    kmHome: false,
    quoteFollowup: false,
    invoiceOverdue: false,
    dailySummary: false,
  };
  writeText(_personalSettingsKey(), JSON.stringify(chosen));
  // The outcome of the write is known only here. If it failed, the screen stays open with the
  // entries, and the reminders already set up are left alone.
  if (!(await writesSettled())) {
    toast('Couldn’t save settings on this device');
    return;
  }
  // Not awaited, so a question about permission does not hold the screen open. It starts only
  // after the choice has been written.
  void followChoice(chosen.on);
  closeScreen('m-personal-settings');
  toast('Settings saved ✓');
}

/** Switched off, the new set is empty, and what was pending goes. */
async function followChoice(on: boolean): Promise<void> {
  // A choice of off skips the question about permission and goes straight to the sync. When
  // reminders are on but permission is refused, nothing is synced and only the line about
  // permission is renewed.
  if (on && !(await ensureNotifPerms())) await _personalNotifStatus();
  else await syncNotifications();
}
