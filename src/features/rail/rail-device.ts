import type { RailEvent } from '#core/rail-events';
import { parseObject } from '#core/text';
import type { JobTold, RailConnection } from '#core/types';
import { seed } from '#data/records';
import { isEmployeeDevice } from '#data/roles';
import { readText, writeText } from '#data/storage';
import { toast } from '#ui/message-bar';

/**
 * What this device alone knows of its connections: how far it has read each, and a crew phone's own
 * end. Two devices that shared a position would each miss what the other has read.
 */

export interface Position {
  /** How far this device has read. */
  cursor?: number;
  /** How far the other end has read, and when that was last heard, in milliseconds. */
  peerSeq?: number;
  peerSeenAt?: number;
  /**
   * Events that couldn't be taken in, however often they were read, and reports on jobs that are gone. Each
   * sweep tries them again.
   */
  aside?: readonly RailEvent[];
  /** What this device has told a crew phone of its open jobs, by job. */
  told?: Readonly<Record<string, JobTold>>;
}

interface DeviceState {
  v: 3;
  /** By connection id. */
  local: Record<string, Position>;
  /** A crew phone's end never joins the synced list: its token would replace the owner's. */
  empConns: readonly RailConnection[];
}

interface OlderConnection extends RailConnection, Position {
  agency?: string;
}

const RAIL_K2 = 'vlm_rail_v2';
const RAIL_K = 'vlm_rail';

export function _railV3(): DeviceState {
  const stored = parseObject(readText(RAIL_K2));
  if (stored?.v === 3 && stored.local) {
    return { empConns: [], ...stored } as unknown as DeviceState;
  }
  const older = olderConnections(stored);
  // Screens ask, too, while the data of an account goes: asking leaves nothing on the device.
  return older.length ? migrate(older) : { v: 3, local: {}, empConns: [] };
}

export function _railSetV3(state: DeviceState, whenFull?: () => void): void {
  writeText(RAIL_K2, JSON.stringify(state), whenFull);
}

/** Keeps a crew phone's own end of a connection. */
export function keepPhoneEnd(connection: RailConnection): void {
  const { empConns, ...state } = _railV3();
  const others = empConns.filter(({ id }) => id !== connection.id);
  _railSetV3({ ...state, empConns: [...others, connection] }, () =>
    toast("Device storage full — couldn't save the link"),
  );
}

export function positionOf(connectionId: string): Position | undefined {
  return _railV3().local[connectionId];
}

export function _railPatchLocal(connectionId: string, patch: Position): void {
  const state = _railV3();
  const position = { ...state.local[connectionId], ...patch };
  _railSetV3({ ...state, local: { ...state.local, [connectionId]: position } });
}

export function forgetPosition(connectionId: string): void {
  const { [connectionId]: _gone, ...local } = _railV3().local;
  _railSetV3({ ..._railV3(), local });
}

/** The next sweep reads what no device has told the others that it has taken in. */
export function forgetCursors(): void {
  const { local, ...state } = _railV3();
  const positions = Object.entries(local).map(([id, { cursor: _read, ...position }]) => [
    id,
    position,
  ]);
  _railSetV3({ ...state, local: Object.fromEntries(positions) as typeof local });
}

/** What older versions kept: a list of connections, and before that the one to a property manager. */
function olderConnections(stored: Record<string, unknown> | null): OlderConnection[] {
  if (stored?.v === 2 && Array.isArray(stored.conns)) return stored.conns as OlderConnection[];
  const single = parseObject(readText(RAIL_K)) as OlderConnection | null;
  return single ? [{ ...single, kind: 'pm', name: single.agency ?? '' }] : [];
}

/** Records and device state go out in one transaction: neither is ever stored without the other. */
function migrate(older: readonly OlderConnection[]): DeviceState {
  const state = { v: 3, local: {} as Record<string, Position>, empConns: [] as RailConnection[] };
  for (const { cursor, peerSeq, peerSeenAt, ...connection } of older) {
    const { connection_id: id, token, kind = 'pm', name = '', employeeId = '' } = connection;
    if (!id || !token) continue;
    state.local[id] = JSON.parse(JSON.stringify({ cursor: cursor ?? 0, peerSeq, peerSeenAt }));
    const linked_at = connection.linked_at ?? Date.now();
    const record = { id, connection_id: id, token, kind, name, employeeId, linked_at };
    if (isEmployeeDevice()) state.empConns.push(record);
    // The synced record of another device may be newer.
    else seed('railConnections', record);
  }
  _railSetV3(state as DeviceState);
  return state as DeviceState;
}
