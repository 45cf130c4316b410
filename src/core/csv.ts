import { firstPart } from './text';

/**
 * Comma-separated text to rows of cells; semicolons and tabs separate as well where the first line
 * has more of them. Quoted cells may hold separators, line breaks and doubled quotes; rows without
 * any text are dropped. Cells are not trimmed.
 */
export function _impParseCSV(text: string): string[][] {
  const source = text.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n');
  const separator = separatorOf(source);
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = '';
  let quoted = false;

  for (let at = 0; at < source.length; at++) {
    const character = source[at];
    if (quoted) {
      if (character !== '"') cell += character;
      else if (source[at + 1] === '"') {
        cell += '"';
        at++;
      } else quoted = false;
    } else if (character === '"') {
      quoted = true;
    } else if (character === separator || character === '\n') {
      row.push(cell);
      cell = '';
      if (character === '\n') {
        rows.push(row);
        row = [];
      }
    } else {
      cell += character;
    }
  }
  if (cell || row.length) rows.push([...row, cell]);
  return rows.filter((cells) => cells.some((text) => text.trim()));
}

/** Spreadsheets separate with what their country doesn't use in numbers. */
function separatorOf(text: string): string {
  const line = firstPart(text.trimStart().replace(/"[^"]*"/g, ''), '\n');
  const count = (separator: string) => line.split(separator).length;
  return [';', '\t'].reduce((best, one) => (count(one) > count(best) ? one : best), ',');
}

/**
 * The text of a CSV file. Spreadsheets save either UTF-8 or the Western code page; a picture, a PDF
 * or a workbook is no text at all and fails.
 */
export function textOfCSV(bytes: Uint8Array): string {
  const isPDF = new TextDecoder().decode(bytes.subarray(0, 5)) === '%PDF-';
  if (isPDF || bytes.includes(0)) throw new Error('This file holds no text');
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}
