import type { Query } from '../database/database';

export type Role = 'office' | 'supervisor';

/**
 * The business that a person works in: the one whose live member they are, else their own. Null for
 * a member whose role isn't among the given ones.
 */
export async function businessOf(
  query: Query,
  person: string,
  roles: Role[],
): Promise<string | null> {
  const [membership] = await query<{ owner: string; role: Role }>(
    `select owner_uid as owner, role from business_members
     where member_uid = $1 and status = 'live'`,
    [person],
  );
  if (!membership) return person;
  return roles.includes(membership.role) ? membership.owner : null;
}
