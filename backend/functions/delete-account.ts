import { personOf } from '../auth/access-tokens';
import { businessOf } from '../auth/businesses';
import { findPerson } from '../auth/people';
import { signedIn } from '../auth/sessions';
import { eraseImagesOf } from '../images/image-host';
import type { FunctionCall } from './function-call';

/**
 * Ends the caller's account for good. All rows go with the login, so it's everything or nothing. Of a
 * team member that is the login alone: the business belongs to its owner.
 */
export async function deleteAccount({ backend, caller }: FunctionCall): Promise<Response> {
  const person = personOf(caller);
  const business = await backend.database.transaction(async (query) => {
    // With the account its sessions are gone, and whoever lost the answer asks again.
    if (await findPerson(query, person)) await signedIn(query, caller);
    // Uploads hold the business before its rows: they end before it does, or find it gone.
    await query('select private.lock_business($1)', [person]);
    await eraseImagesOf(query, person);
    const business = await businessOf(query, person, ['office', 'supervisor']);
    await query('delete from auth.users where id = $1', [person]);
    return business;
  });
  await backend.departures.ofAccount(person);
  if (business && business !== person) await backend.departures.ofMember(business);
  return Response.json({ deleted: true });
}
