/**
 * What the page shows and what follows its records, as four tables. To add
 * - a tab: a row of TABS, and its id in `TabId` of #ui/tabs;
 * - a screen or dialog: its fixed part in SCREENS, and its id in #ui/screen-ids;
 * - something that must follow records while it's on show (a list on a screen, a viewer, a count): a
 *   row of VIEWS. Never a form that somebody types in;
 * - something that must follow records without drawing anything: a row of FOLLOWERS, with the lists
 *   that it reads.
 * Whoever changes records repaints nothing: `bringUpToDate` does, once a turn.
 */
import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import type { ListName } from '#data/records';
import { isEmployeeDevice, supervisorFeatureDenied } from '#data/roles';
import { supRestricted } from '#data/session';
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
import { settleRecentDays } from '#features/travel/trip-distances';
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
    draw: renderWeek,
    open: openWeek,
  },
  { id: 'jobs', label: 'Jobs', icon: 'job', page: jobsTab, draw: renderJobs },
  { id: 'docs', label: 'Quotes', icon: 'doc', page: docsTab, draw: renderDocs },
  { id: 'clients', label: 'Saved', icon: 'bookmark', page: customersTab, draw: renderClients },
  { id: 'inbox', label: 'Inbox', icon: 'inbox', page: inboxTab, draw: renderInbox },
  {
    id: 'income',
    label: 'Income',
    icon: 'chart',
    page: incomeTab,
    allowed: incomeAllowed,
    draw: renderIncome,
  },
  {
    id: 'exp',
    label: 'Expenses',
    icon: 'receipt',
    page: expensesTab,
    allowed: () => !supervisorFeatureDenied('Expenses and kilometres'),
    draw: renderExp,
  },
];

/** The fixed parts of every feature's screens and dialogs, painted once at start. */
export const SCREENS: readonly (() => Paintable)[] = [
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
  draw: () => void;
}

const VIEWS: readonly View[] = [
  { on: 'm-jobd', draw: refreshJob },
  { on: 'm-docd', draw: refreshDoc },
  { on: 'm-pdfprev', draw: refreshPreview },
  // Only what the form says of the slot that was picked: others may take it meanwhile.
  { on: 'm-job', draw: syncJobWhenBtn },
  { on: 'm-autoinv', draw: refreshOffer },
  { on: 'm-recpay', draw: drawBalance },
  { on: 'm-tapamt', draw: drawTapBalance },
  { on: 'odo-prompt', draw: closeAnsweredPrompt },
  { on: 'm-visitd', draw: refreshVisit },
  { on: 'm-prods', draw: renderProdPickerList },
  { on: 'm-jobdiary', draw: refreshDiary },
  { on: 'm-wrapup', draw: renderWrapup },
  { on: 'm-pastjobs', draw: renderPastJobs },
  { on: 'm-tmr-overrun', draw: refreshTimerOverrun },
  { on: 'm-todos', draw: renderTodos },
  { draw: renderTodoBadge },
  { on: 'm-addresses', draw: renderAddresses },
  { on: 'm-search', draw: renderSearch },
  { on: 'm-exp', draw: _setReceiptBadge },
  { on: 'm-receipts', draw: renderMyReceipts },
  { on: 'm-subbies', draw: renderSubbies },
  { on: 'm-set-business', draw: renderVehRows },
  { on: 'm-set-team', draw: renderTeam },
  { on: 'm-crew', draw: renderCrewRoster },
  { on: 'm-crewadd', draw: refreshAddCrew },
  { on: 'm-crewtoday', draw: renderCrewToday },
  { on: 'm-crewmsg', draw: renderCrewMsg },
  { on: 'm-slotpick', draw: renderSlotPicker },
  { on: 'm-workorder', draw: refreshWoView },
  { draw: updateNotif },
  { on: 'm-notifs', draw: renderNotifs },
];

interface Follower {
  reads: readonly ListName[];
  follow: () => void;
}

const FOLLOWERS: readonly Follower[] = [
  { reads: ['crew', 'jobs', 'timeEntries', 'kms'], follow: adoptFromFormerSlots },
  { reads: ['jobs', 'docs'], follow: putUsedOrderAway },
  { reads: ['jobs', 'docs', 'kms', 'savedAddrs', 'settings'], follow: settleRecentDays },
  { reads: ['jobs', 'docs', 'custs', 'todos', 'kms', 'settings'], follow: scheduleNotifSync },
];

/**
 * Draws again all that is on show, and lets follow what follows from these lists; without any, from all.
 * Nothing changes on the page where nothing differs. Other tabs are drawn when they open.
 */
export function bringUpToDate(changed?: ReadonlySet<ListName>): void {
  for (const { id, draw } of TABS) {
    if (isOpen(`s-${id}`, 'active')) guarded(`repaint ${id}`, draw);
  }
  for (const { on, draw } of VIEWS) {
    if (!on || isOpen(on, 'open')) guarded(`repaint ${on}`, draw);
  }
  for (const { reads, follow } of FOLLOWERS) {
    if (!changed || reads.some((name) => changed.has(name))) guarded('follow records', follow);
  }
}

let shownDay = '';

/** The window stays open for days: in the morning, today must not be yesterday on any screen. */
export function repaintNewDay(): void {
  const before = shownDay;
  shownDay = todayStr();
  if (before && before !== shownDay) bringUpToDate();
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
