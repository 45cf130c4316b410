import { guarded } from '#core/guard';
import { freshId } from '#core/records';
import type { CrewMember, CrewMessage } from '#core/types';
import { lists } from '#data/lists';
import { amend, change } from '#data/records';
import { railConnById } from '#features/rail/rail-connections';
import { railOutboxHas } from '#features/rail/rail-outbox';
import { railPush } from '#features/rail/rail-push';
import { crewSendJob } from './crew-dispatch';
import { isKnown } from './crew-report';
import { crewById, crewList, currentSlot } from './crew-roster';

/**
 * The messages between the business and a crew member: in which order they stand, and which of them the
 * member's phone still has to get. One that a former phone never collected goes to the new one.
 */

function placeOf({ place, at }: CrewMessage): number {
  return place ?? at ?? 0;
}

/** The thread with a new message, below all that its reader had before: clocks differ. */
export function withMessage(
  thread: readonly CrewMessage[],
  message: CrewMessage,
): readonly CrewMessage[] {
  const last = Math.max(0, ...thread.map(placeOf));
  return [...thread, message.at > last ? message : { ...message, place: last + 1 }];
}

export function inOrder(thread: readonly CrewMessage[] = []): readonly CrewMessage[] {
  return thread.toSorted((one, other) => placeOf(one) - placeOf(other));
}

/** Writes to a member. Without a phone it waits for the next one. */
export function crewSay({ id, msgs = [] }: CrewMember, text: string): void {
  const message = { id: freshId('m_'), text, at: Date.now() };
  change('crew', id, { msgs: withMessage(msgs, { ...message, mine: true, onWay: {} }) });
  guarded('message to the crew', () => crewSendJob(id, 'message.sent', message, message.id));
}

/**
 * What was written to a member's former slot by somebody who hadn't heard of the new one. The record is
 * gone by then, here or on another device.
 */
export function bringMessages({ id, msgs = [] }: CrewMember): void {
  const member = crewById(currentSlot(id));
  if (!member || member.id === id) return;
  const missing = msgs.filter((message) => !isKnown(member, 'msgs', message.id));
  if (missing.length) amend('crew', member.id, { msgs: [...(member.msgs ?? []), ...missing] });
}

/** Notes where on the rail a message stands. */
export function noteMessage(id: string, connection: string, seq: number): void {
  const member = lists.crew.find(({ connectionId }) => connectionId === connection);
  noteWay(member, (message) => (message.id === id ? { connection, seq } : message.onWay));
}

/** The phone at the other end has read so far. */
export function noteCollected(connection: string, read: number): void {
  const member = lists.crew.find(({ connectionId }) => connectionId === connection);
  const isCollected = ({ onWay }: CrewMessage) =>
    onWay?.connection === connection && (onWay.seq ?? Infinity) <= read;
  noteWay(member, (message) => (isCollected(message) ? undefined : message.onWay));
}

function noteWay(
  member: CrewMember | undefined,
  wayOf: (message: CrewMessage) => CrewMessage['onWay'],
): void {
  const { id, msgs = [] } = member ?? {};
  const noted = msgs.map((message) => ({ ...message, onWay: message.onWay && wayOf(message) }));
  amend('crew', id, { msgs: noted });
}

/** Sends what no phone of a member has; runs with every sweep of the rail. */
export function crewSendWaiting(): void {
  for (const { connectionId = '', msgs } of crewList()) {
    const link = railConnById(connectionId);
    if (!link) continue;
    for (const { id, text, at, onWay } of inOrder(msgs)) {
      if (!onWay || onWay.connection === connectionId || railOutboxHas(connectionId, id)) continue;
      // Several devices may find it: the rail takes it once.
      void railPush('message.sent', { id, text, at }, id, link);
    }
  }
}
