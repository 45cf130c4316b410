import { guarded } from '#core/guard';
import { counted } from '#core/text';
import { _isDemoMode, setSyncEnabled } from '#data/mode';
import { unsentCount } from '#data/outbox';
import {
  AUTH_KEY,
  dataOwner,
  OWNER_TAG_KEY,
  ownerTag,
  SB_SESSION,
  setSession,
} from '#data/session';
import { removeKey } from '#data/storage';
import { drainOutbox } from '#data/uploads';
import { leaveDemo } from '#features/demo/demo-mode';
import { photosLeftHere } from '#features/photos/photo-queue';
import { desktopNotifyReset } from '#services/notifications';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { endServerSession } from './auth-service';
import { wipeBusiness } from './device-data';
import { showLogin } from './sign-in-screen';

const SEND_LIMIT_MS = 4000;

interface LogOutOptions {
  /** The account is gone for good: there is nothing to ask and nothing to save. */
  unasked?: boolean;
}

/** Ends the session and takes the business's data off the device. */
export async function authLogout({ unasked = false }: LogOutOptions = {}): Promise<void> {
  if (_isDemoMode) leaveDemo();
  else if (unasked || (await mayLogOut())) clearDevice();
  else return;
  showLogin();
}

/** Changes that haven't gone up would be gone: they are sent first, and what remains is asked about. */
async function mayLogOut(): Promise<boolean> {
  if (!(await ask('Log out of Kestravon?', { yes: 'Log out' }))) return false;
  const owner = dataOwner();
  if (!owner || unsentCount(owner) === 0) return mayLeavePhotos();
  toast('Sending your last changes…');
  const unsent = await drainOutbox(SEND_LIMIT_MS);
  if (unsent === 0) return mayLeavePhotos();
  const changes = `${counted(unsent, 'change')} ${unsent === 1 ? 'hasn’t' : 'haven’t'}`;
  return ask(`${changes} reached the cloud yet and would be lost for good.`, {
    yes: 'Log out anyway',
    no: 'Stay logged in',
    danger: true,
  });
}

/** They outlast the logout, but a device can be lost or sold. */
async function mayLeavePhotos(): Promise<boolean> {
  const left = await photosLeftHere(SEND_LIMIT_MS).catch(() => 0);
  if (!left) return true;
  const photos = `${counted(left, 'photo')} ${left === 1 ? 'hasn’t' : 'haven’t'} been uploaded`;
  const rest = `${left === 1 ? 'It stays' : 'They stay'} on this device until you log in here again.`;
  return ask(`${photos} yet. ${rest}`, { yes: 'Log out', no: 'Stay logged in' });
}

function clearDevice(): void {
  setSyncEnabled(true);
  if (SB_SESSION) endServerSession(SB_SESSION.access_token);
  // Kept per owner, so it must go while the session still names one.
  guarded('desktop notices', desktopNotifyReset);
  const owner = dataOwner();
  setSession(null);
  removeKey(AUTH_KEY);
  document.documentElement.classList.remove('is-sup');
  wipeBusiness([owner, ownerTag()]);
  removeKey(OWNER_TAG_KEY);
}
