/** Who is on the crew, and what each member is called wherever they're named. */
import { fmtDate, fmtTime, localDayStr, localTimeStr, todayStr } from '#core/days';
import { isToDo } from '#core/job-statuses';
import type { CrewMember, Job } from '#core/types';
import { indexed } from '#data/indexed';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { supRestricted } from '#data/session';
import { railConnById } from '#features/rail/rail-connections';

/** The members who work for the business now. */
export function crewList(): CrewMember[] {
  return lists.crew.filter((member) => !member.removedAt);
}

/** Those who have left: their jobs, trips and hours keep their names. */
export function crewPast(): CrewMember[] {
  return lists.crew.filter((member) => member.removedAt);
}

export function crewById(id: string | null | undefined): CrewMember | null {
  return find('crew', id) ?? null;
}

const jobsByMember = indexed('jobs', ({ assignedTo }) => assignedTo || undefined);

/** What a member has been given to do, done or not. */
export function jobsOfMember(id: string): readonly Job[] {
  return jobsByMember().get(id) ?? [];
}

/** An account without crew sees nothing of the crew's controls. */
export function crewGateVisible(): boolean {
  return crewList().length > 0;
}

/** Supervisors work with the crew; who is on it is for the owner and the office to say. */
export function crewCanAdd(): boolean {
  return !supRestricted();
}

/** Whether the member has a phone that this device can send to. */
export function hasPhone({ connectionId }: CrewMember): boolean {
  return railConnById(connectionId) !== null;
}

export const NO_PHONE = '⚠ Phone not linked — jobs won’t reach them';

/**
 * Whether the member has said so today, of a job that is still theirs to do: nobody says that they have
 * arrived.
 */
export function isOnWay({ id, state, stateJob, stateAt = 0 }: CrewMember): boolean {
  const today = todayStr();
  const job = find('jobs', stateJob);
  const isTheirs = job?.assignedTo === id && isToDo(job, today);
  return state === 'onway' && localDayStr(new Date(stateAt)) === today && isTheirs;
}

/** The slot that a member has by now: a new phone gives them another one. */
export function currentSlot(id: string): string {
  const member = lists.crew.find((one) => one.id === id || one.formerIds?.includes(id));
  return member?.id ?? id;
}

/** The member's name; without one the number of their slot. Never empty. */
export function crewLabel(id: string | null | undefined): string {
  if (!id) return 'Crew';
  const slot = currentSlot(id);
  return crewById(slot)?.name || `Crew ${slotNumber(slot)}`;
}

/** 'owner/3' has slot 3. */
export function slotNumber(id: string): string {
  return id.slice(id.lastIndexOf('/') + 1);
}

export function _crewInitial({ id, name = '' }: Partial<CrewMember>): string {
  const [first] = name.trim();
  return first?.toUpperCase() || slotNumber(id ?? '') || '?';
}

/** The day on which a member joined or left. */
export function _crewJoined(time: CrewMember['removedAt']): string {
  const day = time ? localDayStr(new Date(time)) : '';
  return day ? fmtDate(day) : 'recently';
}

export function _crewAgo(time: number): string {
  const minutes = Math.floor((Date.now() - time) / 60_000);
  if (minutes < 2) return 'just now';
  if (minutes < 60) return `${minutes} min ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}

/** The time of day of an instant, as people say it. */
export function _crewHhmm(time: number | string | undefined): string {
  return fmtTime(localTimeStr(new Date(time ?? NaN)));
}
