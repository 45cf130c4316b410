import type { SentEvents, SentType } from '#core/rail-events';
import { isClosed } from '#core/job-statuses';
import type { Job } from '#core/types';
import { lists } from '#data/lists';
import { amend, find } from '#data/records';
import { railConnById, type RailLink } from '#features/rail/rail-connections';
import { waitingEvents } from '#features/rail/rail-outbox';
import { railPush } from '#features/rail/rail-push';
import { crewJobPayload } from './crew-payload';
import { crewList } from './crew-roster';

/**
 * Whether each phone has its jobs as they are. Every change is sent at once, by the device on which it's
 * made and as that one knows the job: two that change it apart from each other leave the phone with half
 * of it, and one that doesn't know yet that a job goes on takes it away. So what was told last is noted,
 * and told anew where the records have come to say something else.
 */

/** In place of a job's copy: the phone has it as finished, or not at all. */
export const CLOSED = 'closed';

interface Told {
  readonly seq: number;
  /** The copy's short form. */
  readonly as: string;
  /** The last event that opens the job on the phone, whatever the member had said of it. */
  readonly opened?: number | undefined;
}

/** What this device has told, by connection and job: the records may know an earlier one as the last. */
const toldHere = new Map<string, Told>();

/** The short form of something that is sent, to compare it with a later one. */
export function shortForm(sent: object): string {
  const text = JSON.stringify(sent);
  let hash = 0;
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) | 0;
  return String(hash >>> 0);
}

/**
 * What the phone of a connection has of a job, in short; undefined for nothing. One that was finished
 * there is closed, unless something was on its way by then that opened it again.
 */
export function phoneHas(
  { railSentConn, railSentAs, railOpenedSeq, railFinished }: Job,
  connection: string | undefined,
  told?: Told,
): string | undefined {
  const noted = railSentConn === connection ? { as: railSentAs, opened: railOpenedSeq } : {};
  const opened = Math.max(told?.opened ?? 0, noted.opened ?? 0);
  const isFinished = railFinished?.connection === connection && railFinished!.read >= opened;
  return isFinished ? CLOSED : (told ?? noted).as;
}

/** Notes an event about a job that has landed. */
export function noteTold(type: SentType, payload: object, seq: number, connection: string): void {
  const { job, jobId } = payload as Partial<SentEvents['job.assigned'] & SentEvents['job.removed']>;
  const id = job?.id ?? jobId;
  if (!type.startsWith('job.') || !id) return;
  const key = `${connection} ${id}`;
  const opened = type === 'job.assigned' ? seq : toldHere.get(key)?.opened;
  const told = { seq, as: job ? shortForm(job) : CLOSED, opened };
  toldHere.set(key, told);
  const current = linkOf(find('jobs', id));
  // It may have gone to somebody else meanwhile.
  if (current ? current.connection_id === connection : job) note(id, told, connection);
}

/** The job's screen tells by it, too, whether the phone has collected the job. */
function note(id: string, { seq, as, opened }: Told, connection: string): void {
  amend('jobs', id, {
    railSentSeq: seq,
    railSentAs: as,
    ...(opened === seq && { railOpenedSeq: seq }),
    railSentAt: Date.now(),
    railSentConn: connection,
  });
}

function linkOf(job: Job | undefined): RailLink | null {
  const member = job?.assignedTo && crewList().find(({ id }) => id === job.assignedTo);
  return member ? railConnById(member.connectionId) : null;
}

/** Looks through the jobs of the crew; runs with every sweep of the rail. */
export function crewCatchUp(): void {
  const links = new Map(crewList().map(({ id, connectionId }) => [id, railConnById(connectionId)]));
  const underWay = new Set(waitingEvents().map(({ payload }) => jobOf(payload)));
  for (const job of lists.jobs) {
    const link = links.get(job.assignedTo ?? '');
    if (link && !underWay.has(job.id)) bringUpToDate(job, link);
  }
  for (const [key, { seq, as }] of toldHere) {
    const [connection = '', id = ''] = key.split(' ');
    const link = railConnById(connection);
    const assignee = find('jobs', id)?.assignedTo ?? '';
    if (as === CLOSED || underWay.has(id) || links.get(assignee)?.connection_id === connection)
      continue;
    if (link) void railPush('job.unassigned', { jobId: id }, `catchup_${id}_${seq}`, link);
    else toldHere.delete(key);
  }
}

function jobOf(payload: object): string | undefined {
  const { job, jobId } = payload as { job?: { id: string }; jobId?: string };
  return job?.id ?? jobId;
}

function bringUpToDate(job: Job, link: RailLink): void {
  const { id, railSentSeq, railSentConn } = job;
  const connection = link.connection_id;
  const here = toldHere.get(`${connection} ${id}`);
  const isNewer = here && (railSentConn !== connection || here.seq > (railSentSeq ?? 0));
  if (isNewer) note(id, here, connection);
  const told = phoneHas(job, connection, isNewer ? here : undefined);
  if (isClosed(job)) {
    if (told === CLOSED || told === undefined) return;
    void railPush('job.removed', { jobId: id }, `catchup_${id}_${railSentSeq}`, link);
    return;
  }
  const copy = crewJobPayload(job);
  const as = shortForm(copy);
  if (told === as) return;
  const type = told === undefined || told === CLOSED ? 'job.assigned' : 'job.updated';
  // Several devices may find it: the rail takes it once.
  void railPush(type, { job: copy }, `catchup_${id}_${railSentSeq ?? 0}_${as}`, link);
}
