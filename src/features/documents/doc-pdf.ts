/*
 * Lays out a quote or an invoice on A4 pages in millimetres and returns the finished jsPDF
 * document. The parts are drawn from top to bottom and share one Sheet: each starts at sheet.y and
 * leaves it where the next may begin, so their order is the order on the page. The document's type
 * decides what follows the totals: payments and ways to pay for an invoice, deposit and approval
 * link for a quote. The footer stands at fixed heights and leaves sheet.y alone, as do the totals,
 * which report their height instead.
 */
import { fmtShort } from '#core/days';
import { balanceDue, dueDay, isPaidInvoice, issueDay, kindOf } from '#core/document-figures';
import { guarded } from '#core/guard';
import { docSubtotal, docTotal, dollars, shownGst } from '#core/money';
import { toNumber } from '#core/numbers';
import { lined } from '#core/text';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { find } from '#data/records';
import { _docLicences } from '#features/settings/licences';
import {
  askFor,
  BODY_GREY,
  box,
  drawLogo,
  FOOTER_GREY,
  GREEN,
  HIGHLIGHT,
  INK,
  LABEL_GREY,
  MID_GREY,
  newSheet,
  RULE_GREY,
  rule,
  writeFlow,
  type Sheet,
} from '#services/pdf-page';
import { _pdfWrap, type Colour, type Look, MM_PER_POINT, widthOf, write } from '#services/pdf-text';
import type { jsPDF } from 'jspdf';
import { approvalURL } from './customer-links';
import { lineTable, scopeOfWork } from './doc-pdf-lines';
import { deposit, howToPay, paymentsReceived } from './doc-pdf-payment';
import { billedName } from './doc-recipient';

/** The square that the logo has at the top left, in mm. */
const LOGO_SIZE = 24;
const LINK_BLUE: Colour = [0, 102, 204];

/** The quote or invoice that the customer gets, as an A4 file. */
export async function buildPDF(doc: Doc): Promise<jsPDF> {
  // The sheet gets the footer as a callback because pages can be added while the parts are drawn,
  // and each footer needs the document's figures.
  const drawFooter = (sheet: Sheet) => footer(sheet, doc);
  const sheet = await newSheet({ title: doc.number, drawFooter });
  const { pdf } = sheet;
  letterhead(sheet);
  if (isPaidInvoice(doc)) guarded('paid watermark', () => paidWatermark(pdf));
  titleRow(sheet, doc);
  billTo(sheet, doc);
  if (doc.bundle) scopeOfWork(sheet, doc);
  else lineTable(sheet, doc);
  sheet.y += 4;
  notesAndTotals(sheet, doc);
  if (doc.type === 'invoice') {
    paymentsReceived(sheet, doc);
    howToPay(sheet, doc);
  } else {
    deposit(sheet, doc);
    // Guarded like the watermark: the link is an extra, and a failure in it doesn't stop the rest
    // of the file from being built.
    guarded('approval link', () => approvalLink(sheet, doc));
  }
  // The page that is current when the last part is done gets its footer here; by then sheet.page
  // is its number.
  footer(sheet, doc);
  return pdf;
}

export function pdfFileName(doc: Doc): string {
  // Drops every character but letters, digits and hyphens, so that slashes or spaces in a number
  // can't upset a file name: 'QT 070/a' gives 'QT070a.pdf'.
  return `${doc.number.replace(/[^A-Za-z0-9-]/g, '')}.pdf`;
}

function footer(sheet: Sheet, doc: Doc): void {
  const { pdf, page } = sheet;
  const look: Look = { size: 7, colour: FOOTER_GREY };
  rule(sheet, 285, RULE_GREY);
  write(pdf, `Page ${page}`, sheet.left, 289, look);
  if (doc.type === 'invoice') {
    const balance = dollars(balanceDue(doc));
    // From 85 a width of 38 reaches 123, just short of the due date at 125.
    write(pdf, `Invoice no: ${doc.number}`, 85, 289, { ...look, width: 38 });
    write(pdf, `Due date: ${fmtShort(dueDay(doc))}`, 125, 289, look);
    write(pdf, `Balance due: ${balance}`, sheet.right, 289, { ...look, align: 'right' });
  } else {
    write(pdf, `Quote no: ${doc.number}`, 105, 289, { ...look, align: 'center' });
  }
}

/** Each row has its own place, whether or not the ones above it are set. */
function letterhead(sheet: Sheet): void {
  const { pdf } = sheet;
  drawLogo(sheet, LOGO_SIZE);
  // The caller's look is spread last, so the name's row can override the size and colour that the
  // other rows share.
  const row = (text: string, y: number, look: Partial<Look> = {}): void =>
    write(pdf, text, sheet.right, y, {
      size: 8.5,
      colour: MID_GREY,
      align: 'right',
      width: 150,
      ...look,
    });
  row(BIZ.name, 20, { size: 14, style: 'bold', colour: INK });
  if (BIZ.phone) row(`Phone: ${BIZ.phone}`, 26);
  if (BIZ.email) row(BIZ.email, 31);
  if (BIZ.abn) row(`ABN: ${BIZ.abn}`, 36);
  const licences = _docLicences();
  for (const [place, { label, number }] of licences.entries()) {
    row(`${label}: ${number}`, 40.5 + 4.5 * place);
  }
  // The next part starts 9 mm below the last row's place: without licences that is 45, below the
  // ABN at 36; with two, the rows stand at 40.5 and 45 and this gives 54.
  sheet.y = 45 + 4.5 * licences.length;
}

/** Drawn first, so that everything else stands over it. */
function paidWatermark(pdf: jsPDF): void {
  // The opacity set below holds for all later drawing until the state is restored; without this
  // pair the whole document would be faint.
  pdf.saveGraphicsState();
  pdf.setGState(pdf.GState({ opacity: 0.12 }));
  pdf
    .setFont('helvetica', 'bold')
    .setFontSize(90)
    .setTextColor(...GREEN);
  // A text turns round the left end of its baseline: from the middle of the page half its width
  // back and half the height of its capitals down, along the diagonal.
  const back = (widthOf(pdf, 'PAID') / 2) * Math.SQRT1_2;
  // At 90 points the capitals are about 22.8 mm high; half of that, 11.4, taken along the diagonal
  // is about 8.1 mm.
  const down = ((0.718 * 90 * MM_PER_POINT) / 2) * Math.SQRT1_2;
  // 105 and 148.5 are the middle of an A4 page. As y grows downwards, going back along the rising
  // text means a smaller x but a larger y.
  pdf.text('PAID', 105 - back + down, 148.5 + back + down, { angle: 45 });
  pdf.restoreGraphicsState();
}

function titleRow(sheet: Sheet, doc: Doc): void {
  const { pdf } = sheet;
  box(sheet, sheet.left, sheet.y, sheet.width, 1, INK);
  sheet.y += 10;
  // Read after the step down: this is the baseline that the title and the columns' values share,
  // with the labels 5 mm above it.
  const { y } = sheet;
  write(pdf, kindOf(doc), sheet.left, y, { size: 18, style: 'bold', colour: INK });
  const column = (x: number, label: string, value: string): void => {
    write(pdf, label, x, y - 5, { size: 7.5, colour: LABEL_GREY });
    write(pdf, value, x, y, { size: 9, style: 'bold', colour: INK, width: 35 });
  };
  column(75, doc.type === 'invoice' ? 'Invoice number' : 'Quote number', doc.number);
  column(113, 'Issue date', fmtShort(issueDay(doc)));
  if (doc.type === 'invoice') {
    // Drawn before its text, which would otherwise be covered. It spans 150 to 186, just what the
    // column at 151 with its width of 35 needs.
    box(sheet, 150, y - 7, 36, 10, HIGHLIGHT);
    column(151, 'Due date', fmtShort(dueDay(doc)));
  }
  sheet.y += 10;
}

function billTo(sheet: Sheet, doc: Doc): void {
  const { pdf } = sheet;
  const customer = find('custs', doc.customerId);
  const job = find('jobs', doc.jobId);
  // Writes at the current height and then moves down, so a line that is left out leaves no gap.
  const line = (text: string, height: number, look: Look): void => {
    write(pdf, text, sheet.left, sheet.y, look);
    sheet.y += height;
  };
  line('Bill to', 4, { size: 8, style: 'bold', colour: LABEL_GREY });
  const name = billedName(doc);
  if (name) line(name, 5, { size: 10, style: 'italic', colour: INK, width: sheet.width });
  const body: Look = { size: 9, colour: BODY_GREY, width: sheet.width };
  const address = customer?.address ?? '';
  // The size given for wrapping has to match the one in body, or the lines would break at the
  // wrong width.
  if (address) for (const part of _pdfWrap(pdf, address, 120, 9)) line(part, 4.5, body);
  if (customer?.custTaxNo) line(`ABN: ${customer.custTaxNo}`, 4.5, body);
  // The document's own site address goes before that of its job. It is printed only where it
  // differs from the billing address, so the same address doesn't appear twice.
  const site = doc.siteAddress || job?.address;
  if (site && site !== address) {
    const look: Look = { size: 8.5, style: 'italic', colour: MID_GREY };
    for (const part of _pdfWrap(pdf, `Site: ${site}`, 120, 8.5, 'italic')) line(part, 4, look);
  }
  sheet.y += 6;
}

/** Notes on the left, totals on the right; long notes go on over the next pages. */
function notesAndTotals(sheet: Sheet, doc: Doc): void {
  // Asked for before y is read, since it may move on to a new page. The 40 mm cover the tallest
  // block of totals, which is 34.
  askFor(sheet, 40);
  const { page, y } = sheet;
  // The totals come before the notes: long notes can turn the page, and the totals would then land
  // on the wrong one.
  const totalsHeight = totals(sheet, doc);
  const notes = doc.notes || doc.description ? lined(doc.siteContact, doc.notes) : '';
  if (notes) {
    write(sheet.pdf, 'Notes', sheet.left, y, { size: 8.5, style: 'bold', colour: INK });
    sheet.y += 1;
    const lines = _pdfWrap(sheet.pdf, notes, 80, 8);
    writeFlow(sheet, lines, sheet.left, 4, { size: 8, colour: MID_GREY });
    sheet.y += 6;
  }
  // On the same page the taller side counts: notes that end 19 mm down beside totals of 34 leave y
  // at 34. Once the notes have turned the page, the old y means nothing and the new one stands.
  if (sheet.page === page) sheet.y = Math.max(sheet.y, y + totalsHeight);
}

/**
 * Draws from sheet.y without moving it and returns the height used, 13 mm past the last row: 10
 * gives 23 for a quote, 21 gives 34 for an invoice.
 */
function totals(sheet: Sheet, doc: Doc): number {
  const { pdf, y } = sheet;
  const total = docTotal(doc);
  const row = (down: number, label: string, amount: number, look?: Partial<Look>): void => {
    write(pdf, label, 135, y + down, { size: 8.5, colour: LABEL_GREY, ...look });
    write(pdf, dollars(amount), sheet.right, y + down, {
      size: 8.5,
      colour: INK,
      align: 'right',
      ...look,
    });
  };
  row(0, 'Subtotal (exc. tax)', docSubtotal(doc));
  row(5, 'Tax', shownGst(doc));
  row(10, 'Total Amount (inc. tax)', total, { size: 9, style: 'bold', colour: INK });
  if (doc.type !== 'invoice') return 23;
  row(15, 'Total paid', toNumber(doc.amountPaid));
  // Reaches from 17 to 24 below the top, around the baseline at 21, and has to be drawn before
  // that row.
  box(sheet, 165, y + 17, 30, 7, HIGHLIGHT);
  row(21, 'Balance due', balanceDue(doc), { size: 10, style: 'bold', colour: INK });
  return 34;
}

function approvalLink(sheet: Sheet, doc: Doc): void {
  const url = doc.approvalToken && approvalURL(doc.approvalToken);
  if (!url) return;
  // The address is written 9 mm further down and its link area ends at 10, so 12 mm keep the
  // heading and the address together.
  askFor(sheet, 12);
  sheet.y += 4;
  const heading: Look = { size: 9, style: 'bold', colour: INK };
  write(sheet.pdf, 'Approve this quote online:', sheet.left, sheet.y, heading);
  sheet.y += 5;
  write(sheet.pdf, url, sheet.left, sheet.y, { size: 8, colour: LINK_BLUE, width: sheet.width });
  // The text alone can't be clicked. This area runs from 3 mm above the baseline to 1 mm below it,
  // over the full width.
  sheet.pdf.link(sheet.left, sheet.y - 3, sheet.width, 4, { url });
  sheet.y += 5;
}
