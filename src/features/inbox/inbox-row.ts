/** Makes the Inbox's card of an e-mail that has come in. */
import { counted, folded } from '#core/text';
import type { WorkOrderKind } from '#core/types';
import type { ForwardedOrder, WorkOrderPrefill } from '#core/work-order';
import { lists } from '#data/lists';
import { extractEmailDetails } from './email-details';
import { plainSubject } from './forwarded-mail';
import { _fwdScanGet } from './order-reading';
import { _myOwnEmails } from './own-emails';
import { _woPrefillFromAI } from './scan-answer';

/** A row of the backend's inbox, as a poll brings it. */
export interface InboxRow {
  id: string | number;
  sender?: string | null;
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
  const sender = senderOf(row);
  const pdfName = _inboxAttachment(row);
  const { prefill, type, pdfState } = readRow(row, body, sender, pdfName !== '');
  const sourceEmail = body.replace(/\r/g, '').replace(/\n{3,}/g, '\n\n');
  const full = { ...prefill, sourceEmail, writer: prefill.writer || (row.sender ?? '') };
  return {
    id: `fwd_${row.id}`,
    rowId: String(row.id),
    type,
    from: full.from || row.sender || 'Unknown sender',
    address: full.address,
    jobType: full.jobType || plainSubject(row.subject ?? ''),
    at: row.received_at || new Date().toISOString(),
    dup: hasJobAlready(full),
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
function senderOf({ sender }: InboxRow): string {
  const address = folded(sender);
  return _myOwnEmails().includes(address) ? '' : address;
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

function readRow(row: InboxRow, body: string, sender: string, hasPdf: boolean): Reading {
  const entry = hasPdf ? _fwdScanGet(String(row.id)) : null;
  const prefill = extractEmailDetails(body, { sender, subject: row.subject ?? '' });
  if (entry?.state === 'done') {
    // The PDF is the order. The mail's text only helps to tell whose it is.
    const asker = sender || prefill.senderEmail;
    return {
      prefill: { ..._woPrefillFromAI(entry.r, body, asker), writer: prefill.writer },
      type: entry.r.is_quote ? 'quote-request' : 'work-order',
      pdfState: 'done',
    };
  }
  return { prefill, type: kindOf(body), pdfState: hasPdf ? stateOf(entry?.state) : '' };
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

function hasJobAlready({ from, address }: WorkOrderPrefill): boolean {
  const name = folded(from);
  const site = onOneLine(address);
  return lists.jobs.some((job) => {
    if (!name || folded(job.customerName) !== name) return false;
    const other = onOneLine(job.address);
    return !site || !other || other === site;
  });
}

function onOneLine(address: string | undefined): string {
  return folded(address).replace(/\s+/g, ' ');
}
