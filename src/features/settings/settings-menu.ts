/** The settings are a menu: each section is a screen that shows and saves only its own fields. */
import { _personalSettingsKind } from '#data/personal-settings';
import { _isDemoMode, _sbPulled } from '#data/mode';
import { SB_SESSION } from '#data/session';
import { _settingsArr } from '#data/settings-store';
import { pullOnce } from '#data/sync';
import { authLogout } from '#features/account/log-out';
import { coachSettings } from '#features/coach/coach-triggers';
import { resetDemoData } from '#features/demo/demo-mode';
import { openHelp } from '#features/help/help-screen';
import { fillTeam, teamSection } from '#features/team/team-section';
import { ICO } from '#ui/icons';
import { legalLink } from '#ui/legal-link';
import { toast } from '#ui/message-bar';
import { html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import type { ScreenId } from '#ui/screen-ids';
import { _screenStack, openScreen } from '#ui/screens';
import { accountSection, fillAccount } from './account-section';
import { businessSection, fillBusiness } from './business-section';
import { fillMoney, moneySection } from './money-section';
import { openPersonalSettings, personalSettingsScreen } from './personal-settings-screen';
import { fillReminders, remindersSection } from './reminders-section';
import { renderWorkHoursSettings, scheduleSection } from './schedule-section';
import { _businessSettingsDenied } from './settings-access';
import { rememberSettings, renderSettingsBy } from './settings-section';

/**
 * A card of the menu and the screen behind it. Drawing and filling are apart: settingsScreens
 * calls screen() for all sections together, while openSetSection calls fill() just before it shows
 * one of them.
 */
interface Section {
  /** Id of its screen. */
  id: ScreenId;
  /**
   * Title and hint go on the menu card; screen() gets neither of them.
   */
  title: string;
  hint: string;
  /** The fixed part. */
  screen: () => TemplateResult;
  /** Puts the stored values into its controls. */
  fill: () => void;
}

/**
 * The order here is the order of the cards. The id of a new section also belongs in
 * BUSINESS_SCREENS, because settingsScreenAllowed lets everybody see an id that isn't listed
 * there.
 */
const SECTIONS: readonly Section[] = [
  {
    id: 'm-set-account',
    title: 'Account',
    hint: 'Email, password and backup',
    screen: accountSection,
    fill: fillAccount,
  },
  {
    id: 'm-set-business',
    title: 'Business',
    hint: 'Details, logo, licences, vehicles, KM & timer',
    screen: businessSection,
    fill: fillBusiness,
  },
  {
    id: 'm-set-schedule',
    title: 'Schedule',
    hint: 'Your normal working days and hours',
    screen: scheduleSection,
    fill: renderWorkHoursSettings,
  },
  {
    id: 'm-set-money',
    title: 'Money',
    hint: 'Bank, card payments, Xero, invoice defaults',
    screen: moneySection,
    fill: fillMoney,
  },
  {
    id: 'm-set-reminders',
    title: 'Reminders',
    hint: 'What buzzes, and when',
    screen: remindersSection,
    fill: fillReminders,
  },
  {
    id: 'm-set-team',
    title: 'Team',
    hint: 'Crew, office and supervisors',
    screen: teamSection,
    fill: fillTeam,
  },
];

/**
 * Puts the menu, the sections and the personal settings in one template, whoever is signed in.
 * Which of them is seen is decided later, by openSettings and openSetSection.
 */
export function settingsScreens(): TemplateResult {
  return html`${menuScreen()} ${SECTIONS.map((section) => section.screen())}
  ${personalSettingsScreen()}`;
}

/**
 * Leaves set-who empty: the address is painted by openSettings, so the template needs no session.
 */
function menuScreen(): TemplateResult {
  return screen({
    id: 'm-settings',
    title: 'Settings',
    body: html`
      <div class="field">
        <span class="label">Signed in as</span>
        <span id="set-who"></span>
      </div>
      <nav class="cards" id="set-sections" aria-label="Settings">
        ${SECTIONS.map(({ id, title, hint }) => menuCard(title, hint, () => openSetSection(id)))}
        ${menuCard('Help', 'Plain answers without digging through menus', () => openHelp())}
      </nav>
      <div class="section-head"><h2>Legal</h2></div>
      <div class="settings-legal">
        ${legalLink('terms', 'Terms of Service')} ${legalLink('privacy', 'Privacy Policy')}
      </div>
      <p class="hint">
        Kestravon is an estimating & organisation tool — not financial advice. Always confirm tax
        matters with a registered tax agent.
      </p>
      <button type="button" class="btn wide" id="demo-reset-btn" hidden @click=${resetDemoData}>
        Reset Demo Data
      </button>
      <button type="button" class="btn danger settings-last" @click=${() => authLogout()}>
        Log Out
      </button>
    `,
  });
}

/**
 * The handler is attached as it is and gets the click event. Callers wrap their calls in an arrow,
 * so that openHelp isn't handed that event as an argument.
 */
function menuCard(title: string, hint: string, open: () => void): TemplateResult {
  return html`<button type="button" class="card" @click=${open}>
    <span class="card-title">${title}</span>
    <span class="card-line">${hint}</span>
    <span class="card-side">${ICO.next}</span>
  </button>`;
}

/** The settings button: crew phones and restricted supervisors have settings of their own. */
export function openSettings(): void {
  // The same question that _businessSettingsDenied asks, so whoever is sent to the personal
  // settings here is refused by openSetSection too.
  const kind = _personalSettingsKind();
  if (kind) {
    openPersonalSettings(kind);
    return;
  }
  // An email wins also in demo mode. Without one, the demo says so, and otherwise the line stays
  // blank.
  paint('set-who', SB_SESSION?.user?.email ?? (_isDemoMode ? 'Nobody: this is the demo' : ''));
  openScreen('m-settings');
  coachSettings();
}

/** Opens a section with what the business has set now. */
export async function openSetSection(id: ScreenId): Promise<void> {
  // Needed although openSettings sorts people already, since this function is exported and can be
  // reached without the menu. The refusal shows its own message.
  if (_businessSettingsDenied()) return;
  if (!settingsKnown()) {
    toast('Loading your business…');
    // Noted before the wait, to compare with afterwards. On an empty stack both readings are
    // undefined, which counts as not having moved.
    const place = _screenStack.at(-1);
    await pullOnce();
    // Meanwhile somebody may have gone on to something else.
    if (_screenStack.at(-1) !== place) return;
  }
  // What pullOnce returns isn't looked at. The question is put again instead, and it sees the new
  // values because imported variables are live bindings.
  if (!settingsKnown()) {
    toast('Couldn’t load your business yet — Kestravon keeps trying');
    return;
  }
  // The snapshot comes first and nothing is awaited before fill(), so saveChanges compares with
  // the values that the controls start from. With an older snapshot, a change from another device
  // would pass for one made here.
  rememberSettings();
  // An id that no section has fills nothing, and its screen opens all the same.
  SECTIONS.find((section) => section.id === id)?.fill();
  // Has to run at each opening, because settingsHead draws its lines empty. It goes through the
  // whole document and therefore needs no id.
  renderSettingsBy();
  openScreen(id);
}

/**
 * A new device knows nothing before its first pull, and a section saved there would replace what
 * the business has set on others.
 */
function settingsKnown(): boolean {
  // One of the three is enough: no session to load for, a pull that has been noted, even if it
  // brought no records, or records that this device holds already.
  return !SB_SESSION || _sbPulled || _settingsArr().length > 0;
}
