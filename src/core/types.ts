/**
 * The plain records of the business. Every list is stored and synced as JSON, so a record may
 * carry fields that this version doesn't know: whoever edits one copies it whole.
 */

/**
 * A record as a form works on it. What stands in the lists is read-only: a change goes through
 * `#data/records`.
 */
export type Draft<T> = T extends readonly (infer Entry)[]
  ? Draft<Entry>[]
  : T extends object
    ? { -readonly [Field in keyof T]: Draft<T[Field]> }
    : T;

/** A number, or the text that somebody typed where a number belongs. Read it with `toNumber`. */
export type Amount = number | string;

export interface ChangeLogEntry {
  readonly t: number;
  readonly by: string;
  readonly a: string;
  readonly f?: string;
  readonly o?: string;
  readonly n?: string;
  readonly w?: string;
}

export interface StoredRecord {
  readonly id: string;
  /** When the record last changed, in milliseconds. */
  readonly _u?: number;
  /** User id of whoever changed it last. */
  readonly _by?: string;
  /** The times of what changed lately, by path; `#core/record-versions` says how. */
  readonly _when?: Readonly<Record<string, number>>;
  /**
   * When somebody last gave it another status after it was paid, in milliseconds; on anything but an invoice,
   * when it last got another one, paid before or not.
   */
  readonly _unpaid?: number;
  /** What people have set of its status, where the record shows another one; see `#core/record-versions`. */
  readonly _set?: unknown;
  readonly _log?: readonly ChangeLogEntry[];
}

export interface Customer extends StoredRecord {
  readonly name: string;
  readonly type?: string;
  readonly phone?: string;
  readonly email?: string;
  readonly address?: string;
  readonly custTaxNo?: string;
  readonly notes?: string;
}

export interface Subbie extends StoredRecord {
  readonly name: string;
  readonly abn?: string;
  readonly phone?: string;
  readonly address?: string;
  readonly note?: string;
}

export interface LineItem {
  /** Tells the line from others wherever it's changed; older ones have none. */
  readonly id?: string;
  readonly desc: string;
  readonly qty: Amount;
  readonly price: Amount;
  /** A key of `UNITS` in ./document-lines, or whatever else a work order called it. */
  readonly unit?: string;
  /** Set on a line that came from a crew phone: the tag that makes its event idempotent. */
  readonly _crew?: string;
  /** Id of the crew member who added the line. */
  readonly _by?: string;
  /** Id of the expense whose billed-on amount the line carries. */
  readonly fromExpense?: string;
  /** The word or two that a spoken read-back says for it. Never shown. */
  readonly _vl?: string;
}

export type PhotoLabel = 'before' | 'after' | 'general' | 'site';

export interface Photo {
  readonly id: string;
  readonly label: PhotoLabel;
  /** The bytes still wait in the device's photo queue. */
  readonly pending?: boolean;
  readonly url?: string;
  readonly publicId?: string;
  /** Older entries hold the image itself as a data address. */
  readonly data?: string;
  /** Id of the crew member who took the photo. */
  readonly _by?: string;
}

export interface Payment {
  readonly id?: string;
  readonly amount: Amount;
  readonly date: string;
  readonly method?: string;
}

/** Names a piece of a job's work: the quote, the line, or the job itself for its own price. */
export interface BilledPiece {
  readonly id: string;
  /** What it was worth then, before GST. Without it the piece is billed whole, whatever it comes to later. */
  readonly amount?: number | undefined;
  /**
   * The invoice bills what its lines come to, and what it leaves is still to bill. Older invoices note that for
   * ongoing work alone, which gave the field its name; without it they bill the piece whole.
   */
  readonly ongoing?: boolean | undefined;
  /** It's only what this piece has become dearer by since it was billed. */
  readonly of?: string;
  /** The invoice doesn't bill it: somebody has said that another one does, or none. */
  readonly answer?: 'charge' | 'leave';
}

/** A version of a document that has reached the property manager. */
interface LandedVersion {
  /** The connection that it went over, and its place in that one's log; '' and 0 for an e-mail. */
  readonly connection: string;
  readonly seq: number;
  readonly total: number;
  /** What it said, in short. */
  readonly as: string;
}

export type DocType = 'quote' | 'invoice';
/**
 * A quote that another one replaces is `cancelled`. That status of an invoice, and `void`, are never set here but
 * are honoured on records that arrive with them.
 */
export type DocStatus = 'draft' | 'sent' | 'approved' | 'paid' | 'cancelled' | 'void';

export interface Doc extends StoredRecord {
  readonly number: string;
  /**
   * The number that the backend has given out for it, or that its PDF was opened with: somebody may know it by
   * that. Older versions only noted that there is one.
   */
  readonly numberGiven?: string | boolean;
  readonly type: DocType;
  readonly status?: DocStatus;
  readonly date?: string;
  readonly dueDate?: string;
  readonly customerId?: string | null;
  readonly customerName?: string;
  readonly phone?: string;
  readonly custEmail?: string;
  /** Somebody chose that address for this document: it doesn't follow the saved customer. */
  readonly custEmailTyped?: boolean;
  readonly ccEmail?: string;
  readonly siteAddress?: string;
  readonly siteContact?: string;
  readonly description?: string;
  readonly items?: readonly LineItem[];
  /** '10' adds 10% GST; anything else adds none. */
  readonly gst?: string;
  readonly bundle?: boolean;
  readonly scope?: string;
  readonly notes?: string;
  readonly amountPaid?: Amount;
  readonly payments?: readonly Payment[];
  readonly depositRequired?: boolean;
  readonly depositAmount?: number;
  readonly photos?: readonly Photo[];
  readonly sourceEmail?: string;
  readonly jobId?: string | null;
  readonly invoicedId?: string;
  /** On an invoice: the work that it was made of, whatever has been changed on its lines since. */
  readonly pieces?: readonly BilledPiece[];
  readonly visitDate?: string;
  readonly visitTime?: string;
  readonly visitDuration?: string;
  readonly visitNotes?: string;
  readonly approvalToken?: string;
  readonly payToken?: string;
  readonly createdAt?: string;
  readonly createdBy?: string;
  /** Somebody has tried to send it, and it hasn't surely gone out since. */
  readonly sendTried?: boolean;
  readonly sentAt?: string;
  readonly sentBy?: string;
  /** The times of what its sender had heard of, by path as in `_when`. */
  readonly sentAsOf?: Readonly<Record<string, number>>;
  /** What it came to then. */
  readonly sentTotal?: number;
  readonly approvedAt?: string;
  readonly approvedBy?: string;
  readonly approvedExternal?: boolean;
  /** The price that the customer approved on the web, or the property manager over their link. */
  readonly approvedTotal?: number;
  readonly approvedByPM?: boolean;
  /** What the property manager has got of it, oldest first. */
  readonly railLanded?: readonly LandedVersion[];
  readonly paidAt?: string | null;
  readonly paidBy?: string | null;
  readonly lat?: number;
  readonly lng?: number;
  readonly geoKey?: string;
  readonly googlePlaceId?: string;
  readonly googleGeoKey?: string;
  readonly xeroInvoiceId?: string;
  readonly xeroNumber?: string;
  readonly xeroSyncedAt?: string;
  readonly xeroError?: string;
  readonly xeroErrorAt?: string;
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

/** What a crew member's phone was told last of a job. */
export interface JobTold {
  /** The event's place in the rail's log. */
  readonly seq: number;
  /** The short form of the copy that it got. */
  readonly as: string;
  /** The last event that opened the job there, whatever the member had said of it. */
  readonly opened?: number | undefined;
}

export interface Job extends StoredRecord {
  readonly status?: JobStatus;
  /** First day of the work. */
  readonly date?: string;
  /** Last day of multi-day work; missing on ongoing work that is still open-ended. */
  readonly dateTo?: string | null;
  /** Missing on work orders that nobody has given a time yet. */
  readonly time?: string;
  /** A label such as '1.5 hr' or 'Half day'; read it with `durToMins`. */
  readonly duration?: string;
  readonly ongoing?: boolean;
  readonly multiDay?: boolean;
  readonly customerId?: string | null;
  /** The name as it was typed; null when the saved customer's counts. */
  readonly customerName?: string | null;
  readonly custEmail?: string;
  /** Somebody chose that address for this job: it doesn't follow the saved customer. */
  readonly custEmailTyped?: boolean;
  readonly phone?: string;
  readonly address?: string;
  readonly siteContact?: string;
  /** Short description of the work. */
  readonly type?: string;
  readonly notes?: string;
  readonly price?: Amount;
  /** Somebody has said that the quotes don't cover the price: it's billed beside them. */
  readonly priceOnTop?: boolean;
  /** Somebody has said that GST comes on top of quotes without it, also on the other visits of its series. */
  readonly gstOnTop?: boolean;
  /** When it was first completed, as a UTC timestamp. */
  readonly doneAt?: string;
  /** Only a part payment has opened this ongoing work again; false once a person has done so. */
  readonly openedByPayment?: boolean;
  /** Extra work that is billed on top of the price. */
  readonly lineItems?: readonly LineItem[];
  /**
   * It has had an invoice that is gone: its id, or true where nobody has to know which. False once somebody
   * has marked the job billed all the same.
   */
  readonly invoiceDeleted?: string | boolean;
  readonly photos?: readonly Photo[];
  /** The text of the e-mail that the job was made from. */
  readonly sourceEmail?: string;
  /** Id of the crew member who does the job; empty for the owner. */
  readonly assignedTo?: string;

  /** Shared by all jobs of a recurring series. */
  readonly seriesId?: string;
  readonly seriesFreq?: SeriesFrequency;
  /** Day of the first job of the series. */
  readonly seriesStart?: string;
  readonly seriesHidden?: boolean;
  /** This job has had its successor: a series moves on once per job. */
  readonly seriesAdvanced?: boolean;
  /** Later jobs of the series go to the same crew member. */
  readonly seriesAssignAll?: boolean;
  /** On a later visit: the quote that the series was booked from, which says what each visit costs. */
  readonly seriesQuoteId?: string;

  /** The property manager's repair that the job reports its status to, and the work order's head. */
  readonly railRepairId?: string;
  readonly railWorkOrderNo?: string;
  readonly railAgency?: string;
  readonly railLoggedBy?: string;
  /** The property manager whose link it came over. */
  readonly railManager?: string;
  /** Their last yes to it: its place in the log of a connection, and when it was given. */
  readonly railApproved?: {
    readonly connection: string;
    readonly seq: number;
    readonly at: string;
  };
  /** The status that the property manager knows, in their words. */
  readonly railTold?: string;
  /** Delivery receipt of the last send to the crew member's phone. */
  readonly railSentSeq?: number | null;
  readonly railSentAt?: number;
  readonly railSentConn?: string;
  /** What was sent last, in short: `#features/crew/crew-catch-up` compares it with the job. */
  readonly railSentAs?: JobTold & { readonly connection: string };
  /** The member finished it on their phone, which had read the rail so far by then. */
  readonly railFinished?: {
    readonly connection: string;
    readonly read: number;
    /** When the rail took what they said, in milliseconds. */
    readonly arrived?: number;
    /** What it takes to open the job again; missing where somebody of the business had finished it. */
    readonly was?: Pick<Job, 'status' | 'dateTo' | 'doneAt'>;
    /** They have opened it again since. */
    readonly isOpen?: boolean;
  };

  readonly lat?: number;
  readonly lng?: number;
  /** The address that the coordinates belong to. */
  readonly geoKey?: string;
  readonly googlePlaceId?: string;
  readonly googleGeoKey?: string;
}

export interface SavedItem extends StoredRecord {
  readonly desc?: string;
  readonly price?: Amount;
  readonly unit?: string;
  readonly qty?: Amount;
}

/** An e-mail to a customer. A document isn't kept with it: its PDF and its text are built again. */
export interface SentLogEntry extends StoredRecord {
  /** Id of the document that it brings, or is about; of any other message 'msg_' and its time. */
  readonly docId: string;
  readonly docNumber: string;
  readonly docType: DocType | 'message' | '';
  readonly jobId: string;
  /** The customer's name. */
  readonly cust: string;
  readonly to: string;
  readonly subject: string;
  /**
   * `failed` when the e-mail had to be handed over to another app, `unsure` when nobody answered: it
   * may have arrived.
   */
  readonly status: 'sent' | 'failed' | 'unsure';
  readonly at: string;
  /** The text of a plain message. */
  readonly body: string;
}

export type WorkOrderKind = 'work-order' | 'quote-request';

/** A work order that was uploaded and read: the Inbox's history. */
export interface InboxLead extends StoredRecord {
  readonly type?: WorkOrderKind;
  /** The customer's name. */
  readonly from?: string;
  /** The site. */
  readonly address?: string;
  readonly jobType?: string;
  /** When it was read, as a UTC timestamp. */
  readonly at?: string;
}

export interface Expense extends StoredRecord {
  readonly category?: string;
  readonly paidTo?: string;
  readonly amount?: Amount;
  /** '10': the amount holds 10% GST; anything else holds none. */
  readonly gst?: string;
  readonly subTaxNo?: string;
  readonly subAddr?: string;
  readonly date?: string;
  readonly note?: string;
  readonly receiptUrl?: string | null;
  /** Id of the receipt in the photo queue until it is uploaded. */
  readonly receiptPending?: string | null;
  /** The job or document whose customer pays for it; `at` is the day on which that was decided. */
  readonly billedTo?: {
    readonly kind: 'job' | 'doc';
    readonly id: string;
    readonly markupPct?: Amount;
    readonly at?: string;
  };
  /** It comes again: yearly ones are only marked, the others are entries of a series. */
  readonly recurring?: boolean;
  readonly recurFreq?: 'monthly' | 'quarterly' | 'yearly';
  readonly seriesId?: string;
  /** The day from which the days of the series are counted. */
  readonly seriesStart?: string;
  /** The day on which the series had it due; missing means its date, which can be corrected. */
  readonly seriesDay?: string;
  /** The last day that the series has had an entry for, where that entry was deleted. */
  readonly seriesDoneTo?: string;
  /** Id of the crew member who paid. */
  readonly _crewBy?: string;
  /** Nobody has looked at it since it came from the crew member's phone. */
  readonly _crewNew?: boolean;
}

export interface Trip extends StoredRecord {
  readonly date?: string;
  readonly status?: string;
  /** Set on a trip that was planned ahead: `booked` until it has been driven. */
  readonly scheduled?: boolean;
  /**
   * When it's planned for; on a drive to a job or a visit when that was, should it leave the day; on a trip
   * home when somebody said that the vehicle was there, missing on one that logged itself.
   */
  readonly time?: string;
  readonly duration?: string;
  /**
   * The place in its day of a trip that has no time: what came before it, the nearest first. Nothing at
   * the start of the day; missing where the vehicle never stood where the trip begins.
   */
  readonly after?: readonly string[];
  /** Short labels; the whole addresses stand beside them. */
  readonly from?: string;
  readonly fromFull?: string;
  readonly to?: string;
  readonly toFull?: string;
  readonly purpose?: string;
  /** One way, on the road; 0 while it isn't known and on trips that are still booked. */
  readonly km?: number;
  readonly isReturn?: boolean;
  /** What the logbook counts: both ways of a return trip. */
  readonly totalKm?: number;
  readonly tripType?: 'work' | 'personal';
  /** Missing on trips from before there were vehicles: read it with `_kmVehId`. */
  readonly vehicleId?: string;
  /** The job, or the quote with the site visit, that was driven to. */
  readonly jobId?: string;
  readonly docId?: string;
  /** Logged from a job, a site visit or a planned trip, not typed in: a link of the day's chain. */
  readonly cardLogged?: boolean;
  /** Logged because the job was marked done. */
  readonly autoLogged?: boolean;
  /** The drive home at the end of the day. */
  readonly homeReturn?: boolean;
  /** Nobody knows the distance yet, and why not: the code of the route function. */
  readonly needsKm?: boolean;
  readonly kmFailure?: string;
  /** Where the distance comes from when nobody typed it. */
  readonly kmMethod?: 'google_routes' | 'odometer';
  readonly kmCalculatedAt?: string;
  /**
   * The way that the app measured, or still has to: it's measured anew when the drive begins elsewhere.
   * Missing where somebody typed the distance, and on trips from before days were chains.
   */
  readonly measured?: { readonly from: string; readonly to: string };
  readonly odoStart?: number | null;
  readonly odoEnd?: number | null;
  /** The app worked the value out and works it out again when the day changes. */
  readonly odoStartFound?: boolean;
  readonly odoEndFound?: boolean;
  /** The odometer runs backwards on this trip. */
  readonly odoWarn?: boolean;
  /** When it was logged, in milliseconds: the order of trips without a time of day. */
  readonly loggedAt?: number;
  /** Id of the crew member whose phone reported it. */
  readonly crewId?: string;
  readonly seriesId?: string;
  readonly seriesFreq?: SeriesFrequency;
  readonly seriesStart?: string;
  /** The next trip of the series has been booked. */
  readonly seriesAdvanced?: boolean;
}

/** A vehicle's odometer on one day, in km. */
export interface OdometerReading extends StoredRecord {
  readonly vid?: string;
  readonly date?: string;
  /** When the day's driving began. */
  readonly start?: number;
  /** What the next reading showed, be it days later, once nobody has to be asked about the km until then. */
  readonly end?: number;
  /** Nobody read the start: an older version worked it out from the end and the day's trips. */
  readonly startFound?: boolean;
}

export interface Todo extends StoredRecord {
  readonly text?: string;
  /** Day and time of the reminder; one with a day and no time never rings. */
  readonly date?: string;
  readonly time?: string;
  /** Id of the job, or of the quote with the site visit, that it belongs to. */
  readonly jobId?: string;
  readonly done?: boolean;
  /** When it was made, and when it was last ticked off, in milliseconds. */
  readonly ts?: number;
  readonly doneAt?: number | null;
}

export interface Vehicle extends StoredRecord {
  readonly nickname?: string;
  readonly year?: string;
  readonly make?: string;
  readonly model?: string;
  readonly rego?: string;
}

/** A place that the app has located. `src/features/places` keeps it. */
export interface SavedAddress extends StoredRecord {
  /** The address as `_saNorm` writes it. */
  readonly key?: string;
  readonly label?: string;
  readonly address?: string;
  /** The user's own name for the place. */
  readonly nick?: string;
  readonly lat?: number;
  readonly lng?: number;
  readonly uses?: number;
  /** Times are in milliseconds. */
  readonly lastUsed?: number;
  /** Other texts that name this place. */
  readonly aliases?: readonly string[];
  /** What the geocoder said about the place, once it was sure enough. */
  readonly canonicalAddress?: string;
  readonly formattedAddress?: string;
  readonly googlePlaceId?: string;
  readonly placeId?: string;
  readonly suburb?: string;
  readonly postcode?: string;
  readonly state?: string;
  readonly country?: string;
  readonly source?: string;
  readonly verified?: boolean;
  readonly verifiedAt?: number;
  /** From 0 to 1. */
  readonly confidence?: number;
  /** Doubtful: it answers for no address until it is verified. */
  readonly quarantined?: boolean;
  readonly quarantineReason?: 'low_confidence' | 'conflicting_location' | 'not_verified';
  readonly checkedAt?: number;
  readonly legacy?: boolean;
}

/** One session of work on a job. Its length is worked out whenever it is shown. */
export interface TimeEntry extends StoredRecord {
  readonly jobId?: string;
  /** UTC timestamps; without an end it is running. */
  readonly start?: string;
  readonly end?: string | null;
  /** Id of the crew member whose phone recorded it; empty for the business's own. */
  readonly who?: string;
  readonly note?: string;
}

/** Somebody who works for the business with the app's crew phone. The id is that of their slot on the rail. */
export interface CrewMember extends StoredRecord {
  readonly name?: string;
  readonly phone?: string;
  readonly vehicleId?: string;
  /** The link to the member's phone. */
  readonly connectionId?: string;
  /** The slots of earlier phones: what still names one of them is this member's. */
  readonly formerIds?: readonly string[];
  /** Where the member's day starts: they say so themselves. */
  readonly homeAddr?: string;
  readonly homeLat?: number | null;
  readonly homeLng?: number | null;
  /** Times are in milliseconds. */
  readonly joinedAt?: number;
  /** Set when the member has left the crew. */
  readonly removedAt?: string | number | null;
  /** When the phone was last heard of. */
  readonly lastSeen?: number;
  /** What the member last said of their work, of which job and when. */
  readonly state?: '' | 'onway' | 'running' | 'done';
  readonly stateJob?: string;
  readonly stateAt?: number;
  readonly msgs?: readonly CrewMessage[];
}

export interface CrewMessage {
  readonly id: string;
  readonly text: string;
  /** Sent from the business's side. */
  readonly mine: boolean;
  readonly at: number;
  /** Nobody of the business has opened it yet. */
  readonly unread?: boolean;
  /** Where it stands in the thread, when that isn't the time at which it was written. */
  readonly place?: number;
  /** Set until the member's phone has collected it, and empty until the rail has taken it. */
  readonly onWay?: { readonly connection?: string; readonly seq?: number };
}

/** A series of expenses or jobs that somebody has ended: its id. */
export interface StoppedSeries extends StoredRecord {
  /** The first day on which there are no more jobs. */
  readonly from?: string;
}

/** The settings that are saved together, so that two people who change others don't meet. */
export interface SettingsGroup extends StoredRecord {
  readonly [field: string]: unknown;
}

/** A link to a property manager or to a crew member's phone, as every device of the business has it. */
export interface RailConnection extends StoredRecord {
  /** The same at both ends, and the record's id. */
  readonly connection_id?: string;
  /** What the business proves itself with on the rail. Never shown. */
  readonly token?: string;
  /** Missing means 'pm'. */
  readonly kind?: 'pm' | 'employee';
  /** The other end's name. */
  readonly name?: string;
  /** The crew member that the connection serves. */
  readonly employeeId?: string;
  readonly linked_at?: number;
  /** How far the events of the other end are in the synced records: where a new device starts. */
  readonly applied?: number;
}

/** A link that was sent, or a code that was read out, and that nobody has followed yet. */
export interface RailInvite extends StoredRecord {
  /** Its id on the rail, and the record's. */
  readonly jti?: string;
  /** Becomes the token of the connection. */
  readonly tok?: string;
  readonly link_token?: string;
  /** When the link expires, in seconds or milliseconds. */
  readonly exp?: number;
  readonly kind?: 'pm' | 'employee';
  readonly employeeId?: string;
  /** The six digits of a crew invite, and when they expire as a UTC timestamp. */
  readonly code?: string;
  readonly codeExp?: string;
  /** Id of the crew member whose phone the new one replaces. */
  readonly replaces?: string;
  /** Its code is off the screen: it's taken back, unless the rail says that somebody has followed it. */
  readonly closed?: boolean;
  /** Somebody took it back. It's watched until it expires: whoever follows it is cut off again. */
  readonly cancelled?: boolean;
}

export interface Coordinates {
  readonly lat: number;
  readonly lng: number;
}

export interface Licence {
  readonly authority: string;
  readonly label?: string;
  readonly number: string;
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
  /** Somebody has closed what the Schedule tells a new business. */
  firstStepsClosed?: boolean;
}
