import { localDayStr, midnight } from '#core/days';
import { guarded } from '#core/guard';
import { seriesQuoteOf } from '#core/job-account';
import { isClosed } from '#core/job-statuses';
import { toNumber } from '#core/numbers';
import { broughtBackAt, changedAt } from '#core/record-versions';
import type { Draft, Job, SeriesFrequency } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { amend, change, find, isSinceRestore, remove, seed, seedNext } from '#data/records';
import { crewSendJob } from '#features/crew/crew-dispatch';
import { crewJobNews } from '#features/crew/crew-payload';

/** A recurring job is a chain of ordinary jobs: completing one makes the next. */

export const SERIES_FREQUENCIES: readonly (readonly [SeriesFrequency, string])[] = [
  ['weekday', 'Weekdays (Mon–Fri)'],
  ['7', 'Week'],
  ['14', 'Fortnight'],
  ['21', '3 weeks'],
  ['28', '4 weeks'],
  ['monthly', 'Month'],
];

const WEEKEND = [0, 6];

/** The first visit's id, and which one after it this is. */
const VISIT_ID = /^(.*?)(?:_n(\d*))?$/;

/** What the next job doesn't take over: its own status must not be reported to a finished repair. */
const OF_ONE_VISIT = [
  'doneAt',
  'openedByPayment',
  'invoiceDeleted',
  'priceOnTop',
  'railSentSeq',
  'railSentAt',
  'railSentConn',
  'railSentAs',
  'railFinished',
  'railTold',
  'railRepairId',
  'railWorkOrderNo',
  'railApproved',
  'railAgency',
  'railLoggedBy',
  'railManager',
  '_u',
  '_by',
  '_when',
  '_unpaid',
  '_set',
] as const satisfies readonly (keyof Job)[];

/** The day that lies n steps of a frequency after another. */
export function nextSeriesDate(day: string, frequency: SeriesFrequency, n = 1): string {
  const date = midnight(day);
  if (frequency === 'monthly') {
    date.setMonth(date.getMonth() + n);
  } else if (frequency === 'weekday') {
    let left = n;
    while (left > 0) {
      date.setDate(date.getDate() + 1);
      if (!WEEKEND.includes(date.getDay())) left--;
    }
  } else {
    date.setDate(date.getDate() + n * Number(frequency));
  }
  return localDayStr(date);
}

/**
 * Makes the next job of a series once this one is done or invoiced. Callers call it after every
 * change of status: it knows by itself when there is nothing to do.
 */
export function advanceSeries(jobId: string): void {
  const job = find('jobs', jobId);
  if (!job?.seriesId || job.seriesAdvanced) return;
  if (!isCompleted(job)) return;

  const next = successor(job);
  change('jobs', jobId, { seriesAdvanced: true });
  if (!next) return;
  seedNext('jobs', next);
  if (next.assignedTo) sendToCrew(next, next.assignedTo);
}

/** Not one that was closed as paid: that asks for no next visit. */
function isCompleted({ status }: Job): boolean {
  return status === 'done' || status === 'invoiced';
}

/**
 * A pull has changed these jobs or taken them away. Where a restore took a visit, and somebody who hadn't
 * heard of that has finished the one before, or has brought it back with a change, it's due again.
 */
export function renewVisits(replaced: readonly Job[]): void {
  const ids = new Set(replaced.map(({ id }) => id));
  for (const job of lists.jobs) {
    const { id, seriesId, seriesAdvanced } = job;
    if (!seriesId || !(ids.has(nextId(id)) || (!seriesAdvanced && ids.has(id)))) continue;
    // The restore may have brought it back as one that hasn't had its next visit.
    const isDue = seriesAdvanced
      ? isSinceRestore(job, 'seriesAdvanced')
      : isCompleted(job) && isSinceRestore(job, 'status');
    const next = isDue && successor(job);
    if (!next) continue;
    amend('jobs', id, { seriesAdvanced: true });
    seed('jobs', next);
  }
}

/**
 * Takes back the visits that this device has made by itself of a series that somebody else had deleted by
 * then. What a person has worked on stays, and so does what a restore has brought back since.
 */
export function dropStoppedVisits(): void {
  const isStopped = ({ seriesId, date = '', status, _by }: Job) =>
    !_by && status === 'confirmed' && isDeletedOn(seriesId, date);
  const stopped = lists.jobs.filter((job) => isStopped(job) && !isBack(job));
  if (stopped.length) remove('jobs', ...stopped.map(({ id }) => id));
}

/** Whether a visit was restored after its series had been deleted, of which that device hadn't heard. */
function isBack(job: Job): boolean {
  const stop = find('stoppedSeries', job.seriesId);
  return stop !== undefined && broughtBackAt(job) > changedAt(stop, 'from');
}

export function isDeletedOn(seriesId: string | undefined, day: string): boolean {
  const stop = find('stoppedSeries', seriesId);
  return stop?.from !== undefined && day >= stop.from;
}

/** Null when it has been made already, its series was deleted, or another job of the series has the day. */
function successor(job: Job): Job | null {
  if (!job.date || !job.seriesFreq) return null;
  const id = nextId(job.id);
  const date = nextSeriesDate(job.date, job.seriesFreq);
  const taken = lists.jobs.some(
    (other) =>
      other.seriesId === job.seriesId && other.date === date && other.status !== 'cancelled',
  );
  if (taken || find('jobs', id) || isDeletedOn(job.seriesId, date)) return null;
  const next: Draft<Job> = {
    ...job,
    id,
    date,
    dateTo: null,
    status: 'confirmed',
    seriesAdvanced: false,
    photos: [],
    // What an expense or a crew member added was for this visit.
    lineItems: (job.lineItems ?? []).filter((line) => !line.fromExpense && !line._crew),
    seriesQuoteId: job.seriesQuoteId || quoteOfFirstVisit(job),
    assignedTo: staysWithCrew(job) ? job.assignedTo : '',
    _log: [],
  };
  for (const field of OF_ONE_VISIT) delete next[field];
  return next;
}

/** Later visits cost what the first one was quoted at; a quote that came later was for its visit alone. */
function quoteOfFirstVisit({ id }: Job): string | undefined {
  const first = find('jobs', VISIT_ID.exec(id)![1]);
  return first && seriesQuoteOf(first, accountOf(first))?.id;
}

/** Gives visits that are still to come what their series was quoted at: older versions booked them without. */
export function backfillSeriesQuotes(): void {
  for (const job of lists.jobs) {
    const isLater = job.seriesId && VISIT_ID.exec(job.id)![2] !== undefined;
    const isKnown = job.seriesQuoteId !== undefined || toNumber(job.price) > 0;
    if (!isLater || isKnown || isClosed(job)) continue;
    const { quotes, invoices } = accountOf(job);
    const seriesQuoteId = quotes.length || invoices.length ? undefined : quoteOfFirstVisit(job);
    if (seriesQuoteId) amend('jobs', job.id, { seriesQuoteId });
  }
}

/**
 * Follows from the job's own id, `…_n` after the first and `…_n2` after that: the phone on site and
 * the office may complete a job before they hear of each other, and that makes one next job, not two.
 */
function nextId(id: string): string {
  const [, first, count] = VISIT_ID.exec(id)!;
  return count === undefined ? `${first}_n` : `${first}_n${Number(count || 1) + 1}`;
}

function staysWithCrew(job: Job): boolean {
  const member = find('crew', job.assignedTo);
  return Boolean(job.seriesAssignAll && member?.connectionId && !member.removedAt);
}

function sendToCrew(job: Job, crewId: string): void {
  guarded('job to its crew member', () =>
    crewSendJob(crewId, 'job.assigned', crewJobNews(job), `assign_${job.id}_${crewId}`),
  );
}
