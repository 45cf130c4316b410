import type { Rail } from './rail';

/**
 * Forgets a business whose account was deleted. That its connections have ended is all that remains:
 * the phones of its crew must still hear of that.
 */
export async function eraseBusiness({ database }: Rail, business: string): Promise<void> {
  await database.transaction(async (query) => {
    // In the order in which an invite is accepted and used: what is on its way then comes before this.
    await query(
      `update invites set profile = '{}', expires_at = least(expires_at, now()) where business = $1`,
      [business],
    );
    await query(
      `update connections set owner_name = '', peer_name = '', revoked_at = coalesce(revoked_at, now())
       where business = $1`,
      [business],
    );
    for (const table of ['events', 'push_tokens', 'receipt_scans']) {
      await query(
        `delete from ${table} using connections
         where connection_id = connections.id and business = $1`,
        [business],
      );
    }
  });
}

/** The same for accounts that were deleted while the rail didn't run. */
export async function eraseForgotten(rail: Rail): Promise<void> {
  const businesses = await rail.database.query<{ business: string }>(
    `select distinct business from invites where profile <> '{}'`,
  );
  const people = await rail.backend.database.query<{ id: string }>(
    'select id from auth.users where id = any ($1)',
    [businesses.map(({ business }) => business)],
  );
  const known = new Set(people.map(({ id }) => id));
  for (const { business } of businesses) {
    if (!known.has(business)) await eraseBusiness(rail, business);
  }
}
