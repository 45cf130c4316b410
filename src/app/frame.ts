/** The page's frame: painted once at start, hidden parts and all. What it holds: ./views.ts. */
import { crewPhoneNavigation, crewPhonePanes } from '#crew-phone/phone-shell';
import { signInScreens } from '#features/account/sign-in-screen';
import { openHelp } from '#features/help/help-screen';
import { openNotifs } from '#features/notices/bell';
import { quickAddButton } from '#features/quick-add/quick-add';
import { openSearch } from '#features/search/search-screen';
import { openSettings } from '#features/settings/settings-menu';
import { openTodos } from '#features/todos/todo-list';
import { openVoice } from '#features/voice/voice-screen';
import { ICO, type IconName, LEAF } from '#ui/icons';
import { messageBar, toast } from '#ui/message-bar';
import { element, html, ifDefined, nothing, paint, type TemplateResult } from '#ui/paint';
import { show } from '#ui/tabs';
import { SCREENS, type Tab, TABS } from './views';

interface TopButton {
  id: string;
  label: string;
  icon: IconName;
  /** Id of the count on the button's corner: it belongs to the button's name, and is empty at none. */
  count?: string;
  open: () => void;
}

const TOP_BUTTONS: readonly TopButton[] = [
  { id: 'voice-dev-btn', label: 'Voice (dev)', icon: 'mic', open: openVoice },
  { id: 'tb-search', label: 'Search', icon: 'scan', open: openSearch },
  { id: 'tb-todos', label: 'Reminders', icon: 'alarm', count: 'todo-badge', open: openTodos },
  { id: 'tb-help', label: 'Help', icon: 'help', open: () => openHelp() },
  { id: 'tb-notifs', label: 'Notifications', icon: 'bell', count: 'notif', open: openNotifs },
  { id: 'tb-settings', label: 'Settings', icon: 'settings', open: openSettings },
];

export function mountFrame(): void {
  paint(
    'app',
    html`${demoBanner()} ${topBar()}
      <nav id="nav-bar" aria-label="Main">${TABS.map(tabButton)}</nav>
      ${crewPhoneNavigation()}
      <main>
        ${TABS.map(
          (tab) =>
            html`<section id="s-${tab.id}" class="sc ${startClass(tab)}" aria-label=${tab.label}>
              ${tab.page()}
            </section>`,
        )}
        ${crewPhonePanes()} ${signInScreens()}
      </main>
      ${SCREENS.map((fixedPart) => fixedPart())}
      <div id="ptr" role="status"><span class="spinner"></span>Refreshing...</div>
      ${messageBar()}`,
  );
}

/** The first tab is on show when the page starts. */
function startClass(tab: Tab): string {
  return tab === TABS[0] ? 'active' : '';
}

function tabButton(tab: Tab): TemplateResult {
  return html`<button
    type="button"
    class="nb ${startClass(tab)}"
    data-s=${tab.id}
    @click=${() => show(tab.id)}
  >
    ${ICO[tab.icon]}<span>${tab.label}</span>
  </button>`;
}

function topBar(): TemplateResult {
  return html`<header id="top-bar">
    <div class="wordmark">${LEAF}<span>Kestravon</span></div>
    ${TOP_BUTTONS.map(
      (button) =>
        html`<button
          type="button"
          class="btn icon quiet"
          id=${button.id}
          title=${button.label}
          aria-label=${button.label}
          aria-labelledby=${ifDefined(button.count && `${button.id} ${button.count}`)}
          @click=${button.open}
        >
          ${ICO[button.icon]}
          ${button.count ? html`<span class="count" id=${button.count} hidden></span>` : nothing}
        </button>`,
    )}
    ${quickAddButton()}
  </header>`;
}

function demoBanner(): TemplateResult {
  const hide = () => {
    element('demo-banner').hidden = true;
    toast('Banner hidden for screenshots');
  };
  return html`<div id="demo-banner" hidden>
    ${ICO.camera}
    <span
      >DEMO MODE — Tap <button type="button" @click=${openSettings}>Settings</button> to reset</span
    >
    <span aria-hidden="true">·</span>
    <button type="button" @click=${hide}>Hide for screenshots</button>
  </div>`;
}
