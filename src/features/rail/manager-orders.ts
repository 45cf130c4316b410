import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { isFinished } from '#core/job-statuses';
import { shownTotal } from '#core/money';
import type { ManagerToOwner, Received } from '#core/rail-events';
import type { Doc, Job } from '#core/types';
import { orderNotes } from '#core/work-order';
import { lists } from '#data/lists';
import { amend, find, seed } from '#data/records';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { textOf } from '#features/crew/crew-report';
import { awaitsApproval, takeApproval } from '#features/documents/approvals';
import { geoStampJob } from '#features/places/geocoding';
import { toast } from '#ui/message-bar';
import { repairStatus } from './manager-reports';
import { noteReported } from './rail-reported';

/**
 * What a property manager sends: work orders, which become ordinary jobs, and what they decide about
 * one. Everything else about a job is the business's own to say.
 */

/** When something was decided, and its place in the log. */
type Decided = NonNullable<Job['railApproved']>;

const RAIL_INBOUND_STATUS = new Map<string, 'confirmed' | 'cancelled'>([
  ['approved', 'confirmed'],
  ['cancelled', 'cancelled'],
]);

/** Makes a job of a work order; false when it has one already. */
export function railApplyJobCreated(
  order: Received<ManagerToOwner['job.created']> = {},
  manager = '',
  sentAt?: number,
): boolean {
  const repairId = textOf(order.repair_id);
  if (!repairId) return false;
  const id = jobOfRepair(repairId);
  if (find('jobs', id)) return false;
  seed('jobs', { ...jobOf(id, repairId, order), railManager: manager }, sentAt);
  if (!find('jobs', id)) return false;
  guarded('place of a work order', () => geoStampJob(id));
  // A job as it was sent is nothing to report.
  noteReported(repairId, repairStatus({ status: 'pending' }));
  return true;
}

export function jobOfRepair(repairId: string): string {
  return `j_rail_${repairId}`;
}

function jobOf(id: string, repairId: string, order: Received<ManagerToOwner['job.created']>): Job {
  const agency = textOf(order.agency_name);
  const orderNo = textOf(order.work_order_no);
  return {
    id,
    railRepairId: repairId,
    railWorkOrderNo: orderNo,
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
    notes: orderNotes(orderNo, textOf(order.details)),
    price: 0,
    sourceEmail: '',
    custEmail: '',
    lineItems: [],
    photos: [],
  };
}

/** Takes an approval or a cancellation; false when it changes nothing. */
export function railApplyStatusChanged(
  decision: Received<ManagerToOwner['status.changed']> = {},
  decided: Decided,
): boolean {
  const repairId = textOf(decision.repair_id);
  const status = RAIL_INBOUND_STATUS.get(textOf(decision.status).toLowerCase());
  if (!repairId || !status) return false;
  const jobs = lists.jobs.filter(({ railRepairId }) => railRepairId === repairId);
  const changed = jobs
    .filter((job) => follows(job, status))
    .filter(({ id }) => amend('jobs', id, { status }, Date.parse(decided.at))?.status === status);
  const isAboutQuote =
    status === 'confirmed' && jobs.filter((job) => noteYes(job, decided)).length > 0;
  if (!changed.length && !isAboutQuote) return false;
  for (const { id } of changed) guarded('job for the crew', () => crewSyncJobById(id));
  // The property manager knows their own decision.
  noteReported(repairId, repairStatus({ status }));
  if (status === 'cancelled') toast('A job was CANCELLED by your PM');
  else if (!isAboutQuote) toast('Your PM approved a job');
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

/** Notes a yes on a job, and takes it for the quotes that it's about; false when it says nothing new of them. */
function noteYes({ id, railApproved: last }: Job, yes: Decided): boolean {
  if (last?.connection === yes.connection && last.seq > yes.seq) return false;
  amend('jobs', id, { railApproved: yes });
  const quotes = lists.docs.filter((doc) => doc.jobId === id && awaitsApproval(doc));
  return quotes.filter((quote) => approve(quote, yes, seenPrice(quote, yes))).length > 0;
}

function approve(quote: Doc, { at }: Decided, price: number | undefined): boolean {
  return price !== undefined && takeApproval(quote, price, { approvedAt: at, approvedByPM: true });
}

/**
 * The price that they had before them, by the rail's own order: clocks may be apart. Of a quote that went
 * out another way, or before its landings were noted, nobody knows more than that it was sent.
 */
function seenPrice(quote: Doc, yes: Decided): number | undefined {
  const { railLanded: landed = [], status } = quote;
  const hasLanded = landed.some(({ connection }) => connection === yes.connection);
  if (hasLanded) return landedPrice(quote, yes);
  return status === 'sent' ? (landed.at(-1)?.total ?? shownTotal(quote)) : undefined;
}

function landedPrice({ railLanded }: Doc, { connection, seq }: Decided): number | undefined {
  return railLanded?.findLast((one) => one.connection === connection && one.seq < seq)?.total;
}

/**
 * Where the answer was lost, a device learns only from the next one that its quote had arrived before they
 * said yes; runs with every sweep of the rail.
 */
export function railTakeApprovals(): void {
  for (const quote of lists.docs.filter(awaitsApproval)) {
    const { railApproved: yes, status } = find('jobs', quote.jobId) ?? {};
    if (yes && status !== 'cancelled') approve(quote, yes, landedPrice(quote, yes));
  }
}
