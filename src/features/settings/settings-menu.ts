/** The settings are a menu: each section is a screen that shows and saves only its own fields. */
import { _personalSettingsKind } from '#data/personal-settings';
import { _sbPulled } from '#data/mode';
import { SB_SESSION } from '#data/session';
import { _settingsArr } from '#data/settings-store';
import { pullOnce } from '#data/sync';
import { authLogout } from '#features/account/log-out';
import { legalLink } from '#features/account/sign-in-screen';
import { coachSettings } from '#features/coach/coach-marks';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import type { ScreenId } from '#ui/screen-ids';
import { openScreen } from '#ui/screens';
import { businessSection, fillBusiness } from './business-section';
import { fillMoney, moneySection } from './money-section';
import { fillReminders, remindersSection } from './reminders-section';
import { renderWorkHoursSettings, scheduleSection } from './schedule-section';
import { _businessSettingsDenied } from './settings-access';
import { rememberSettings, renderSettingsBy } from './settings-section';

interface Section {
  /** Id of its screen. */
  id: ScreenId;
  title: string;
  hint: string;
  /** The fixed part. */
  screen: () => TemplateResult;
  /** Puts the stored values into its controls. */
  fill: () => void;
}

const SECTIONS: readonly Section[] = [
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
];

export function settingsScreens(): TemplateResult {
  return html`${menuScreen()} ${SECTIONS.map((section) => section.screen())}`;
}

function menuScreen(): TemplateResult {
  return screen({
    id: 'm-settings',
    title: 'Settings',
    body: html`
      <div class="field">
        <span class="label">Signed in as</span>
        <span id="set-who"></span>
      </div>
      <nav class="cards" id="set-sections" aria-label="Settings">${SECTIONS.map(sectionCard)}</nav>
      <div class="section-head"><h2>Legal</h2></div>
      <div class="settings-legal">
        ${legalLink('terms', 'Terms of Service')} ${legalLink('privacy', 'Privacy Policy')}
      </div>
      <p class="hint">
        Kestravon is an estimating & organisation tool — not financial advice. Always confirm tax
        matters with a registered tax agent.
      </p>
      <button type="button" class="btn danger" id="set-logout" @click=${() => authLogout()}>
        Log Out
      </button>
    `,
  });
}

function sectionCard({ id, title, hint }: Section): TemplateResult {
  return html`<button type="button" class="card" @click=${() => openSetSection(id)}>
    <span class="card-title">${title}</span>
    <span class="card-line">${hint}</span>
    <span class="card-side">${ICO.next}</span>
  </button>`;
}

export function openSettings(): void {
  paint('set-who', SB_SESSION?.user?.email ?? '');
  // Restricted supervisors come here only to log out.
  element('set-sections').hidden = _personalSettingsKind() !== '';
  openScreen('m-settings');
  coachSettings();
}

/** Opens a section with what the business has set now. */
export async function openSetSection(id: ScreenId): Promise<void> {
  if (_businessSettingsDenied()) return;
  if (!settingsKnown()) {
    toast('Loading your business…');
    await pullOnce();
  }
  if (!settingsKnown()) {
    toast('Couldn’t load your business yet — Kestravon keeps trying');
    return;
  }
  rememberSettings();
  SECTIONS.find((section) => section.id === id)?.fill();
  renderSettingsBy();
  openScreen(id);
}

/**
 * A new device knows nothing before its first pull, and a section saved there would replace what
 * the business has set on others.
 */
function settingsKnown(): boolean {
  return !SB_SESSION || _sbPulled || _settingsArr().length > 0;
}
