/** How jobs get to the phones of the crew, follow every edit there, and leave again. */
import { crewOccurrenceId } from '#core/crew-job';
import { guarded } from '#core/guard';
import { isToDo } from '#core/job-statuses';
import type { OwnerToCrew, SentEvents } from '#core/rail-events';
import type { Job } from '#core/types';
import { change, find } from '#data/records';
import { railConnById } from '#features/rail/rail-connections';
import { railOutboxHas } from '#features/rail/rail-outbox';
import { railPush } from '#features/rail/rail-push';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { mayBeClosed, phoneHas } from './crew-catch-up';
import { crewJobNews } from './crew-payload';
import { crewById, crewLabel } from './crew-roster';

const WARN_AGAIN_MS = 15_000;

/** When somebody was last told that a member's phone can't be reached: one save may send several events. */
const _crewToldAt = new Map<string, number>();

/**
 * Sends an event to a crew member's phone. Answers its place in the log, `true` when it landed
 * without one, and `false` when it didn't: then it waits for signal, or somebody is told.
 */
export async function crewSendJob<Type extends keyof OwnerToCrew>(
  crewId: string,
  type: Type,
  payload: SentEvents[Type],
  eventId: string,
): Promise<number | boolean> {
  const member = crewById(crewId);
  const link = member?.removedAt ? null : railConnById(member?.connectionId);
  if (!link) {
    // A phone that is off the crew has no copy of the job to lose.
    if (type === 'job.unassigned' || type === 'job.removed') return true;
    if (member && !member.removedAt) _crewSendDead(crewId);
    return false;
  }
  const landed = await railPush(type, payload, eventId, link);
  if (!landed && !railOutboxHas(link.connection_id, eventId)) _crewSendDead(crewId);
  return landed;
}

function _crewSendDead(crewId: string): void {
  if (Date.now() - (_crewToldAt.get(crewId) ?? 0) < WARN_AGAIN_MS) return;
  _crewToldAt.set(crewId, Date.now());
  toast(
    `${crewLabel(crewId)}’s phone isn’t linked — nothing was sent. Replace phone in My Crew, then it’ll go through. [CREW-NOCONN]`,
  );
}

/** Sends what a save calls for: a change of hands, or the job as it was saved. */
export function crewDispatchAssign(previous: string | undefined, job: Job): void {
  if ((previous || '') === (job.assignedTo || '')) crewSyncJob(job);
  else void handOver(previous, job);
}

/** The sends don't wait for the question: a closed window must not keep the job from its member. */
async function handOver(previous: string | undefined, job: Job): Promise<boolean> {
  const { id, assignedTo } = job;
  const sends: Promise<number | boolean>[] = [];
  if (previous) {
    // It may come back to them: then they aren't on their way yet.
    if (crewById(previous)?.stateJob === id) change('crew', previous, { state: '' });
    const event = crewOccurrenceId('unassign', id, previous);
    sends.push(crewSendJob(previous, 'job.unassigned', { jobId: id }, event));
  }
  if (assignedTo) {
    sends.push(crewAssign(job, assignedTo));
    guarded('later jobs of the series', () => _crewSeriesAsk(id, assignedTo));
  }
  return (await Promise.all(sends)).every(Boolean);
}

/** Puts a job on a member's phone, and opens it there again when it was finished. */
async function crewAssign(job: Job, crewId: string): Promise<number | boolean> {
  const event = crewOccurrenceId('assign', job.id, crewId);
  return crewSendJob(crewId, 'job.assigned', crewJobNews(job), event);
}

/** Asks whether the later jobs of a series go to the same member. */
async function _crewSeriesAsk(jobId: string, crewId: string): Promise<void> {
  if (!find('jobs', jobId)?.seriesId) return;
  const name = crewLabel(crewId);
  const seriesAssignAll = await ask(
    `This job repeats.\n\nSend the future ones to ${name} too?\n\nOK = every new one goes straight to ${name}.\nCancel = each new one lands on you to hand out.`,
  );
  change('jobs', jobId, { seriesAssignAll });
}

/** Gives a job to a member, or back to the owner (''), at once. */
export async function jobAssignTo(jobId: string, crewId: string): Promise<void> {
  const previous = find('jobs', jobId)?.assignedTo ?? '';
  if (previous === crewId) return;
  const job = change('jobs', jobId, { assignedTo: crewId });
  if (!job || !(await handOver(previous, job))) return;
  toast(crewId ? `Sent to ${crewLabel(crewId)}` : 'Unassigned');
}

/** Keeps the phone of the job's member in step. Call it after the job's change has been saved. */
export function crewSyncJobById(jobId: string): void {
  const job = find('jobs', jobId);
  if (job) crewSyncJob(job);
}

export function crewSyncJob(job: Job): void {
  const { id, assignedTo, _u = Date.now() } = job;
  if (!assignedTo) return;
  if (!isToDo(job)) {
    const event = crewOccurrenceId('status-rm', id, assignedTo);
    void crewSendJob(assignedTo, 'job.removed', { jobId: id }, event);
  } else if (mayBeClosed(phoneHas(job, crewById(assignedTo)?.connectionId))) {
    void crewAssign(job, assignedTo);
  } else {
    // One revision is one event, however often it's sent.
    void crewSendJob(assignedTo, 'job.updated', crewJobNews(job), `jobupd_${id}_${_u}`);
  }
}
