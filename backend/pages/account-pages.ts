import { type Markup, markup } from '#core/markup';
import { SHORTEST_PASSWORD } from '#core/passwords';
import { callerAddress } from '../auth/caller-address';
import { type Aim, findLink, type MailedLink, spendLink } from '../auth/one-time-links';
import { hashPassword, isPassword, knowsPassword, TOO_MANY_GUESSES } from '../auth/passwords';
import { endOtherSessions } from '../auth/sessions';
import type { Backend } from '../backend';
import { isTaken } from '../database/database-error';
import { sitePage } from './site-page';

const TEXTS: Record<Aim, { title: string; ask?: Markup; done: string; next: string }> = {
  confirm: {
    title: 'Confirm your email address',
    ask: markup`<p>Type the password for your new Kestravon account.</p>`,
    done: 'Email address confirmed',
    next: 'Go back to Kestravon and log in with the password that you’ve just typed.',
  },
  move: {
    title: 'Confirm your new email address',
    ask: markup`<p>Type your Kestravon password to log in with this address from now on.</p>
      <p class="notice gold">
        Haven’t just asked for this in Kestravon yourself? Then close this page. An invitation to a business
        doesn’t need it.
      </p>`,
    done: 'Email address confirmed',
    next: 'From now on, log in to Kestravon with your new address.',
  },
  reset: {
    title: 'Choose a new password',
    done: 'Password changed',
    next: 'Log in to Kestravon with your new password. Every device has to log in again.',
  },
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
  const link = await findLink(backend.database.query, tokenOf(request));
  if (!link) return deadLink();
  const form = new URLSearchParams(await request.text());
  const password = form.get('password') ?? '';
  const isMove = link.aim === 'move';
  const error = isMove
    ? await objectionToOld(backend, link, password, callerAddress(backend, request))
    : await objectionToNew(link, password, form);
  if (error) {
    const typed = link.aim === 'confirm' ? await hashPassword(password) : '';
    return passwordForm(link, error, typed);
  }
  const followed = await (isMove
    ? moveAccount(backend, link)
    : openAccount(backend, link, password));
  if (!followed) return deadLink();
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
  if (password.length < SHORTEST_PASSWORD) {
    return `Password must be at least ${SHORTEST_PASSWORD} characters.`;
  }
  if (aim === 'reset') return password === form.get('repeated') ? '' : 'Passwords do not match.';
  for (const known of [person.encrypted_password, form.get('typed') ?? '']) {
    if (await isPassword(password, known)) return '';
  }
  return 'That’s not the password from sign-up. To use it from now on, type it once more.';
}

/** The account belongs to whoever reads its mail, with the password that they have typed. */
async function openAccount(backend: Backend, link: MailedLink, password: string): Promise<boolean> {
  const { id, email } = link.person;
  const hash = await hashPassword(password);
  return backend.database.transaction(async (query) => {
    if (!(await spendLink(query, link))) return false;
    await query(
      'update auth.users set encrypted_password = $2, email_confirmed_at = now() where id = $1',
      [id, hash],
    );
    await endOtherSessions(query, id);
    backend.guesses.forget(email);
    return true;
  });
}

async function moveAccount({ database }: Backend, link: MailedLink): Promise<boolean> {
  const moving = database.transaction(async (query) => {
    if (!(await spendLink(query, link))) return false;
    await query('update auth.users set email = $2, email_confirmed_at = now() where id = $1', [
      link.person.id,
      link.address,
    ]);
    return true;
  });
  return moving.catch((failure: unknown) => {
    // Somebody else has taken the address since the mail went out.
    if (isTaken(failure)) return false;
    throw failure;
  });
}

function tokenOf(request: Request): string {
  return new URL(request.url).searchParams.get('token') ?? '';
}

/** Without an action the form goes to the page's own address, which has the token. */
function passwordForm({ aim, address }: MailedLink, error = '', typed = ''): Response {
  const { title, ask } = TEXTS[aim];
  const isReset = aim === 'reset';
  const kind = isReset ? 'new-password' : 'current-password';
  return sitePage(
    title,
    markup`<p class="soft">${address}</p>
      ${ask}
      <form method="post">
        ${typed ? markup`<input type="hidden" name="typed" value="${typed}" />` : ''}
        <label>
          ${isReset ? 'New password' : 'Password'}
          <input type="password" name="password" autocomplete="${kind}" required autofocus />
        </label>
        ${
          isReset
            ? markup`<label>
                Confirm password
                <input type="password" name="repeated" autocomplete="new-password" required />
              </label>`
            : ''
        }
        ${error ? markup`<p class="error" role="alert">${error}</p>` : ''}
        <button>${isReset ? 'Change password' : 'Confirm'}</button>
      </form>`,
    error ? 400 : 200,
  );
}

function deadLink(): Response {
  return sitePage(
    'This link no longer works',
    markup`<p>It has expired or was already used.</p>
      <p>
        Try to log in to Kestravon. If that doesn’t work, choose “Forgot your password?” there to get a new
        link.
      </p>`,
    400,
  );
}
