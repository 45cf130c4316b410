import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { isFinished } from '#core/job-statuses';
import type { ManagerToOwner, Received } from '#core/rail-events';
import type { Doc, Job } from '#core/types';
import { lists } from '#data/lists';
import { amend, find, seed } from '#data/records';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { textOf } from '#features/crew/crew-report';
import { geoStampJob } from '#features/places/geocoding';
import { toast } from '#ui/message-bar';
import { repairStatus } from './manager-reports';
import { noteReported } from './rail-reported';

/**
 * What a property manager sends: work orders, which become ordinary jobs, and what they decide about
 * one. Everything else about a job is the business's own to say.
 */

const RAIL_INBOUND_STATUS = new Map<string, 'confirmed' | 'cancelled'>([
  ['approved', 'confirmed'],
  ['cancelled', 'cancelled'],
]);

/** A quote that was taken back stays that way. */
const SETTLED: readonly Doc['status'][] = ['approved', 'cancelled', 'void'];

/** Makes a job of a work order; false when it has one already. */
export function railApplyJobCreated(
  order: Received<ManagerToOwner['job.created']> = {},
  manager = '',
  sentAt?: number,
): boolean {
  const repairId = textOf(order.repair_id);
  if (!repairId) return false;
  const id = `j_rail_${repairId}`;
  if (find('jobs', id)) return false;
  seed('jobs', { ...jobOf(id, repairId, order), railManager: manager }, sentAt);
  if (!find('jobs', id)) return false;
  guarded('place of a work order', () => geoStampJob(id));
  // A job as it was sent is nothing to report.
  noteReported(repairId, repairStatus({ status: 'pending' }));
  return true;
}

function jobOf(id: string, repairId: string, order: Received<ManagerToOwner['job.created']>): Job {
  const agency = textOf(order.agency_name);
  return {
    id,
    railRepairId: repairId,
    railWorkOrderNo: textOf(order.work_order_no),
    railAgency: agency,
    railLoggedBy: textOf(order.logged_by),
    date: todayStr(),
    ongoing: false,
    multiDay: false,
    dateTo: null,
    time: '',
    duration: '',
    customerId: null,
    customerName: agency || 'Property Manager',
    type: textOf(order.job_summary) || 'Repair',
    address: textOf(order.site_address),
    siteContact: textOf(order.site_contact_name),
    phone: textOf(order.site_contact_phone),
    status: 'pending',
    notes: textOf(order.details),
    price: 0,
    sourceEmail: '',
    custEmail: '',
    lineItems: [],
    photos: [],
  };
}

/** Takes an approval or a cancellation, made at a time in milliseconds; false when it changes nothing. */
export function railApplyStatusChanged(
  decision: Received<ManagerToOwner['status.changed']> = {},
  decidedAt = Date.now(),
): boolean {
  const repairId = textOf(decision.repair_id);
  const status = RAIL_INBOUND_STATUS.get(textOf(decision.status).toLowerCase());
  if (!repairId || !status) return false;
  const changed = lists.jobs
    .filter((job) => job.railRepairId === repairId && follows(job, status))
    .filter(({ id }) => amend('jobs', id, { status }, decidedAt)?.status === status);
  const hasApprovedQuote = status === 'confirmed' && railApproveLinkedQuote(repairId, decidedAt);
  if (!changed.length && !hasApprovedQuote) return false;
  for (const { id } of changed) guarded('job for the crew', () => crewSyncJobById(id));
  // The property manager knows their own decision.
  noteReported(repairId, repairStatus({ status }));
  if (status === 'cancelled') toast('A job was CANCELLED by your PM');
  else if (hasApprovedQuote) toast('Quote APPROVED by your PM — needs scheduling');
  else toast('Your PM approved a job');
  return true;
}

/**
 * A late approval never takes a job back, and one whose quote is approved still waits for its day: that
 * is what puts it among the work to schedule.
 */
function follows(job: Job, status: 'confirmed' | 'cancelled'): boolean {
  if (job.status === status) return false;
  return status === 'cancelled' || !(isFinished(job) || job.status === 'quote-pending');
}

/** Approves the quotes of a repair; false when there is none to approve. */
function railApproveLinkedQuote(repairId: string, decidedAt = Date.now()): boolean {
  const job = lists.jobs.find(({ railRepairId }) => railRepairId === repairId);
  const open = lists.docs.filter(
    ({ type, jobId, status }) =>
      job && type === 'quote' && jobId === job.id && !SETTLED.includes(status),
  );
  // One that is still being written beside it isn't what they saw.
  const seen = open.filter(({ status }) => status === 'sent');
  const approval: Partial<Doc> = {
    status: 'approved',
    approvedAt: new Date(decidedAt).toISOString(),
    approvedExternal: true,
    approvedByPM: true,
  };
  const approved = (seen.length ? seen : open).filter(
    ({ id }) => amend('docs', id, approval, decidedAt)?.status === 'approved',
  );
  return approved.length > 0;
}
