/** The words and hues of a status, wherever one is shown. */
import type { DocStatus, JobStatus } from '#core/types';

interface JobLook {
  readonly label: string;
  readonly badge: string;
  /** On the timeline. */
  readonly dot: string;
  /** The left edge of a card. */
  readonly edge: string;
}

const JOBS: Readonly<Record<JobStatus, JobLook>> = {
  pending: { label: 'Booked', badge: 'orange', dot: 'orange', edge: 'gold' },
  confirmed: { label: 'Confirmed', badge: 'green', dot: 'green', edge: 'green' },
  done: { label: 'Done', badge: 'gold', dot: 'brown', edge: 'brown' },
  invoiced: { label: 'Invoiced', badge: 'blue', dot: 'blue', edge: 'blue' },
  paid: { label: 'paid', badge: 'green', dot: 'gold', edge: 'gold' },
  finalised: { label: 'Paid', badge: 'green', dot: 'gold', edge: 'gold' },
  cancelled: { label: 'Cancelled', badge: 'red', dot: 'red', edge: 'red' },
  'quote-pending': { label: 'Quote Pending', badge: 'purple', dot: 'gold', edge: 'purple' },
};

/** The badges of those statuses that only documents have. */
const DOCUMENTS: Readonly<Record<Exclude<DocStatus, JobStatus>, string>> = {
  draft: 'grey',
  sent: 'blue',
  approved: 'gold',
  void: 'grey',
};

/** Undefined for a status that this version doesn't know. */
function valueOf<Value>(table: Readonly<Record<string, Value>>, status = ''): Value | undefined {
  return table[status];
}

export function statusLabel(status: string | undefined): string {
  return valueOf(JOBS, status)?.label ?? status ?? '';
}

/** The hue of a badge, also of a document's: `class="badge ${badgeCls(job.status)}"`. */
export function badgeCls(status: string | undefined): string {
  return valueOf(JOBS, status)?.badge ?? valueOf(DOCUMENTS, status) ?? 'grey';
}

/** The hue of a timeline dot: `class="dot ${statusDot(job.status)}"`. */
export function statusDot(status: string | undefined): string {
  return valueOf(JOBS, status)?.dot ?? 'gold';
}

/** The hue of a card's left edge: `class="card edge ${statusEdge(job.status)}"`. */
export function statusEdge(status: string | undefined): string {
  return valueOf(JOBS, status)?.edge ?? 'gold';
}
