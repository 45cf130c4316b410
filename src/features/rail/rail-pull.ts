import { DAY_MS } from '#core/days';
import { guarded } from '#core/guard';
import { arrivedAt, type RailEvent } from '#core/rail-events';
import { settled } from '#core/waits';
import { _isDemoMode } from '#data/mode';
import { amend, find } from '#data/records';
import { isEmployeeDevice } from '#data/roles';
import { dataOwner, lastKnownRestricted, ownerTag } from '#data/session';
import { holdsWholeBusiness, pullOnce } from '#data/sync';
import { sendable } from '#data/uploads';
import { crewSyncAddrBook } from '#features/crew/address-book';
import { crewCatchUp } from '#features/crew/crew-catch-up';
import { railApplyCrewEvent } from '#features/crew/crew-events';
import { crewLabel } from '#features/crew/crew-roster';
import { crewSendWaiting, noteCollected } from '#features/crew/crew-thread';
import { empApplyEvent } from '#crew-phone/phone-events';
import { empFlushOutbox } from '#crew-phone/phone-outbox';
import { empCutOff } from '#crew-phone/phone-store';
import { desktopNotify } from '#services/notifications';
import { toast } from '#ui/message-bar';
import {
  jobOfRepair,
  railApplyJobCreated,
  railApplyStatusChanged,
  railTakeApprovals,
} from './manager-orders';
import { railSyncStatuses } from './manager-reports';
import { railCall } from './rail-call';
import {
  railConnById,
  railConns,
  type RailLink,
  railPatchConn,
  railRemoveConn,
  railSetCursorFor,
} from './rail-connections';
import { _railPatchLocal, positionOf } from './rail-device';
import { railFlushOutbox } from './rail-push';

/**
 * The one reader of the rail. It reads what the other end of each connection has sent since this
 * device last looked, and moves on only after a page has been applied.
 */

export const railPullHooks = {
  /** A sweep of a crew phone has ended, whether or not it brought anything. */
  phoneSwept: (): void => {},
  /** The other end has read on: a job may have reached its crew member's phone. */
  collected: (): void => {},
};

interface PullResult {
  /** How many events changed something here. */
  applied: number;
  /** The jobs of new work orders. */
  orders: string[];
  /** Whether the log was read to its end, the rail has ended the connection, or it broke off. */
  ended: 'read' | 'revoked' | 'broken';
}

interface Page {
  events: RailEvent[];
  next_cursor: number;
  has_more: boolean;
  peer_seq: number;
}

const PAGE_EVENTS = 100;
/** The rail goes on where the backend can't be reached. */
const RECORDS_MS = 10_000;
/** A full storage may have room again with the next sweep; what fails on and on is the event's fault. */
const MOST_FAILURES = 3;
/** How long a phone's report waits for its job. */
const JOB_WAIT_MS = 7 * DAY_MS;

let _railPolling = false;
/** The readings under way, by connection: two at once would apply the same events. */
const reading = new Map<string, Promise<PullResult>>();
/** How often the events have failed at which a reading broke off. */
const failures = new Map<string, number>();

/** Reads every connection once. Answers how many events changed something. */
export async function railPull(): Promise<number> {
  if (_railPolling || _isDemoMode || !isReady()) return 0;
  // What waits for a connection that another device has removed goes.
  if (!railConns().length) return railFlushOutbox();
  _railPolling = true;
  let applied = 0;
  const orders: string[] = [];
  try {
    if (!isEmployeeDevice()) await recordsFirst();
    for (const link of railConns()) {
      const result = await railPullConn(link);
      applied += result.applied;
      orders.push(...result.orders);
    }
  } finally {
    _railPolling = false;
  }
  goOn(applied, orders);
  return applied;
}

/** An event must meet the records as they are: on another device its job may have been invoiced since. */
async function recordsFirst(): Promise<void> {
  await settled(pullOnce(), RECORDS_MS);
}

/**
 * Events are about records: before a new device has them, it would find nothing to apply them to and
 * read on.
 */
function isReady(): boolean {
  if (isEmployeeDevice()) return true;
  const owner = ownerTag();
  // Somebody who lost their access still holds the business until they log in again.
  const isOurs = [null, owner].includes(dataOwner());
  return owner !== null && isOurs && holdsWholeBusiness(owner);
}

/** What shares the rhythm of the sweep. Nothing waits for it. */
function goOn(applied: number, orders: readonly string[]): void {
  if (isEmployeeDevice()) {
    guarded('crew phone outbox', empFlushOutbox);
    guarded('crew phone news', railPullHooks.phoneSwept);
    return;
  }
  guarded('approved quotes', railTakeApprovals);
  guarded('statuses to the property manager', railSyncStatuses);
  guarded('addresses to the crew', crewSyncAddrBook);
  guarded('jobs of the crew', crewCatchUp);
  guarded('messages to the crew', crewSendWaiting);
  guarded('waiting events', railFlushOutbox);
  if (orders.length) tellOrders(orders);
}

function tellOrders(jobIds: readonly string[]): void {
  const count = jobIds.length;
  const isOne = count === 1;
  toast(isOne ? 'New work order from your PM' : `${count} new work orders from your PM`);
  desktopNotify({
    title: 'New work order',
    body: isOne ? 'One new work order from your PM' : `${count} new work orders from your PM`,
    ...(isOne ? { kind: 'job', open: jobIds[0]! } : { kind: 'schedule' }),
    id: `railpm${Date.now()}`,
  });
}

/** Reads one connection to the end of its log. Never fails. */
export async function railPullConn({ connection_id: id }: RailLink): Promise<PullResult> {
  const before = reading.get(id);
  const result = (async () => {
    await before;
    const link = railConnById(id);
    if (!link) return { applied: 0, orders: [], ended: 'revoked' } satisfies PullResult;
    return readLog(link);
  })();
  reading.set(id, result);
  return result;
}

async function readLog(link: RailLink): Promise<PullResult> {
  const { connection_id, token } = link;
  const result: PullResult = { applied: 0, orders: [], ended: 'broken' };
  tryAgain(link, result);
  let after = link.cursor;
  for (;;) {
    const request = { connection_id, token, after, limit: PAGE_EVENTS };
    // No answer is normal on a site without signal.
    const answer = await railCall<Page>('pull-events', request).catch(() => null);
    if (answer?.status === 403) {
      noteRevoked(link);
      return { ...result, ended: 'revoked' };
    }
    const page = answer?.status === 200 && answer.body?.ok ? answer.body : null;
    // After a logout, or a removal on another device, the events belong to nobody here.
    if (!page || !railConnById(connection_id)) return result;
    if (page.peer_seq !== undefined) {
      const peerSeq = Number(page.peer_seq) || 0;
      railPatchConn(connection_id, { peerSeq, peerSeenAt: Date.now() });
      guarded('collected messages', () => noteCollected(connection_id, peerSeq));
      if (peerSeq !== link.peerSeq) guarded('collected jobs', railPullHooks.collected);
    }
    if (!(page.events ?? []).every((event) => takeIn(event, link, result))) return result;
    // In the same turn as the records: the device stores both or neither.
    after = page.next_cursor ?? after;
    railSetCursorFor(connection_id, after);
    if (page.has_more && page.events?.length) continue;
    shareProgress(link, after);
    return { ...result, ended: 'read' };
  }
}

/** False when the reading breaks off at this event, and the page is read again with the next sweep. */
function takeIn(event: RailEvent, link: RailLink, result: PullResult): boolean {
  const { connection_id: id } = link;
  const key = `${id} ${event.id ?? event.seq}`;
  try {
    applyOne(event, link, result);
    if (lacksJob(event, link)) setAside(id, event);
    return true;
  } catch (failure) {
    console.warn(`[RAIL] ${event.type} couldn't be taken in`, failure);
    const times = (failures.get(key) ?? 0) + 1;
    failures.set(key, times);
    if (times < MOST_FAILURES) return false;
  }
  // It must not hold up a day's hours, and isn't lost either.
  setAside(id, event);
  toast(`An update from ${otherEnd(link)} couldn’t be read — ask what it was`);
  return true;
}

function setAside(id: string, event: RailEvent): void {
  _railPatchLocal(id, { aside: [...(positionOf(id)?.aside ?? []), event] });
}

/**
 * Whether a crew phone reports on a job that isn't here: somebody has deleted it, and another device may
 * bring it back with a change that hasn't gone up yet.
 */
function lacksJob(event: RailEvent, { kind }: RailLink): boolean {
  const { jobId } = event.payload ?? {};
  const isReport = kind === 'employee' && !isEmployeeDevice();
  const isGone = !!jobId && !find('jobs', String(jobId));
  return isReport && isGone && arrivedAt(event) > Date.now() - JOB_WAIT_MS;
}

function otherEnd({ kind, employeeId, name }: RailLink): string {
  if (isEmployeeDevice()) return 'your boss';
  return kind === 'employee' ? crewLabel(employeeId) : name || 'your PM';
}

/** The record that was in the way may have been mended since, or the app; or the job is back. */
function tryAgain(link: RailLink, result: PullResult): void {
  const { connection_id: id } = link;
  const { aside = [] } = positionOf(id) ?? {};
  if (!aside.length) return;
  const left = aside.filter((event) => {
    if (lacksJob(event, link)) return true;
    try {
      applyOne(event, link, result);
      return false;
    } catch {
      return true;
    }
  });
  if (left.length < aside.length) _railPatchLocal(id, { aside: left });
}

function applyOne(event: RailEvent, link: RailLink, result: PullResult): void {
  if (!railApplyEvent(event, link)) return;
  result.applied++;
  if (link.kind === 'pm' && event.type === 'job.created') {
    result.orders.push(jobOfRepair(String(event.payload?.repair_id).trim()));
  }
}

function noteRevoked({ connection_id, kind }: RailLink): void {
  if (kind !== 'employee') return;
  if (isEmployeeDevice()) empCutOff();
  else railRemoveConn(connection_id);
}

/**
 * Tells the business's next new device where to start: reading the whole log again would bring back
 * what has been deleted since. Only once the records themselves have gone up.
 */
function shareProgress({ connection_id: id }: RailLink, cursor: number): void {
  const record = find('railConnections', id);
  // In a new role there may be some that this device has kept to itself so far.
  if (!record || (record.applied ?? 0) >= cursor || lastKnownRestricted() || !isReady()) return;
  if (!sendable(ownerTag()).length) amend('railConnections', id, { applied: cursor });
}

/**
 * Takes in an event by the kind of the connection that delivered it, whatever the event says: the
 * same type means different things from a property manager and from a crew member.
 */
function railApplyEvent(event: RailEvent, link: RailLink): boolean {
  if (!event.type) return false;
  if (link.kind === 'employee') return railApplyEmployeeEvent(event, link);
  if (event.type === 'job.created') {
    return railApplyJobCreated(event.payload, link.name, arrivedAt(event));
  }
  if (event.type === 'status.changed') {
    const at = new Date(arrivedAt(event)).toISOString();
    // Without a place in the log it's the newest.
    const { seq = Infinity } = event;
    return railApplyStatusChanged(event.payload, { connection: link.connection_id, seq, at });
  }
  return false;
}

/** Both ends of a crew connection are of the same kind: the device knows which one it is. */
function railApplyEmployeeEvent(event: RailEvent, link: RailLink): boolean {
  return isEmployeeDevice() ? empApplyEvent(event) : railApplyCrewEvent(event, link);
}
