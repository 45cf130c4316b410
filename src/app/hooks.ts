/** The calls that lower rooms make upwards: each room's hooks are filled here, once, at start. */
import { guarded } from '#core/guard';
import { sessionHooks } from '#data/backend-client';
import { lists } from '#data/lists';
import { isEmployeeDevice, supervisorFeatureDenied } from '#data/roles';
import { supRestricted } from '#data/session';
import { settingsHooks } from '#data/settings-store';
import { storageHooks } from '#data/storage';
import { syncHooks } from '#data/sync';
import { postDataUI, suspendSession } from '#features/account/session-opening';
import { showLogin } from '#features/account/sign-in-screen';
import { coachForTab, coachSeenLoad } from '#features/coach/coach-marks';
import { renderClients } from '#features/customers/customer-list';
import { renderDocs } from '#features/documents/doc-list';
import { scheduling } from '#features/documents/schedule-approved';
import { renderExp } from '#features/expenses/expenses';
import { renderInbox } from '#features/inbox/inbox';
import { viewJob } from '#features/jobs/job-detail';
import { renderJobs } from '#features/jobs/job-list';
import { unfinished } from '#features/jobs/unfinished-jobs';
import { renderIncome } from '#features/reports/income';
import { renderWeek, timeline } from '#features/schedule/schedule';
import { _businessSettingsDenied, settingsScreenAllowed } from '#features/settings/settings-access';
import { renderSettingsBy } from '#features/settings/settings-section';
import { _voiceAllowSleep, voiceRenderTtsPicker } from '#features/voice/voice-screen';
import { webVoiceNote } from '#features/voice/web-voice-note';
import { toast } from '#ui/message-bar';
import { screenHooks } from '#ui/screens';
import { tabHooks, type TabId } from '#ui/tabs';
import { pullApplied, rowsArrived } from './after-pull';
import { showTakenOver } from './page-notes';

const NEXT_JOB_DELAY_MS = 260;

export function fillHooks(): void {
  storageHooks.full = () => toast('Device storage full — saved to cloud only');
  storageHooks.takenOver = showTakenOver;
  sessionHooks.ended = showLogin;
  Object.assign(syncHooks, {
    rowsArrived,
    pullApplied,
    pullEnded: postDataUI,
    ownerDrifted: suspendSession,
  } satisfies typeof syncHooks);
  settingsHooks.coachSeen = coachSeenLoad;
  settingsHooks.changed = renderSettingsBy;
  Object.assign(screenHooks, {
    allowed: screenAllowed,
    opened: screenOpened,
    closed: screenClosed,
    isCrewPhone: isEmployeeDevice,
  } satisfies typeof screenHooks);
  Object.assign(tabHooks, { allowed: tabAllowed, draw: drawTab } satisfies typeof tabHooks);
}

function screenAllowed(id: string): boolean {
  return settingsScreenAllowed(id) || !_businessSettingsDenied();
}

function screenOpened(id: string): void {
  if (id !== 'm-voice') return;
  guarded('voice note', webVoiceNote);
  guarded('voice picker', voiceRenderTtsPicker);
}

function screenClosed(id: string): void {
  switch (id) {
    case 'm-job':
      // The link lives with the form: a job saved later must not be tied to the quote.
      scheduling._scheduleFromDocId = null;
      break;
    case 'm-voice':
      _voiceAllowSleep();
      break;
    case 'm-jobd':
      openNextUnfinished();
      break;
  }
}

function openNextUnfinished(): void {
  const next = unfinished._unfinishedQueue.shift();
  if (next === undefined) return;
  setTimeout(() => {
    if (lists.jobs.some((job) => job.id === next)) viewJob(next);
  }, NEXT_JOB_DELAY_MS);
}

/** Behind the hidden buttons: tabs also change by voice, coach marks and links. */
function tabAllowed(id: TabId): boolean {
  if (id === 'income' && supRestricted()) {
    toast('Income is only visible to the business owner');
    return false;
  }
  return id !== 'exp' || !supervisorFeatureDenied('Expenses and kilometres');
}

function drawTab(id: TabId): void {
  switch (id) {
    case 'week':
      timeline._tlScrollPending = true;
      renderWeek();
      break;
    case 'jobs':
      renderJobs();
      break;
    case 'docs':
      renderDocs();
      break;
    case 'clients':
      renderClients();
      break;
    case 'inbox':
      renderInbox();
      break;
    case 'income':
      renderIncome();
      break;
    case 'exp':
      renderExp();
      break;
  }
  guarded('tab hints', () => coachForTab(id));
}
