/**
 * A PDF that is laid out from top to bottom. Lengths are in millimetres from the left and top edge
 * of the page; the y of a text is its baseline. How text is written stands in `./pdf-text`.
 */
import { guarded, messageOf } from '#core/guard';
import { BIZ } from '#data/business';
import type { jsPDF } from 'jspdf';
import { MM_PER_POINT, write, type Colour, type Look } from './pdf-text';

/** A text inside a box or a table cell starts this far from its edge. */
export const INSET = 2;

export const INK: Colour = [26, 26, 26];
export const BODY_GREY: Colour = [50, 50, 50];
export const MID_GREY: Colour = [80, 80, 80];
export const LABEL_GREY: Colour = [100, 100, 100];
export const FOOTER_GREY: Colour = [120, 120, 120];
export const RULE_GREY: Colour = [200, 200, 200];
export const ROW_RULE: Colour = [230, 230, 230];
export const HEADER_BAR: Colour = [40, 40, 40];
export const HIGHLIGHT: Colour = [240, 240, 240];
export const GOLD: Colour = [201, 168, 76];
export const GREEN: Colour = [10, 125, 60];
export const WHITE: Colour = [255, 255, 255];

/** What a PDF may have otherwise than a quote or an invoice has it. */
export interface PageSetup {
  /** What the viewer's window is called. */
  title: string;
  landscape?: boolean;
  /** At the left and the right. */
  margin?: number;
  top?: number;
  /** How far down a page may be filled. */
  lowest?: number;
  /** Runs for each page once it's full; the last page's is for the caller to draw. */
  drawFooter?: (sheet: Sheet) => void;
}

/** The PDF while it is laid out. */
export interface Sheet {
  readonly pdf: jsPDF;
  /** How far down the current page is filled. */
  y: number;
  page: number;
  readonly left: number;
  readonly right: number;
  /** Between the two. */
  readonly width: number;
  readonly top: number;
  readonly lowest: number;
  readonly drawFooter: (sheet: Sheet) => void;
}

/** The PDF writer is large, so the first PDF loads it. */
class WriterMissing extends Error {}

/** What people are told of a PDF that couldn't be made: after `lead`, what went wrong. */
export function pdfFailure(lead: string, failure: unknown): string {
  if (failure instanceof WriterMissing) return 'PDF tools loading, try again';
  return lead + messageOf(failure);
}

/** An empty A4 page. */
export async function newSheet(setup: PageSetup): Promise<Sheet> {
  const { title, landscape = false, margin = 15, top = 15, drawFooter = () => {} } = setup;
  const { jsPDF } = await import('jspdf').catch((cause: unknown) => {
    throw new WriterMissing('No PDF writer', { cause });
  });
  const orientation = landscape ? 'landscape' : 'portrait';
  const pdf = new jsPDF({ unit: 'mm', format: 'a4', orientation, compress: true });
  pdf.setProperties({ title });
  const { width, height } = pdf.internal.pageSize;
  const right = Math.round(width) - margin;
  return {
    pdf,
    y: top,
    page: 1,
    left: margin,
    right,
    width: right - margin,
    top,
    lowest: setup.lowest ?? Math.round(height) - 25,
    drawFooter,
  };
}

export function fits(sheet: Sheet, height: number): boolean {
  return sheet.y + height <= sheet.lowest;
}

/** Goes on to a new page, and answers true, when the current one has less room left than that. */
export function askFor(sheet: Sheet, height: number): boolean {
  if (fits(sheet, height)) return false;
  sheet.drawFooter(sheet);
  sheet.pdf.addPage();
  sheet.page += 1;
  sheet.y = sheet.top;
  return true;
}

export function box(
  { pdf }: Sheet,
  x: number,
  y: number,
  width: number,
  height: number,
  colour: Colour,
): void {
  pdf.setFillColor(...colour).rect(x, y, width, height, 'F');
}

/** A line across the content. */
export function rule({ pdf, left, right }: Sheet, y: number, colour: Colour): void {
  pdf
    .setDrawColor(...colour)
    .setLineWidth(0.2)
    .line(left, y, right, y);
}

/** Lines that stay together, one beneath the other from the sheet's y down. */
export function writeBlock({ pdf, left, y }: Sheet, lines: readonly string[], look: Look): void {
  const leading = 1.15 * look.size * MM_PER_POINT;
  for (const [place, line] of lines.entries()) {
    write(pdf, line, left + INSET, y + 4 + place * leading, look);
  }
}

/** Lines that may run on over the next pages; afterwards the sheet's y is the last baseline. */
export function writeFlow(
  sheet: Sheet,
  lines: readonly string[],
  x: number,
  leading: number,
  look: Look,
): void {
  for (const line of lines) {
    askFor(sheet, 2 * leading);
    sheet.y += leading;
    write(sheet.pdf, line, x, sheet.y, look);
  }
}

/** The business's logo at the left, as large as a square allows and in its own proportions. */
export function drawLogo({ pdf, left, top }: Sheet, size: number): void {
  // Anything but a data address would be fetched, with the page standing still meanwhile.
  if (!BIZ.logo?.startsWith('data:')) return;
  guarded('logo', () => {
    const { width, height } = pdf.getImageProperties(BIZ.logo);
    const scale = size / Math.max(width, height);
    pdf.addImage(BIZ.logo, left, top, width * scale, height * scale, undefined, 'FAST');
  });
}
