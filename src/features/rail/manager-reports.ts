import { guarded } from '#core/guard';
import type { RepairStatus } from '#core/rail-events';
import type { Doc, Job, JobStatus } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { railLinked, railPmConn } from './rail-connections';
import { waitingEvents } from './rail-outbox';
import { railPush } from './rail-push';
import { _railSentMap, reportedOf } from './rail-reported';

/** What goes back to the property manager who sent a job: how far it is, and whether its documents do. */

/** A property manager has no word for the other statuses. */
const RAIL_STATUS_MAP: { readonly [Status in JobStatus]?: RepairStatus } = {
  pending: 'scheduled',
  confirmed: 'scheduled',
  done: 'completed',
  invoiced: 'invoiced',
  finalised: 'paid',
  cancelled: 'cancelled',
};

export function repairStatus({ status }: Pick<Job, 'status'>): RepairStatus | undefined {
  return status && RAIL_STATUS_MAP[status];
}

/**
 * Reports every job whose status the property manager doesn't know yet. Statuses change in many
 * places: comparing them here misses none.
 */
export function railSyncStatuses(): void {
  if (!railLinked()) return;
  const sent = _railSentMap();
  for (const job of lists.jobs) {
    const status = repairStatus(job);
    const known = reportedOf(job, sent);
    // As it arrived: another device has taken it in.
    const isUntouched = !known && job.status === 'pending';
    if (!job.railRepairId || !status || known === status || isUntouched) continue;
    if (!isOfLinkedManager(job)) continue;
    if (!isWaiting(job.railRepairId, status)) guarded('job status', () => railPushStatus(job));
  }
}

/** The outbox sends it by itself. */
function isWaiting(repairId: string, status: RepairStatus): boolean {
  return waitingEvents().some(
    ({ payload }) =>
      'changed_at' in payload && payload.repair_id === repairId && payload.status === status,
  );
}

async function railPushStatus(job: Job): Promise<number | boolean> {
  const { railRepairId: repair_id, _u = Date.now() } = job;
  const status = repairStatus(job);
  if (!repair_id || !status) return false;
  const changed_at = new Date().toISOString();
  const eventId = `kv-status-${repair_id}-${status}-${_u}`;
  return railPush('status.changed', { repair_id, status, changed_at }, eventId);
}

/**
 * The job of a document when it came from the property manager: its documents go there, too. Once the link has
 * ended they go by e-mail.
 */
export function railJobForDoc(doc: Pick<Doc, 'jobId'>): Job | null {
  const job = find('jobs', doc.jobId);
  return job?.railRepairId && isOfLinkedManager(job) ? job : null;
}

/** The business may have changed its property manager since: the new one must not get what isn't theirs. */
function isOfLinkedManager({ railManager }: Job): boolean {
  const link = railPmConn();
  return !!link && (!railManager || railManager === link.name);
}
