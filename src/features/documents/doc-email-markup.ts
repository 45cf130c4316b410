import { esc } from '#core/text';

/**
 * The pieces that e-mails are made of. Mail programs agree on little more than nested tables with
 * inline styles, so there is nothing else: no style sheet, no images, no scripts.
 */

export const GOLD = '#C9A84C';
/** Gold as a text on white, where the brand's own is too pale to read. */
export const GOLD_TEXT = '#8A6D1D';
export const INK = '#1a1a1a';
export const GREY = '#6b6b6b';
export const GREEN = '#0a7d3c';
export const RED = '#e05252';
export const WARM_TINT = '#fdf8ec';
export const AMBER_TINT = '#fff6e0';
export const GREEN_TINT = '#e8f5ee';
export const HAIRLINE = '1px solid #e6e6e6';

/** Small, spaced capitals. */
export const CAPITALS = 'font-weight:bold;letter-spacing:1px;text-transform:uppercase';

export function table(rows: string, style = '', attributes = 'width="100%"'): string {
  return `<table role="presentation" ${attributes} cellpadding="0" cellspacing="0" border="0"${styled(style)}>${rows}</table>`;
}

/** Not every mail program lets a cell inherit its font. */
function cell(content: string, style: string): string {
  return `<td style="font-family:Arial,sans-serif;word-break:break-word;${style}">${content}</td>`;
}

export function row(content: string, style = ''): string {
  // Mail servers may break a line after a thousand characters, wherever that is.
  return `<tr>${cell(content, style)}</tr>\n`;
}

/** A label at the left and what it says at the right. */
export function pair(label: string, value: string, style: string, valueStyle = ''): string {
  const right = cell(value, `${style};text-align:right;white-space:nowrap;${valueStyle}`);
  return table(`<tr>${cell(label, style)}${right}</tr>`);
}

/** Blocks in a row stand side by side while there is room for them, else one beneath the other. */
export function block(content: string, align: 'left' | 'right' = 'left'): string {
  const gap = align === 'left' ? 'padding:0 16px 8px 0' : 'padding:0 0 4px';
  return table(row(content, `${gap};text-align:${align}`), 'max-width:100%', `align="${align}"`);
}

export function line(content: string, style = ''): string {
  return `<div${styled(style)}>${content}</div>`;
}

function styled(style: string): string {
  return style && ` style="${style}"`;
}

/** A text of a record: a blank line starts a paragraph, other line breaks stay. */
export function paragraphs(text: string | undefined): string {
  return (text ?? '')
    .split(/\n\s*\n/)
    .map((part) => line(esc(part.trim()).replaceAll('\n', '<br>'), 'margin:0 0 10px'))
    .join('');
}

/** Each label with its value, one a line; those without a value are left out. */
export function details(...pairs: [label: string, value: string][]): string {
  return pairs
    .filter(([, value]) => value)
    .map(([label, value]) => line(`${label}: ${esc(value)}`, 'margin:0 0 4px'))
    .join('');
}

export function button(label: string, url: string, colours: string): string {
  const link = `<a href="${esc(url)}" style="display:inline-block;padding:14px 28px;border-radius:8px;font-size:16px;font-weight:bold;text-decoration:none;${colours}">${label}</a>`;
  return table(row(link, 'padding:6px 0;text-align:center'));
}
