/** Ending an account for good, on the backend and on this device. */
import { parseObject } from '#core/text';
import { wait } from '#core/waits';
import { efFetch, sbFetch } from '#data/backend-client';
import { isSupervisorDevice, LAST_EMAIL_KEY, SB_SESSION, sbUser } from '#data/session';
import { removeKey, storedKeys } from '#data/storage';
import { drainOutbox } from '#data/uploads';
import { _pqGet, removeItem, waitingIds } from '#features/photos/photo-database';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { control, element, html, paint, type TemplateResult } from '#ui/paint';
import { authLogout } from './log-out';
import { accountForm, showAccountForm } from './login-forms';

/** What somebody types who means it. */
const WORD = 'DELETE';
/** A business of many years takes its time. */
const ANSWER_LIMIT_MS = 120_000;
const SEND_LIMIT_MS = 4000;
/** How long to wait before asking what became of a request whose answer was lost. */
const ASK_AFTER_MS = [1000, 3000, 8000];

const NOT_DELETED = 'Connection error. Your account was not deleted.';

export function deletionBlock(): TemplateResult {
  return html`<button type="button" class="btn danger" @click=${showDeleteAccount}>
      Delete Account
    </button>
    ${accountForm({
      screen: 'm-set-account',
      form: 'delete',
      submit: submitDeleteAccount,
      button: html`<span id="account-delete-button"></span>`,
      fields: html`<h3>Permanently delete your account</h3>
        <p id="account-delete-warning"></p>
        <label class="field">
          <span class="label">Type ${WORD} to confirm</span>
          <input
            id="account-delete-word"
            autocomplete="off"
            autocapitalize="characters"
            placeholder=${WORD}
            @input=${onDeleteConfirmInput}
          />
        </label>`,
    })}`;
}

function showDeleteAccount(): void {
  paint('account-delete-button', 'Delete Forever');
  paint(
    'account-delete-warning',
    isSupervisorDevice()
      ? 'Your login is deleted permanently. This can’t be undone. The business that you work in stays as it is.'
      : 'Your account and all its data — jobs, quotes, invoices, customers, expenses, KM logs and photos — are deleted permanently. This can’t be undone, and it isn’t a temporary deactivation.',
  );
  showAccountForm('m-set-account', 'delete');
  onDeleteConfirmInput();
}

function onDeleteConfirmInput(): void {
  element('account-delete-button').closest('button')!.disabled = !isConfirmed();
}

function isConfirmed(): boolean {
  return control('account-delete-word').value.trim().toUpperCase() === WORD;
}

async function submitDeleteAccount(): Promise<void> {
  const person = sbUser();
  if (!isConfirmed()) toast(`Type ${WORD} to confirm`);
  else if (!person || !SB_SESSION) toast('Not logged in');
  else {
    paint('account-delete-button', 'Deleting…');
    const failure = (await whatWouldBeMissing()) || (await deleteOnBackend());
    paint('account-delete-button', 'Delete Forever');
    if (!failure) await eraseDevice(person);
    toast(failure || 'Your account has been deleted');
  }
}

/** A team member's last changes belong to the business, and nobody else could send them. */
async function whatWouldBeMissing(): Promise<string> {
  const isLost = isSupervisorDevice() && (await drainOutbox(SEND_LIMIT_MS)) > 0;
  return isLost ? 'Your last changes haven’t reached the business yet — try again online' : '';
}

/** Why the account isn't deleted; '' when it is. */
async function deleteOnBackend(): Promise<string> {
  // Nothing leaves such a device: there's no answer that could have been lost.
  if (!navigator.onLine) return NOT_DELETED;
  try {
    const response = await efFetch('delete-account', {}, AbortSignal.timeout(ANSWER_LIMIT_MS));
    const reply = parseObject(await response.text());
    if (reply?.deleted === true && response.ok) return '';
    if (reply) return String(reply.error || 'Could not delete account. Please try again.');
  } catch {
    // Lost on its way there or on its way back.
  }
  return whatBecameOfIt();
}

async function whatBecameOfIt(): Promise<string> {
  for (const pause of ASK_AFTER_MS) {
    await wait(pause);
    const exists = await accountExists().catch(() => null);
    if (exists !== null) return exists ? NOT_DELETED : '';
  }
  return 'Connection error. Your account may be deleted already — try again when you’re online.';
}

/** Null when what answered wasn't the auth service. */
async function accountExists(): Promise<boolean | null> {
  const response = await sbFetch(`${SETTINGS.SB_URL}/auth/v1/user`);
  const reply = parseObject(await response.text());
  if (response.ok && reply?.id) return true;
  return response.status === 403 && reply?.msg ? false : null;
}

/** Logging out leaves what belongs to the person or waits for their return. */
async function eraseDevice(person: string): Promise<void> {
  removeKey(LAST_EMAIL_KEY);
  await authLogout({ unasked: true });
  for (const key of storedKeys()) if (key.includes(person)) removeKey(key);
  await erasePhotos(person).catch((failure: unknown) => console.warn('[ACCOUNT]', failure));
}

/** Those that still waited for their upload. */
async function erasePhotos(owner: string): Promise<void> {
  for (const id of await waitingIds()) {
    if ((await _pqGet(id))?.owner === owner) await removeItem(id);
  }
}
