/** The notes of the open job, written where they stand. */
import { guarded } from '#core/guard';
import { editedNote } from '#core/records';
import type { Job } from '#core/types';
import { logChanges } from '#data/change-log';
import { find, put } from '#data/records';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { noteRow, openNoteField } from '#ui/details';
import { toast } from '#ui/message-bar';
import { control, type TemplateResult } from '#ui/paint';
import { refreshJob } from './job-detail';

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
  const job = find('jobs', jobId);
  if (!job || jobNote.writing === null) return;
  const typed = control(FIELD).value.trim();
  // Left as they were, they must not undo what another device has written meanwhile.
  if (typed !== jobNote.writing) {
    const notes = editedNote(jobNote.writing, typed, job.notes);
    put('jobs', logChanges(job, { ...job, notes }, ['notes']));
    guarded('job to its crew member', () => crewSyncJobById(jobId));
  }
  jobNote.writing = null;
  refreshJob();
  toast('Note saved');
}

function cancelInlineNote(): void {
  jobNote.writing = null;
  refreshJob();
}
