import { addDays, todayStr } from '#core/days';
import { draftOf } from '#core/record-versions';
import { editedList, editedRecord, freshId } from '#core/records';
import type { Job, JobStatus } from '#core/types';
import { lists } from '#data/lists';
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

export function findJob(jobId: string | null | undefined): Job | undefined {
  return lists.jobs.find(({ id }) => id === jobId);
}

/** What the controls of the job form hold. */
export interface JobFields {
  date: string;
  time: string;
  duration: string;
  ongoing: boolean;
  customerId: string | null;
  customerName: string | null;
  custEmail: string;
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
  const record = opened.record ?? { id: freshId('j_') };
  const before = findJob(record.id) ?? opened.record;
  const job = draftOf<Job>(editedRecord(lists.jobs, record, opened.fields, fields));
  return {
    ...job,
    lineItems: editedList(job.lineItems ?? [], opened.lines, _jobLines, idOf),
    photos: editedList(job.photos ?? [], opened.photos, _jobPhotos, idOf),
    ...(!fields.ongoing && opened.fields.ongoing !== false
      ? { multiDay: false, dateTo: null }
      : movedRange(job, before)),
  };
}

/** Work over several days keeps its length when its first day moves. */
export function movedRange({ date }: Job, before: Job | null): Partial<Job> {
  if (!date || !before?.date || !before.dateTo) return {};
  return { dateTo: addDays(date, Math.max(0, daysBetween(before.date, before.dateTo))) };
}

/** A line that the form adds gets its id when it's saved. */
function idOf({ id = '' }: { readonly id?: string }): string {
  return id;
}

function daysBetween(from: string, to: string): number {
  return Math.round((Date.parse(to) - Date.parse(from)) / 86_400_000);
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
  // It goes on after all, and would fall off the Schedule with the day on which it was done.
  const goesOn = isReopened(job, before) && job.ongoing && !job.multiDay;
  return goesOn && job.dateTo && job.dateTo <= lastDay ? { dateTo: null } : {};
}

function isReopened({ status }: Job, before?: Job | null): boolean {
  const wasFinished = before?.status === 'done' || before?.status === 'invoiced';
  return wasFinished && (status === 'pending' || status === 'confirmed');
}
