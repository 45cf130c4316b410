import type { Job, LineItem, Photo } from '#core/types';
import type { JobFields } from './job-record';

/** The working copy of the job form; it writes the record only when saved. */
export const jobDraft = {
  /** Id of the saved job being edited; null for a new one. */
  editJobId: null as string | null,
  _jobLines: [] as LineItem[],
  _jobPhotos: [] as Photo[],
  _jobSourceEmail: '',
  /** The crew member who is to do the job, '' for the owner: told when the form is saved. */
  _jobFormWho: '',
  /** The customer's address as the form opened with it. */
  address: {} as Pick<Job, 'custEmail' | 'custEmailTyped'>,
  /** What the form started with: a save writes only what the person has changed since. */
  opened: {
    record: null as Job | null,
    fields: {} as Partial<JobFields>,
    lines: [] as readonly LineItem[],
    photos: [] as readonly Photo[],
    /** Id of the quote or the forwarded order that a new job is made of. */
    madeFrom: '',
    /** Id of the job that this opening of the form was saved as. */
    savedAs: '',
    /** A save that lacked something has opened all steps: none locks again under the person's hand. */
    stepsOpen: false,
  },
};

/**
 * A pull has replaced or removed these jobs. Where somebody has deleted the one in the form, a save brings it
 * back with what had reached it by then.
 */
export function formJobPulled(replaced: readonly Job[]): void {
  const { opened } = jobDraft;
  opened.record = replaced.find(({ id }) => id === opened.record?.id) ?? opened.record;
}
