/** Text on the pages of a PDF, in the fonts that every viewer has. */
import type { jsPDF } from 'jspdf';

export type Colour = readonly [red: number, green: number, blue: number];
type FontStyle = 'normal' | 'bold' | 'italic';

export interface Look {
  /** In points. */
  size: number;
  style?: FontStyle;
  colour: Colour;
  align?: 'left' | 'center' | 'right';
  /** The room that the text has, in mm: a longer one is drawn smaller. */
  width?: number;
}

export const MM_PER_POINT = 25.4 / 72;

/**
 * What the standard PDF fonts don't have. One such character would turn the whole text into
 * garbage, so a line that holds one is drawn as a picture, in the fonts of the device.
 */
const BEYOND_FONTS = /[^ -~\u00a0-\u00ff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]/u;

/** Of such pictures, per mm: about 300 to the inch. */
const PIXELS = 12;

/** The text with the signs that phones and copied texts bring along as their plain twins. */
function plainSigns(value: unknown): string {
  return String(value ?? '')
    .normalize()
    .replace(/\r\n?/g, '\n')
    .replace(/[\t\u00a0\u2000-\u200a\u202f\u3000]/g, ' ')
    .replace(/[\u2010-\u2012\u2212]/g, '-')
    .replaceAll('\u2032', "'")
    .replaceAll('\u2033', '"')
    .replace(/(?!\n)[\p{Cc}\u00ad\u200b\u2060\ufeff]/gu, '');
}

/** Draws one line of text; y is its baseline. */
export function write(pdf: jsPDF, value: unknown, x: number, y: number, look: Look): void {
  const text = plainSigns(value).replaceAll('\n', ' ');
  pdf.setFont('helvetica', look.style ?? 'normal').setFontSize(look.size);
  const wanted = widthOf(pdf, text);
  const width = Math.min(wanted, look.width ?? wanted);
  if (width < wanted) pdf.setFontSize((look.size * width) / wanted);
  const left = x - width * { left: 0, center: 0.5, right: 1 }[look.align ?? 'left'];
  if (BEYOND_FONTS.test(text) && drawPicture(pdf, text, left, y, width, look.colour)) return;
  pdf.setTextColor(...look.colour).text(standardOnly(text), left, y);
}

/** The lines of a text that fit a width when drawn at that size in that style. */
export function _pdfWrap(
  pdf: jsPDF,
  value: unknown,
  width: number,
  size: number,
  style: FontStyle = 'normal',
): string[] {
  const before = { size: pdf.getFontSize(), style: pdf.getFont().fontStyle };
  pdf.setFont('helvetica', style).setFontSize(size);
  const lines = plainSigns(value)
    .split('\n')
    .flatMap((paragraph) => wrapParagraph(pdf, paragraph, width));
  pdf.setFont('helvetica', before.style).setFontSize(before.size);
  return lines;
}

function wrapParagraph(pdf: jsPDF, paragraph: string, width: number): string[] {
  const [first = '', ...words] = paragraph.split(' ');
  const lines = breakWord(pdf, first, width);
  for (const word of words) {
    const longer = `${lines.at(-1)} ${word}`;
    if (widthOf(pdf, longer) <= width) lines[lines.length - 1] = longer;
    else lines.push(...breakWord(pdf, word, width));
  }
  return lines;
}

/** A run without a blank that is wider than the column is broken between its characters. */
function breakWord(pdf: jsPDF, word: string, width: number): string[] {
  if (widthOf(pdf, word) <= width) return [word];
  const pieces = [''];
  for (const { segment } of new Intl.Segmenter().segment(word)) {
    const longer = pieces.at(-1) + segment;
    if (longer === segment || widthOf(pdf, longer) <= width) pieces[pieces.length - 1] = longer;
    else pieces.push(segment);
  }
  return pieces;
}

/** In mm, at the font that is set. */
export function widthOf(pdf: jsPDF, text: string): number {
  const brush = BEYOND_FONTS.test(text) ? brushOf(pdf) : null;
  if (brush) return brush.measureText(text).width / PIXELS;
  // Texts are drawn without kerning, and the widths that jsPDF knows are about 1% short.
  const units = 1.01 * pdf.getStringUnitWidth(standardOnly(text), { doKerning: false });
  return units * pdf.getFontSize() * MM_PER_POINT;
}

function standardOnly(text: string): string {
  return text.replace(new RegExp(BEYOND_FONTS, 'gu'), '?');
}

function drawPicture(
  pdf: jsPDF,
  text: string,
  x: number,
  y: number,
  width: number,
  colour: Colour,
): boolean {
  const height = pdf.getFontSize() * MM_PER_POINT;
  const brush = brushOf(pdf, width + height, 2 * height);
  if (!brush) return false;
  brush.fillStyle = `rgb(${colour.join()})`;
  // Room on all sides: some scripts reach beyond what their letters measure.
  brush.fillText(text, (height / 2) * PIXELS, 1.4 * height * PIXELS);
  pdf.addImage(
    brush.canvas.toDataURL('image/png'),
    'PNG',
    x - height / 2,
    y - 1.4 * height,
    brush.canvas.width / PIXELS,
    brush.canvas.height / PIXELS,
    undefined,
    'FAST',
  );
  return true;
}

/** One canvas measures and draws all of them: making one takes far longer than using it. */
let canvas: HTMLCanvasElement | undefined;

/** What draws in the font that is set, on an empty canvas of that size in mm; null outside a page. */
function brushOf(pdf: jsPDF, width = 0, height = 0): CanvasRenderingContext2D | null {
  canvas ??= globalThis.document?.createElement('canvas');
  const brush = canvas?.getContext('2d');
  if (!brush) return null;
  if (width) {
    brush.canvas.width = Math.ceil(width * PIXELS);
    brush.canvas.height = Math.ceil(height * PIXELS);
  }
  const size = pdf.getFontSize() * MM_PER_POINT * PIXELS;
  brush.font = `${pdf.getFont().fontStyle} ${size}px Helvetica, Arial, sans-serif`;
  return brush;
}
