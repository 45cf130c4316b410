import { convert, type HtmlToTextOptions } from 'html-to-text';

/** What nobody sees, and what somebody has struck out: "due <s>15/01</s> 22/01". */
const UNSAID = [
  'title',
  'xml',
  'img',
  '*[style*="display:none"]',
  '*[style*="display: none"]',
  's',
  'strike',
  'del',
  '*[style*="line-through"]',
];

const OPTIONS: HtmlToTextOptions = {
  wordwrap: false,
  // Some answers quote a whole page below their own words: its body isn't all that there is.
  baseElements: { selectors: [] },
  // Deeper ones are made to keep a server busy.
  limits: { maxDepth: 200 },
  formatters: {
    // Cells that follow one another would run together: "Site address12 High St".
    cell(element, walk, builder) {
      walk(element.children, builder);
      builder.addLiteral('\t');
    },
  },
  selectors: [
    ...UNSAID.map((selector) => ({ selector, format: 'skip' })),
    { selector: 'a', options: { hideLinkHrefIfSameAsText: true } },
    { selector: 'tr', format: 'block', options: { leadingLineBreaks: 1, trailingLineBreaks: 1 } },
    { selector: 'td', format: 'cell' },
    { selector: 'th', format: 'cell' },
    ...['h1', 'h2', 'h3'].map((selector) => ({ selector, options: { uppercase: false } })),
  ],
};

/** In characters. What is nested deep takes ever more time, and everybody else would have to wait. */
const LONGEST = 200_000;
/** Without their pictures honest mails are far shorter. */
const PICTURES = /(?<=src=["'])data:[^"']*/g;
/** Looked for from the start of each gap: from each of its places a long one would take minutes, too. */
const GAPS_AT_ENDS = /(?<![ \t])[ \t]+$/gm;

/** What a mail's markup says, as text: rows of tables become lines, and their cells stay apart. */
export function textOfHtml(html: string): string {
  return convert(html.replace(PICTURES, '').slice(0, LONGEST), OPTIONS)
    .replace(GAPS_AT_ENDS, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}
