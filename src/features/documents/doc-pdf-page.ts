import type { jsPDF } from 'jspdf';
import { MM_PER_POINT, write, type Colour, type Look } from './doc-pdf-text';

/** Millimetres from the left and top edge of an A4 page; the y of a text is its baseline. */
export const LEFT = 15;
export const RIGHT = 195;
export const WIDTH = RIGHT - LEFT;
const TOP = 15;
const LOWEST = 272;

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
export const DEPOSIT_DARK: Colour = [42, 34, 16];
export const GOLD: Colour = [201, 168, 76];
export const LINK_BLUE: Colour = [0, 102, 204];
export const PAID_GREEN: Colour = [10, 125, 60];
export const WHITE: Colour = [255, 255, 255];

/** The document while it is laid out from top to bottom. */
export interface Sheet {
  pdf: jsPDF;
  /** How far down the current page is filled. */
  y: number;
  page: number;
  drawFooter: (sheet: Sheet) => void;
}

export function newSheet(pdf: jsPDF, drawFooter: Sheet['drawFooter']): Sheet {
  return { pdf, y: TOP, page: 1, drawFooter };
}

export function fits(sheet: Sheet, height: number): boolean {
  return sheet.y + height <= LOWEST;
}

/** Goes on to a new page when the current one has less room left than that. */
export function askFor(sheet: Sheet, height: number): void {
  if (fits(sheet, height)) return;
  sheet.drawFooter(sheet);
  sheet.pdf.addPage();
  sheet.page += 1;
  sheet.y = TOP;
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
export function rule({ pdf }: Sheet, y: number, colour: Colour): void {
  pdf
    .setDrawColor(...colour)
    .setLineWidth(0.2)
    .line(LEFT, y, RIGHT, y);
}

/** Lines that stay together, one beneath the other from the sheet's y down. */
export function writeBlock({ pdf, y }: Sheet, lines: readonly string[], look: Look): void {
  const leading = 1.15 * look.size * MM_PER_POINT;
  for (const [place, line] of lines.entries()) {
    write(pdf, line, LEFT + INSET, y + 4 + place * leading, look);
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
