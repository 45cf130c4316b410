import { jsPDF } from 'jspdf';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, LineItem } from '#core/types';
import { BIZ } from '#data/business';
import { hold } from '#data/lists';
import { _pdfWrap } from '#services/pdf-text';
import { approvalURL } from './customer-links';
import { buildPDF } from './doc-pdf';

vi.mock('./customer-links', () => ({ approvalURL: vi.fn() }));

const line: LineItem = { desc: 'Labour', qty: '1', price: '100', unit: 'hr' };
const invoice: Doc = {
  id: 'd_1',
  number: 'INV-001',
  type: 'invoice',
  status: 'sent',
  date: '2026-07-01',
  gst: '10',
  items: [line],
};

/** The texts of each page with the place of their baseline, in mm from the top left. */
function pagesOf(pdf: jsPDF): { text: string; x: number; y: number }[][] {
  const pages = (pdf.internal as unknown as { pages: string[][] }).pages.slice(1);
  return pages.map((page) =>
    [...page.join('\n').matchAll(/([\d.]+) ([\d.]+) Td\n\((.*)\) Tj/g)].map(
      ([, x, y, text = '']) => ({
        text: text.replace(/\\([()\\])/g, '$1'),
        x: (Number(x) * 25.4) / 72,
        y: 297 - (Number(y) * 25.4) / 72,
      }),
    ),
  );
}

/** What stands at the right of a label. */
function valueOf(page: { text: string; x: number; y: number }[], label: string): string {
  const { x, y } = page.find(({ text }) => text === label)!;
  const row = page.filter((found) => Math.abs(found.y - y) < 0.01 && found.x > x);
  return row.sort((a, b) => a.x - b.x)[0]!.text;
}

beforeEach(() => {
  hold('custs', []);
  hold('jobs', []);
  BIZ.logo = '';
});

test.each<{ doc: Partial<Doc>; paid: boolean; balance: string }>([
  { doc: { amountPaid: 60 }, paid: false, balance: '$50.00' },
  { doc: { amountPaid: 109.996 }, paid: true, balance: '$0.00' },
  { doc: { status: 'paid', amountPaid: 60 }, paid: true, balance: '$0.00' },
  { doc: { items: [] }, paid: false, balance: '$0.00' },
])(
  'an invoice with $doc owes $balance and is marked as paid: $paid',
  async ({ doc, paid, balance }) => {
    const pdf = await buildPDF({ ...invoice, ...doc });
    const page = pagesOf(pdf)[0]!;
    expect(valueOf(page, 'Balance due')).toBe(balance);
    expect(valueOf(page, 'Balance due: ')).toBe(balance);
    expect(page.at(-1)!.text).toBe(`Balance due: ${balance}`);
    const operators = (pdf.internal as unknown as { pages: string[][] }).pages[1]!.join('\n');
    expect(operators.includes('(PAID) Tj')).toBe(paid);
  },
);

test('fractions of a cent leave prices that multiply up and totals that add up', async () => {
  const items = [
    { ...line, qty: '0.5', price: '345.55' },
    { ...line, qty: '1000', price: 0.1234 },
  ];
  const texts = pagesOf(await buildPDF({ ...invoice, items }))[0]!.map(({ text }) => text);
  expect(texts).toEqual(expect.arrayContaining(['345.55', '0.1234']));
  const [subtotal, tax, total] = texts.filter((text) => text.startsWith('$'));
  expect([subtotal, tax, total]).toEqual(['$296.18', '$29.61', '$325.79']);
});

test('a payment that was recorded by mistake is none for the customer', async () => {
  const date = '2026-07-01T02:00:00Z';
  const payments = [60, -60, 25].map((amount) => ({
    amount,
    date,
    method: amount === 25 ? 'cash' : 'transfer',
  }));
  const [page = []] = pagesOf(await buildPDF({ ...invoice, payments, amountPaid: 25 }));
  const texts = page.map(({ text }) => text);
  expect(texts.filter((text) => text.endsWith('/2026') && text.includes('  '))).toEqual([
    'Cash  01/07/2026',
  ]);
});

test('over several pages no line is lost, torn from its figures or drawn into the footer', async () => {
  const items = Array.from({ length: 60 }, (_, place) => ({
    ...line,
    desc: `Item ${place}${place % 7 ? '' : ' and a longer text that takes a few lines of its column'.repeat(3)}`,
  }));
  const notes = Array.from({ length: 90 }, (_, place) => `Term ${place}`);
  const pages = pagesOf(await buildPDF({ ...invoice, items, notes: notes.join('\n') }));
  expect(pages.length).toBeGreaterThan(4);
  const texts = pages.flat().map(({ text }) => text);
  expect(texts).toEqual(expect.arrayContaining(notes));
  for (const [place] of items.entries()) {
    const page = pages.find((found) => found.some(({ text }) => startsItem(text, place)))!;
    const first = page.find(({ text }) => startsItem(text, place))!;
    expect(valueOf(page, first.text)).toBe('Hour');
  }
  for (const [place, page] of pages.entries()) {
    expect(page.filter(({ y }) => y > 272).map(({ text }) => text)).toEqual([
      `Page ${place + 1}`,
      'Invoice no: INV-001',
      'Due date: 08/07/2026',
      expect.stringMatching(/^Balance due/),
    ]);
  }
});

function startsItem(text: string, place: number): boolean {
  return text === `Item ${place}` || text.startsWith(`Item ${place} `);
}

test('text keeps its signs, and one that no font has spoils nothing around it', async () => {
  const items = [
    { ...line, desc: 'Don’t “touch” – 12 m² of 3\u2011ply' },
    { ...line, desc: 'For Jo 王' },
  ];
  const texts = pagesOf(await buildPDF({ ...invoice, items }))[0]!.map(({ text }) => text);
  const codes = (text: string): string =>
    [...text]
      .map((sign) => ({ '’': '\x92', '“': '\x93', '”': '\x94', '–': '\x96' })[sign] ?? sign)
      .join('');
  expect(texts).toContain(codes('Don’t “touch” – 12 m² of 3-ply'));
  expect(texts).toContain('For Jo ?');
});

test('a logo is drawn in its own proportions', async () => {
  // Four pixels side by side.
  BIZ.logo =
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAQAAAABCAMAAADO4v//AAAAA1BMVEUAAACnej3aAAAAC0lEQVQI12NgAAIAAAUAAeImBZsAAAAASUVORK5CYII=';
  const { pages } = (await buildPDF(invoice)).internal as unknown as { pages: string[][] };
  const [width, , , height] = pages[1]!.find((operator) => operator.endsWith(' cm'))!.split(' ');
  expect((Number(width) * 25.4) / 72).toBeCloseTo(24);
  expect((Number(height) * 25.4) / 72).toBeCloseTo(6);
});

test('a logo that cannot be read and a failing link leave the rest of the document', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  BIZ.logo = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUg==';
  vi.mocked(approvalURL).mockImplementation(() => {
    throw new Error('no site');
  });
  const pdf = await buildPDF({ ...invoice, type: 'quote', approvalToken: 'ff' });
  expect(pagesOf(pdf)[0]!.at(-1)!.text).toBe('Quote no: INV-001');
  expect(pdf.output('arraybuffer').byteLength).toBeGreaterThan(1000);
});

test('wrapped lines fit the width they are drawn in, with nothing left out', () => {
  const pdf = new jsPDF({ unit: 'mm' }).setFont('helvetica', 'italic').setFontSize(7);
  const text = `See ${'w'.repeat(90)}👍🏽 it\n\n  then call`;
  const lines = _pdfWrap(pdf, text, 40, 12, 'bold');
  expect([pdf.getFontSize(), pdf.getFont().fontStyle]).toEqual([7, 'italic']);
  expect(lines.slice(-2)).toEqual(['', '  then call']);
  expect(lines.join('').replaceAll(' ', '')).toBe(text.replace(/\s/g, ''));
  pdf.setFont('helvetica', 'bold').setFontSize(12);
  for (const wrapped of lines) expect(pdf.getTextWidth(wrapped)).toBeLessThanOrEqual(40);
  expect(_pdfWrap(pdf, undefined, 40, 12)).toEqual(['']);
});
