import { markup } from '#core/markup';
import type { Backend } from '../backend';
import type { Query } from '../database/database';
import { deliverMail } from '../mail/mail-delivery';
import { findPerson, type Person } from './people';
import { newToken, tokenHash } from './secret-tokens';

type Purpose = 'reset' | 'confirm';

/**
 * What following a link does: to `move` an account gives it the address that the link went to, to `return` it
 * takes it back to one that it has left.
 */
export type Aim = Purpose | 'move' | 'return';

export interface MailedLink {
  token: string;
  aim: Aim;
  /** Where it was mailed to. */
  address: string;
  person: Person;
}

export const CONFIRM_FIRST = 'Confirm your email address first: open the link we sent you.';

const VALID_HOURS = 24;
/** Nobody's mailbox is filled by asking again and again. */
const PAUSE_MINUTES = 1;

const END = `The link works once, within ${VALID_HOURS} hours. Not you? Then do nothing.`;

const MAILS: Record<
  Aim | 'left',
  { subject: string; text: string; button: string; path: string; end?: string }
> = {
  reset: {
    subject: 'Reset your Kestravon password',
    text: 'Someone, hopefully you, asked for a new password for your Kestravon account.',
    button: 'Choose a new password',
    path: '/reset/',
  },
  confirm: {
    subject: 'Confirm your email address for Kestravon',
    text: 'Please confirm that this is the email address of your Kestravon account.',
    button: 'Confirm email address',
    path: '/confirmed/',
  },
  move: {
    subject: 'Confirm your new email address for Kestravon',
    text: 'Someone, hopefully you, wants to log in to their Kestravon account with this email address.',
    button: 'Confirm new email address',
    path: '/confirmed/',
  },
  return: {
    subject: 'Your Kestravon account has moved to another email address',
    text: 'Someone, hopefully you, has moved your Kestravon account to another email address. You can’t log in with this one any more.',
    button: 'Not you? Take the account back',
    path: '/reset/',
    end: 'The link works once, until 14 days after the move. Was it you, or somebody who had this mailbox before you? Then do nothing. After those days the address is free for another account.',
  },
  left: {
    subject: 'Your Kestravon account is back at an earlier email address',
    text: 'Someone, hopefully you, has taken your Kestravon account back to an address that it had before. You can’t log in with this one any more.',
    button: 'Open Kestravon',
    path: '/',
    end: 'Not you? Then choose “Forgot your password?” there and type the earlier address: the account belongs to whoever reads its mail.',
  },
};

function aimOf(purpose: Purpose, address: string, person: Person): Aim {
  return address === person.email ? purpose : 'move';
}

/**
 * Mails a link that works once to an address, and ends the links sent before it. Shortly after one
 * that one still holds, and nothing is sent. It always leads to this server's own page: a target
 * named by the request could hand the token to a stranger.
 */
export async function mailLink(
  backend: Backend,
  purpose: Purpose,
  person: Person,
  address = person.email,
): Promise<void> {
  const token = newToken();
  const isNew = await backend.database.transaction(async (query) => {
    const [account] = await query('select from auth.users where id = $1 for no key update', [
      person.id,
    ]);
    const recent = await query(
      `select from auth.one_time_tokens
       where user_id = $1 and purpose = $2 and email = $3
         and created_at > now() - make_interval(mins => $4)`,
      [person.id, purpose, address, PAUSE_MINUTES],
    );
    // It may have been deleted meanwhile.
    if (!account || recent.length > 0) return false;
    await query('delete from auth.one_time_tokens where user_id = $1 and purpose = $2', [
      person.id,
      purpose,
    ]);
    await query(
      `insert into auth.one_time_tokens (token_hash, user_id, purpose, email)
       values ($1, $2, $3, $4)`,
      [tokenHash(token), person.id, purpose, address],
    );
    return true;
  });
  if (!isNew) return;
  await send(backend, aimOf(purpose, address, person), address, token, () =>
    backend.database.query('delete from auth.one_time_tokens where token_hash = $1', [
      tokenHash(token),
    ]),
  );
}

/**
 * Mails a link to an address that an account has left, if there is one, to take it back. It ends none that was
 * sent before: a thief who asks again and again must not keep the owner from following one.
 */
export async function mailWayBack(backend: Backend, address: string): Promise<void> {
  const { query } = backend.database;
  const token = newToken();
  const [kept] = await query<{ place: number }>(
    `update auth.former_addresses set links = links || $2::text, mailed_at = now()
     where email = $1 and kept_until > now()
       and (mailed_at is null or mailed_at < now() - make_interval(mins => $3)) returning place`,
    [address, tokenHash(token), PAUSE_MINUTES],
  );
  if (!kept) return;
  await send(backend, 'return', address, token, () =>
    query('update auth.former_addresses set mailed_at = null where place = $1', [kept.place]),
  );
}

/** Tells an address that its account is back at an earlier one. From there no link leads back. */
export async function mailFarewell(backend: Backend, address: string): Promise<void> {
  await send(backend, 'left', address);
}

/** The next request must not wait for a mail that never went out: `forget` sees to that. */
async function send(
  backend: Backend,
  mail: keyof typeof MAILS,
  address: string,
  token = '',
  forget: () => Promise<unknown> = async () => {},
): Promise<void> {
  const { subject, text, button, path, end = END } = MAILS[mail];
  const link = `${backend.address}${path}${token && `?token=${token}`}`;
  const delivery = deliverMail(backend, {
    from: 'Kestravon',
    replyTo: '',
    to: address,
    cc: '',
    subject,
    html: markup`<p>${text}</p>
        <p><a href="${link}">${button}</a></p>
        <p>${end}</p>`.text,
    outbound: false,
    attachments: [],
  }).catch(forget);
  // Where the database is away, too, a failure that nobody awaits would end the process.
  delivery.catch(() => {});
  // Who waited for a mail server could tell by the time whether an address has an account.
  if (!backend.settings.mailServer) await delivery;
}

/** The link that a token belongs to; undefined when it has expired or was ended. */
export async function findLink(query: Query, token: string): Promise<MailedLink | undefined> {
  const [link] = await query<{ user_id: string; purpose: Purpose | 'return'; email: string }>(
    `select user_id, purpose, email from auth.one_time_tokens
     where token_hash = $1 and created_at > now() - make_interval(hours => $2)
     union all
     select user_id, 'return', email from auth.former_addresses
     where $1 = any (links) and kept_until > now()`,
    [tokenHash(token), VALID_HOURS],
  );
  const person = link && (await findPerson(query, link.user_id));
  if (!person) return undefined;
  const { purpose, email: address } = link;
  const aim = purpose === 'return' ? purpose : aimOf(purpose, address, person);
  return { token, aim, address, person };
}

/**
 * Ends a followed link with all others of its account; false when it had ended already. Those that take the
 * account back go with the addresses that they were mailed to.
 */
export async function spendLink(query: Query, { token, person }: MailedLink): Promise<boolean> {
  // Whoever mails another link begins with the account, too: nobody waits in a circle.
  await query('select from auth.users where id = $1 for update', [person.id]);
  const found = await query(
    `with ended as (
       delete from auth.one_time_tokens where user_id = $1 returning token_hash
     )
     select 1 from ended where token_hash = $2
     union all
     select 1 from auth.former_addresses where user_id = $1 and $2 = any (links)`,
    [person.id, tokenHash(token)],
  );
  return found.length > 0;
}
