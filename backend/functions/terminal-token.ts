import { businessOf } from '../auth/businesses';
import { newToken } from '../auth/secret-tokens';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

/**
 * Lets a phone's card reader connect to a business's account. The reader itself asks again and can't
 * say who it is: it gets in for a few minutes after a member of the business has asked.
 */
export async function terminalToken({
  backend,
  caller,
  parameters,
}: FunctionCall): Promise<Response> {
  const { query } = backend.database;
  const account = parameters.get('acct');
  const business = caller.sub && (await businessOf(query, caller.sub, ['office', 'supervisor']));
  const allowed = business
    ? await query(
        `update vlm_card_accounts set reader_until = now() + interval '10 minutes'
         where account_id = $1 and user_id = $2 returning account_id`,
        [account, business],
      )
    : await query('select from vlm_card_accounts where account_id = $1 and reader_until > now()', [
        account,
      ]);
  if (allowed.length === 0) throw new Refusal(403, { error: 'this account isn’t yours' });
  return Response.json({ locationId: `tml_${account}`, secret: newToken() });
}
