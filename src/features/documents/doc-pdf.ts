import { fmtShort } from '#core/days';
import { guarded } from '#core/guard';
import { docSubtotal, docTotal, shownGst } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { GState, jsPDF } from 'jspdf';
import { approvalURL } from './approvals';
import { balanceDue, dollars, dueDay, isPaidInvoice, issueDay } from './doc-figures';
import { lineTable, scopeOfWork } from './doc-pdf-lines';
import {
  askFor,
  BODY_GREY,
  box,
  FOOTER_GREY,
  HIGHLIGHT,
  INK,
  LABEL_GREY,
  LEFT,
  LINK_BLUE,
  MID_GREY,
  newSheet,
  PAID_GREEN,
  RIGHT,
  RULE_GREY,
  rule,
  WIDTH,
  writeFlow,
  type Sheet,
} from './doc-pdf-page';
import { deposit, howToPay, paymentsReceived } from './doc-pdf-payment';
import { _pdfWrap, MM_PER_POINT, widthOf, write, type Look } from './doc-pdf-text';
import { _docLicences } from './doc-record';

/** The square that the logo has at the top left, in mm. */
const LOGO_SIZE = 24;

/** The quote or invoice that the customer gets, as an A4 file. */
export function buildPDF(doc: Doc): jsPDF {
  const pdf = new jsPDF({ unit: 'mm', format: 'a4', compress: true });
  pdf.setProperties({ title: doc.number });
  const sheet = newSheet(pdf, (page) => footer(page, doc));
  letterhead(sheet);
  if (isPaidInvoice(doc, docTotal(doc))) guarded('paid watermark', () => paidWatermark(pdf));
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
    guarded('approval link', () => approvalLink(sheet, doc));
  }
  footer(sheet, doc);
  return pdf;
}

export function pdfFileName(doc: Doc): string {
  return `${doc.number.replace(/[^A-Za-z0-9-]/g, '')}.pdf`;
}

function footer(sheet: Sheet, doc: Doc): void {
  const { pdf, page } = sheet;
  const look: Look = { size: 7, colour: FOOTER_GREY };
  rule(sheet, 285, RULE_GREY);
  write(pdf, `Page ${page}`, LEFT, 289, look);
  if (doc.type === 'invoice') {
    const balance = dollars(balanceDue(doc, docTotal(doc)));
    write(pdf, `Invoice no: ${doc.number}`, 85, 289, { ...look, width: 38 });
    write(pdf, `Due date: ${fmtShort(dueDay(doc))}`, 125, 289, look);
    write(pdf, `Balance due: ${balance}`, RIGHT, 289, { ...look, align: 'right' });
  } else {
    write(pdf, `Quote no: ${doc.number}`, 105, 289, { ...look, align: 'center' });
  }
}

/** Each row has its own place, whether or not the ones above it are set. */
function letterhead(sheet: Sheet): void {
  const { pdf } = sheet;
  // Anything but a data address would be fetched, with the page standing still meanwhile.
  if (BIZ.logo?.startsWith('data:')) guarded('logo', () => logo(pdf, BIZ.logo));
  const row = (text: string, y: number, look: Partial<Look> = {}): void =>
    write(pdf, text, RIGHT, y, {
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
  sheet.y = 45 + 4.5 * licences.length;
}

/** As large as its place allows, in its own proportions. */
function logo(pdf: jsPDF, image: string): void {
  const { width, height } = pdf.getImageProperties(image);
  const scale = LOGO_SIZE / Math.max(width, height);
  pdf.addImage(image, LEFT, 15, width * scale, height * scale, undefined, 'FAST');
}

/** Drawn first, so that everything else stands over it. */
function paidWatermark(pdf: jsPDF): void {
  pdf.saveGraphicsState();
  pdf.setGState(new GState({ opacity: 0.12 }));
  pdf
    .setFont('helvetica', 'bold')
    .setFontSize(90)
    .setTextColor(...PAID_GREEN);
  // A text turns round the left end of its baseline: from the middle of the page half its width
  // back and half the height of its capitals down, along the diagonal.
  const back = (widthOf(pdf, 'PAID') / 2) * Math.SQRT1_2;
  const down = ((0.718 * 90 * MM_PER_POINT) / 2) * Math.SQRT1_2;
  pdf.text('PAID', 105 - back + down, 148.5 + back + down, { angle: 45 });
  pdf.restoreGraphicsState();
}

function titleRow(sheet: Sheet, doc: Doc): void {
  const { pdf } = sheet;
  const kind = doc.type === 'invoice' ? 'Invoice' : 'Quote';
  box(sheet, LEFT, sheet.y, WIDTH, 1, INK);
  sheet.y += 8;
  const { y } = sheet;
  write(pdf, kind, LEFT, y, { size: 18, style: 'bold', colour: INK });
  const column = (x: number, label: string, value: string): void => {
    write(pdf, label, x, y - 5, { size: 7.5, colour: LABEL_GREY });
    write(pdf, value, x, y, { size: 9, style: 'bold', colour: INK, width: 35 });
  };
  column(75, `${kind} number`, doc.number);
  column(113, 'Issue date', fmtShort(issueDay(doc)));
  if (doc.type === 'invoice') {
    box(sheet, 150, y - 7, 36, 10, HIGHLIGHT);
    column(151, 'Due date', fmtShort(dueDay(doc)));
  }
  sheet.y += 10;
}

function billTo(sheet: Sheet, doc: Doc): void {
  const { pdf } = sheet;
  const customer = lists.custs.find(({ id }) => id === doc.customerId);
  const job = lists.jobs.find(({ id }) => id === doc.jobId);
  const line = (text: string, height: number, look: Look): void => {
    write(pdf, text, LEFT, sheet.y, look);
    sheet.y += height;
  };
  line('Bill to', 4, { size: 8, style: 'bold', colour: LABEL_GREY });
  const name = customer?.name || doc.customerName;
  if (name) line(name, 5, { size: 10, style: 'italic', colour: INK, width: WIDTH });
  const body: Look = { size: 9, colour: BODY_GREY, width: WIDTH };
  const address = customer?.address ?? '';
  if (address) for (const part of _pdfWrap(pdf, address, 120, 9)) line(part, 4.5, body);
  if (customer?.custTaxNo) line(`ABN: ${customer.custTaxNo}`, 4.5, body);
  const site = doc.siteAddress || job?.address;
  if (site && site !== address) {
    const look: Look = { size: 8.5, style: 'italic', colour: MID_GREY };
    for (const part of _pdfWrap(pdf, `Site: ${site}`, 120, 8.5, 'italic')) line(part, 4, look);
  }
  sheet.y += 6;
}

/** Notes on the left, totals on the right; long notes go on over the next pages. */
function notesAndTotals(sheet: Sheet, doc: Doc): void {
  askFor(sheet, 40);
  const { page, y } = sheet;
  const totalsHeight = totals(sheet, doc);
  const notes =
    doc.notes || doc.description ? [doc.siteContact, doc.notes].filter(Boolean).join('\n') : '';
  if (notes) {
    write(sheet.pdf, 'Notes', LEFT, y, { size: 8.5, style: 'bold', colour: INK });
    sheet.y += 1;
    const lines = _pdfWrap(sheet.pdf, notes, 80, 8);
    writeFlow(sheet, lines, LEFT, 4, { size: 8, colour: MID_GREY });
    sheet.y += 6;
  }
  if (sheet.page === page) sheet.y = Math.max(sheet.y, y + totalsHeight);
}

function totals(sheet: Sheet, doc: Doc): number {
  const { pdf, y } = sheet;
  const total = docTotal(doc);
  const row = (down: number, label: string, amount: number, look?: Partial<Look>): void => {
    write(pdf, label, 135, y + down, { size: 8.5, colour: LABEL_GREY, ...look });
    write(pdf, dollars(amount), RIGHT, y + down, {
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
  box(sheet, 165, y + 17, 30, 7, HIGHLIGHT);
  row(21, 'Balance due', balanceDue(doc, total), { size: 10, style: 'bold', colour: INK });
  return 34;
}

function approvalLink(sheet: Sheet, doc: Doc): void {
  const url = doc.approvalToken && approvalURL(doc.approvalToken);
  if (!url) return;
  askFor(sheet, 12);
  sheet.y += 4;
  const heading: Look = { size: 9, style: 'bold', colour: INK };
  write(sheet.pdf, 'Approve this quote online:', LEFT, sheet.y, heading);
  sheet.y += 5;
  write(sheet.pdf, url, LEFT, sheet.y, { size: 8, colour: LINK_BLUE, width: WIDTH });
  sheet.pdf.link(LEFT, sheet.y - 3, WIDTH, 4, { url });
  sheet.y += 5;
}
