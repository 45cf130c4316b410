/**
 * The plain records of the business. Every list is stored and synced as JSON, so a record may
 * carry fields that this version doesn't know: whoever edits one copies it whole.
 */

/** A number, or the text that somebody typed where a number belongs. Read it with `toNumber`. */
export type Amount = number | string;

export interface ChangeLogEntry {
  t: number;
  by: string;
  a: string;
  f?: string;
  o?: string;
  n?: string;
  w?: string;
}

export interface StoredRecord {
  id: string;
  /** When the record last changed, in milliseconds. */
  _u?: number;
  /** User id of whoever changed it last. */
  _by?: string;
  /** When somebody last gave it another status after it was paid, in milliseconds. */
  _unpaid?: number;
  _log?: ChangeLogEntry[];
}

export interface Customer extends StoredRecord {
  name: string;
  type?: string;
  phone?: string;
  email?: string;
  address?: string;
  custTaxNo?: string;
  notes?: string;
}

export interface Subbie extends StoredRecord {
  name: string;
  abn?: string;
  phone?: string;
  address?: string;
  note?: string;
}

export type LineUnit = 'item' | 'hr' | 'day' | 'm2';

export interface LineItem {
  desc: string;
  qty: Amount;
  price: Amount;
  unit?: LineUnit | string;
  /** Set on a line that came from a crew phone: the tag that makes its event idempotent. */
  _crew?: string;
  /** Id of the crew member who added the line. */
  _by?: string;
  /** Id of the expense whose billed-on amount the line carries. */
  fromExpense?: string;
}

export type PhotoLabel = 'before' | 'after' | 'general' | 'site';

export interface Photo {
  id: string;
  label: PhotoLabel;
  /** The bytes still wait in the device's photo queue. */
  pending?: boolean;
  url?: string;
  publicId?: string;
  /** Older entries hold the image itself as a data address. */
  data?: string;
  /** Id of the crew member who took the photo. */
  _by?: string;
}

export interface Payment {
  amount: Amount;
  date: string;
  method?: string;
}

export type DocType = 'quote' | 'invoice';
/** `cancelled` and `void` are never set here but are honoured on records that arrive with them. */
export type DocStatus = 'draft' | 'sent' | 'approved' | 'paid' | 'cancelled' | 'void';

export interface Doc extends StoredRecord {
  number: string;
  type: DocType;
  status?: DocStatus;
  date?: string;
  dueDate?: string;
  customerId?: string | null;
  customerName?: string;
  phone?: string;
  custEmail?: string;
  ccEmail?: string;
  siteAddress?: string;
  siteContact?: string;
  description?: string;
  items?: LineItem[];
  /** '10' adds 10% GST; anything else adds none. */
  gst?: string;
  bundle?: boolean;
  scope?: string;
  notes?: string;
  amountPaid?: Amount;
  payments?: Payment[];
  depositRequired?: boolean;
  depositAmount?: number;
  photos?: Photo[];
  sourceEmail?: string;
  jobId?: string | null;
  invoicedId?: string;
  visitDate?: string;
  visitTime?: string;
  visitDuration?: string;
  visitNotes?: string;
  approvalToken?: string;
  payToken?: string;
  createdAt?: string;
  createdBy?: string;
  sentAt?: string;
  sentBy?: string;
  approvedAt?: string;
  approvedBy?: string;
  approvedExternal?: boolean;
  approvedByPM?: boolean;
  paidAt?: string | null;
  paidBy?: string | null;
  lat?: number;
  lng?: number;
  geoKey?: string;
  googlePlaceId?: string;
  googleGeoKey?: string;
  xeroInvoiceId?: string;
  xeroNumber?: string;
  xeroSyncedAt?: string;
  xeroError?: string;
  xeroErrorAt?: string;
}

export type JobStatus =
  | 'pending'
  | 'confirmed'
  | 'done'
  | 'invoiced'
  | 'paid'
  | 'finalised'
  | 'cancelled'
  | 'quote-pending';

export type SeriesFrequency = 'weekday' | '7' | '14' | '21' | '28' | 'monthly';

export interface Job extends StoredRecord {
  status?: JobStatus;
  /** First day of the work. */
  date?: string;
  /** Last day of multi-day work; missing on ongoing work that is still open-ended. */
  dateTo?: string | null;
  /** Missing on work orders that nobody has given a time yet. */
  time?: string;
  /** A label such as '1.5 hr' or 'Half day'; read it with `durToMins`. */
  duration?: string;
  ongoing?: boolean;
  multiDay?: boolean;
  customerId?: string | null;
  /** The name as it was typed; null when the saved customer's counts. */
  customerName?: string | null;
  custEmail?: string;
  phone?: string;
  address?: string;
  siteContact?: string;
  /** Short description of the work. */
  type?: string;
  notes?: string;
  price?: Amount;
  /** When it was first completed, as a UTC timestamp. */
  doneAt?: string;
  /** Extra work that is billed on top of the price. */
  lineItems?: LineItem[];
  photos?: Photo[];
  /** The text of the e-mail that the job was made from. */
  sourceEmail?: string;
  /** Id of the crew member who does the job; empty for the owner. */
  assignedTo?: string;

  /** Shared by all jobs of a recurring series. */
  seriesId?: string;
  seriesFreq?: SeriesFrequency;
  /** Day of the first job of the series. */
  seriesStart?: string;
  seriesHidden?: boolean;
  /** This job has had its successor: a series moves on once per job. */
  seriesAdvanced?: boolean;
  /** Later jobs of the series go to the same crew member. */
  seriesAssignAll?: boolean;

  /** The property manager's repair that the job reports its status to, and the work order's head. */
  railRepairId?: string;
  railWorkOrderNo?: string;
  railAgency?: string;
  railLoggedBy?: string;
  /** Delivery receipt of the last send to the crew member's phone. */
  railSentSeq?: number | null;
  railSentAt?: number;
  railSentConn?: string;

  lat?: number;
  lng?: number;
  /** The address that the coordinates belong to. */
  geoKey?: string;
  googlePlaceId?: string;
  googleGeoKey?: string;
}

export interface SavedItem extends StoredRecord {
  desc?: string;
  price?: Amount;
  unit?: string;
  qty?: Amount;
}

/** An e-mail to a customer. A document isn't kept with it: its PDF and its text are built again. */
export interface SentLogEntry extends StoredRecord {
  /** Id of the document; of a plain message 'msg_' and its time. */
  docId: string;
  docNumber: string;
  docType: DocType | 'message' | '';
  jobId: string;
  /** The customer's name. */
  cust: string;
  to: string;
  subject: string;
  /** `failed` when the e-mail had to be handed over to another app. */
  status: 'sent' | 'failed';
  at: string;
  /** The text of a plain message. */
  body: string;
}

export interface InboxLead extends StoredRecord {
  status?: string;
}

export interface Expense extends StoredRecord {
  category?: string;
  paidTo?: string;
  amount?: Amount;
  subTaxNo?: string;
  subAddr?: string;
  date?: string;
  note?: string;
  receiptUrl?: string | null;
  /** Id of the receipt in the photo queue until it is uploaded. */
  receiptPending?: string | null;
}

export interface Trip extends StoredRecord {
  date?: string;
  status?: string;
  /** Set on a trip that was planned ahead: `booked` until it has been driven. */
  scheduled?: boolean;
  time?: string;
  duration?: string;
  /** Short labels; the whole addresses stand beside them. */
  from?: string;
  fromFull?: string;
  to?: string;
  toFull?: string;
  purpose?: string;
  km?: number;
  tripType?: 'work' | 'personal';
  /** Logged from a job, a site visit or a planned trip, not typed in. */
  cardLogged?: boolean;
  seriesId?: string;
}

export interface Todo extends StoredRecord {
  text?: string;
  done?: boolean;
}

export interface Vehicle extends StoredRecord {
  nickname?: string;
  year?: string;
  make?: string;
  model?: string;
  rego?: string;
}

export interface SavedAddress extends StoredRecord {
  name?: string;
  address?: string;
  lat?: number;
  lng?: number;
}

export interface TimeEntry extends StoredRecord {
  jobId?: string;
  start?: number;
  end?: number;
}

export interface CrewMember extends StoredRecord {
  name?: string;
  /** The link to the member's phone. */
  connectionId?: string;
  /** Set when the member has left the crew. */
  removedAt?: string | number | null;
}

export interface StoppedSeries extends StoredRecord {}

export interface Coordinates {
  lat: number;
  lng: number;
}

export interface Licence {
  authority: string;
  label?: string;
  number: string;
}

export interface NotifyPreferences {
  on: boolean;
  jobReminder: boolean;
  jobLeadMin: number;
  kmHome: boolean;
  quoteFollowup: boolean;
  invoiceOverdue: boolean;
  dailySummary: boolean;
  lookahead: boolean;
}

export interface WorkDay {
  enabled: boolean;
  start: string;
  end: string;
}

/** The business settings that every module reads; stored as settings groups. */
export interface BusinessSettings {
  name: string;
  abn: string;
  phone: string;
  email: string;
  bccEmail: string;
  fwdEmails: string[];
  web: string;
  bank: string;
  bsb: string;
  acc: string;
  accName: string;
  payid: string;
  logo: string;
  ig: string;
  review: string;
  gstRegistered: boolean;
  kmEnabled: boolean;
  timerEnabled: boolean;
  accountingMethod: string;
  defaultPaymentDays: number;
  defaultNotes: string;
  trade: string;
  licences: Licence[];
  handle: string;
  stripeChargesEnabled: boolean;
  notify: NotifyPreferences;
  workHours?: Record<string, WorkDay>;
  coachSeen?: Record<string, unknown>;
  autoReminders?: boolean;
  autoXero?: boolean;
  stripeAccountId?: string;
}
