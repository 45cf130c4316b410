import { markup } from '#core/markup';
import type { Backend } from '../backend';
import type { Query } from '../database/database';
import { deliverMail } from '../mail/mail-delivery';
import { findPerson, type Person } from './people';
import { newToken, tokenHash } from './secret-tokens';

type Purpose = 'reset' | 'confirm';

/** What following a link does; to `move` an account gives it the address that the link went to. */
export type Aim = Purpose | 'move';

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

const MAILS: Record<Aim, { subject: string; text: string; button: string; path: string }> = {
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
  const { subject, text, button, path } = MAILS[aimOf(purpose, address, person)];
  const link = `${backend.address}${path}?token=${token}`;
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
  const delivery = deliverMail(backend, {
    from: 'Kestravon',
    replyTo: '',
    to: address,
    cc: '',
    subject,
    html: markup`<p>${text}</p>
        <p><a href="${link}">${button}</a></p>
        <p>The link works once, within ${VALID_HOURS} hours. Not you? Then do nothing.</p>`.text,
    outbound: false,
    attachments: [],
  }).catch(() =>
    // The next request must not wait for a mail that never went out.
    backend.database.query('delete from auth.one_time_tokens where token_hash = $1', [
      tokenHash(token),
    ]),
  );
  // Where the database is away, too, a failure that nobody awaits would end the process.
  delivery.catch(() => {});
  // Who waited for a mail server could tell by the time whether an address has an account.
  if (!backend.settings.mailServer) await delivery;
}

/** The link that a token belongs to; undefined when it has expired or was ended. */
export async function findLink(query: Query, token: string): Promise<MailedLink | undefined> {
  const [link] = await query<{ user_id: string; purpose: Purpose; email: string }>(
    `select user_id, purpose, email from auth.one_time_tokens
     where token_hash = $1 and created_at > now() - make_interval(hours => $2)`,
    [tokenHash(token), VALID_HOURS],
  );
  const person = link && (await findPerson(query, link.user_id));
  if (!person) return undefined;
  const { purpose, email: address } = link;
  return { token, aim: aimOf(purpose, address, person), address, person };
}

/** Ends a followed link with all others of its account; false when it had ended already. */
export async function spendLink(query: Query, { token, person }: MailedLink): Promise<boolean> {
  // Whoever mails another link begins with the account, too: nobody waits in a circle.
  await query('select from auth.users where id = $1 for update', [person.id]);
  const ended = await query<{ token_hash: string }>(
    'delete from auth.one_time_tokens where user_id = $1 returning token_hash',
    [person.id],
  );
  return ended.some(({ token_hash }) => token_hash === tokenHash(token));
}
