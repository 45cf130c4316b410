import { scopeLine, taxCode, UNITS } from '#core/document-lines';
import { lineTotal } from '#core/money';
import { fmtMoney, fmtPrice } from '#core/text';
import type { Doc, LineItem } from '#core/types';
import {
  askFor,
  BODY_GREY,
  box,
  fits,
  HEADER_BAR,
  INK,
  INSET,
  MID_GREY,
  ROW_RULE,
  rule,
  WHITE,
  writeBlock,
  writeFlow,
  type Sheet,
} from '#services/pdf-page';
import { _pdfWrap, write, type Look } from '#services/pdf-text';

/** Left edges of the table's columns. */
const COLUMNS = {
  description: 15,
  unit: 85,
  quantity: 107,
  price: 123,
  tax: 149,
  amount: 165,
};
const DESCRIPTION_WIDTH = 66;
const SCOPE_WIDTH = 172;
/** Lines of a scope text that surely fit on one page. */
const LINES_A_PAGE = 55;

/** The priced lines of a document. */
export function lineTable(sheet: Sheet, doc: Doc): void {
  tableHeader(sheet);
  for (const item of doc.items ?? []) tableRow(sheet, item, taxCode(doc));
}

function tableHeader(sheet: Sheet): void {
  box(sheet, sheet.left, sheet.y, sheet.width, 10, HEADER_BAR);
  const heading = (text: string, left: number, down: number, size = 7.5): void =>
    write(sheet.pdf, text, left + INSET, sheet.y + down, { size, style: 'bold', colour: WHITE });
  heading('Description', COLUMNS.description, 4);
  heading('Unit', COLUMNS.unit, 3);
  heading('type', COLUMNS.unit, 7);
  heading('Units', COLUMNS.quantity, 5.5);
  heading('Unit price', COLUMNS.price, 3);
  heading('($)', COLUMNS.price, 6.5, 6.5);
  heading('excluding tax', COLUMNS.price, 9, 6.5);
  heading('Tax', COLUMNS.tax, 5.5);
  heading('Amount ($)', COLUMNS.amount, 3);
  heading('excluding tax', COLUMNS.amount, 7, 6.5);
  sheet.y += 12;
}

function tableRow(sheet: Sheet, item: LineItem, tax: string): void {
  const look: Look = { size: 8.5, colour: BODY_GREY };
  const lines = _pdfWrap(sheet.pdf, item.desc, DESCRIPTION_WIDTH, look.size);
  const height = Math.max(4 * lines.length + 4, 12);
  // The figures never stand on a page without a line of their description beside them.
  askFor(sheet, 8);
  tableFigures(sheet, item, tax);
  if (fits(sheet, height + 2)) {
    rule(sheet, sheet.y + height, ROW_RULE);
    writeBlock(sheet, lines, look);
    sheet.y += height + 1;
  } else {
    writeFlow(sheet, lines, COLUMNS.description + INSET, 4, look);
    sheet.y += 5;
    rule(sheet, sheet.y - 1, ROW_RULE);
  }
}

function tableFigures({ pdf, y }: Sheet, item: LineItem, tax: string): void {
  const cell = (value: unknown, left: number, size = 8): void =>
    write(pdf, value, left + INSET, y + 4, { size, colour: MID_GREY });
  cell(UNITS[item.unit ?? ''] ?? UNITS.item, COLUMNS.unit);
  cell(item.qty, COLUMNS.quantity);
  cell(fmtPrice(item.price), COLUMNS.price);
  cell(tax, COLUMNS.tax, 7.5);
  write(pdf, fmtMoney(lineTotal(item)), 193, y + 4, {
    size: 8.5,
    colour: INK,
    align: 'right',
  });
}

/** What the customer of a bundle sees in place of the priced lines. */
export function scopeOfWork(sheet: Sheet, doc: Doc): void {
  box(sheet, sheet.left, sheet.y, sheet.width, 10, HEADER_BAR);
  write(sheet.pdf, 'Scope of Work', sheet.left + INSET, sheet.y + 6, {
    size: 7.5,
    style: 'bold',
    colour: WHITE,
  });
  sheet.y += 12;
  const scope = doc.scope?.trim();
  if (scope) scopeText(sheet, scope);
  else for (const item of doc.items ?? []) scopeRow(sheet, item);
}

function scopeText(sheet: Sheet, scope: string): void {
  const look: Look = { size: 9.5, colour: BODY_GREY };
  for (const paragraph of scope.split(/\r?\n/)) {
    if (!paragraph.trim()) {
      sheet.y += 3;
      continue;
    }
    for (const lines of pageLengths(_pdfWrap(sheet.pdf, paragraph, SCOPE_WIDTH, look.size))) {
      const height = 4.5 * lines.length + 2;
      askFor(sheet, height);
      writeBlock(sheet, lines, look);
      sheet.y += height;
    }
  }
  sheet.y += 2;
  rule(sheet, sheet.y, ROW_RULE);
  sheet.y += 2;
}

function scopeRow(sheet: Sheet, item: LineItem): void {
  const look: Look = { size: 9, colour: BODY_GREY };
  for (const lines of pageLengths(_pdfWrap(sheet.pdf, scopeLine(item), SCOPE_WIDTH, look.size))) {
    const height = Math.max(4 * lines.length + 4, 10);
    askFor(sheet, height + 2);
    rule(sheet, sheet.y + height, ROW_RULE);
    writeBlock(sheet, lines, look);
    sheet.y += height + 1;
  }
}

function pageLengths(lines: readonly string[]): string[][] {
  return Array.from({ length: Math.ceil(lines.length / LINES_A_PAGE) }, (_, page) =>
    lines.slice(page * LINES_A_PAGE, (page + 1) * LINES_A_PAGE),
  );
}
