import { markup } from '#core/markup';
import { SHORTEST_PASSWORD } from '#core/passwords';
import { spendLink } from '../auth/one-time-links';
import { hashPassword } from '../auth/passwords';
import { setPassword } from '../auth/people';
import { endOtherSessions } from '../auth/sessions';
import type { Backend } from '../backend';
import { sitePage } from './site-page';

/**
 * Where the link of a confirmation mail leads. Programs that look at mail open its links, and somebody else
 * may have named the address: only a press confirms it.
 */
export function confirmPage(_: Backend, request: Request): Response {
  const token = new URL(request.url).searchParams.get('token') ?? '';
  return sitePage(
    'Confirm your email address',
    markup`<p>Only if you have just asked for this in Kestravon yourself.</p>
      <form method="post" action="/confirmed/">
        <input type="hidden" name="token" value="${token}" />
        <button>Confirm</button>
      </form>`,
  );
}

export async function confirmAddress(backend: Backend, request: Request): Promise<Response> {
  const token = new URLSearchParams(await request.text()).get('token') ?? '';
  const confirmed = await backend.database.transaction(async (query) => {
    const link = await spendLink(query, 'confirm', token);
    if (!link) return false;
    // Somebody else may have taken the address since the mail went out.
    const changed = await query(
      `update auth.users set email = $2, email_confirmed_at = now()
       where id = $1 and not exists (select from auth.users where email = $2 and id <> $1)
       returning id`,
      [link.user_id, link.email],
    );
    return changed.length > 0;
  });
  return confirmed
    ? sitePage(
        'Email address confirmed',
        markup`<p>You can go back to Kestravon and log in with it.</p>`,
      )
    : deadLink('Ask for a new one in Kestravon.');
}

/** Where the link of a password-reset mail leads. Only sending the form spends the link. */
export async function resetPage(_: Backend, request: Request): Promise<Response> {
  return resetForm(new URL(request.url).searchParams.get('token') ?? '');
}

export async function resetPassword(backend: Backend, request: Request): Promise<Response> {
  const form = new URLSearchParams(await request.text());
  const token = form.get('token') ?? '';
  const password = form.get('password') ?? '';
  if (password.length < SHORTEST_PASSWORD) {
    return resetForm(token, `Password must be at least ${SHORTEST_PASSWORD} characters.`);
  }
  if (password !== form.get('repeated')) return resetForm(token, 'Passwords do not match.');
  const hash = await hashPassword(password);
  const changed = await backend.database.transaction(async (query) => {
    const link = await spendLink(query, 'reset', token);
    if (!link) return false;
    await setPassword(query, link.user_id, hash);
    backend.guesses.forget(link.email);
    await endOtherSessions(query, link.user_id);
    return true;
  });
  return changed
    ? sitePage(
        'Password changed',
        markup`<p>Log in to Kestravon with your new password. Every device has to log in again.</p>`,
      )
    : deadLink('Choose “Forgot your password?” in Kestravon to get a new one.');
}

function resetForm(token: string, error = ''): Response {
  return sitePage(
    'Choose a new password',
    markup`<form method="post" action="/reset/">
      <input type="hidden" name="token" value="${token}" />
      <label>
        New password
        <input type="password" name="password" autocomplete="new-password" required autofocus />
      </label>
      <label>
        Confirm password
        <input type="password" name="repeated" autocomplete="new-password" required />
      </label>
      ${error ? markup`<p class="error" role="alert">${error}</p>` : ''}
      <button>Change password</button>
    </form>`,
    error ? 400 : 200,
  );
}

function deadLink(advice: string): Response {
  return sitePage(
    'This link no longer works',
    markup`<p>It has expired or was already used. ${advice}</p>`,
    400,
  );
}
