import { guarded } from '#core/guard';
import { sbRefreshToken } from '#data/backend-client';
import { _isDemoMode } from '#data/mode';
import { resendSilent } from '#data/patient-request';
import { SB_SESSION } from '#data/session';
import { sbPullAll } from '#data/sync';
import { flushOutbox } from '#data/uploads';
import { coachBackOnline } from '#features/coach/coach-progress';
import { pollApprovals } from '#features/documents/approvals';
import { flushPendingApprovals } from '#features/documents/customer-links';
import { pollStripePayments } from '#features/payments/card-payments';
import { pollInboxEmails } from '#features/inbox/forwarded-orders';
import { ensureHandle } from '#features/inbox/forwarding-address';
import { pushInit, pushResumeSync } from '#features/notices/push-knock';
import { initNotifications } from '#features/notices/reminder-sync';
import { flushPhotoQueue } from '#features/photos/photo-queue';
import { railPull } from '#features/rail/rail-pull';
import { railInit } from '#features/rail/rail-start';
import { peopleBootRoster } from '#features/team/roster';
import { timerTick } from '#features/timer/job-timer';
import { checkTimerOverrun } from '#features/timer/timer-overrun';
import { checkOdometerPrompt, odometer } from '#features/travel/odometer';
import { measureUnmet } from '#features/travel/trip-distances';
import { repaintNewDay } from './views';

/** What keeps a running app in step with the backend. Each call knows itself when to do nothing. */

const START_DELAY_MS = 5000;
const PERIOD_MS = 30_000;
const PHOTO_DELAY_MS = 3000;
const AWAY_MS = 120_000;

export function startBackgroundCycle(): void {
  setTimeout(startBlock, START_DELAY_MS);
  watchForReturn();
}

function startBlock(): void {
  sbPullAll();
  poll();
  guarded('e-mail handle', ensureHandle);
  guarded('notifications', initNotifications);
  guarded('rail', railInit);
  guarded('team roster', peopleBootRoster);
  guarded('push', pushInit);

  setInterval(poll, PERIOD_MS);
  // The first call notes which day is on show: a closed laptop may sleep through midnight.
  guarded('new day', repaintNewDay);
  setInterval(() => guarded('new day', repaintNewDay), PERIOD_MS);
  setInterval(() => {
    if (document.visibilityState === 'visible') sbPullAll();
  }, PERIOD_MS);
  // By then the first pull has had time to settle.
  setTimeout(() => guarded('photos', flushPhotoQueue), PHOTO_DELAY_MS);
}

/** Asks whether customers approved or paid, and for forwarded e-mail. */
export function poll(): void {
  guarded('approvals', pollApprovals);
  guarded('card payments', pollStripePayments);
  guarded('inbox', pollInboxEmails);
}

/**
 * How soon after the last return each sign of one counts again. The desktop window never becomes
 * invisible to the page, so there the focus tells; people change windows far too often for more.
 */
const SETTLED_MS = { visible: 1000, online: 1000, focus: PERIOD_MS };
let lastReturn = 0;

function watchForReturn(): void {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') odometer._odoHiddenAt = Date.now();
    else comeBack('visible');
  });
  window.addEventListener('focus', () => comeBack('focus'));
  window.addEventListener('online', () => {
    comeBack('online');
    guarded('hints', coachBackOnline);
  });
}

function comeBack(sign: keyof typeof SETTLED_MS): void {
  if (document.visibilityState !== 'visible' || _isDemoMode) return;
  if (Date.now() - lastReturn < SETTLED_MS[sign]) return;
  lastReturn = Date.now();
  void resume();
}

async function resume(): Promise<void> {
  guarded('photos', flushPhotoQueue);
  const hiddenAt = odometer._odoHiddenAt;
  odometer._odoHiddenAt = 0;
  // On a crew phone and at the sign-in screen nobody can answer for the business.
  if (SB_SESSION) {
    if (hiddenAt && Date.now() - hiddenAt >= AWAY_MS) guarded('odometer', checkOdometerPrompt);
    guarded('timer display', timerTick);
    guarded('timer overrun', checkTimerOverrun);
    guarded('road distances', measureUnmet);
  }
  // The rail has its own tokens: a dead session doesn't stop it.
  guarded('rail', railPull);

  resendSilent();
  await sbRefreshToken();
  // What was queued on the device goes up before the merge.
  void flushOutbox();
  guarded('approval links', flushPendingApprovals);
  sbPullAll();
  poll();
  guarded('push', pushResumeSync);
}
