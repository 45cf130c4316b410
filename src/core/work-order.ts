/** Orders for work on their way into the business: as they are read, and as they wait in the Inbox. */
import { lined } from './text';
import type { Job, WorkOrderKind } from './types';

/** What a work order says, for the form that makes a quote or a job of it. '' is not known. */
export interface WorkOrderPrefill {
  /** Who gets the invoice. */
  from: string;
  /** The saved customer that it belongs to; the next three are that customer's own details. */
  customerId: string;
  custEmail: string;
  clientPhone: string;
  clientAddress: string;
  /** Where the work is. */
  address: string;
  /** A title of a few words. */
  jobType: string;
  /** The phone to ring to arrange access. */
  phone: string;
  /** The tenant or whoever else is on site: name and phone in one text. */
  siteContact: string;
  notes: string;
  /** As it was written, which needn't be a day: read it with `parseScanDate`. */
  dueDate: string;
  orderNo: string;
  /** Who asked for the work: never an address of the user's own. */
  senderEmail: string;
  /** The e-mail's text, to read it again later. */
  sourceEmail: string;
  /** Who wrote that: "Josh Lamaro <josh@…>". */
  writer: string;
}

/** Names a customer's own order. It stands in a job's notes, and on what the customer gets. */
function orderLine(orderNo: string | undefined): string {
  return orderNo ? `Work Order #${orderNo}` : '';
}

/** What a new job or quote notes of its order. */
export function orderNotes(orderNo: string, details: string): string {
  return lined(orderLine(orderNo), details);
}

/** The order that a job is for, as its notes name it; older ones of a property manager don't. */
export function orderLineOf({ notes = '', railWorkOrderNo }: Job): string {
  return /^Work Order #.*/m.exec(notes)?.[0].trim() ?? orderLine(railWorkOrderNo);
}

/** What the AI answers about a work order. Any key may be missing. */
export interface WorkOrderAnswer {
  not_job?: boolean;
  customer?: string | null;
  address?: string | null;
  work?: string | null;
  tenant?: string | null;
  tenant_phone?: string | null;
  contact?: string | null;
  phone?: string | null;
  order_no?: string | null;
  due?: string | null;
  details?: string | null;
  is_quote?: boolean | null;
}

/** An e-mail with work in it that waits in the Inbox. It lives on the backend, never in a list. */
export interface ForwardedOrder {
  /** 'fwd_' and the row's id. */
  readonly id: string;
  readonly rowId: string;
  readonly type: WorkOrderKind;
  /** The customer's name, or the sender's address. */
  readonly from: string;
  readonly address: string;
  readonly jobType: string;
  /** When it arrived, as a UTC timestamp. */
  readonly at: string;
  /** The mail's, without the marks of an answer. */
  readonly subject: string;
  readonly firstWords: string;
  /** The mail answers an older one. */
  readonly isAnswer: boolean;
  /** Where the work is, by the newest message of the mail and by those that it quotes. */
  readonly sites: readonly string[];
  readonly hasPdf: boolean;
  /** '' without a PDF, and for one that is no work order; 'late' while the AI is out of reach. */
  readonly pdfState: '' | 'reading' | 'late' | 'done' | 'failed' | 'capped';
  readonly pdfName: string;
  /** The mail that it came in with, and how many orders that was at first. */
  readonly mailId: string;
  readonly mailParts: number;
  /** What the card says of anything else that came with the mail. */
  readonly notKept: string;
  readonly full: Readonly<WorkOrderPrefill>;
}
