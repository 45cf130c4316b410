import { addDays, daysBetween, todayStr } from '#core/days';
import { isClosed, isFinished } from '#core/job-statuses';
import { draftOf } from '#core/record-versions';
import { editedEntries, editedRecord, freshId } from '#core/records';
import type { Job, JobStatus } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { jobDraft } from './job-draft';

/** What the form offers; the other statuses follow from quotes and invoices. */
export const FORM_STATUSES: readonly JobStatus[] = [
  'pending',
  'confirmed',
  'done',
  'invoiced',
  'finalised',
  'cancelled',
];

export const JOB_DURATIONS = [
  '30 min',
  '1 hr',
  '1.5 hr',
  '2 hr',
  '2.5 hr',
  '3 hr',
  '3.5 hr',
  '4 hr',
  '5 hr',
  '6 hr',
  '7 hr',
  '8 hr',
] as const;

/** What the controls of the job form hold. */
export interface JobFields {
  date: string;
  time: string;
  duration: string;
  ongoing: boolean;
  customerId: string | null;
  customerName: string | null;
  custEmail: string;
  custEmailTyped: boolean;
  phone: string;
  address: string;
  siteContact: string;
  type: string;
  notes: string;
  price: number;
  status: JobStatus;
  sourceEmail: string;
  /** Missing while the business has no crew to choose from. */
  assignedTo?: string;
}

/** The job that the open form saves: what the person changed, on the record as it is stored by now. */
export function editedJob(fields: JobFields): Job {
  const { opened, _jobLines, _jobPhotos } = jobDraft;
  const record = opened.record ?? { id: newJobId() };
  const before = find('jobs', record.id) ?? opened.record;
  const job = draftOf<Job>(editedRecord(lists.jobs, record, opened.fields, fields));
  return {
    ...job,
    // Deleted elsewhere meanwhile, it comes back: the visit after it may have gone, too.
    ...(job.seriesAdvanced && !find('jobs', job.id) && { seriesAdvanced: false }),
    lineItems: editedEntries(opened.lines, _jobLines, job.lineItems),
    photos: editedEntries(opened.photos, _jobPhotos, job.photos),
    ...(!fields.ongoing && opened.fields.ongoing !== false
      ? { multiDay: false, dateTo: null }
      : movedRange(job, before)),
  };
}

/**
 * The job that is made of a quote or an order has an id that follows from it: two people may book the
 * same work before they hear of each other, and it's done once.
 */
function newJobId(): string {
  const { madeFrom } = jobDraft.opened;
  const id = `${madeFrom}_job`;
  return madeFrom && !find('jobs', id) ? id : freshId('j_');
}

/** Work over several days keeps its length when its first day moves. */
export function movedRange({ date }: Job, before: Job | null): Partial<Job> {
  if (!date || !before?.date || !before.dateTo) return {};
  return { dateTo: addDays(date, Math.max(0, daysBetween(before.date, before.dateTo))) };
}

/**
 * The fields that follow from a new status: a job that has just become done notes when, the first
 * time only, and open-ended work gets its last day. Every change of status by hand asks for them.
 */
export function stampsOf(job: Job, before?: Job | null): Partial<Job> {
  const today = todayStr();
  // An end before its start would take the job off every day.
  const lastDay = job.date && job.date > today ? job.date : today;
  if (job.status === 'done') {
    return {
      ...(job.ongoing && !job.dateTo && { dateTo: lastDay }),
      ...(before?.status !== 'done' && !job.doneAt && { doneAt: new Date().toISOString() }),
    };
  }
  if (isClosed(job) || !before || !isFinished(before)) return {};
  // It goes on after all, and would fall off the Schedule with the day on which it was done.
  const hasEnded = job.ongoing && !job.multiDay && job.dateTo && job.dateTo <= lastDay;
  return { openedByPayment: false, ...(hasEnded && { dateTo: null }) };
}
