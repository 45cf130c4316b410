/*
 * Puts invoices into the held docs list, runs the export and reads back the file that the mocked
 * download was handed, so that filtering, sorting, layout and quoting are all checked together on
 * finished rows. The chosen year comes from a stubbed page, which must be in place before an
 * export runs. The last message is checked as well, and the writing of single fields has a table
 * of its own.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import type { Doc, LineItem } from '#core/types';
import { hold } from '#data/lists';
import { download } from '#platform/download';
import { toast } from '#ui/message-bar';
import { _csvCell, exportAccounting } from './accounting-export';

vi.mock('#platform/download', () => ({ download: vi.fn() }));

/**
 * The comma in the name makes each row depend on quoting. Tests spread this invoice and change
 * only what they are about.
 */
const invoice: Doc = {
  id: 'd1',
  type: 'invoice',
  number: 'INV-2',
  date: '2025-07-01',
  dueDate: '2025-07-08',
  gst: '10',
  customerName: 'Smith, Jo',
  custEmail: 'jo@example.com',
  items: [],
};

beforeEach(() => {
  vi.clearAllMocks();
  // Whatever element is asked for has the value 2025, so each export covers 1 July 2025 to 30 June
  // 2026.
  vi.stubGlobal('document', { getElementById: () => ({ value: '2025' }) });
});

afterAll(() => vi.unstubAllGlobals());

/** What was saved: its name and its rows. */
async function exported(target: 'xero' | 'myob', ...docs: Doc[]): Promise<[string, string[]]> {
  hold('docs', docs);
  await exportAccounting(target);
  // There is a last call only if a file was made, so the test of an empty year runs the export
  // itself.
  const [file] = vi.mocked(download).mock.lastCall!;
  return [file.name, (await file.text()).split('\r\n')];
}

function line(fields: Partial<LineItem>): LineItem {
  return { desc: 'Work', qty: '1', price: '10', ...fields };
}

// INV-1 is given second but comes first, as it shares its day with INV-2. The cancelled invoice
// drops out, and so does the last one: 14:30 UTC on 30 June is already 00:30 on 1 July in
// Brisbane. That leaves three invoices in four rows.
test('Xero gets a row for each line of each invoice, by day and number', async () => {
  const [name, rows] = await exported(
    'xero',
    { ...invoice, items: [line({ desc: 'Say "hi"', qty: '2.5' }), line({ qty: '', price: 50 })] },
    { ...invoice, id: 'd2', number: 'INV-1', gst: '0', dueDate: '', items: [line({})] },
    { ...invoice, id: 'd3', status: 'cancelled' },
    // 30 June in Brisbane, whatever the stored text begins with.
    { ...invoice, id: 'd4', number: 'INV-9', date: '2026-06-30T13:00:00Z', description: ' ' },
    { ...invoice, id: 'd5', date: '2026-06-30T14:30:00Z' },
  );
  expect(name).toBe('Kestravon_Xero_FY_2025_26.csv');
  expect(rows).toEqual([
    'ContactName,EmailAddress,InvoiceNumber,InvoiceDate,DueDate,Description,Quantity,UnitAmount,AccountCode,TaxType,Currency',
    '"Smith, Jo",jo@example.com,INV-1,01/07/2025,01/07/2025,Work,1,10.00,200,GST Free Income,AUD',
    '"Smith, Jo",jo@example.com,INV-2,01/07/2025,08/07/2025,"Say ""hi""",2.5,10.00,200,GST on Income,AUD',
    '"Smith, Jo",jo@example.com,INV-2,01/07/2025,08/07/2025,Work,1,50.00,200,GST on Income,AUD',
    '"Smith, Jo",jo@example.com,INV-9,30/06/2026,08/07/2025,Service,1,0.00,200,GST on Income,AUD',
  ]);
  expect(toast).toHaveBeenCalledWith(expect.stringContaining('Xero CSV ready · 3 invoices · '));
});

// Two at $12.50 make 25.00, and 27.50 with a tenth on top; the invoice without GST has 25.00 in
// both columns.
test('MYOB gets amounts with and without GST', async () => {
  const items = [line({ qty: 2, price: '12.50' })];
  const free = { ...invoice, id: 'd2', number: 'INV-3', gst: '0', items };
  const [name, rows] = await exported('myob', { ...invoice, items }, free);
  expect(name).toBe('Kestravon_MYOB_FY_2025_26.csv');
  expect(rows.slice(1)).toEqual([
    '"Smith, Jo",,INV-2,01/07/2025,,Work,4-1000,25.00,27.50,GST',
    '"Smith, Jo",,INV-3,01/07/2025,,Work,4-1000,25.00,25.00,FRE',
  ]);
});

test.each([
  ['1', '33.333', '33.33'],
  // In whole cents a thousand of them would come to $120 or $130.
  ['1000', '0.1234', '0.1234'],
  ['3', -20, '-20.00'],
])('%s at $%s each is exported at %s', async (qty, price, unitAmount) => {
  const [, rows] = await exported('xero', { ...invoice, items: [line({ qty, price })] });
  expect(rows[1]).toContain(`,Work,${qty},${unitAmount},200,`);
});

// A plain negative number such as -25.00 keeps its minus without an apostrophe, while -1+1 counts
// as a formula.
test.each([
  ['=HYPERLINK("http://x")', `"'=HYPERLINK(""http://x"")"`],
  ['+61 412 345 678', "'+61 412 345 678"],
  ['-1+1', "'-1+1"],
  ['@home', "'@home"],
  ['-25.00', '-25.00'],
  ['Two\nlines', '"Two\nlines"'],
  [undefined, ''],
  [2.5, '2.5'],
])('the text %j is written as %s', (value, field) => {
  expect(_csvCell(value)).toBe(field);
});

// 30 June 2025 is the last day of the year before, one day short of the chosen one.
test('a year without invoices says so, and makes no file', async () => {
  hold('docs', [{ ...invoice, date: '2025-06-30' }]);
  await exportAccounting('xero');
  expect(download).not.toHaveBeenCalled();
  expect(toast).toHaveBeenCalledWith('No invoices in FY 2025/26 to export');
});
