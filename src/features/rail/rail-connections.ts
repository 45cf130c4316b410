import type { RailConnection } from '#core/types';
import { guarded } from '#core/guard';
import { lists } from '#data/lists';
import { amend, find, remove, seed } from '#data/records';
import { isEmployeeDevice } from '#data/roles';
import {
  _railPatchLocal,
  _railSetV3,
  _railV3,
  forgetPosition,
  keepPhoneEnd,
  type Position,
  positionOf,
} from './rail-device';
import { railPendingsAll } from './rail-invites';

/**
 * The connections that this device can use. The business's own are synced records, a crew phone's is
 * kept on the phone, and how far each has been read belongs to the device: callers see one record.
 */

export type LinkKind = 'pm' | 'employee';

export interface RailLink {
  connection_id: string;
  /** This end's proof. Sent only to the rail. */
  token: string;
  kind: LinkKind;
  /** The other end's name; '' when the rail gave none. */
  name: string;
  /** The crew member that the connection serves; '' for a property manager. */
  employeeId: string;
  linked_at: number;
  /** How far this device has read. */
  cursor: number;
  /** How far the other end has read, and when that was last heard. */
  peerSeq?: number;
  peerSeenAt?: number;
}

export type NewLink = Partial<RailLink> & { jti?: string };

export const railConnectionHooks = {
  /** A connection was stored: its other end may be told how this device is reached. */
  added: (): void => {},
};

export function railConns(): RailLink[] {
  // Older connections are records only once the device state has been read.
  const { empConns, local } = _railV3();
  // The business of somebody who was signed in before may still lie on a crew phone: with the tokens of
  // its crew, the member's hours would go to somebody else.
  const held = isEmployeeDevice() ? empConns : [...lists.railConnections, ...empConns];
  return held.flatMap((connection) =>
    connection.id && connection.token ? _railCompose(connection, local[connection.id]) : [],
  );
}

export function railConnsOf(kind: LinkKind): RailLink[] {
  return railConns().filter((link) => link.kind === kind);
}

export function railConnById(id: string | undefined): RailLink | null {
  return railConns().find((link) => link.connection_id === id) ?? null;
}

/** The link to the property manager. */
export function railPmConn(): RailLink | null {
  return railConnsOf('pm')[0] ?? null;
}

export function railCreds(): RailLink | null {
  return railPmConn();
}

export function railLinked(): boolean {
  return railPmConn() !== null;
}

export function railCursorFor(id: string): number {
  return railConnById(id)?.cursor ?? 0;
}

export function railSetCursorFor(id: string, cursor: number): void {
  _railPatchLocal(id, { cursor });
}

/** Stores a new or refreshed connection; false when there is nothing to store. */
export function railAddConn({ cursor, jti, ...link }: NewLink): boolean {
  const { connection_id: id, token, kind = 'pm', name = '', employeeId = '' } = link;
  if (!id || !token) return false;
  const linked_at = link.linked_at ?? Date.now();
  const record = { id, connection_id: id, token, kind, name, employeeId, linked_at } as const;
  const start = cursor ?? positionOf(id)?.cursor ?? 0;
  const isOwnerEnd =
    kind !== 'employee' ||
    railPendingsAll().some(
      (invite) => invite.jti === jti || (employeeId && invite.employeeId === employeeId),
    );
  if (!isOwnerEnd) {
    keepPhoneEnd(record);
  } else if (find('railConnections', id)) {
    amend('railConnections', id, record);
  } else {
    // Several devices may see that the same invite was accepted, one of them after its removal.
    seed('railConnections', record);
  }
  railSetCursorFor(id, start);
  guarded('new connection', () => railConnectionHooks.added());
  return true;
}

/**
 * Drops a connection here and on every device of the business. The crew member's record stays. False
 * when this device holds no such connection.
 */
export function railRemoveConn(id: string): boolean {
  const { empConns, ...state } = _railV3();
  if (empConns.some((held) => held.id === id)) {
    _railSetV3({ ...state, empConns: empConns.filter((held) => held.id !== id) });
  } else if (find('railConnections', id)) {
    remove('railConnections', id);
  } else {
    return false;
  }
  forgetPosition(id);
  return true;
}

export function railPatchConn(id: string, patch: Partial<RailLink>): boolean {
  const { cursor, peerSeq, peerSeenAt, ...identity } = patch;
  const position = { cursor, peerSeq, peerSeenAt };
  const news = Object.entries(position).filter(([, value]) => value !== undefined);
  if (news.length) _railPatchLocal(id, Object.fromEntries(news) as Position);
  if (!Object.keys(identity).length) return true;
  const { empConns, ...state } = _railV3();
  if (!empConns.some((held) => held.id === id)) {
    return amend('railConnections', id, identity) !== undefined;
  }
  const patched = empConns.map((held) => (held.id === id ? { ...held, ...identity } : held));
  _railSetV3({ ...state, empConns: patched });
  return true;
}

/** Whether this device is the crew phone's end of the connection. */
export function _railIsEmpConn(id: string): boolean {
  return _railV3().empConns.some((held) => held.id === id);
}

function _railCompose(connection: RailConnection, position?: Position): RailLink {
  const { id, token = '', kind = 'pm', name = '', employeeId = '', linked_at = 0 } = connection;
  return {
    connection_id: connection.connection_id || id,
    token,
    kind,
    name,
    employeeId,
    linked_at,
    ...position,
    // What another device has applied is in the records, and perhaps changed or deleted since.
    cursor: Math.max(position?.cursor ?? 0, connection.applied ?? 0),
  };
}
