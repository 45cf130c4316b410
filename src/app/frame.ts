/** The page's frame: painted once at start, hidden parts and all. */
import { signInScreens } from '#features/account/sign-in-screen';
import { customerScreens, customersTab } from '#features/customers/customer-list';
import { docsTab } from '#features/documents/doc-list';
import { previewScreen } from '#features/documents/doc-preview';
import { docViewerScreen } from '#features/documents/doc-viewer';
import { visitScreen } from '#features/documents/visit-viewer';
import { jobDetailScreen } from '#features/jobs/job-detail';
import { jobScreens } from '#features/jobs/job-form-screen';
import { jobsTab } from '#features/jobs/job-list';
import { sourceEmailScreen } from '#features/jobs/source-email';
import { photoScreens } from '#features/photos/photo-picker';
import { autoInvoiceModal } from '#features/documents/auto-invoice';
import { documentEditorScreens } from '#features/documents/doc-form';
import { paymentModal } from '#features/documents/doc-payments';
import { tapToPayModal } from '#features/documents/tap-to-pay';
import { quickAddButton, quickAddScreens } from '#features/quick-add/quick-add';
import { scheduleScreens, scheduleTab } from '#features/schedule/schedule';
import { recordPickerScreen } from '#features/records/record-picker';
import { openSettings, settingsScreens } from '#features/settings/settings-menu';
import { subbieScreens } from '#features/subbies/subbie-list';
import { ICO, type IconName, LEAF } from '#ui/icons';
import { messageBar, toast } from '#ui/message-bar';
import { element, html, nothing, paint, type Paintable, type TemplateResult } from '#ui/paint';
import { emptyState } from '#ui/parts';
import { show, type TabId } from '#ui/tabs';

interface Tab {
  id: TabId;
  label: string;
  icon: IconName;
  /** The fixed part of the page, from the feature's `...Tab()`. */
  page: () => Paintable;
}

const TABS: readonly Tab[] = [
  {
    id: 'week',
    label: 'Schedule',
    icon: 'cal',
    page: scheduleTab,
  },
  {
    id: 'jobs',
    label: 'Jobs',
    icon: 'job',
    page: jobsTab,
  },
  {
    id: 'docs',
    label: 'Quotes',
    icon: 'doc',
    page: docsTab,
  },
  {
    id: 'clients',
    label: 'Saved',
    icon: 'bookmark',
    page: customersTab,
  },
  {
    id: 'inbox',
    label: 'Inbox',
    icon: 'inbox',
    page: () => emptyState('inbox', 'No messages yet', 'Work orders that reach you by e-mail.'),
  },
  {
    id: 'income',
    label: 'Income',
    icon: 'chart',
    page: () => emptyState('chart', 'No income yet', 'What your invoices brought in, with GST.'),
  },
  {
    id: 'exp',
    label: 'Expenses',
    icon: 'receipt',
    page: () => emptyState('receipt', 'No expenses yet', 'What you spent and the km you drove.'),
  },
];

/** The fixed parts of every feature's screens. */
const SCREENS: readonly (() => Paintable)[] = [
  signInScreens,
  quickAddScreens,
  scheduleScreens,
  jobScreens,
  jobDetailScreen,
  sourceEmailScreen,
  customerScreens,
  docViewerScreen,
  visitScreen,
  previewScreen,
  subbieScreens,
  settingsScreens,
  photoScreens,
  documentEditorScreens,
  recordPickerScreen,
  paymentModal,
  tapToPayModal,
  autoInvoiceModal,
];

interface TopButton {
  id: string;
  label: string;
  icon: IconName;
  /** Id of the count on the button's corner. */
  count?: string;
  /** Missing until the screen behind the button is built: the button stays hidden. */
  open?: () => void;
}

const TOP_BUTTONS: readonly TopButton[] = [
  { id: 'tb-todos', label: 'Reminders', icon: 'alarm', count: 'todo-badge' },
  { id: 'tb-help', label: 'Help', icon: 'help' },
  { id: 'tb-notifs', label: 'Notifications', icon: 'bell', count: 'notif' },
  { id: 'tb-settings', label: 'Settings', icon: 'settings', open: openSettings },
];

export function mountFrame(): void {
  paint(
    'app',
    html`${demoBanner()} ${topBar()}
      <nav id="nav-bar" aria-label="Main">${TABS.map(tabButton)}</nav>
      <nav id="emp-nav" aria-label="Main" hidden></nav>
      <main>
        ${TABS.map(
          (tab) =>
            html`<section id="s-${tab.id}" class="sc ${startClass(tab)}" aria-label=${tab.label}>
              ${tab.page()}
            </section>`,
        )}
      </main>
      ${SCREENS.map((fixedPart) => fixedPart())}
      <div id="ptr" role="status"><span class="spinner"></span>Refreshing...</div>
      ${messageBar()}`,
  );
}

/** The Schedule is on show when the page starts. */
function startClass(tab: Tab): string {
  return tab.id === 'week' ? 'active' : '';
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
          ?hidden=${!button.open}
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
