import type { TimeEntry } from '#core/types';
import { lists } from '#data/lists';
import { maySave } from '#data/roles';
import { railConnById } from '#features/rail/rail-connections';
import { hasOverrun } from '#features/timer/job-timer';
import { crewById } from './crew-roster';

/** Crew members end their timers on their phones: a lost one, or one that is off the crew, never does. */

/** The session that runs on a member's phone. */
export function crewTimer(crewId: string): TimeEntry | undefined {
  return lists.timeEntries.findLast(({ who, start, end }) => who === crewId && start && !end);
}

/** Whether somebody at this device has to say when this work ended. */
export function isLeftRunning(session: TimeEntry): boolean {
  const { who, start, end } = session;
  if (!who || !start || end || !maySave('timeEntries')) return false;
  const link = railConnById(crewById(who)?.connectionId);
  // What ran on a former phone doesn't run on the one that was linked since.
  return !link || Date.parse(start) < link.linked_at || hasOverrun(session);
}
