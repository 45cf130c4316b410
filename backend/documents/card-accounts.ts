import type { Query } from '../database/database';
import { textOf } from '../json-body';
import { type CardAccount, findCardAccount, openCardAccount } from '../outside/card-service';

/** The business's account at the card service; opened when it has none yet. */
export async function openBusinessAccount(
  query: Query,
  business: string,
  name: string,
): Promise<string> {
  const [account] = await query<{ id: string }>(
    'select account_id as id from vlm_card_accounts where user_id = $1',
    [business],
  );
  if (account) return account.id;
  // Two presses of the button open one account.
  const id = await openCardAccount(query, business, name);
  await query(
    'insert into vlm_card_accounts (user_id, account_id) values ($1, $2) on conflict do nothing',
    [business, id],
  );
  return id;
}

/** The account with this id, when it is the business's own. */
export async function businessAccount(
  query: Query,
  business: string,
  id: unknown,
): Promise<CardAccount | undefined> {
  const owned = await query(
    'select from vlm_card_accounts where user_id = $1 and account_id = $2',
    [business, textOf(id)],
  );
  return owned.length > 0 ? findCardAccount(query, textOf(id)) : undefined;
}
