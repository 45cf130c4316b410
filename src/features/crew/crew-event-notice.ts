/*
 * Turns an event from the crew into at most one desktop notification. `crewEventNotify` picks the
 * builder for the event's type from `NOTICES`, which words the notice from the report and the
 * job's record, or answers null when there is nothing to tell. The job is read as it stands now,
 * so the report has to be applied to it first.
 */
import { isBilled, isToDo } from '#core/job-statuses';
import { dollars } from '#core/money';
import type { RailEvent } from '#core/rail-events';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { maySee } from '#data/roles';
import { desktopNotify, type EventNotice } from '#services/notifications';
import { type CrewReport, textOf } from './crew-report';

/** The desktop's notices of what the crew reports: what waits for somebody to act. */

type Notice = Pick<EventNotice, 'title' | 'body' | 'kind' | 'open'>;

/**
 * Counted in whole code points, so the cut never splits an emoji's surrogate pair.
 */
const MESSAGE_LENGTH = 140;

const NOTICES: Readonly<Record<string, (event: CrewReport) => Notice | null>> = {
  'job.done': ({ name, payload }) => {
    const job = find('jobs', textOf(payload.jobId));
    // Work that is billed already has nothing left to invoice.
    const next = job && isBilled(job) ? '' : ' — ready to invoice';
    const body = `${name} finished ${jobName(job?.id)}${next}`;
    return { title: 'Job finished', body, kind: 'job', open: textOf(payload.jobId) };
  },
  'job.reopened': ({ name, payload }) => {
    const job = find('jobs', textOf(payload.jobId));
    // A job that is to do again needs nobody to open it.
    if (!job || isToDo(job)) return null;
    const body = `${name} wants to go on with ${jobName(job.id)} — open it again if that’s right`;
    return { title: 'Job not finished', body, kind: 'job', open: job.id };
  },
  'message.sent': ({ name, crewId, payload }) => ({
    title: `Message from ${name}`,
    body: [...textOf(payload.text)].slice(0, MESSAGE_LENGTH).join('') || 'Open the thread',
    kind: 'crewmsg',
    open: crewId,
  }),
  'expense.added': ({ name, payload: { amount, what } }) => ({
    title: 'Expense added',
    body: `${name} logged ${amount ? dollars(amount) : 'an expense'}${and(what)}`,
    // Its banner stands there.
    kind: 'schedule',
  }),
  'line.added': ({ name, payload }) => ({
    title: 'Line added',
    body: `${name} added a line to ${jobName(payload.jobId)}${and(payload.desc)}`,
    kind: 'job',
    open: textOf(payload.jobId),
  }),
};

export function crewEventNotify({ id, seq, type }: RailEvent, event: CrewReport): void {
  if (!Object.hasOwn(NOTICES, type)) return;
  // Supervisors see nothing of the business's expenses.
  if (type === 'expense.added' && !maySee('exps')) return;
  // The own-property check above keeps a type such as `toString` from finding an inherited
  // function here.
  const found = NOTICES[type]!(event);
  if (!found) return;
  const { kind, ...notice } = found;
  // These make the notice's id when the event has neither an id nor a place in the log.
  const { jobId, at } = event.payload;
  desktopNotify({
    ...notice,
    kind: notice.open || kind === 'schedule' ? kind : 'notifs',
    id: `crew${id ?? seq ?? `${type}:${textOf(jobId)}:${textOf(at)}`}`,
  });
}

function and(detail: unknown): string {
  const text = textOf(detail);
  return text && ` — ${text}`;
}

/**
 * Falls back from the job's type to its customer, then to `a job`, also when the record is gone.
 */
function jobName(jobId: unknown): string {
  const job = find('jobs', textOf(jobId));
  return job?.type || (job && customerOf(job)) || 'a job';
}
