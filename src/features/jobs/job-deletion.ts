import { guarded } from '#core/guard';
import type { Job } from '#core/types';
import { lists } from '#data/lists';
import { find, put, remove } from '#data/records';
import { crewOccurrenceId } from '#core/crew-job';
import { crewSendJob } from '#features/crew/crew-dispatch';
import { ask } from '#ui/dialogs';
import { closeScreen } from '#ui/screens';
import { jobDraft } from './job-draft';

/** Deletes the job that is open in the form. */
export async function delJob(): Promise<void> {
  const id = jobDraft.editJobId;
  if (!id || !(await ask('Delete this job?', { yes: 'Delete', danger: true }))) return;
  removeJobs((job) => job.id === id);
}

/** Deletes the job that is open in the form and every later one of its series. */
export async function delJobSeries(): Promise<void> {
  const open = find('jobs', jobDraft.editJobId);
  if (!open?.seriesId) return;
  const agreed = await ask('Delete this job AND all future jobs in this series?', {
    yes: 'Delete all',
    danger: true,
  });
  if (!agreed) return;
  const { seriesId, date = '' } = open;
  // Another device may have brought a later visit of a series that has ended.
  const { from = date } = find('stoppedSeries', seriesId) ?? {};
  put('stoppedSeries', { id: seriesId, from: from < date ? from : date });
  removeJobs((job) => job.seriesId === seriesId && (job.date ?? '') >= date);
}

function removeJobs(goes: (job: Job) => boolean): void {
  const gone = lists.jobs.filter(goes);
  remove('jobs', ...gone.map(({ id }) => id));
  for (const job of gone) guarded('removal from the crew phone', () => tellCrew(job));
  closeScreen('m-job');
}

function tellCrew({ id, assignedTo }: Job): void {
  if (!assignedTo) return;
  const event = crewOccurrenceId('rm', id, assignedTo);
  void crewSendJob(assignedTo, 'job.removed', { jobId: id }, event);
}
