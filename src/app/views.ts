/**
 * What the page shows and what follows its records, as four tables. To add
 * - a tab: a row of TABS, and its id in `TabId` of #ui/tabs;
 * - a screen or dialog: its fixed part in SCREENS, and its id in #ui/screen-ids;
 * - something that must follow records while it's on show (a list on a screen, a viewer, a count): a
 *   row of VIEWS. Never a form that somebody types in;
 * - something that must follow records without drawing anything: a row of FOLLOWERS.
 * Whoever changes records repaints nothing: `repaintReaders` does, once a turn.
 */
import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import type { ListName } from '#data/records';
import { isEmployeeDevice, supervisorFeatureDenied } from '#data/roles';
import { supRestricted } from '#data/session';
import { signInScreens } from '#features/account/sign-in-screen';
import { coachLayers } from '#features/coach/coach-marks';
import { coachForTab } from '#features/coach/coach-triggers';
import { addCrewScreen, refreshAddCrew } from '#features/crew/crew-joining';
import { adoptFromFormerSlots } from '#features/crew/crew-leaving';
import { crewMessageScreen, renderCrewMsg } from '#features/crew/crew-messages';
import { crewSetupScreen } from '#features/crew/crew-setup';
import { crewTodayScreen, renderCrewToday } from '#features/crew/crew-today';
import { myCrewScreen, renderCrewRoster } from '#features/crew/my-crew';
import { joinCrewScreen } from '#crew-phone/join-crew';
import { phoneExpenseScreen } from '#crew-phone/phone-expense';
import { phoneHomeScreens } from '#crew-phone/phone-home';
import { phoneJobScreen } from '#crew-phone/phone-job';
import { phoneNoticesScreen } from '#crew-phone/phone-notices';
import { phoneTripScreen } from '#crew-phone/phone-trip';
import { phoneLineModal } from '#crew-phone/phone-work-line';
import { tourCard } from '#features/demo/guided-tour';
import { customerScreens, customersTab, renderClients } from '#features/customers/customer-list';
import { diaryScreens, refreshDiary } from '#features/diary/diary';
import { autoInvoiceModal, refreshOffer } from '#features/documents/auto-invoice';
import { documentEditorScreens } from '#features/documents/doc-form';
import { docsTab, renderDocs } from '#features/documents/doc-list';
import { previewScreen, refreshPreview } from '#features/documents/doc-preview';
import { docViewerScreen, refreshDoc } from '#features/documents/doc-viewer';
import { renderProdPickerList } from '#features/documents/saved-items';
import { refreshVisit, visitScreen } from '#features/documents/visit-viewer';
import { expenseScreens, expensesTab, renderExp } from '#features/expenses/expenses-tab';
import { _setReceiptBadge } from '#features/expenses/receipt-badge';
import { renderMyReceipts } from '#features/expenses/receipt-gallery';
import { helpScreen } from '#features/help/help-screen';
import { composeScreen } from '#features/inbox/composer';
import { inboxTab, renderInbox } from '#features/inbox/inbox';
import { putUsedOrderAway } from '#features/inbox/work-order-creation';
import { refreshWoView, workOrderScreen } from '#features/inbox/work-order-view';
import { jobDetailScreen, refreshJob } from '#features/jobs/job-detail';
import { jobScreens } from '#features/jobs/job-form-screen';
import { jobsTab, renderJobs } from '#features/jobs/job-list';
import { syncJobWhenBtn } from '#features/jobs/job-when';
import { sourceEmailScreen } from '#features/jobs/source-email';
import { notifsScreen, renderNotifs, updateNotif } from '#features/notices/bell';
import { scheduleNotifSync } from '#features/notices/reminder-sync';
import { drawBalance, paymentModal } from '#features/payments/payment-dialog';
import { drawTapBalance, tapToPayModal } from '#features/payments/tap-to-pay';
import { photoScreens } from '#features/photos/photo-picker';
import { addressScreens, renderAddresses } from '#features/places/addresses-screen';
import { quickAddScreens } from '#features/quick-add/quick-add';
import { recordPickerScreen } from '#features/records/record-picker';
import { incomeTab, renderIncome } from '#features/reports/income';
import { renderWrapup, wrapUpScreen } from '#features/schedule/day-wrap-up';
import { renderPastJobs } from '#features/schedule/past-jobs';
import { openWeek, renderWeek, scheduleScreens, scheduleTab } from '#features/schedule/schedule';
import { renderSearch, searchScreen } from '#features/search/search-screen';
import { settingsScreens } from '#features/settings/settings-menu';
import { renderSlotPicker, slotPickerScreen } from '#features/slots/slot-picker';
import { renderSubbies, subbieScreens } from '#features/subbies/subbie-list';
import { invitationModal } from '#features/team/team-invitation';
import { renderTeam } from '#features/team/team-section';
import { timerModals } from '#features/timer/timer-block';
import { refreshTimerOverrun } from '#features/timer/timer-overrun';
import { renderTodoBadge, renderTodos, todoScreens } from '#features/todos/todo-list';
import { closeAnsweredPrompt, odometerScreens } from '#features/travel/odometer';
import { tripScreen } from '#features/travel/trip-form-screen';
import { renderVehRows, vehicleScreen } from '#features/travel/vehicle-settings';
import { voiceScreens } from '#features/voice/voice-screen';
import type { IconName } from '#ui/icons';
import { toast } from '#ui/message-bar';
import type { Paintable } from '#ui/paint';
import type { ModalId, ScreenId } from '#ui/screen-ids';
import type { TabId } from '#ui/tabs';

export interface Tab {
  id: TabId;
  label: string;
  icon: IconName;
  /** The fixed part of the page, painted once at start. */
  page: () => Paintable;
  /** False refuses the tab, and says why: tabs also change by voice, coach marks and links. */
  allowed?: () => boolean;
  /** The record lists that `draw` reads: a change of one draws the tab again while it's on show. */
  reads: readonly ListName[];
  draw: () => void;
  /** In place of `draw` when the tab opens. */
  open?: () => void;
}

/** In the order of the navigation. The first is on show when the page starts. */
export const TABS: readonly Tab[] = [
  {
    id: 'week',
    label: 'Schedule',
    icon: 'cal',
    page: scheduleTab,
    reads: [
      'jobs',
      'docs',
      'custs',
      'exps',
      'kms',
      'vehicles',
      'savedAddrs',
      'todos',
      'timeEntries',
      'crew',
      'settings',
    ],
    draw: renderWeek,
    open: openWeek,
  },
  {
    id: 'jobs',
    label: 'Jobs',
    icon: 'job',
    page: jobsTab,
    reads: ['jobs', 'docs', 'custs', 'kms', 'crew', 'settings'],
    draw: renderJobs,
  },
  {
    id: 'docs',
    label: 'Quotes',
    icon: 'doc',
    page: docsTab,
    reads: ['docs', 'jobs', 'custs'],
    draw: renderDocs,
  },
  {
    id: 'clients',
    label: 'Saved',
    icon: 'bookmark',
    page: customersTab,
    reads: ['custs', 'jobs'],
    draw: renderClients,
  },
  {
    id: 'inbox',
    label: 'Inbox',
    icon: 'inbox',
    page: inboxTab,
    reads: ['ibJobs', 'sentLog', 'docs', 'custs', 'jobs', 'settings'],
    draw: renderInbox,
  },
  {
    id: 'income',
    label: 'Income',
    icon: 'chart',
    page: incomeTab,
    allowed: incomeAllowed,
    reads: ['docs', 'exps', 'jobs', 'settings'],
    draw: renderIncome,
  },
  {
    id: 'exp',
    label: 'Expenses',
    icon: 'receipt',
    page: expensesTab,
    allowed: () => !supervisorFeatureDenied('Expenses and kilometres'),
    reads: ['exps', 'kms', 'vehicles', 'odo', 'jobs', 'docs', 'custs', 'stoppedSeries'],
    draw: renderExp,
  },
];

/** The fixed parts of every feature's screens and dialogs, painted once at start. */
export const SCREENS: readonly (() => Paintable)[] = [
  signInScreens,
  quickAddScreens,
  scheduleScreens,
  jobScreens,
  jobDetailScreen,
  sourceEmailScreen,
  composeScreen,
  workOrderScreen,
  customerScreens,
  docViewerScreen,
  visitScreen,
  previewScreen,
  subbieScreens,
  addressScreens,
  todoScreens,
  wrapUpScreen,
  notifsScreen,
  timerModals,
  diaryScreens,
  settingsScreens,
  photoScreens,
  documentEditorScreens,
  recordPickerScreen,
  searchScreen,
  slotPickerScreen,
  tripScreen,
  vehicleScreen,
  odometerScreens,
  expenseScreens,
  paymentModal,
  tapToPayModal,
  autoInvoiceModal,
  myCrewScreen,
  addCrewScreen,
  crewSetupScreen,
  crewTodayScreen,
  crewMessageScreen,
  invitationModal,
  joinCrewScreen,
  phoneJobScreen,
  phoneLineModal,
  phoneExpenseScreen,
  phoneTripScreen,
  phoneHomeScreens,
  phoneNoticesScreen,
  voiceScreens,
  helpScreen,
  coachLayers,
  tourCard,
];

interface View {
  /** Where it stands; without it it's always on show. */
  on?: ScreenId | ModalId;
  reads: readonly ListName[];
  draw: () => void;
}

const VIEWS: readonly View[] = [
  {
    on: 'm-jobd',
    reads: ['jobs', 'docs', 'custs', 'crew', 'railConnections', 'todos', 'timeEntries', 'settings'],
    draw: refreshJob,
  },
  { on: 'm-docd', reads: ['docs', 'jobs', 'custs', 'sentLog', 'settings'], draw: refreshDoc },
  { on: 'm-pdfprev', reads: ['docs', 'jobs', 'custs', 'settings'], draw: refreshPreview },
  // Only what the form says of the slot that was picked: others may take it meanwhile.
  {
    on: 'm-job',
    reads: ['jobs', 'docs', 'kms', 'custs', 'crew', 'settings'],
    draw: syncJobWhenBtn,
  },
  {
    on: 'm-autoinv',
    reads: ['jobs', 'docs', 'custs', 'exps', 'railConnections', 'settings'],
    draw: refreshOffer,
  },
  { on: 'm-recpay', reads: ['docs'], draw: drawBalance },
  { on: 'm-tapamt', reads: ['docs'], draw: drawTapBalance },
  { on: 'odo-prompt', reads: ['odo'], draw: closeAnsweredPrompt },
  { on: 'm-visitd', reads: ['docs', 'custs', 'kms', 'todos', 'settings'], draw: refreshVisit },
  { on: 'm-prods', reads: ['prods'], draw: renderProdPickerList },
  { on: 'm-jobdiary', reads: ['jobs', 'docs', 'exps', 'kms', 'sentLog'], draw: refreshDiary },
  { on: 'm-wrapup', reads: ['jobs', 'docs', 'kms'], draw: renderWrapup },
  { on: 'm-pastjobs', reads: ['jobs', 'custs'], draw: renderPastJobs },
  { on: 'm-tmr-overrun', reads: ['timeEntries'], draw: refreshTimerOverrun },
  { on: 'm-todos', reads: ['todos', 'jobs', 'docs', 'custs'], draw: renderTodos },
  { reads: ['todos'], draw: renderTodoBadge },
  { on: 'm-addresses', reads: ['savedAddrs'], draw: renderAddresses },
  { on: 'm-search', reads: ['jobs', 'docs', 'custs', 'exps'], draw: renderSearch },
  { on: 'm-exp', reads: ['exps'], draw: _setReceiptBadge },
  { on: 'm-receipts', reads: ['exps'], draw: renderMyReceipts },
  { on: 'm-subbies', reads: ['subbies', 'exps'], draw: renderSubbies },
  { on: 'm-set-business', reads: ['vehicles'], draw: renderVehRows },
  { on: 'm-set-team', reads: ['railConnections', 'railInvites', 'jobs', 'crew'], draw: renderTeam },
  { on: 'm-crew', reads: ['crew', 'railConnections', 'vehicles'], draw: renderCrewRoster },
  { on: 'm-crewadd', reads: ['railInvites'], draw: refreshAddCrew },
  {
    on: 'm-crewtoday',
    reads: ['crew', 'railConnections', 'jobs', 'timeEntries', 'custs'],
    draw: renderCrewToday,
  },
  { on: 'm-crewmsg', reads: ['crew'], draw: renderCrewMsg },
  {
    on: 'm-slotpick',
    reads: ['jobs', 'docs', 'custs', 'kms', 'crew', 'savedAddrs', 'settings'],
    draw: renderSlotPicker,
  },
  { on: 'm-workorder', reads: ['ibJobs'], draw: refreshWoView },
  { reads: ['jobs', 'docs', 'custs', 'ibJobs', 'crew'], draw: updateNotif },
  { on: 'm-notifs', reads: ['jobs', 'docs', 'custs', 'ibJobs', 'crew'], draw: renderNotifs },
];

interface Follower {
  reads: readonly ListName[];
  follow: () => void;
}

const FOLLOWERS: readonly Follower[] = [
  { reads: ['crew', 'jobs', 'timeEntries', 'kms'], follow: adoptFromFormerSlots },
  { reads: ['jobs', 'docs'], follow: putUsedOrderAway },
  { reads: ['jobs', 'docs', 'custs', 'todos', 'kms', 'settings'], follow: scheduleNotifSync },
];

/** Draws again what is on show and reads one of these lists. Other tabs are drawn when they open. */
export function repaintReaders(changed: ReadonlySet<ListName>): void {
  bringUpToDate((reads) => reads.some((name) => changed.has(name)));
}

let shownDay = '';

/** The window stays open for days: in the morning, today must not be yesterday on any screen. */
export function repaintNewDay(): void {
  const before = shownDay;
  shownDay = todayStr();
  if (before && before !== shownDay) bringUpToDate(() => true);
}

function bringUpToDate(isDue: (reads: readonly ListName[]) => boolean): void {
  for (const { id, reads, draw } of TABS) {
    if (isOpen(`s-${id}`, 'active') && isDue(reads)) guarded(`repaint ${id}`, draw);
  }
  for (const { on, reads, draw } of VIEWS) {
    if ((!on || isOpen(on, 'open')) && isDue(reads)) guarded(`repaint ${on}`, draw);
  }
  for (const { reads, follow } of FOLLOWERS) if (isDue(reads)) guarded('follow records', follow);
}

function isOpen(id: string, mark: string): boolean {
  return document.getElementById(id)?.classList.contains(mark) ?? false;
}

/** A crew phone has tabs of its own, and nothing to show on these. */
export function tabAllowed(id: TabId): boolean {
  if (isEmployeeDevice()) return false;
  return tabOf(id).allowed?.() ?? true;
}

export function drawTab(id: TabId): void {
  const { open, draw } = tabOf(id);
  (open ?? draw)();
  guarded('tab hints', () => coachForTab(id));
}

function tabOf(id: TabId): Tab {
  return TABS.find((tab) => tab.id === id)!;
}

function incomeAllowed(): boolean {
  if (!supRestricted()) return true;
  toast('Income is only visible to the business owner');
  return false;
}
