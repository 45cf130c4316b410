import type { TimeEntry } from '#core/types';
import { lists } from '#data/lists';
import { supRestricted } from '#data/session';
import { railConnById } from '#features/rail/rail-connections';
import { timerSessionMs } from '#features/timer/job-timer';
import { crewById } from './crew-roster';

/** Crew members end their timers on their phones: a lost one, or one that is off the crew, never does. */

/** A session that runs for longer was most likely forgotten. */
const UNCONFIRMED_MS = 12 * 3_600_000;

/** The session that runs on a member's phone. */
export function crewTimer(crewId: string): TimeEntry | undefined {
  return lists.timeEntries.findLast(({ who, start, end }) => who === crewId && start && !end);
}

export function isUnconfirmed(session: TimeEntry): boolean {
  return timerSessionMs(session) > UNCONFIRMED_MS;
}

/** Whether the business has to say when this work ended. Supervisors don't change anybody's hours. */
export function isLeftRunning(session: TimeEntry): boolean {
  const { who, start, end } = session;
  if (!who || !start || end || supRestricted()) return false;
  const link = railConnById(crewById(who)?.connectionId);
  // What ran on a former phone doesn't run on the one that was linked since.
  return !link || Date.parse(start) < link.linked_at || isUnconfirmed(session);
}
