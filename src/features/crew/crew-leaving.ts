/** How a member's phone is taken off the crew: for a new one, for good, or without a trace. */
import { guarded } from '#core/guard';
import { isToDo } from '#core/job-statuses';
import { counted } from '#core/text';
import type { CrewMember, Job, TimeEntry, Trip } from '#core/types';
import { lists } from '#data/lists';
import { amend, change, find, put, remove, seed } from '#data/records';
import { sbUser } from '#data/session';
import { pullOnce } from '#data/sync';
import { railConnById, railRemoveConn } from '#features/rail/rail-connections';
import { railRevokeConn } from '#features/rail/rail-revoke';
import { openTimerEnd } from '#features/timer/timer-form';
import { SETTINGS } from '#platform/build-settings';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { crewCatchUp } from './crew-catch-up';
import { openAddEmployee } from './crew-joining';
import { crewPushProfile } from './crew-profile';
import { crewById, crewCanAdd, crewLabel, jobsOfMember } from './crew-roster';
import { bringMessages } from './crew-thread';
import { crewTimer } from './crew-timers';

/** What a send to the former phone left on a job says nothing about another one. */
const NOT_SENT = {
  railSentSeq: null,
  railSentAs: undefined,
  railFinished: undefined,
  railSentAt: undefined,
  railSentConn: undefined,
} as const;

/** Whether this login may change who is on the crew; says so when it may not. */
function mayChangeCrew(): boolean {
  if (crewCanAdd()) return true;
  toast('Crew changes are the business owner’s — ask them');
  return false;
}

export async function crewReplacePhone(id: string): Promise<void> {
  const member = crewById(id);
  if (!mayChangeCrew() || !member) return;
  const agreed = await ask(
    `Replace ${nameOf(member)}'s phone?\n\nTheir old phone stops working straight away. Everything they've already done — their jobs, hours and trips — moves to the new one.`,
    { yes: 'Replace phone', danger: true },
  );
  if (!agreed || !(await endPhone(id))) return;
  change('crew', id, { connectionId: '' });
  const asked = openAddEmployee(id);
  askWorkEnd(id);
  await asked;
}

export async function crewRemove(id: string): Promise<void> {
  const member = crewById(id);
  if (!mayChangeCrew() || !member) return;
  const open = jobsOfMember(id).filter((job) => isToDo(job)).length;
  const left = open ? `\n\n${counted(open, 'open job')} will need somebody else.` : '';
  const agreed = await ask(
    `Remove ${nameOf(member)}?\n\nTheir phone stops working straight away. Their jobs, trips and hours stay with your business.${left}`,
    { yes: 'Remove', danger: true },
  );
  if (!agreed || !(await endPhone(id))) return;
  change('crew', id, { connectionId: '', removedAt: Date.now() });
  askWorkEnd(id);
  toast(member.name ? `${member.name} removed` : 'Crew member removed');
}

function nameOf({ name }: CrewMember): string {
  return name || 'this crew member';
}

/** Somebody has joined with a new phone as if they were new: both entries become that of the new one. */
export async function crewUnite(...ids: [string, string]): Promise<void> {
  const linkedAt = (id: string) => railConnById(crewById(id)?.connectionId)?.linked_at ?? 0;
  const [oldId, newId] = ids.sort((one, other) => linkedAt(one) - linkedAt(other));
  if (!(await endPhone(oldId))) return;
  askWorkEnd(oldId);
  if (_crewRekey(oldId, newId)) crewMoved(newId);
}

/** True once the member's phone can't reach the business any more; else the message bar says why. */
async function endPhone(id: string): Promise<boolean> {
  const connection = () => crewById(id)?.connectionId;
  if (!connection()) return true;
  // The connection may have been made on another device a moment ago.
  if (!railConnById(connection()) && !(await pullOnce())) {
    toast("Couldn't remove them — they are still connected. Try again when you have signal.");
    return false;
  }
  const link = railConnById(connection());
  return link === null || railRevokeConn(link.connection_id);
}

/** Nobody can stop a timer any more that runs on a phone off the crew. */
function askWorkEnd(id: string): void {
  const session = crewTimer(id);
  if (session) openTimerEnd(session);
}

/** Moves a member to the slot of their new phone. True when there was one to move. */
export function _crewRekey(oldId: string | undefined, newId: string): boolean {
  const member = crewById(oldId);
  if (!member || !newId || member.id === newId) return false;
  const { _u, _when, ...fields } = member;
  // The new phone may have been heard of already, and its member been named.
  const present = crewById(newId);
  const formerIds = [...(present?.formerIds ?? []), ...(member.formerIds ?? []), member.id];
  const isSet = ([, value]: [string, unknown]) => value !== '' && value !== null;
  const known = Object.fromEntries(Object.entries(present ?? {}).filter(isSet));
  const { joinedAt } = member;
  const moved = { ...fields, ...known, id: newId, joinedAt, removedAt: null, formerIds };
  if (present) put('crew', { ...moved, msgs: joinedThreads(member, present) });
  else seed('crew', moved);
  remove('crew', member.id);
  return true;
}

/** All that is a member's follows them to their new phone, which hears who they are. */
export function crewMoved(id: string): void {
  adoptFromFormerSlots();
  crewPushProfile(id);
  toast(`${crewById(id)?.name || 'They'} — new phone linked, everything moved across`);
}

/**
 * Gives members what still stands under the slot of an earlier phone. Another device may have written it
 * there without knowing of the new one, so this runs whenever such records change.
 */
export function adoptFromFormerSlots(): void {
  if (!crewCanAdd()) return;
  for (const { id, formerIds = [] } of lists.crew) for (const old of formerIds) adopt(old, id);
}

function adopt(oldId: string, newId: string): void {
  // A device that still heard of the former phone may have kept the member there.
  const kept = find('crew', oldId);
  if (kept) {
    remove('crew', oldId);
    bringMessages(kept);
  }
  const { jobs, times, kms } = crewPurgeScope(oldId);
  for (const { id } of times) amend('timeEntries', id, { who: newId });
  for (const { id } of kms) amend('kms', id, { crewId: newId });
  for (const { id } of jobs) amend('jobs', id, { assignedTo: newId, ...NOT_SENT });
  if (jobs.length) guarded('jobs for the new phone', crewCatchUp);
}

function joinedThreads(...members: CrewMember[]): CrewMember['msgs'] {
  return members.flatMap(({ msgs = [] }) => msgs);
}

/** Only the account that maintains the app can delete a past member with all that is theirs. */
export function crewPurgeVisible(): boolean {
  return SETTINGS.CREW_PURGE_UID !== '' && sbUser() === SETTINGS.CREW_PURGE_UID;
}

interface PurgeScope {
  readonly jobs: readonly Job[];
  readonly times: readonly TimeEntry[];
  readonly kms: readonly Trip[];
}

/** What is a member's in the records of the business. */
function crewPurgeScope(id: string): PurgeScope {
  return {
    jobs: jobsOfMember(id),
    times: lists.timeEntries.filter(({ who }) => who === id),
    kms: lists.kms.filter(({ crewId }) => crewId === id),
  };
}

export async function crewPurge(id: string): Promise<boolean> {
  if (!crewPurgeVisible() || !find('crew', id)) return false;
  const { jobs, times, kms } = crewPurgeScope(id);
  const name = crewLabel(id);
  const agreed = await ask(
    `PURGE ${name} completely?\n\nDeletes: this crew record, ${counted(times.length, 'time session')}, ${counted(kms.length, 'trip')}.\nDetaches: ${counted(jobs.length, 'job')} back to you (the jobs themselves are kept).\n\nThis is permanent and it syncs to every device. There is no undo.`,
    { yes: 'Purge', danger: true },
  );
  if (!agreed) return false;
  for (const job of jobs) change('jobs', job.id, { assignedTo: '', ...NOT_SENT });
  remove('timeEntries', ...times.map((session) => session.id));
  remove('kms', ...kms.map((trip) => trip.id));
  const connectionId = crewById(id)?.connectionId;
  if (railConnById(connectionId)) void railRevokeConn(connectionId!);
  else if (connectionId) railRemoveConn(connectionId);
  // Last: whatever fails before leaves the member for another try.
  remove('crew', id);
  toast(`Purged ${name}`);
  return true;
}
