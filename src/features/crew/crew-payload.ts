import { CREW_JOB_SEND } from '#core/crew-job';
import type { CrewJob, OwnerToCrew } from '#core/rail-events';
import { changedAt } from '#core/record-versions';
import type { Job } from '#core/types';
import { customerOf } from '#data/names';

/**
 * The copy of a job that goes to a crew phone. It's built from the list of what may cross, never by
 * taking things out of the job.
 */
export function crewJobPayload(job: Job): CrewJob {
  const known: Readonly<Record<string, unknown>> = {
    ...job,
    // A saved customer's name stands in their own record, which the phone doesn't have.
    customerName: customerOf(job) || null,
  };
  const sent = CREW_JOB_SEND.filter((field) => known[field] != null);
  const photos = (job.photos ?? []).flatMap(({ url, data, label }) => {
    const address = url || data;
    return address ? [{ url: address, label: label ?? '' }] : [];
  });
  return {
    ...(Object.fromEntries(sent.map((field) => [field, known[field]])) as unknown as CrewJob),
    ...(job.photos?.length && { photos }),
  };
}

/** A job as it's told to a phone, which says "Done" of just this status. */
export function crewJobNews(job: Job): OwnerToCrew['job.updated'] {
  return { job: crewJobPayload(job), statusAt: changedAt(job, 'status') };
}
