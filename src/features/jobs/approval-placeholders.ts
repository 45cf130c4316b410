/** Older versions made a job by themselves when a quote was approved, on a day that nobody had chosen. */
import { _localDay } from '#core/days';
import { toNumber } from '#core/numbers';
import type { Doc, Job } from '#core/types';
import { lists } from '#data/lists';
import { amend, remove } from '#data/records';

/** How long after the approval they did. */
const PLACEHOLDER_MS = 15_000;

/** Whether a job is the one that was made when its quote was approved. */
export function isLegacyApprovalPlaceholder(
  doc: Doc | null | undefined,
  job: Job | null | undefined,
): boolean {
  if (!doc || !job || doc.jobId !== job.id) return false;
  if (doc.type !== 'quote' || doc.status !== 'approved') return false;
  const made = Number(/^j_(\d{13})$/.exec(job.id)?.[1]);
  const approved = Date.parse(doc.approvedAt ?? '');
  const origin = doc.approvedExternal ? 'approved quote' : 'quote';
  return (
    Math.abs(made - approved) <= PLACEHOLDER_MS &&
    job.date === _localDay(doc.approvedAt) &&
    job.time === '08:00' &&
    job.duration === '1 hr' &&
    job.status === 'confirmed' &&
    job.notes === `From ${origin} ${doc.number}` &&
    // A job that somebody saved from the quote may look just the same, but it has a history.
    !job._log &&
    !job.assignedTo &&
    !job.railRepairId &&
    !job.lineItems?.length &&
    toNumber(job.price) === 0 &&
    !job.photos?.length
  );
}

/** Takes the placeholders away, so that their quotes ask for a day again; answers how many. */
export function repairLegacyApprovalPlaceholders(): number {
  // Hardly any job has no history: most repaints are done here.
  const jobs = jobsById(lists.jobs.filter((job) => !job._log));
  const quotes = lists.docs.filter((doc) =>
    isLegacyApprovalPlaceholder(doc, jobs.get(doc.jobId ?? '')),
  );
  if (!quotes.length) return 0;
  const placeholders = new Set(quotes.map((quote) => String(quote.jobId)));
  remove('jobs', ...placeholders);
  for (const { id } of quotes) amend('docs', id, { jobId: '' });
  return placeholders.size;
}

function jobsById(jobs: readonly Job[]): ReadonlyMap<string, Job> {
  return new Map(jobs.map((job) => [job.id, job]));
}
