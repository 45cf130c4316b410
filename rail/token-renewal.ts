import { createHmac } from 'node:crypto';
import { changedVersion } from '#core/record-versions';
import type { StoredRecord } from '#core/types';
import { tokenHash } from '../backend/auth/secret-tokens';
import type { Rail } from './rail';

/** What is kept of a connection or an invite among the records of the business. */
interface Held {
  type: 'rail_conn' | 'rail_pend';
  payload: StoredRecord & { token?: string; tok?: string };
}

const FIELDS = { rail_conn: 'token', rail_pend: 'tok' } as const;

/**
 * Gives a business new tokens for its ends of all connections and invites: whoever lost access to it
 * still has the old ones on their device. Everybody else gets them with the records.
 */
export async function renewTokens({ database, backend }: Rail, business: string): Promise<void> {
  await backend.database.transaction(async (records) => {
    await records('select private.lock_business($1)', [business]);
    const held = await records<Held>(
      `select type, payload from vlm_records
       where user_id = $1 and type in ('rail_conn', 'rail_pend') and not deleted`,
      [business],
    );
    for (const { type, payload } of held) {
      const old = payload[FIELDS[type]] ?? '';
      // The same whenever this begins anew, also after a failure: the rail may know it by then.
      const token = createHmac('sha256', backend.signingKey)
        .update(payload.id + old)
        .digest('base64url');
      const [renewed] = await database.transaction(async (query) => {
        // Whoever is just accepting the invite makes a connection with its old token.
        await query(
          `select from invites where jti = $1 or jti = (select jti from connections where id = $1)
           for update`,
          [payload.id],
        );
        return query(RENEWALS[type], [payload.id, tokenHash(old), tokenHash(token)]);
      });
      if (!renewed) continue;
      // A device's clock may be ahead.
      const time = Math.max(Date.now(), (payload._u ?? 0) + 1);
      await records(
        `update vlm_records set payload = $4, updated_at = now()
         where user_id = $1 and type = $2 and record_id = $3`,
        [
          business,
          type,
          payload.id,
          changedVersion(payload, { ...payload, [FIELDS[type]]: token }, time),
        ],
      );
    }
  });
}

const RENEWALS = {
  rail_conn: `with renewed as (
      update connections set owner_token = $3 where id = $1 and owner_token in ($2, $3) returning jti
    )
    update invites set owner_token = $3 from renewed where invites.jti = renewed.jti returning 1`,
  // One that has been followed becomes a connection among the records at any moment.
  rail_pend: `update invites set owner_token = $3 where jti = $1 and owner_token in ($2, $3)
    and not exists (select from connections where connections.jti = invites.jti) returning 1`,
};
