/*
 * Turns a quote or invoice into an e-mail, either as plain text or as a branded HTML page. Both
 * forms take totals that the caller has worked out, and both pass the document through
 * withApprovalToken before they write a link. That step may store a new token on the record, so
 * building a mail, even for a preview, can change data. The HTML form stacks sections from the
 * parts modules and leaves out those with nothing to say.
 */
import { fmtShort } from '#core/days';
import { dueDay } from '#core/document-figures';
import { inboxPreview, OUTBOUND_MARKER } from '#core/document-marker';
import { joined, type Markup, type MarkupValue } from '#core/markup';
import { dollars } from '#core/money';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { amend, find } from '#data/records';
import { GOLD, GREY, INK, mailPage, row } from '#services/mail-parts';
import { approvalURL, generateApprovalToken } from './customer-links';
import { linesTable } from './doc-email-lines';
import {
  actions,
  banner,
  depositBox,
  footer,
  greeting,
  howToPay,
  letterhead,
  review,
} from './doc-email-parts';
import { billedName } from './doc-recipient';

/** The plain twin of the branded e-mail, for share sheets and mail links. */
export function emailBody(doc: Doc, _subtotal: number, _gst: number, total: number): string {
  // The type decides the wording and which extra line appears: an approval link for a quote, a due
  // day for an invoice.
  const invoice = doc.type === 'invoice';
  const { approvalToken = '' } = withApprovalToken(doc);
  return [
    `Hi ${billedName(doc) || 'there'},`,
    '',
    invoice
      ? 'Please find your invoice attached for recent works completed.'
      : 'Please find your quote attached for the requested works.',
    ...(invoice ? [] : ['', `Approve quote: ${approvalURL(approvalToken)}`]),
    '',
    `${invoice ? 'INVOICE' : 'QUOTE'} #${doc.number}`,
    `Total: ${dollars(total)}`,
    ...(invoice ? [`Due: ${fmtShort(dueDay(doc))}`] : []),
    '',
    'Thanks,',
    BIZ.name,
    ...(BIZ.phone ? [BIZ.phone] : []),
  ].join('\n');
}

/** The branded e-mail as the customer reads it, and as the preview shows it. */
export function buildHtmlEmail(doc: Doc, subtotal: number, gst: number, total: number): Markup {
  // The token is added to a copy, which goes to the action buttons; the other sections read the
  // document as it was given.
  const secured = withApprovalToken(doc);
  const section = (content: MarkupValue): MarkupValue => {
    // Joining first shows whether the part produced any text. An empty one yields an empty string
    // instead of a padded blank row.
    const text = joined([content], '');
    return text.text && row(text, 'padding:10px 20px;font-size:15px;line-height:1.5');
  };
  const content = [
    row(letterhead(), `padding:20px;background:${GOLD}`),
    row(banner(doc), `padding:16px 20px;background:${INK}`),
    section(greeting(doc)),
    section(actions(secured)),
    section(linesTable(doc, { subtotal, gst, total })),
    section(depositBox(doc)),
    section(howToPay(doc)),
    section(review()),
    row(
      footer(),
      `padding:16px 20px;background:#f0f0f0;color:${GREY};font-size:12px;line-height:1.6;text-align:center`,
    ),
  ];
  const kind = doc.type === 'invoice' ? 'Invoice' : 'Quote';
  // The preview carries kind, number and total, such as Invoice, INV-001 and $330.00, and goes to
  // the page ahead of the marker.
  const preview = inboxPreview(kind, doc.number, dollars(total));
  return mailPage(doc.number, content, [preview, OUTBOUND_MARKER]);
}

/** A quote goes nowhere without the link by which the customer approves it. */
function withApprovalToken(doc: Doc): Doc {
  // Invoices and documents that already carry a token come back unchanged.
  if (doc.type === 'invoice' || doc.approvalToken) return doc;
  // The caller's copy may be older than the record, so the stored token is looked up before a new
  // one is made; otherwise two mails for one quote could carry different links.
  const stored = find('docs', doc.id)?.approvalToken;
  if (stored) return { ...doc, approvalToken: stored };
  const approvalToken = generateApprovalToken(doc.id, doc);
  // Saving the token on the record is what lets the next call find it, since the caller's own
  // object is not changed.
  amend('docs', doc.id, { approvalToken });
  return { ...doc, approvalToken };
}
