import { localDayStr } from '#core/days';
import { guarded } from '#core/guard';
import { isBilled, isFinished, isToDo } from '#core/job-statuses';
import type { RailEvent } from '#core/rail-events';
import { changedAt } from '#core/record-versions';
import type { CrewMember, CrewMessage, Job, LineItem, Photo, PhotoLabel } from '#core/types';
import { amend, find } from '#data/records';
import { askAgain } from '#features/documents/job-billing';
import { advanceSeries } from '#features/jobs/job-series';
import type { RailLink } from '#features/rail/rail-connections';
import { isOpenEnded } from '#features/schedule/job-look';
import { endTimersOfDoneJobs } from '#features/timer/job-timer';
import { toast } from '#ui/message-bar';
import { crewEventNotify } from './crew-event-notice';
import { addExpense, addReceipt, addTrip, addVehicle, readOdometer } from './crew-expense-events';
import {
  _railCrewSeen,
  type CrewReport,
  imageOf,
  isKnown,
  logged,
  numberOf,
  report,
  reportEntry,
  reportNew,
  reportOf,
  textOf,
} from './crew-report';
import { crewById } from './crew-roster';
import { withMessage } from './crew-thread';

/** What the phones of the crew report, taken into the records of the business. */

/** What is done with each type; true when it changed something. Other types are left alone. */
const APPLIERS: Readonly<Record<string, (event: CrewReport) => boolean>> = {
  'job.done': finishJob,
  'job.onway': (event) => state(event, 'onway'),
  'job.reopened': reopenJob,
  'time.started': startSession,
  'time.stopped': stopSession,
  'line.added': addLine,
  'photo.added': addPhoto,
  'expense.added': addExpense,
  'expense.receipt': addReceipt,
  'trip.added': addTrip,
  'home.set': setHome,
  'vehicle.added': addVehicle,
  'odometer.read': readOdometer,
  'message.sent': addMessage,
  'push.token': (event) => {
    _railCrewSeen(event);
    return false;
  },
};

const LONGEST_THREAD = 300;
const TOAST_LENGTH = 60;

/**
 * Takes what a crew member's phone reports into the records of the business; true when it changed
 * something. When it fails, the event is read again with the next sweep.
 */
export function railApplyCrewEvent(event: RailEvent, link: RailLink): boolean {
  if (!Object.hasOwn(APPLIERS, event.type)) return false;
  const told = reportOf(event, link);
  if (!APPLIERS[event.type]!(told)) return false;
  guarded('notice of a crew event', () => crewEventNotify(event, told));
  return true;
}

function state(event: CrewReport, now: CrewMember['state']): true {
  const { payload, at } = event;
  _railCrewSeen(event, { state: now, stateJob: textOf(payload.jobId), stateAt: at });
  return true;
}

function setHome(event: CrewReport): true {
  const { addr, lat, lng } = event.payload;
  _railCrewSeen(event, { homeAddr: textOf(addr), homeLat: numberOf(lat), homeLng: numberOf(lng) });
  return true;
}

function finishJob(event: CrewReport): boolean {
  const { payload, name, at } = event;
  state(event, 'done');
  const job = find('jobs', textOf(payload.jobId));
  if (!job || isHeard(event, job)) return false;
  const time = timeOfStatus(event, job);
  const railFinished = saidOn(event, job);
  // An invoice may have gone out before the work.
  const isAhead = isBilled(job) && !job.doneAt;
  if (isFinished(job) && !isAhead) {
    // Where another device has opened it again in the meantime, the phone has to get it anew.
    amend('jobs', job.id, { railFinished }, time);
    return false;
  }
  const day = localDayStr(new Date(at));
  const { date = day, _log } = job;
  const doneAt = job.doneAt || new Date(at).toISOString();
  const status = isAhead ? job.status : 'done';
  const was = {
    ...(isAhead ? { doneAt: '' } : { status: job.status }),
    ...(isOpenEnded(job) && { dateTo: null }),
  };
  const news: Partial<Job> = {
    status,
    railFinished: { ...railFinished, was },
    // Timers of the business on this job end by it.
    _log: logged({ ...event, arrived: at }, _log, { a: 'set-status', f: 'done' }),
  };
  const finished = amend('jobs', job.id, news, time);
  // Somebody has changed its status since, of which the phone hadn't heard.
  if (finished?.status !== status) return false;
  const fields: Partial<Job> = {
    doneAt,
    // Open-ended work would go on to stand on every day.
    ...(isOpenEnded(job) && { dateTo: date > day ? date : day }),
  };
  askAgainAt(time, job, amend('jobs', job.id, fields, time) ?? job);
  toast(`${name} finished ${job.type || 'a job'}`);
  guarded('timer of a finished job', endTimersOfDoneJobs);
  guarded('next job of the series', () => advanceSeries(job.id));
  return true;
}

/** What the member finished themselves is open again, unless somebody has billed it or closed it since. */
function reopenJob(event: CrewReport): boolean {
  const { payload, name, connectionId } = event;
  state(event, '');
  const job = find('jobs', textOf(payload.jobId));
  if (!job || isHeard(event, job)) return false;
  const { railFinished, _log } = job;
  const was = railFinished?.connection === connectionId ? railFinished.was : undefined;
  const ended = was?.doneAt === undefined ? 'status' : 'doneAt';
  const isTheirs = isFinished(job) && changedAt(job, ended) === changedAt(job, 'railFinished');
  const time = timeOfStatus(event, job);
  // Where it stays closed, it has to leave the phone.
  amend('jobs', job.id, { railFinished: { ...saidOn(event, job), isOpen: true } }, time);
  if (was && isTheirs) {
    const a = { a: 'set-status', f: was.status ?? 'confirmed' };
    const opened = { ...was, openedByPayment: false, _log: logged(event, _log, a) };
    askAgainAt(time, job, amend('jobs', job.id, opened, time) ?? job);
  }
  const what = job.type || 'a job';
  if (isToDo(find('jobs', job.id) ?? job)) toast(`${name} opened ${what} again`);
  else toast(`${name} wants to go on with ${what} — open it again if that’s right`);
  return true;
}

/** What somebody has said of its invoices since stands. */
function askAgainAt(time: number, before: Job, job: Job): void {
  guarded('work that was left', () =>
    askAgain(before, job, (list, id, news) => amend(list, id, news, time)),
  );
}

/** Whether this or something later from the same phone has been taken in: a log may be read again. */
function isHeard({ connectionId, arrived }: CrewReport, { railFinished }: Job): boolean {
  return railFinished?.connection === connectionId && (railFinished.arrived ?? 0) >= arrived;
}

function saidOn({ connectionId, arrived, payload }: CrewReport, job: Job) {
  const read = numberOf(payload.read) ?? job.railSentSeq ?? 0;
  return { connection: connectionId, read, arrived };
}

/**
 * When a phone's word on a job counts as said: after all that it knew of by then, and after what it said
 * before. The clocks of the business's devices may be ahead.
 */
function timeOfStatus({ arrived, payload }: CrewReport, job: Job): number {
  const known = Math.max(numberOf(payload.statusAt) ?? 0, changedAt(job, 'railFinished'));
  return Math.max(arrived, known + 1);
}

function startSession(event: CrewReport): boolean {
  const { payload, at } = event;
  const [id, jobId] = [textOf(payload.sessionId), textOf(payload.jobId)];
  if (!id || !jobId) return false;
  state(event, 'running');
  return reportNew(event, 'timeEntries', {
    id,
    jobId,
    start: new Date(at).toISOString(),
    end: null,
    who: senderOf(event),
    note: '',
  });
}

/** A stop whose start never arrived brings the whole session along. */
function stopSession(event: CrewReport): boolean {
  const { payload, at } = event;
  const [id, jobId] = [textOf(payload.sessionId), textOf(payload.jobId)];
  if (!id) return false;
  state(event, '');
  const end = new Date(at).toISOString();
  const session = find('timeEntries', id);
  if (session) {
    const isOpen = !session.end && session.who === senderOf(event);
    return isOpen && report(event, 'timeEntries', id, { end });
  }
  const length = numberOf(payload.ms) ?? 0;
  if (!jobId || length <= 0) return false;
  const start = new Date(at - length).toISOString();
  return reportNew(event, 'timeEntries', { id, jobId, start, end, who: senderOf(event), note: '' });
}

function senderOf({ crewId, payload }: CrewReport): string {
  return crewId || textOf(payload.who);
}

/** The line comes without a price: that is for the business to set. */
function addLine(event: CrewReport): boolean {
  const { payload, crewId, name } = event;
  _railCrewSeen(event);
  const job = find('jobs', textOf(payload.jobId));
  const desc = textOf(payload.desc);
  if (!job || !desc) return false;
  const tag = `crew:${numberOf(payload.at) ?? ''}:${desc}`;
  const older = olderLines(job);
  const lineItems = [...(job.lineItems ?? []), ...older];
  const taken: Partial<OlderJob> = older.length ? { lineItems, lines: [] } : {};
  if (isKnown(job, 'lineItems', tag) || lineItems.some(({ _crew }) => _crew === tag)) {
    amend('jobs', job.id, taken);
    return false;
  }
  const quantity = Number(payload.qty);
  const line: LineItem = {
    id: tag,
    desc,
    qty: String(quantity > 0 ? quantity : 1),
    price: 0,
    unit: 'item',
    _crew: tag,
    _by: crewId,
  };
  const added = reportEntry(event, 'jobs', job.id, {
    ...taken,
    lineItems: [...lineItems, line],
    _log: logged(event, job._log, { a: 'line+', f: desc }),
  });
  if (added) toast(`${name} added a line — price it on the job`);
  return added;
}

/** Older versions of the app kept what crew phones added in a place where no document found it. */
interface OlderJob extends Job {
  readonly lines?: readonly LineItem[];
}

function olderLines({ lineItems, lines }: OlderJob): readonly LineItem[] {
  const known = new Set((lineItems ?? []).map(({ _crew }) => _crew));
  return (lines ?? []).filter(({ desc, _crew }) => desc && !(_crew && known.has(_crew)));
}

/** The photo itself is on the image host already. */
function addPhoto(event: CrewReport): boolean {
  const { payload, crewId, name, at } = event;
  _railCrewSeen(event);
  const job = find('jobs', textOf(payload.jobId));
  const sent = { ...(payload.photo as object) } as Record<string, unknown>;
  const url = imageOf(sent.url);
  if (!job || !url) return false;
  const id = String(sent.id || `p_crew_${at}`);
  const photos = job.photos ?? [];
  if (isKnown(job, 'photos', id) || photos.some((photo) => photo.url === url)) return false;
  const labels: readonly unknown[] = ['before', 'after'] satisfies PhotoLabel[];
  const label = labels.includes(sent.label) ? (sent.label as PhotoLabel) : 'general';
  const photo: Photo = { id, url, label, publicId: textOf(sent.publicId), _by: crewId };
  const added = reportEntry(event, 'jobs', job.id, {
    photos: [...photos, photo],
    _log: logged(event, job._log, { a: 'photo+', f: label }),
  });
  if (added) toast(`${name} added a job photo`);
  return added;
}

function addMessage(event: CrewReport): boolean {
  const { payload, crewId, at } = event;
  _railCrewSeen(event);
  const text = textOf(payload.text);
  const member = crewById(crewId);
  if (!text || !member) return false;
  const id = textOf(payload.id) || `m_${at}`;
  const msgs = member.msgs ?? [];
  if (isKnown(member, 'msgs', id)) return false;
  const message: CrewMessage = { id, text, mine: false, at, unread: true };
  const thread = withMessage(msgs, message).slice(-LONGEST_THREAD);
  const added = reportEntry(event, 'crew', crewId, { msgs: thread });
  if (added) toast(`${member.name || 'Your crew'}: ${[...text].slice(0, TOAST_LENGTH).join('')}`);
  return added;
}
