/** Makes the Inbox's card of an e-mail that has come in. */
import { _localDay } from '#core/days';
import { counted, folded } from '#core/text';
import type { Job, WorkOrderKind } from '#core/types';
import {
  type ForwardedOrder,
  orderLineOf,
  orderNotes,
  type WorkOrderPrefill,
} from '#core/work-order';
import { indexed } from '#data/indexed';
import { houseOf } from '#features/customers/customer-matching';
import { extractEmailDetails } from './email-details';
import { plainSubject } from './forwarded-mail';
import { _fwdScanGet } from './order-reading';
import { _myOwnEmails } from './own-emails';
import { _woPrefillFromAI } from './scan-answer';

/** A row of the backend's inbox, as a poll brings it. */
export interface InboxRow {
  id: string | number;
  sender?: string | null;
  /** What the sender calls themselves; older mails came without it. */
  sender_name?: string | null;
  subject?: string | null;
  body?: string | null;
  received_at?: string | null;
  attachment_mime?: string | null;
  attachment_name?: string | null;
  /** All that came with the mail, of which `mail_parts` are PDFs with a row each. */
  attachment_count?: number;
  photo_count?: number;
  mail_id?: string;
  mail_parts?: number;
}

const WO_KEYWORDS = [
  'work order',
  'workorder',
  'maintenance request',
  'repair request',
  'job order',
  'scope of works',
  'purchase order',
  'please attend',
  'attend to',
  'can you attend',
  'requires attention',
];

const QT_KEYWORDS = [
  'quote',
  'quotation',
  'quote request',
  'requesting a quote',
  'please quote',
  'can you quote',
  'price for',
  'pricing for',
  'how much',
  'cost for',
  'estimate for',
];

export function _mapInboxRow(row: InboxRow): ForwardedOrder {
  const body = (row.body ?? '').trim();
  const subject = plainSubject(row.subject ?? '');
  const at = row.received_at || new Date().toISOString();
  const pdfName = _inboxAttachment(row);
  const mail = extractEmailDetails(body, {
    ...senderOf(row),
    subject: row.subject ?? '',
    day: _localDay(at),
  });
  const { prefill, type, pdfState } = readRow(row, body, mail, pdfName !== '');
  const full = {
    ...prefill,
    jobType: prefill.jobType || subject,
    sourceEmail: body.replace(/\r/g, '').replace(/\n{3,}/g, '\n\n'),
    writer: mail.writer || (row.sender ?? ''),
  };
  const sites = [...new Set([full.address, ...mail.sites])].filter(Boolean);
  return {
    id: `fwd_${row.id}`,
    rowId: String(row.id),
    type,
    from: full.from || full.senderEmail || row.sender || 'Unknown sender',
    address: full.address,
    jobType: full.jobType,
    at,
    subject,
    firstWords: mail.firstWords,
    isAnswer: mail.isAnswer,
    sites,
    hasPdf: pdfName !== '',
    pdfState,
    pdfName,
    mailId: row.mail_id ?? String(row.id),
    mailParts: row.mail_parts ?? 1,
    notKept: notKeptOf(row, pdfName !== ''),
    full,
  };
}

/** Only PDFs are kept, and not every one of a great many. */
function notKeptOf(row: InboxRow, hasPdf: boolean): string {
  const { attachment_count = 0, photo_count = 0, mail_parts = 1 } = row;
  const others = attachment_count - photo_count - (hasPdf ? mail_parts : 0);
  const kinds = [
    photo_count && counted(photo_count, 'photo'),
    others > 0 && counted(others, 'file'),
  ];
  const what = kinds.filter(Boolean).join(' and ');
  const verb = photo_count + Math.max(others, 0) === 1 ? 'isn’t' : 'aren’t';
  return what && `${what} ${verb} kept here: see the e-mail itself`;
}

/** Who sent it, unless that was the user: they only forward. */
function senderOf({ sender, sender_name }: InboxRow): { sender: string; senderName: string } {
  const address = folded(sender);
  return _myOwnEmails().includes(address)
    ? { sender: '', senderName: '' }
    : { sender: address, senderName: sender_name?.trim() ?? '' };
}

/** The name of the PDF that came with it; '' without one. */
function _inboxAttachment({ attachment_mime, attachment_name }: InboxRow): string {
  const isPdf =
    /pdf/i.test(attachment_mime ?? '') || (attachment_name ?? '').toLowerCase().endsWith('.pdf');
  return isPdf ? attachment_name || 'work-order.pdf' : '';
}

interface Reading {
  prefill: WorkOrderPrefill;
  type: WorkOrderKind;
  pdfState: ForwardedOrder['pdfState'];
}

function readRow(row: InboxRow, body: string, mail: WorkOrderPrefill, hasPdf: boolean): Reading {
  const entry = hasPdf ? _fwdScanGet(String(row.id)) : null;
  if (entry?.state === 'done') {
    // The PDF is the order. The mail's text only helps to tell whose it is.
    const prefill = _woPrefillFromAI(entry.r, body, mail.senderEmail);
    return {
      prefill: { ...prefill, from: prefill.from || mail.from },
      type: entry.r.is_quote ? 'quote-request' : 'work-order',
      pdfState: 'done',
    };
  }
  return { prefill: mail, type: kindOf(body), pdfState: hasPdf ? stateOf(entry?.state) : '' };
}

function stateOf(state: string | undefined): ForwardedOrder['pdfState'] {
  if (!state || state === 'retry') return 'reading';
  if (state === 'notjob') return '';
  return state === 'capped' || state === 'late' ? state : 'failed';
}

function kindOf(body: string): WorkOrderKind {
  const text = body.toLowerCase();
  const holds = (phrase: string) => text.includes(phrase);
  return !WO_KEYWORDS.some(holds) && QT_KEYWORDS.some(holds) ? 'quote-request' : 'work-order';
}

const jobsByCustomer = indexed('jobs', ({ customerName, custEmail }) =>
  [...new Set([folded(customerName), houseOf(custEmail)])].filter(Boolean),
);

/** The job that there already is for an order, also where only an older message in the mail says so. */
export function jobFor({ full, sites }: ForwardedOrder): Job | undefined {
  const places = sites.map(onOneLine);
  const theirs = [folded(full.from), houseOf(full.senderEmail)].flatMap(
    (customer) => jobsByCustomer().get(customer) ?? [],
  );
  const isThere = ({ address }: Job) => places.includes(onOneLine(address));
  return (
    theirs.find((job) => full.orderNo && orderLineOf(job) === orderNotes(full.orderNo, '')) ??
    theirs.find(isThere) ??
    theirs.find(({ address }) => !places.length || !address)
  );
}

export function onOneLine(address: string | undefined): string {
  return folded(address).replace(/\s+/g, ' ');
}
