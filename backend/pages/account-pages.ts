/*
 * Serves the pages behind mailed links, where somebody types a password to confirm, move, reset or
 * take back an account. Opening a link only looks it up and shows a form. Posting the form looks
 * it up again, checks the password by the link's aim and runs that aim's action, which spends the
 * link in the same transaction as its changes to the account. Mails go out only after that
 * transaction has succeeded. A link that can't be found or spent leads to one common page.
 */
import { type Markup, markup } from '#core/markup';
import { SHORTEST_PASSWORD } from '#core/passwords';
import { callerAddress } from '../auth/caller-address';
import { changeAddress, endAccessSince, keepAddress } from '../auth/former-addresses';
import {
  type Aim,
  findLink,
  mailFarewell,
  mailWayBack,
  type MailedLink,
  spendLink,
} from '../auth/one-time-links';
import { hashPassword, isPassword, knowsPassword, TOO_MANY_GUESSES } from '../auth/passwords';
import { awaitsConfirmation } from '../auth/people';
import { endOtherSessions } from '../auth/sessions';
import type { Backend } from '../backend';
import type { Query } from '../database/database';
import { isTaken } from '../database/database-error';
import { sitePage } from './site-page';

/**
 * The title, ask and button make up the form; done and next make up the page after success.
 */
const TEXTS: Record<
  Aim,
  { title: string; ask?: Markup; button: string; done: string; next: string }
> = {
  confirm: {
    title: 'Confirm your email address',
    ask: markup`<p>Type the password for your new Kestravon account.</p>`,
    button: 'Confirm',
    done: 'Email address confirmed',
    next: 'Go back to Kestravon and log in with the password that you’ve just typed.',
  },
  move: {
    title: 'Confirm your new email address',
    ask: markup`<p>
        Type your Kestravon password to log in with this address from now on. For 14 days, whoever reads mail
        at your old address can take the account back.
      </p>
      <p class="notice gold">
        Haven’t just asked for this in Kestravon yourself? Then close this page. An invitation to a business
        doesn’t need it.
      </p>`,
    button: 'Confirm',
    done: 'Email address confirmed',
    next: 'From now on, log in to Kestravon with your new address.',
  },
  reset: {
    title: 'Choose a new password',
    button: 'Change password',
    done: 'Password changed',
    next: 'Log in to Kestravon with your new password. Every device has to log in again.',
  },
  return: {
    title: 'Take your account back',
    ask: markup`<p>
        Choose a new password to log in to your Kestravon account with this address again. Every device is
        logged out, and whoever has joined your team since the account was moved has to be invited again.
      </p>
      <p class="notice gold">
        Have you moved the account yourself, or did somebody have this mailbox before you? Then close this
        page.
      </p>`,
    button: 'Take account back',
    done: 'The account is yours again',
    next: 'Log in to Kestravon with this address and your new password. Then look through your settings: somebody may have changed your bank details or your team.',
  },
};

/** False for a link that somebody else has followed meanwhile. */
const FOLLOW: Record<
  Aim,
  (backend: Backend, link: MailedLink, password: string) => Promise<boolean>
> = {
  confirm: openAccount,
  reset: openAccount,
  move: moveAccount,
  return: takeAccountBack,
};

/** Where the links in mails lead. Programs that look at mail open them, too: that changes nothing. */
export async function linkPage(backend: Backend, request: Request): Promise<Response> {
  const link = await findLink(backend.database.query, tokenOf(request));
  return link ? passwordForm(link) : deadLink();
}

/**
 * Whoever follows a link types a password. Somebody else may have made the account with this address or
 * asked for the mail, so nothing that was chosen before counts.
 */
export async function followLink(backend: Backend, request: Request): Promise<Response> {
  // Looked up afresh, since the link may have been used or have expired while the form stood open.
  const link = await findLink(backend.database.query, tokenOf(request));
  if (!link) return deadLink();
  const form = new URLSearchParams(await request.text());
  const password = form.get('password') ?? '';
  // Only a move asks for the password that the account has now; the other aims set the one typed
  // here. An empty string means no objection.
  const error =
    link.aim === 'move'
      ? await objectionToOld(backend, link, password, callerAddress(backend, request))
      : await objectionToNew(link, password, form);
  if (error) {
    // Only a hash of the typed password goes back into the page, so that the next post can tell
    // whether the same one was typed again.
    const typed = link.aim === 'confirm' ? await hashPassword(password) : '';
    return passwordForm(link, error, typed);
  }
  // The link was only looked up so far. Of two posts at once, the one that can't spend it any more
  // ends here.
  if (!(await FOLLOW[link.aim](backend, link, password))) return deadLink();
  const { done, next } = TEXTS[link.aim];
  return sitePage(done, markup`<p>${next}</p>`);
}

async function objectionToOld(
  backend: Backend,
  { person }: MailedLink,
  password: string,
  caller: string,
): Promise<string> {
  const isRight = await knowsPassword(backend, person.email, person, password, caller);
  // Null has to be told apart from false first, or a caller who has run out of guesses would read
  // that the password is wrong.
  if (isRight === null) return TOO_MANY_GUESSES;
  return isRight ? '' : 'That’s not the password of this account.';
}

/**
 * A new password is typed twice. On a new account's page that takes a second form, which brings the hash of
 * what was typed in the first one, and the password from sign-up is enough once.
 */
async function objectionToNew(
  { aim, person }: MailedLink,
  password: string,
  form: URLSearchParams,
): Promise<string> {
  // Comes before the comparisons, so a password that is too short is turned down even when it's
  // typed twice.
  if (password.length < SHORTEST_PASSWORD) {
    return `Password must be at least ${SHORTEST_PASSWORD} characters.`;
  }
  // A form without the repeated field gives null, which equals no string, so it counts as a
  // mismatch.
  if (aim !== 'confirm') return password === form.get('repeated') ? '' : 'Passwords do not match.';
  // A password other than the one from sign-up fails on the first post and comes back as a hash.
  // Typed again, it matches that hash and is accepted; a third, different one fails and replaces
  // the hash.
  for (const known of [person.encrypted_password, form.get('typed') ?? '']) {
    if (await isPassword(password, known)) return '';
  }
  return 'That’s not the password from sign-up. To use it from now on, type it once more.';
}

/** The account belongs to whoever reads its mail, with the password that they have typed. */
async function openAccount(backend: Backend, link: MailedLink, password: string): Promise<boolean> {
  // Hashed before the transaction opens, so that it isn't held open for this work.
  const hash = await hashPassword(password);
  return backend.database.transaction(async (query) => {
    if (!(await spendLink(query, link))) return false;
    await renewPassword(backend, query, link, hash);
    return true;
  });
}

/**
 * Runs on the caller's query, so the password changes only together with the spending of the link.
 * The address counts as confirmed for each aim that comes here, because the link was mailed to it.
 * Guesses are forgotten under the link's address, since person.email may still be the one that the
 * account is leaving.
 */
async function renewPassword(
  { guesses }: Backend,
  query: Query,
  { person, address }: MailedLink,
  hash: string,
): Promise<void> {
  await query(
    'update auth.users set encrypted_password = $2, email_confirmed_at = now() where id = $1',
    [person.id, hash],
  );
  await endOtherSessions(query, person.id);
  guesses.forget(address);
}

async function takeAccountBack(
  backend: Backend,
  link: MailedLink,
  password: string,
): Promise<boolean> {
  const hash = await hashPassword(password);
  const isBack = await backend.database.transaction(async (query) => {
    await endAccessSince(query, link);
    if (!(await spendLink(query, link))) return false;
    await changeAddress(query, link);
    await renewPassword(backend, query, link, hash);
    return true;
  });
  if (!isBack) return false;
  // The person was read before the change, so this is the address that the account has just left.
  await mailFarewell(backend, link.person.email);
  // Whoever was in the business still knows how it speaks to its crew.
  await backend.departures.ofMember(link.person.id);
  return true;
}

/**
 * Takes no password, unlike the other actions: objectionToOld has already checked it, and it stays
 * as it is.
 */
async function moveAccount(backend: Backend, link: MailedLink): Promise<boolean> {
  const { person } = link;
  // Set inside the transaction and read after it, to choose which mail goes to the old address.
  let isBack = false;
  const moving = backend.database.transaction(async (query) => {
    if (!(await spendLink(query, link))) return false;
    isBack = await changeAddress(query, link);
    // One that was mistyped at sign-up is a stranger's.
    if (!isBack && !awaitsConfirmation(backend, person)) await keepAddress(query, person);
    return true;
  });
  // Caught outside the transaction, so that the error ends it first and nothing is half done. A
  // taken address then shows the same page as a dead link; any other failure goes on to the
  // caller.
  const isMoved = await moving.catch((failure: unknown) => {
    // Somebody else has taken the address since the mail went out.
    if (isTaken(failure)) return false;
    throw failure;
  });
  if (isMoved) await (isBack ? mailFarewell : mailWayBack)(backend, person.email);
  return isMoved;
}

function tokenOf(request: Request): string {
  return new URL(request.url).searchParams.get('token') ?? '';
}

/** Without an action the form goes to the page's own address, which has the token. */
function passwordForm({ aim, address }: MailedLink, error = '', typed = ''): Response {
  const { title, ask, button } = TEXTS[aim];
  // Confirming and moving ask for a password that exists already, so they show one field and let
  // password managers fill it in. The second field appears for just the aims whose repeated
  // password objectionToNew compares.
  const isNew = aim === 'reset' || aim === 'return';
  const kind = isNew ? 'new-password' : 'current-password';
  return sitePage(
    title,
    markup`<p class="soft">${address}</p>
      ${ask}
      <form method="post">
        ${typed ? markup`<input type="hidden" name="typed" value="${typed}" />` : ''}
        <label>
          ${isNew ? 'New password' : 'Password'}
          <input type="password" name="password" autocomplete="${kind}" required autofocus />
        </label>
        ${
          isNew
            ? markup`<label>
                Confirm password
                <input type="password" name="repeated" autocomplete="new-password" required />
              </label>`
            : ''
        }
        ${error ? markup`<p class="error" role="alert">${error}</p>` : ''}
        <button>${button}</button>
      </form>`,
    error ? 400 : 200,
  );
}

/**
 * Also shown when a new address was taken meanwhile; the page doesn't say which case it was.
 */
function deadLink(): Response {
  return sitePage(
    'This link no longer works',
    markup`<p>It has expired, or was already used, or its account has been deleted.</p>
      <p>
        Try to log in to Kestravon. If that doesn’t work, choose “Forgot your password?” there to get a new
        link. If no mail comes, there’s no account with your address: sign up again.
      </p>`,
    400,
  );
}
