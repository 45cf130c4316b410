/** The notes of the open job, written where they stand. */
import { editedRecord, withRecord } from '#core/records';
import type { Job } from '#core/types';
import { logChanges } from '#data/change-log';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { renderWeek } from '#features/schedule/schedule';
import { noteRow, openNoteField } from '#ui/details';
import { toast } from '#ui/message-bar';
import { control, type TemplateResult } from '#ui/paint';
import { refreshJob } from './job-detail';
import { renderJobs } from './job-list';
import { findJob } from './job-record';

const FIELD = 'jobd-note-input';

/** The notes as they were when their field opened; null while nobody writes. */
export const jobNote = { writing: null as string | null };

export function notesRow(job: Job): TemplateResult {
  return noteRow({
    rowId: 'jobd-notes-row',
    fieldId: FIELD,
    label: 'Notes',
    invitation: '+ Add note',
    note: job.notes,
    writing: jobNote.writing,
    start: () => startInlineNote(job),
    save: () => saveInlineNote(job.id),
    cancel: cancelInlineNote,
  });
}

function startInlineNote({ notes = '' }: Job): void {
  jobNote.writing = notes;
  refreshJob();
  openNoteField(FIELD);
}

function saveInlineNote(jobId: string): void {
  const job = findJob(jobId);
  if (!job || jobNote.writing === null) return;
  const notes = control(FIELD).value.trim();
  // Left as they were, they must not undo what another device has written meanwhile.
  const edited = editedRecord(lists.jobs, job, { notes: jobNote.writing }, { notes });
  lists.jobs = withRecord(lists.jobs, logChanges(job, edited, ['notes']));
  save(K.jobs, lists.jobs);
  jobNote.writing = null;
  renderJobs();
  renderWeek();
  toast('Note saved');
}

function cancelInlineNote(): void {
  jobNote.writing = null;
  refreshJob();
}
