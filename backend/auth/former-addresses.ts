import type { Query } from '../database/database';
import type { MailedLink } from './one-time-links';
import type { Person } from './people';

/**
 * The addresses that accounts have left of late. Their readers can take the accounts back: a thief may have moved
 * them.
 */

/** The account that an address is kept for, if any. */
export async function keptFor(query: Query, address: string): Promise<string | undefined> {
  const [kept] = await query<{ user_id: string }>(
    'select user_id from auth.former_addresses where email = $1 and kept_until > now()',
    [address],
  );
  return kept?.user_id;
}

/** Keeps the address that an account is leaving. */
export async function keepAddress(
  query: Query,
  { id, email }: Pick<Person, 'id' | 'email'>,
): Promise<void> {
  await query('insert into auth.former_addresses (user_id, email) values ($1, $2)', [id, email]);
}

/**
 * Gives an account the address that a link went to, and says whether it had left that one before. Then nothing
 * leads back to those that came after it: a thief may have moved the account twice.
 */
export async function changeAddress(
  query: Query,
  { person, address }: MailedLink,
): Promise<boolean> {
  await query('delete from auth.former_addresses where kept_until <= now()');
  const since = await query(
    `delete from auth.former_addresses
     where user_id = $1 and place >= (
       select place from auth.former_addresses where user_id = $1 and email = $2
     ) returning place`,
    [person.id, address],
  );
  await query('update auth.users set email = $2, email_confirmed_at = now() where id = $1', [
    person.id,
    address,
  ]);
  return since.length > 0;
}

/**
 * Ends what others have got of an account since it left an address, and what it has got of others: a thief may
 * have let himself into the business, or have made the account a member of his own.
 */
export async function endAccessSince(query: Query, { person, address }: MailedLink): Promise<void> {
  const since = '(select left_at from auth.former_addresses where user_id = $1 and email = $2)';
  // In the order in which an invitation is accepted: nobody waits in a circle.
  for (const access of [
    'business_invitations where owner_uid = $1',
    'business_members where $1 in (owner_uid, member_uid)',
  ]) {
    await query(`delete from ${access} and created_at > ${since}`, [person.id, address]);
  }
}
