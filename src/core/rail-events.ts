import type { JobStatus, SavedAddress } from './types';

/**
 * What the two ends of a rail connection tell each other, by type. A type means the same thing only
 * in one direction: the same word from a property manager and from a crew phone are two events.
 * Times named `at` are milliseconds unless said otherwise.
 */

/** What of a job may cross to a crew phone: never a price, a line or a document. */
export interface CrewJob {
  readonly id: string;
  readonly date?: string;
  readonly time?: string;
  readonly duration?: string;
  readonly type?: string;
  readonly address?: string;
  readonly notes?: string;
  readonly siteContact?: string;
  readonly phone?: string;
  readonly customerName?: string;
  readonly access?: string;
  readonly status?: JobStatus;
  readonly assignedTo?: string;
  readonly lat?: number;
  readonly lng?: number;
  readonly dateTo?: string;
  readonly multiDay?: boolean;
  readonly ongoing?: boolean;
  readonly photos?: readonly { readonly url: string; readonly label: string }[];
}

interface RailMessage {
  readonly id: string;
  readonly text: string;
  readonly at: number;
}

interface JobNews {
  readonly job: CrewJob;
  /** When its status was last changed, by the clock of whoever did it. */
  readonly statusAt?: number;
}

export interface OwnerToCrew {
  'job.assigned': JobNews;
  'job.updated': JobNews;
  'job.unassigned': { readonly jobId: string };
  'job.removed': { readonly jobId: string };
  'message.sent': RailMessage;
  'crew.profile': {
    readonly name: string;
    readonly boss: string;
    readonly vehicleId: string;
    readonly vehicleName: string;
  };
  /** The whole address book: a newer one replaces it. */
  'addrbook.set': {
    readonly addrs: readonly Pick<SavedAddress, 'label' | 'address' | 'lat' | 'lng'>[];
  };
}

interface JobState {
  readonly jobId: string;
  readonly at: number;
  /** How far the phone had read the owner's events by then: what was sent later may open the job again. */
  readonly read?: number;
  /**
   * The last change of the job's status that the phone had heard of or made itself: this one is newer,
   * whatever the clocks say.
   */
  readonly statusAt?: number;
}

export interface CrewToOwner {
  'job.done': JobState;
  'job.onway': JobState;
  'job.reopened': JobState;
  /** `at` of the two timer events is a UTC timestamp. */
  'time.started': {
    readonly sessionId: string;
    readonly jobId: string;
    readonly who: string;
    readonly at: string;
  };
  'time.stopped': {
    readonly sessionId: string;
    readonly jobId: string;
    readonly who: string;
    readonly at: string;
    /** How long the session was. */
    readonly ms: number;
  };
  'line.added': JobState & { readonly desc: string; readonly qty: number };
  'photo.added': JobState & {
    readonly photo: {
      readonly id: string;
      readonly url: string;
      readonly publicId: string;
      readonly label: string;
    };
  };
  'expense.added': JobState & {
    readonly what: string;
    readonly where: string;
    readonly amount: number;
    /** Only when a scan of the receipt gave them. */
    readonly date?: string;
    readonly gst?: string | number;
  };
  /** `at` is that of the expense. */
  'expense.receipt': { readonly at: number; readonly url: string };
  'trip.added': {
    readonly date: string;
    readonly from: string;
    readonly to: string;
    readonly km: number;
    readonly isReturn: boolean;
    readonly totalKm: number;
    readonly purpose: string;
    readonly jobId: string;
    readonly vehicleId: string;
    readonly who: string;
    readonly at: number;
  };
  'home.set': {
    readonly addr: string;
    readonly lat: number | null;
    readonly lng: number | null;
    readonly who: string;
  };
  'vehicle.added': {
    readonly nickname: string;
    readonly make: string;
    readonly rego: string;
    readonly year: string;
    readonly model: string;
    readonly who: string;
  };
  'odometer.read': {
    readonly km: number;
    readonly vehicleId: string;
    readonly at: number;
    readonly who: string;
  };
  'message.sent': RailMessage;
  'push.token': { readonly token: string; readonly platform: string };
}

export interface ManagerToOwner {
  'job.created': {
    readonly repair_id: string;
    readonly work_order_no: string;
    readonly agency_name: string;
    readonly logged_by: string;
    readonly job_summary: string;
    readonly site_address: string;
    readonly site_contact_name: string;
    readonly site_contact_phone: string;
    readonly details: string;
  };
  'status.changed': { readonly repair_id: string; readonly status: string };
}

/** The words that property managers have for how far a repair is. */
export type RepairStatus = 'scheduled' | 'completed' | 'invoiced' | 'paid' | 'cancelled';

interface OwnerToManager {
  /** Times are UTC timestamps. */
  'status.changed': {
    readonly repair_id: string;
    readonly status: RepairStatus;
    readonly changed_at: string;
  };
  'invoice.issued': {
    readonly repair_id: string;
    readonly invoice_ref: string;
    readonly invoice_amount: number;
    readonly issued_at: string;
    /** Where its PDF can be fetched. */
    readonly invoice_url?: string;
  };
  'quote.submitted': {
    readonly repair_id: string;
    readonly quote_ref: string;
    readonly quoted_price: number;
    readonly lines: readonly { readonly description: string; readonly amount: number }[];
    readonly submitted_at: string;
  };
}

/** What this app sends, from whichever end. */
export interface SentEvents extends OwnerToCrew, CrewToOwner, OwnerToManager {}

export type SentType = keyof SentEvents;

/**
 * An event as the other end sent it. Nobody has checked its payload: each field may be missing or
 * anything at all.
 */
export interface RailEvent<Payload = Record<string, unknown>> {
  readonly type: string;
  readonly payload?: Received<Payload>;
  /** Its place in the connection's log. */
  readonly seq?: number;
  readonly id?: string;
  /** When the rail took it, as a UTC timestamp. */
  readonly created_at?: string;
}

export type Received<Payload> = { readonly [Field in keyof Payload]?: unknown };

/**
 * When it happened, in milliseconds: what the sender noted, else when the rail took the event. The
 * two timer events note a timestamp, all others a number.
 */
export function eventTime({ type, payload, created_at }: RailEvent): number {
  const at = payload?.at;
  const isTimer = type === 'time.started' || type === 'time.stopped';
  const noted = isTimer && typeof at === 'string' ? Date.parse(at) : at;
  if (typeof noted === 'number' && Number.isFinite(noted)) return noted;
  return arrivedAt({ created_at });
}

/**
 * When the rail took an event, in milliseconds: what has been changed since then is newer. A phone's
 * own clock may be wrong, and what it sent after hours without signal is news all the same.
 */
export function arrivedAt({ created_at }: Pick<RailEvent, 'created_at'>): number {
  return Date.parse(created_at ?? '') || Date.now();
}
