/** The calls that lower rooms make upwards: each room's hooks are filled here, once, at start. */
import { empPhotoRefused, empPhotoUploaded } from '#crew-phone/phone-photos';
import { empOnPulled, empRender } from '#crew-phone/phone-shell';
import { phoneStoreHooks } from '#crew-phone/phone-store';
import { sessionHooks } from '#data/backend-client';
import { recordHooks } from '#data/records';
import { isEmployeeDevice, supervisorFeatureDenied } from '#data/roles';
import { settingsHooks } from '#data/settings-store';
import { storageHooks } from '#data/storage';
import { syncHooks } from '#data/sync';
import { uploadHooks } from '#data/uploads';
import { startInNewRole } from '#features/account/device-data';
import { followRole, postDataUI, suspendSession } from '#features/account/session-opening';
import { businessAnswered } from '#features/account/business-loading';
import { showLogin } from '#features/account/sign-in-screen';
import { coachSeenLoad } from '#features/coach/coach-progress';
import { crewOnLinked } from '#features/crew/crew-joining';
import { staysInDemo } from '#features/demo/demo-outside';
import { wayTo } from '#features/help/help-actions';
import { helpHooks } from '#features/help/help-session';
import { refreshJob } from '#features/jobs/job-detail';
import { openClicked } from '#features/notices/notice-clicks';
import { pushConnAdded } from '#features/notices/push-knock';
import { reminderHooks } from '#features/notices/reminder-sync';
import { crewPhotoHooks } from '#features/photos/photo-queue';
import { asItStands, noteDocLanded } from '#features/rail/manager-documents';
import { railConnectionHooks } from '#features/rail/rail-connections';
import { railLinkHooks } from '#features/rail/rail-links';
import { railPullHooks } from '#features/rail/rail-pull';
import { railPushHooks } from '#features/rail/rail-push';
import { _businessSettingsDenied, settingsScreenAllowed } from '#features/settings/settings-access';
import { renderSettingsBy } from '#features/settings/settings-section';
import { rosterAnswered } from '#features/team/people-section';
import { rosterHooks } from '#features/team/roster';
import { timerHooks } from '#features/timer/job-timer';
import { askAgain } from '#features/voice-commands/voice-ask-again';
import { _voiceProcess } from '#features/voice-commands/voice-intake';
import { repeatPickList } from '#features/voice-commands/voice-pick-list';
import { voiceHooks } from '#features/voice/voice-session';
import { startSpokenTake } from '#features/voice/wake-trigger';
import { wakeHooks } from '#features/voice/wake-word';
import { outsideHooks } from '#platform/outside-links';
import { toast } from '#ui/message-bar';
import type { ScreenId } from '#ui/screen-ids';
import { screenHooks } from '#ui/screens';
import { tabHooks } from '#ui/tabs';
import { expensesLost, pullApplied, rowsArrived } from './after-pull';
import { showTakenOver } from './other-windows';
import { bringUpToDate, drawTab, tabAllowed } from './views';

const SAVED_ONLINE = 'Device storage full — saved to cloud only';
const SAVED_NOWHERE = 'Device storage full and no signal — keep Kestravon open until you’re online';

export function fillHooks(): void {
  outsideHooks.closed = staysInDemo;
  storageHooks.full = () => toast(navigator.onLine ? SAVED_ONLINE : SAVED_NOWHERE);
  storageHooks.takenOver = () => void showTakenOver();
  sessionHooks.ended = showLogin;
  sessionHooks.renewed = followRole;
  sessionHooks.roleChanged = roleChanged;
  Object.assign(syncHooks, {
    rowsArrived,
    expensesLost,
    pullApplied,
    pullEnded,
  } satisfies typeof syncHooks);
  uploadHooks.ownerDrifted = suspendSession;
  recordHooks.changed = bringUpToDate;
  railLinkHooks.linked = crewOnLinked;
  railConnectionHooks.added = pushConnAdded;
  Object.assign(railPullHooks, {
    phoneSwept: empOnPulled,
    collected: refreshJob,
  } satisfies typeof railPullHooks);
  railPushHooks.documentDue = asItStands;
  railPushHooks.documentLanded = noteDocLanded;
  rosterHooks.answered = rosterAnswered;
  timerHooks.ticked = refreshJob;
  reminderHooks.clicked = openClicked;
  helpHooks.wayTo = wayTo;
  wakeHooks.heard = startSpokenTake;
  Object.assign(crewPhotoHooks, {
    uploaded: empPhotoUploaded,
    refused: empPhotoRefused,
  } satisfies typeof crewPhotoHooks);
  phoneStoreHooks.changed = empRender;
  settingsHooks.coachSeen = coachSeenLoad;
  settingsHooks.changed = renderSettingsBy;
  Object.assign(screenHooks, {
    allowed: screenAllowed,
    isCrewPhone: isEmployeeDevice,
  } satisfies typeof screenHooks);
  Object.assign(voiceHooks, {
    process: _voiceProcess,
    confirmAgain: askAgain,
    pickAgain: repeatPickList,
  } satisfies typeof voiceHooks);
  Object.assign(tabHooks, { allowed: tabAllowed, draw: drawTab } satisfies typeof tabHooks);
}

function pullEnded(): void {
  if (businessAnswered()) bringUpToDate();
  postDataUI();
}

/** What is on show offers what the person may do from now on. */
function roleChanged(): void {
  startInNewRole();
  bringUpToDate();
}

/** What is saved on these would never leave a supervisor's device. */
const NOT_FOR_SUPERVISORS: Partial<Record<ScreenId, string>> = {
  'm-exp': 'Expenses and kilometres',
  'm-photoscan': 'Receipt scanning',
  'm-receipts': 'Expenses and kilometres',
  'm-km': 'Kilometre logging',
  'm-todos': 'To-Dos',
  'm-todo': 'To-Dos',
};

function screenAllowed(id: ScreenId): boolean {
  const feature = NOT_FOR_SUPERVISORS[id];
  if (feature && supervisorFeatureDenied(feature)) return false;
  return settingsScreenAllowed(id) || !_businessSettingsDenied();
}
