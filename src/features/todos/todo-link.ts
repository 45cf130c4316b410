/** The job or site visit that a to-do belongs to. */
import { fmtDate, fmtTime, isScheduledVisit } from '#core/days';
import { byMaking, newestFirst } from '#core/records';
import { byText, dotted } from '#core/text';
import type { Doc, Job } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { viewDoc } from '#features/documents/doc-viewer';
import { viewVisit } from '#features/documents/visit-viewer';
import { viewJob } from '#features/jobs/job-detail';
import {
  _rpNorm,
  _rpSetSelect,
  _rpSyncBtn,
  openRecordPicker,
  type PickerRow,
} from '#features/records/record-picker';
import { tlDates } from '#features/schedule/timeline-days';
import { control, element } from '#ui/paint';

/** The records of the Schedule's days, the newest first. */
function candidates(): { jobs: Job[]; visits: Doc[] } {
  const days = new Set(tlDates());
  return {
    jobs: lists.jobs.filter(({ date }) => days.has(date ?? '')).sort(newestFirst),
    visits: lists.docs
      .filter((doc) => isScheduledVisit(doc) && days.has(doc.visitDate ?? ''))
      .sort((one, other) => byText(other.visitDate, one.visitDate) || byMaking(other, one)),
  };
}

/** Fills the form's hidden select. A link to what lies outside those days stays chosen. */
export function fillTodoJobDD(current: string): void {
  const { jobs, visits } = candidates();
  const choices = [
    ...jobs.map((job) => ({
      id: job.id,
      day: job.date ?? '',
      text: dotted(`${customerOf(job) || 'Job'} ${fmtDate(job.date)}`, job.type),
    })),
    ...visits.map((doc) => ({
      id: doc.id,
      day: doc.visitDate ?? '',
      text: dotted(`${customerOf(doc) || 'Quote'} ${fmtDate(doc.visitDate)}`, 'Site Visit'),
    })),
  ].sort((one, other) => byText(other.day, one.day));
  const select = element<HTMLSelectElement>('t-job');
  select.replaceChildren(
    new Option('- No job link -', ''),
    ...choices.map(({ id, text }) => new Option(text, id)),
  );
  _rpSetSelect('t-job', current);
}

export function openTodoJobPicker(): void {
  const { jobs, visits } = candidates();
  openRecordPicker({
    title: 'Link to a job',
    what: 'Optional — the to-do shows on that job.',
    groups: [
      { label: 'Jobs', items: jobs.map(jobRow) },
      { label: 'Site visits', items: visits.map(visitRow) },
    ],
    current: control('t-job').value,
    searchPlaceholder: 'Search jobs and site visits…',
    noneLabel: 'No job link',
    emptyText: 'Nothing booked in the dates you’re looking at.',
    onPick: (id) => {
      _rpSetSelect('t-job', id);
      syncTodoJobBtn();
    },
  });
}

function jobRow(job: Job): PickerRow {
  const { id, type, address, date, time } = job;
  const title = customerOf(job) || 'Job';
  return {
    id,
    title,
    sub: dotted(type, address),
    meta: dotted(fmtDate(date), fmtTime(time)),
    accent: 'blue',
    search: _rpNorm([title, type, address, date].join(' ')),
  };
}

function visitRow(doc: Doc): PickerRow {
  const { id, description, number, visitDate, visitTime } = doc;
  const title = customerOf(doc) || 'Quote';
  return {
    id,
    title,
    sub: description || 'Site visit',
    meta: dotted(fmtDate(visitDate), fmtTime(visitTime)),
    badge: 'Site Visit',
    badgeCls: 'gold',
    accent: 'green',
    search: _rpNorm([title, description, number, visitDate].join(' ')),
  };
}

export function syncTodoJobBtn(): void {
  const id = control('t-job').value;
  const [main, sub] = buttonText(id);
  _rpSyncBtn('t-job-btn', 't-job-main', 't-job-sub', main, sub, id !== '');
}

function buttonText(id: string): [main: string, sub: string] {
  if (!id) return ['No job link', 'Optional — tap to link one'];
  const job = find('jobs', id);
  if (job) return [customerOf(job) || 'Job', dotted(fmtDate(job.date), job.type)];
  const doc = find('docs', id);
  if (doc) {
    return [customerOf(doc) || 'Quote', `Site visit · ${fmtDate(doc.visitDate || doc.date)}`];
  }
  return ['Linked job', 'Not in the dates you’re looking at'];
}

/** What the link's chip says; '' when the record is gone. */
export function todoLinkName(id: string | undefined): string {
  const job = find('jobs', id);
  if (job) return customerOf(job) || 'job';
  const doc = find('docs', id);
  return doc ? doc.number || customerOf(doc) || 'quote' : '';
}

export function openTodoJob(id: string): void {
  const doc = find('docs', id);
  if (!doc) viewJob(id);
  else if (isScheduledVisit(doc)) viewVisit(id);
  else viewDoc(id);
}
