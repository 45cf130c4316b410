/**
 * The pieces that e-mails are made of. Mail programs agree on little more than nested tables with
 * inline styles, so there is nothing else: no style sheet, no images, no scripts.
 */
import { joined, type Markup, markup, type MarkupValue, typedText } from '#core/markup';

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

const BACKGROUND = '#f4f4f4';

/** The whole e-mail, its content in one column that fits every screen. `unseen` stands before it. */
export function mailPage(
  title: string,
  content: MarkupValue,
  unseen: readonly MarkupValue[] = [],
): Markup {
  const column = table(
    content,
    `width:100%;max-width:600px;margin:0 auto;border-radius:10px;overflow:hidden;background:#ffffff;color:${INK};text-align:left`,
    markup`width="600" align="center"`,
  );
  return markup`<!doctype html>
<html lang="en-AU">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="light">
<title>${title}</title>
</head>
<body style="margin:0;padding:0;background:${BACKGROUND}">
${unseen.map((text) => line(text, 'display:none;mso-hide:all;width:0;height:0;overflow:hidden;font-size:0;color:transparent'))}
${table(row(column, 'padding:16px 8px'), `background:${BACKGROUND}`)}
</body>
</html>`;
}

export function table(
  rows: MarkupValue,
  style = '',
  attributes: Markup = markup`width="100%"`,
): Markup {
  return markup`<table role="presentation" ${attributes} cellpadding="0" cellspacing="0" border="0"${styled(style)}>${rows}</table>`;
}

/** Not every mail program lets a cell inherit its font. */
function cell(content: MarkupValue, style: string): Markup {
  return markup`<td style="font-family:Arial,sans-serif;word-break:break-word;${style}">${content}</td>`;
}

export function row(content: MarkupValue, style = ''): Markup {
  // Mail servers may break a line after a thousand characters, wherever that is.
  return markup`<tr>${cell(content, style)}</tr>\n`;
}

/** A label at the left and what it says at the right. */
export function pair(
  label: MarkupValue,
  value: MarkupValue,
  style: string,
  valueStyle = '',
): Markup {
  const right = cell(value, `${style};text-align:right;white-space:nowrap;${valueStyle}`);
  return table(markup`<tr>${cell(label, style)}${right}</tr>`);
}

/** Blocks in a row stand side by side while there is room for them, else one beneath the other. */
export function block(content: MarkupValue, align: 'left' | 'right' = 'left'): Markup {
  const gap = align === 'left' ? 'padding:0 16px 8px 0' : 'padding:0 0 4px';
  return table(
    row(content, `${gap};text-align:${align}`),
    'max-width:100%',
    markup`align="${align}"`,
  );
}

export function line(content: MarkupValue, style = ''): Markup {
  return markup`<div${styled(style)}>${content}</div>`;
}

function styled(style: string): MarkupValue {
  return style && markup` style="${style}"`;
}

/** A text of a record: a blank line starts a paragraph, other line breaks stay. */
export function paragraphs(text: string | undefined): Markup {
  const parts = String(text ?? '').split(/\n\s*\n/);
  return markup`${parts.map((part) => line(typedText(part.trim()), 'margin:0 0 10px'))}`;
}

/** Each label with its value, one a line; those without a value are left out. */
export function details(...pairs: readonly [label: string, value: string | undefined][]): Markup {
  const set = pairs.filter(([, value]) => value);
  return markup`${set.map(([label, value]) => line(joined([label, value], ': '), 'margin:0 0 4px'))}`;
}

export function button(label: string, url: string, colours: string): Markup {
  const link = markup`<a href="${url}" style="display:inline-block;padding:14px 28px;border-radius:8px;font-size:16px;font-weight:bold;text-decoration:none;${colours}">${label}</a>`;
  return table(row(link, 'padding:6px 0;text-align:center'));
}
