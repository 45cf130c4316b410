import { parseObject } from '#core/text';
import type { RailInvite } from '#core/types';
import { lists } from '#data/lists';
import { change, put, remove, seed } from '#data/records';
import { readText, writeText } from '#data/storage';
import type { LinkKind } from './rail-connections';

/**
 * The links and codes that nobody has followed yet. They are synced records: any device of the
 * business can see that one was accepted.
 */

export interface Invite extends RailInvite {
  readonly jti: string;
  readonly tok: string;
}

const PENDING_V2 = 'vlm_rail_pending_v2';
const PENDING_V1 = 'vlm_rail_pending';
/** Clocks differ, and a phone may join in the last second. */
const GRACE_MS = 5 * 60_000;

let migrated = false;

/** Every invite that somebody may still follow as its sender wants. */
export function railPendingsAll(): Invite[] {
  return railWatched().filter((invite) => !invite.cancelled);
}

/** Those that were taken back, too: until they expire somebody may still follow them. */
export function railWatched(): Invite[] {
  _railPendMigrate();
  return lists.railInvites.filter((invite): invite is Invite => !!invite.jti && !!invite.tok);
}

export function railPendingOf(kind: LinkKind): Invite | null {
  return railPendingsAll().find((invite) => (invite.kind ?? 'pm') === kind) ?? null;
}

/** The invite of the property manager. */
export function railPending(): Invite | null {
  return railPendingOf('pm');
}

export function railAddPending(invite: RailInvite): void {
  _railPendMigrate();
  const { jti, tok } = invite;
  if (jti && tok) put('railInvites', { ...invite, kind: invite.kind ?? 'pm', id: jti });
}

/** Its tombstone goes out in any case: the invite may live on another device. */
export function railRemovePending(jti: string): void {
  _railPendMigrate();
  remove('railInvites', jti);
}

/** Takes an invite back. The rail goes on honouring it, so it stays under watch. */
export function cancelInvite(jti: string): void {
  if (!change('railInvites', jti, { cancelled: true })) railRemovePending(jti);
}

/** When an invite can't be followed any more, in milliseconds; null when nothing says so. */
function inviteExpiry({ codeExp, exp }: RailInvite): number | null {
  const link = exp && exp < 1e12 ? exp * 1000 : exp;
  return Math.max(Date.parse(codeExp ?? '') || 0, link || 0) || null;
}

export function isLongExpired(invite: RailInvite): boolean {
  const expiry = inviteExpiry(invite);
  return expiry !== null && Date.now() > expiry + GRACE_MS;
}

/** Takes over what older versions kept on this device alone, once. */
function _railPendMigrate(): void {
  if (migrated) return;
  migrated = true;
  const newer = parseObject(readText(PENDING_V2));
  const single = parseObject(readText(PENDING_V1));
  const isNewer = newer?.v === 2 && Array.isArray(newer.pend);
  const older = (isNewer ? newer.pend : single ? [single] : []) as RailInvite[];
  if (!older.length) return;
  for (const invite of older) {
    const { jti, tok } = invite;
    if (jti && tok) seed('railInvites', { kind: 'pm', employeeId: '', ...invite, id: jti });
  }
  // From now on the older text is never read: an invite cancelled later must not come back.
  writeText(PENDING_V2, JSON.stringify({ v: 2, pend: [] }));
}
