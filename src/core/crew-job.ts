/**
 * The fields of a job that may cross to a crew phone. A new field of jobs stays with the business until
 * it stands here: no price, line, customer's e-mail or document ever does.
 */
export const CREW_JOB_SEND = [
  'id',
  'date',
  'time',
  'duration',
  'type',
  'address',
  'notes',
  'siteContact',
  'phone',
  'customerName',
  'access',
  'status',
  'assignedTo',
  'lat',
  'lng',
  'dateTo',
  'multiDay',
  'ongoing',
] as const;

/** What a crew phone keeps of a job that it's sent. */
export const EMP_JOB_FIELDS = [...CREW_JOB_SEND, 'photos'] as const;

const LONGEST_EVENT_ID = 200;

/** The id of one real send: a job that is given, taken back and given again makes three events. */
export function crewOccurrenceId(kind: string, jobId: string, crewId: string): string {
  const once = Date.now().toString(36) + Math.floor(Math.random() * 1e9).toString(36);
  const id = [kind || 'crew', once, (jobId || '').slice(0, 80), (crewId || '').slice(0, 60)];
  return id.join('_').slice(0, LONGEST_EVENT_ID);
}
