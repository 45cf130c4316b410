import { esc } from '#core/text';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { approvalURL, generateApprovalToken } from './approvals';
import { linesTable } from './doc-email-lines';
import { GOLD, GREY, INK, row, table } from './doc-email-markup';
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
import { dollars, dueDay } from './doc-figures';

/** By this line the inbox knows a document that comes back to it, and doesn't take it for work. */
const OUTBOUND_MARKER = 'QUORVEL-OUTBOUND-DOCUMENT-MARKER-DO-NOT-REIMPORT';

/** The plain twin of the branded e-mail, for share sheets and mail links. */
export function emailBody(doc: Doc, _subtotal: number, _gst: number, total: number): string {
  const invoice = doc.type === 'invoice';
  secureApprovalToken(doc);
  return [
    `Hi ${doc.customerName || 'there'},`,
    '',
    invoice
      ? 'Please find your invoice attached for recent works completed.'
      : 'Please find your quote attached for the requested works.',
    ...(invoice ? [] : ['', `Approve quote: ${approvalURL(doc.approvalToken ?? '')}`]),
    '',
    `${invoice ? 'INVOICE' : 'QUOTE'} #${doc.number}`,
    `Total: ${dollars(total)}`,
    ...(invoice ? [`Due: ${dueDay(doc)}`] : []),
    '',
    'Thanks,',
    BIZ.name,
    ...(BIZ.phone ? [BIZ.phone] : []),
  ].join('\n');
}

/** The branded e-mail as the customer reads it, and as the preview shows it. */
export function buildHtmlEmail(doc: Doc, subtotal: number, gst: number, total: number): string {
  secureApprovalToken(doc);
  const section = (content: string): string =>
    content && row(content, 'padding:10px 20px;font-size:15px;line-height:1.5');
  const column = table(
    row(letterhead(), `padding:20px;background:${GOLD}`) +
      row(banner(doc, total), `padding:16px 20px;background:${INK}`) +
      section(greeting(doc)) +
      section(actions(doc, total)) +
      section(linesTable(doc, { subtotal, gst, total })) +
      section(depositBox(doc)) +
      section(howToPay(doc)) +
      section(review()) +
      row(
        footer(),
        `padding:16px 20px;background:#f0f0f0;color:${GREY};font-size:12px;line-height:1.6;text-align:center`,
      ),
    `width:100%;max-width:600px;margin:0 auto;border-radius:10px;overflow:hidden;background:#ffffff;color:${INK};text-align:left`,
    'width="600" align="center"',
  );
  return `<!doctype html>
<html lang="en-AU">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="light">
<title>${esc(doc.number)}</title>
</head>
<body style="margin:0;padding:0;background:#f4f4f4">
<div style="display:none;mso-hide:all;width:0;height:0;overflow:hidden;font-size:0;color:transparent">${OUTBOUND_MARKER}</div>
${table(row(column, 'padding:16px 8px'), 'background:#f4f4f4')}
</body>
</html>`;
}

/** A quote goes nowhere without the link by which the customer approves it. */
function secureApprovalToken(doc: Doc): void {
  if (doc.type === 'invoice' || doc.approvalToken) return;
  const approvalToken = generateApprovalToken(doc.id, doc);
  doc.approvalToken = approvalToken;
  lists.docs = lists.docs.map((record) =>
    record.id === doc.id ? { ...record, approvalToken } : record,
  );
  save(K.docs, lists.docs);
}
