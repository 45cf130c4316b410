import { addDays, DAY_MS, todayStr } from '#core/days';
import type { SentEvents, SentType } from '#core/rail-events';
import { isBilled, isToDo } from '#core/job-statuses';
import { hashOf } from '#core/text';
import type { Job, JobTold } from '#core/types';
import { lists } from '#data/lists';
import { amend, find } from '#data/records';
import { railConnById, railConnsOf, type RailLink } from '#features/rail/rail-connections';
import { _railPatchLocal, positionOf } from '#features/rail/rail-device';
import { waitingEvents } from '#features/rail/rail-outbox';
import { railPush } from '#features/rail/rail-push';
import { crewJobNews } from './crew-payload';
import { crewList } from './crew-roster';

/**
 * Whether each phone has its jobs as they are. Every change is sent at once, by the device on which it's
 * made and as that one knows the job: two that change it apart from each other leave the phone with half
 * of it, and one that doesn't know yet that a job goes on takes it away. So what was told last is noted,
 * and told anew where the records have come to say something else.
 *
 * A job is at 9:00. The office moves it to 10:00 and tells the phone "10:00, Smith St"; the owner, who
 * hasn't heard of that, corrects the address and tells it "9:00, Smyth St". The records join to "10:00,
 * Smyth St", the phone was told "9:00, Smyth St" last: the next sweep tells it what the records say.
 */

/** In place of a job's copy: the phone has it as finished, or not at all. */
export const CLOSED = 'closed';
/**
 * In place of a copy that was on its way when the member finished the job: where the job had been taken off
 * the phone in between, it has opened it again.
 */
const UNCLEAR = 'unclear';

/**
 * How long a device remembers that it took a job off a phone: another one that puts it back at the same time
 * may note that last, and only this one knows that the phone has nothing.
 */
const REMEMBERED_MS = 7 * DAY_MS;

/** The short form of something that is sent, to compare it with a later one. */
export function shortForm(sent: object): string {
  return String(hashOf(JSON.stringify(sent)) >>> 0);
}

/**
 * What the phone of a connection has of a job, in short; undefined for nothing. One that was finished
 * there is closed, unless something was on its way by then that opened it again.
 */
export function phoneHas(job: Job, connection = ''): string | undefined {
  const [here, noted] = [toldHere(job.id, connection), toldOf(job, connection)];
  const opened = Math.max(here?.opened ?? 0, noted?.opened ?? 0);
  const last = isLater(here, noted) ? here : noted;
  const { railFinished: finished } = job;
  const isClosedThere =
    finished?.connection === connection && !finished.isOpen && finished.read >= opened;
  if (!isClosedThere) return last?.as;
  return last && last.as !== CLOSED && last.seq > finished.read ? UNCLEAR : CLOSED;
}

/** Whether only handing the job over again is sure to open it on the phone. */
export function mayBeClosed(told: string | undefined): boolean {
  return told === CLOSED || told === UNCLEAR;
}

/** What the records know as the last: another device's version of them may have won. */
function toldOf({ railSentAs }: Job, connection: string): JobTold | undefined {
  return railSentAs?.connection === connection ? railSentAs : undefined;
}

/** What this device itself has told last. */
function toldHere(id: string, connection: string): JobTold | undefined {
  return positionOf(connection)?.told?.[id];
}

function keepTold(id: string, connection: string, now: JobTold | undefined): void {
  const { [id]: _before, ...others } = positionOf(connection)?.told ?? {};
  _railPatchLocal(connection, { told: now ? { ...others, [id]: now } : others });
}

function isLater(one: JobTold | undefined, other: JobTold | undefined): boolean {
  return (one?.seq ?? 0) > (other?.seq ?? 0);
}

/** Notes an event about a job that has landed. */
export function noteTold(type: SentType, payload: object, seq: number, connection: string): void {
  const { job, jobId } = payload as Partial<SentEvents['job.assigned'] & SentEvents['job.removed']>;
  const id = job?.id ?? jobId;
  if (!type.startsWith('job.') || !id) return;
  const record = find('jobs', id);
  const before = toldHere(id, connection) ?? (record && toldOf(record, connection));
  const opened = type === 'job.assigned' ? seq : before?.opened;
  const told = { seq, as: job ? shortForm(job) : CLOSED, opened };
  keepTold(id, connection, told);
  const current = linkOf(record);
  // It may have gone to somebody else meanwhile.
  if (current ? current.connection_id === connection : job) note(id, told, connection);
}

/** The job's screen tells by it, too, whether the phone has collected the job. */
function note(id: string, told: JobTold, connection: string): void {
  amend('jobs', id, {
    railSentSeq: told.seq,
    railSentAt: Date.now(),
    railSentConn: connection,
    railSentAs: { ...told, connection },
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
  for (const link of railConnsOf('employee')) {
    for (const [id, { seq, as }] of Object.entries(positionOf(link.connection_id)?.told ?? {})) {
      const job = find('jobs', id);
      const current = links.get(job?.assignedTo ?? '');
      if (underWay.has(id) || current?.connection_id === link.connection_id) continue;
      if (as !== CLOSED) {
        void railPush('job.unassigned', { jobId: id }, `catchup_${id}_${seq}`, link);
      } else if (isLongSettled(job)) keepTold(id, link.connection_id, undefined);
    }
  }
}

function isLongSettled(job: Job | undefined): boolean {
  return (job?._u ?? 0) < Date.now() - REMEMBERED_MS;
}

function jobOf(payload: object): string | undefined {
  const { job, jobId } = payload as { job?: { id: string }; jobId?: string };
  return job?.id ?? jobId;
}

function bringUpToDate(job: Job, link: RailLink): void {
  const { id } = job;
  const { connection_id: connection } = link;
  const here = toldHere(id, connection);
  if (here && isLater(here, toldOf(job, connection))) note(id, here, connection);
  const told = phoneHas(job, connection);
  const seq = Math.max(here?.seq ?? 0, toldOf(job, connection)?.seq ?? 0);
  const isOpenThere = told !== CLOSED && told !== undefined;
  // On another device it may still be yesterday: it would put back what this one takes away, and so on.
  if (!isToDo(job, isOpenThere ? addDays(todayStr(), -1) : todayStr())) {
    if (isOpenThere) {
      void railPush('job.removed', { jobId: id }, `catchup_${id}_${seq}`, link);
    } else if (here && isLongSettled(job)) keepTold(id, connection, undefined);
    return;
  }
  const news = crewJobNews(job);
  const as = shortForm(news.job);
  if (told === as) return;
  // Older versions of the app take billed work off the phone, also before it's done: told once is enough, or
  // the two would go on for ever.
  if (isBilled(job) && told === CLOSED && here?.as === as) return;
  const type = told === undefined || mayBeClosed(told) ? 'job.assigned' : 'job.updated';
  // Several devices may find it: the rail takes it once.
  void railPush(type, news, `catchup_${id}_${seq}_${as}`, link);
}
