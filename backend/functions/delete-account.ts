import { personOf } from '../auth/access-tokens';
import { businessOf } from '../auth/businesses';
import { eraseImages, NAMED_IMAGE } from '../images/image-host';
import type { FunctionCall } from './function-call';

/**
 * Ends the caller's account for good. All rows go with the login, so it's everything or nothing. Of a
 * team member that is the login alone: the business belongs to its owner.
 */
export async function deleteAccount({ backend, caller }: FunctionCall): Promise<Response> {
  const person = personOf(caller);
  const business = await backend.database.transaction(async (query) => {
    // Whoever has been sent a photo knows its name and could note it in a business of their own.
    const images = await query<{ id: string }>(
      `select found[1] as id
       from vlm_records, regexp_matches(payload::text, $2, 'g') as found
       group by 1 having bool_and(user_id = $1)`,
      [person, NAMED_IMAGE],
    );
    await eraseImages(
      query,
      images.map(({ id }) => id),
    );
    const business = await businessOf(query, person, ['office', 'supervisor']);
    await query('delete from auth.users where id = $1', [person]);
    return business;
  });
  await backend.departures.ofAccount(person);
  if (business && business !== person) await backend.departures.ofMember(business);
  // Also to somebody who lost the answer and asks again.
  return Response.json({ deleted: true });
}
