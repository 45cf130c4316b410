import { guarded } from '#core/guard';
import { counted, parseObject, spaced } from '#core/text';
import { sbRefreshToken } from '#data/backend-client';
import { _isDemoMode, setSyncEnabled } from '#data/mode';
import { _outbox, clearSent, unsentCount } from '#data/outbox';
import { isEmployeeDevice, isSupervised } from '#data/roles';
import {
  AUTH_KEY,
  dataOwner,
  LAST_EMAIL_KEY,
  OWNER_TAG_KEY,
  ownerTag,
  SB_SESSION,
  type Session,
  setSession,
  supRestricted,
} from '#data/session';
import { readText, removeKey, writeText } from '#data/storage';
import { pullOnce, sbPullAll } from '#data/sync';
import { coachProgressInit } from '#features/coach/coach-progress';
import { empEnter } from '#crew-phone/phone-shell';
import { updateNotif } from '#features/notices/bell';
import { flushPhotoQueue } from '#features/photos/photo-queue';
import { geoBackfill } from '#features/places/geocoding';
import { savedAddressMigrate } from '#features/places/saved-address-checks';
import { renderWeek } from '#features/schedule/schedule';
import {
  type Invitation,
  invitationFrom,
  joinBusiness,
  peopleCheckInvite,
} from '#features/team/team-invitation';
import { timerTickStart } from '#features/timer/job-timer';
import { checkTimerOverrun } from '#features/timer/timer-overrun';
import { checkOdometerPrompt } from '#features/travel/odometer';
import { ask, tell } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { element } from '#ui/paint';
import { _screenStack, closeScreen, screenHooks } from '#ui/screens';
import { show, tabHooks, type TabId } from '#ui/tabs';
import { wipeBusiness } from './device-data';
import { hideLogin, showLogin } from './sign-in-screen';

/** The first-data steps have run for the current login. */
let _postUIDone = false;

/**
 * The Schedule as the device holds it, for somebody who is signed in: a picture to look at while the
 * rest of the records is read.
 */
export function showFirstPicture(): void {
  if (guarded('crew phone', isEmployeeDevice)) return;
  setSession(storedSession());
  if (!holdsItsBusiness()) return;
  markRole();
  guarded('schedule', renderWeek);
}

/** The styles hide what a supervisor isn't allowed to see. */
function markRole(): void {
  document.documentElement.classList.toggle('is-sup', supRestricted());
}

/** Decides what this device is: a crew phone, signed in, or signed out. */
export async function initAuth(): Promise<void> {
  if (guarded('crew phone', isEmployeeDevice)) {
    setSession(null);
    empEnter(false);
    return;
  }
  setSession(storedSession());
  const renewed = SB_SESSION?.refresh_token ? sbRefreshToken() : Promise.resolve(false);
  if (holdsItsBusiness()) {
    openBusiness(false);
    void workWhenRenewed(renewed);
    return;
  }
  await renewed;
  if (SB_SESSION) await showApp();
  else showLogin();
}

/**
 * Two refreshes with one token would end the session, so this one is settled before the first pull.
 * Without signal the session is still there, and the app works with what the device holds.
 */
async function workWhenRenewed(renewed: Promise<boolean>): Promise<void> {
  await renewed;
  if (!SB_SESSION) return;
  if (holdsItsBusiness()) startWork(false);
  else await showApp();
}

/** Whether the device holds the business that the session works on. */
function holdsItsBusiness(): boolean {
  const owner = dataOwner();
  return owner !== null && owner === ownerTag();
}

function storedSession(): Session | null {
  const stored = parseObject(readText(AUTH_KEY));
  return typeof stored?.access_token === 'string' ? (stored as unknown as Session) : null;
}

/** Opens the business app for the current session, unless it would cost somebody their data. */
export async function showApp(): Promise<void> {
  const owner = dataOwner();
  if (!owner) {
    toast('Couldn’t confirm whose data this device holds — not opening. Try again.');
    suspendSession();
    return;
  }
  const previous = ownerTag();
  const switching = owner !== previous;
  if (switching) {
    if (!(await mayReplace(owner, previous))) return;
    wipeBusiness([owner, previous]);
    writeText(OWNER_TAG_KEY, owner);
  }
  openBusiness(switching);
  startWork(switching);
}

function openBusiness(switching: boolean): void {
  hideLogin();
  for (const id of ['demo-banner', 'demo-reset-btn']) {
    document.getElementById(id)?.toggleAttribute('hidden', true);
  }
  setSyncEnabled(true);
  guarded('coach marks', coachProgressInit);
  markRole();
  paintFirst(switching);
  _postUIDone = false;
}

/** Everything that asks the backend: it needs a token that is still good. */
function startWork(switching: boolean): void {
  if (switching) void loadBusiness();
  else sbPullAll();
  guarded('invitations', peopleCheckInvite);
  setTimeout(postDataUI, 4000);
  guarded('saved addresses', savedAddressMigrate);
  guarded('job coordinates', geoBackfill);
}

/**
 * The session has been renewed, perhaps with another role: tabs come, and what is refused closes. Also
 * the address may have changed that the person logs in with.
 */
export function followRole(): void {
  const email = SB_SESSION?.user?.email;
  if (email) writeText(LAST_EMAIL_KEY, email);
  // Whoever has lost their access owns a business of their own, not this one.
  if (!holdsItsBusiness()) return;
  markRole();
  const open = document.querySelector('.sc.active')?.id.replace('s-', '');
  if (open && !tabHooks.allowed(open as TabId)) show('week');
  const refused = _screenStack.filter((screen) => !screenHooks.allowed(screen));
  for (const screen of refused) closeScreen(screen);
}

/** Back to the sign-in screen, with the device as it was: nothing may work for this session. */
export function suspendSession(): void {
  setSession(null);
  showLogin();
}

/**
 * Whether another business's data on the device may give way. Changes that never went up exist
 * nowhere else, so only a clear yes discards them: their owner may have no way back in.
 */
async function mayReplace(owner: string, previous: string | null): Promise<boolean> {
  const unsent = unsentCount(owner) + (previous ? unsentCount(previous) : 0);
  if (unsent === 0) return true;
  const session = SB_SESSION;
  const changes = counted(unsent, 'unsent change');
  const account = readText(LAST_EMAIL_KEY) || 'the previous account';
  const isSameLogin = account === session?.user?.email;
  const invitation = isSameLogin && previous ? await invitationFrom(previous) : undefined;
  suspendSession();
  if (invitation && (await returns(invitation, session))) return false;
  let question = `Discard the ${changes} of ${account} and open this account? Only do this if you can’t log back into the previous one: discarded changes can’t be brought back.`;
  if (isSameLogin) {
    // The same login works on another business now: logging in again would change nothing.
    question = `This device has ${changes} for a business that you no longer have access to. Only its owner can let you in again to send them. Discard them and open your account?`;
  } else {
    await tell(
      `This device has ${changes} from ${account}. Log back into that account with signal so they sync — switching now would lose them.`,
    );
  }
  const discard = await ask(question, { yes: 'Discard and open', no: 'Keep them', danger: true });
  if (discard) setSession(session);
  // Else every start would open with this session and ask again.
  else removeKey(AUTH_KEY);
  return discard;
}

/**
 * Lets somebody back into the business that the device holds, who may come with another role: what they
 * can't send any more would wait for ever. False when they'd rather not.
 */
async function returns(invitation: Invitation, session: Session | null): Promise<boolean> {
  const { owner_uid: owner, owner_email, role } = invitation;
  const lost = _outbox(owner).filter(
    ({ type, recordId }) => role !== 'office' && !isSupervised(type, recordId),
  );
  const sent = unsentCount(owner) - lost.length;
  const offer = spaced(
    `${owner_email} has invited you to their business again.`,
    sent > 0 && `Accept to send the ${counted(sent, 'unsent change')} that this device has for it.`,
    lost.length > 0 &&
      `${counted(lost.length, 'unsent change')} that a supervisor can’t send will be discarded if you accept.`,
  );
  if (!(await ask(offer, { yes: 'Accept', no: 'Not now' }))) return false;
  setSession(session);
  if (!(await joinBusiness(owner, () => clearSent(owner, lost)))) suspendSession();
  return true;
}

function paintFirst(switching: boolean): void {
  // Other tabs may still show what the last person was allowed to see; each is drawn anew on opening.
  if (switching || supRestricted()) show('week');
  else guarded('schedule', renderWeek);
  guarded('bell', updateNotif);
}

/** The first pull on a device that holds nothing yet: until it ends there is nothing else to see. */
async function loadBusiness(): Promise<void> {
  const indicator = element('ptr').classList;
  indicator.add('show');
  const loaded = await pullOnce();
  indicator.remove('show');
  if (!loaded && SB_SESSION) toast('Couldn’t load your business yet — Kestravon keeps trying');
}

/** What waits for the first data of a login: runs when the first pull ends, or 4 s after opening. */
export function postDataUI(): void {
  if (_postUIDone || _isDemoMode || !SB_SESSION) return;
  _postUIDone = true;
  // Those that an earlier login of this business has left on the device.
  guarded('photos', flushPhotoQueue);
  setTimeout(() => guarded('odometer', checkOdometerPrompt), 1500);
  guarded('timer display', timerTickStart);
  setTimeout(() => guarded('timer overrun', checkTimerOverrun), 2600);
}
