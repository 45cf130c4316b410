import { addDays, todayStr } from '#core/days';
import { editedList, editedRecord, freshId } from '#core/records';
import type { Job, JobStatus, LineItem } from '#core/types';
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
  const record = opened.record ?? { id: freshId('j_', lists.jobs) };
  const before = findJob(record.id) ?? opened.record;
  const job: Job = editedRecord(lists.jobs, record, opened.fields, fields);
  job.lineItems = editedList(job.lineItems ?? [], opened.lines, _jobLines, lineKey);
  job.photos = editedList(job.photos ?? [], opened.photos, _jobPhotos, ({ id }) => id);

  if (!fields.ongoing && opened.fields.ongoing !== false) {
    job.multiDay = false;
    job.dateTo = null;
  } else if (job.date && before?.date && before.dateTo) {
    // Work over several days keeps its length when its first day moves.
    job.dateTo = addDays(job.date, Math.max(0, daysBetween(before.date, before.dateTo)));
  }
  return job;
}

/** Lines have no id. One that somebody else has repriced meanwhile is another line, and stays. */
function lineKey({ desc, qty, price }: LineItem): string {
  return JSON.stringify([desc, String(qty), String(price)]);
}

function daysBetween(from: string, to: string): number {
  return Math.round((Date.parse(to) - Date.parse(from)) / 86_400_000);
}

/**
 * What follows from a new status: a job that has just become done notes when, the first time only,
 * and open-ended work gets its last day. Every change of status by hand ends here.
 */
export function stampStatus(job: Job, before?: Job | null): void {
  const today = todayStr();
  // An end before its start would take the job off every day.
  const lastDay = job.date && job.date > today ? job.date : today;
  if (job.status === 'done') {
    if (job.ongoing) job.dateTo ||= lastDay;
    if (before?.status !== 'done') job.doneAt ||= new Date().toISOString();
  } else if (isReopened(job, before) && job.ongoing && !job.multiDay) {
    // It goes on after all, and would fall off the Schedule with the day on which it was done.
    if (job.dateTo && job.dateTo <= lastDay) job.dateTo = null;
  }
}

function isReopened({ status }: Job, before?: Job | null): boolean {
  const wasFinished = before?.status === 'done' || before?.status === 'invoiced';
  return wasFinished && (status === 'pending' || status === 'confirmed');
}
