/** What all reports for the accountant have in common: head, tables and the last page's foot. */
import { fmtShort, todayStr } from '#core/days';
import { fyLabel } from '#core/financial-years';
import { BIZ } from '#data/business';
import { savePdf } from '#services/pdf-file';
import {
  askFor,
  drawLogo,
  FOOTER_GREY,
  INK,
  LABEL_GREY,
  MID_GREY,
  newSheet,
  type PageSetup,
  pdfFailure,
  RULE_GREY,
  rule,
  type Sheet,
} from '#services/pdf-page';
import { type Colour, type Look, write } from '#services/pdf-text';
import { toast } from '#ui/message-bar';

export const RED: Colour = [179, 38, 30];
export const AMBER: Colour = [168, 90, 10];
/** Gold that can be read in small letters. */
export const DARK_GOLD: Colour = [138, 109, 29];
export const DARK_RULE: Colour = [110, 110, 110];

/** The height of a row in the tables, in mm. */
export const ROW = 6;

interface Head {
  title: string;
  /** The year and its days. */
  year: string;
  logoSize: number;
  lines: readonly string[];
}

/** The first page with the business, the title and the year; null when the PDF writer isn't there. */
export async function openReport(
  head: Head,
  setup: Omit<PageSetup, 'title'>,
): Promise<Sheet | null> {
  const { title, year, logoSize, lines } = head;
  let sheet: Sheet;
  try {
    sheet = await newSheet({ ...setup, title, top: 16 });
  } catch (failure) {
    console.warn('[PDF]', failure);
    toast(pdfFailure('PDF error: ', failure));
    return null;
  }
  const { pdf, left, right, top } = sheet;
  letterhead(sheet, logoSize, BIZ.name || 'Business', lines);
  sheet.y += 12;
  write(pdf, title, left, sheet.y, { size: 20, style: 'bold', colour: INK });
  sheet.y += 7;
  const small: Look = { size: 9.5, colour: LABEL_GREY };
  write(pdf, year, left, sheet.y, small);
  const generated = `Generated ${fmtShort(todayStr())}`;
  write(pdf, generated, right, sheet.y, { ...small, align: 'right' });
  sheet.y = Math.max(sheet.y + 10, top);
  return sheet;
}

/** Logo at the left, name and contacts at the right; afterwards the sheet's y is below both. */
export function letterhead(
  sheet: Sheet,
  logoSize: number,
  name: string,
  lines: readonly string[],
): void {
  const { pdf, right, top } = sheet;
  drawLogo(sheet, logoSize);
  sheet.y = top + 4;
  const place: Partial<Look> = { align: 'right', width: 140 };
  write(pdf, name, right, sheet.y, { ...place, size: 14, style: 'bold', colour: INK });
  for (const line of lines) {
    sheet.y += 5;
    write(pdf, line, right, sheet.y, { ...place, size: 9, colour: MID_GREY });
  }
  if (BIZ.logo) sheet.y = Math.max(sheet.y, top + logoSize);
}

/** What the business has set of these; each line only where there is something to say. */
export function contactLines(...lines: readonly (string | false)[]): string[] {
  return lines.filter((line) => line !== false && line !== '') as string[];
}

export interface Column {
  title: string;
  /** Its left edge, or its right one where the figures stand at the right. */
  x: number;
  width: number;
  align?: 'right';
}

/** The column headings with a rule under them. */
export function colHeader(sheet: Sheet, columns: readonly Column[]): void {
  for (const { title, x, width, align } of columns) {
    const look: Look = { size: 7.5, style: 'bold', colour: LABEL_GREY, align, width };
    write(sheet.pdf, title, x, sheet.y, look);
  }
  rule(sheet, sheet.y + 2.2, RULE_GREY);
  sheet.y += ROW + 1;
}

/** A row of the table; on a new page the headings come first. */
export function tableRow(
  sheet: Sheet,
  columns: readonly Column[],
  cells: readonly string[],
  colours: readonly Colour[] | Colour,
): void {
  if (askFor(sheet, ROW)) colHeader(sheet, columns);
  for (const [place, { x, width, align }] of columns.entries()) {
    const colour = (typeof colours[0] === 'number' ? colours : colours[place]) as Colour;
    write(sheet.pdf, cells[place], x, sheet.y, { size: 9, colour, align, width });
  }
  sheet.y += ROW;
}

/** The notes at the foot of the last page; where there are several pages, each gets its number. */
export function closeReport(
  { pdf, left, right, page }: Sheet,
  notes: readonly string[],
  maker = '',
): void {
  const small: Look = { size: 7.5, style: 'italic', colour: FOOTER_GREY };
  const bottom = Math.round(pdf.internal.pageSize.height) - 8;
  const first = bottom - 4 * (notes.length - 1);
  for (const [place, note] of notes.entries()) write(pdf, note, left, first + 4 * place, small);
  write(pdf, maker, right, bottom, { ...small, align: 'right' });
  if (page === 1) return;
  for (let number = 1; number <= page; number++) {
    pdf.setPage(number);
    const text = `Page ${number} of ${page}`;
    write(pdf, text, right, maker ? bottom - 4 : bottom, {
      size: 7.5,
      colour: FOOTER_GREY,
      align: 'right',
    });
  }
}

/** Saves the report as 'Travel_Logbook_FY_2025_26.pdf'; `more` follows the year. */
export function deliverReport({ pdf }: Sheet, title: string, fy: number, more = ''): Promise<void> {
  return savePdf({ pdf, title, name: `${fileName(title, fy)}${more}.pdf` });
}

export function fileName(title: string, fy: number): string {
  return `${title} ${fyLabel(fy)}`.replace(/[ /]/g, '_');
}

/** Longer texts end in '..' */
export function cut(text: string | undefined, most: number): string {
  const whole = String(text ?? '');
  return whole.length > most ? `${whole.slice(0, most - 1)}..` : whole;
}
