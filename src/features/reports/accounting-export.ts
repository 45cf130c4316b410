/** The year's invoices as a CSV file for accounting software: a row for each line. */
import { _localDay, fmtShort } from '#core/days';
import { taxCode } from '#core/document-lines';
import { fyLabel, fyPeriod } from '#core/financial-years';
import { _docDay, _inPeriod, docTotal, hasGst, lineTotal } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { byText, counted } from '#core/text';
import type { Amount, Doc } from '#core/types';
import { isCounted } from '#data/accounting';
import { lists } from '#data/lists';
import { download } from '#platform/download';
import { shareFromPhone } from '#platform/phone-files';
import { toast } from '#ui/message-bar';
import { fileName } from './report-page';
import { YEAR_SELECT, yearIn } from './year-figures';

type AccountingTarget = 'xero' | 'myob';

type Cell = string | number | undefined;

/**
 * A line of an invoice after clean-up by `_docLines`: the text is filled in, and quantity and
 * price are real numbers.
 */
interface ExportLine {
  desc: string;
  qty: number;
  /** Before GST. */
  price: number;
}

interface Layout {
  name: string;
  header: readonly string[];
  row: (doc: Doc, line: ExportLine) => Cell[];
  /** What to know before the import. */
  hint: string;
}

/**
 * Header and row are matched by position alone, so a column added to one must be added at the same
 * place in the other.
 */
const LAYOUTS: Record<AccountingTarget, Layout> = {
  xero: {
    name: 'Xero',
    header: [
      'ContactName',
      'EmailAddress',
      'InvoiceNumber',
      'InvoiceDate',
      'DueDate',
      'Description',
      'Quantity',
      'UnitAmount',
      'AccountCode',
      'TaxType',
      'Currency',
    ],
    // Quantity and unit price go out separately, with the tax named beside them. An invoice
    // without a due date is given its own date.
    row: (doc, line) => [
      doc.customerName,
      doc.custEmail,
      doc.number,
      _auDate(doc.date),
      _auDate(doc.dueDate || doc.date),
      line.desc,
      line.qty,
      unitAmount(line),
      '200',
      hasGst(doc) ? 'GST on Income' : 'GST Free Income',
      'AUD',
    ],
    hint: 'imports as DRAFTS (sales acct 200 / GST on Income — change in Xero if your chart differs)',
  },
  myob: {
    name: 'MYOB',
    header: [
      'Co./Last Name',
      'First Name',
      'Invoice #',
      'Date',
      'Customer PO',
      'Description',
      'Account #',
      'Amount',
      'Inc-Tax Amount',
      'Tax Code',
    ],
    // There is no quantity column here, so the line's total is written. The amount with GST is the
    // total of a copy of the invoice holding just this line, which keeps the invoice's own GST
    // setting: 2 × 12.50 gives 25.00 and 27.50.
    row: (doc, line) => [
      doc.customerName,
      '',
      doc.number,
      _auDate(doc.date),
      '',
      line.desc,
      '4-1000',
      _r2(lineTotal(line)),
      _r2(docTotal({ ...doc, items: [line] })),
      taxCode(doc),
    ],
    hint: 'for AccountRight (acct 4-1000). MYOB Business online can’t import — give this to your accountant',
  },
};

export async function exportAccounting(target: AccountingTarget): Promise<void> {
  const { fy, label, invoices } = _fyInvoices();
  if (!invoices.length) {
    toast(`No invoices in ${label} to export`);
    return;
  }
  // A target without a layout falls back to MYOB's.
  const { name, header, row, hint } = LAYOUTS[target] ?? LAYOUTS.myob;
  const rows = invoices.flatMap((doc) => _docLines(doc).map((line) => row(doc, line)));
  // The header goes through the same quoting as the rows. Lines are parted by CRLF, with none
  // after the last.
  const csv = [header, ...rows].map((cells) => cells.map(_csvCell).join(',')).join('\r\n');
  const file = `${fileName(`Kestravon ${name}`, fy)}.csv`;
  // No message is needed here on failure, since `_csvBrowserDl` has already shown one.
  if (!(await _deliverCsv(file, csv, `${name} invoice export`))) return;
  toast(`${name} CSV ready · ${counted(invoices.length, 'invoice')} · ${hint}`);
}

/** What was issued in the chosen year, whatever the accounting method, by day and number. */
export function _fyInvoices(): { fy: number; label: string; invoices: Doc[] } {
  const fy = yearIn(YEAR_SELECT);
  const { start, end } = fyPeriod(fy);
  // Day and number make one sort key, such as 2025-07-01INV-2, so the number decides only within a
  // day.
  const place = (doc: Doc) => `${_docDay(doc)}${doc.number ?? ''}`;
  // The filter makes a new array, so sorting it leaves the shared list in its order.
  const invoices = lists.docs
    .filter((doc) => isCounted(doc) && _inPeriod(_docDay(doc), start, end))
    .sort((a, b) => byText(place(a), place(b)));
  return { fy, label: fyLabel(fy), invoices };
}

/**
 * Gives at least one line for an invoice, so that none vanishes from the file while still being
 * counted in the message.
 */
export function _docLines({ items, description, number }: Doc): ExportLine[] {
  const filled: Doc['items'] = Array.isArray(items) ? items : [];
  // A line stays if it has a text, a quantity or a price; only wholly blank ones go.
  const lines = filled.filter((item) => item?.desc || item?.qty || item?.price);
  const said = (text: string) => text.trim() || 'Service';
  // An invoice without usable lines becomes one line of quantity 1 at 0.00, under its description
  // or number. A description of blanks ends up as 'Service'.
  if (!lines.length) {
    return [{ desc: said(String(description || `Invoice ${number ?? ''}`)), qty: 1, price: 0 }];
  }
  return lines.map(({ desc, qty, price }) => ({
    desc: said(String(desc || description || '')),
    qty: toNumber(qty) || 1,
    price: toNumber(price),
  }));
}

/** '2026-02-03' as '03/02/2026'; what isn't a day stays as it is. */
function _auDate(value: string | undefined): string {
  return _localDay(value).split('-').length === 3 ? fmtShort(value) : String(value ?? '');
}

/** Whole cents, half a cent up. */
function _r2(value: Amount): string {
  // `toCents` rounds to the cent but still answers in dollars: 33.333 becomes 33.33, not 3333.
  return toCents(toNumber(value)).toFixed(2);
}

/** Whole cents, unless many at that price would come to another amount than on the invoice. */
function unitAmount({ qty, price }: ExportLine): string {
  // For 1000 at 0.1234 the rounded price would give 120.00 instead of 123.40, so four decimals are
  // kept. For 1 at 33.333 both ways give 33.33, and the rounded price will do.
  const isExact = toCents(qty * toCents(price)) === toCents(qty * price);
  return isExact ? _r2(price) : String(Number(price.toFixed(4)));
}

/**
 * One field of the file. A spreadsheet would run a text that begins like a formula: behind an
 * apostrophe it stays text. Numbers stay numbers.
 */
export function _csvCell(value: Cell): string {
  let text = String(value ?? '');
  // This has to come before the quoting, so that the apostrophe lands inside the quotes. The
  // second pattern exempts plain signed numbers, such as a credit of -20.00.
  if (/^[=+\-@\t\r]/.test(text) && !/^-?\d+(\.\d+)?$/.test(text)) text = `'${text}`;
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** Hands the file to a phone's other apps, or saves it. False when that failed. */
async function _deliverCsv(name: string, csv: string, title: string): Promise<boolean> {
  const file = { name, title, dialogTitle: title, base64: () => base64Of(csv) };
  // A refusal and an error from the phone's sharing both lead on to the browser download.
  return (await shareFromPhone(file, '').catch(() => false)) || _csvBrowserDl(name, csv);
}

function _csvBrowserDl(name: string, csv: string): boolean {
  try {
    download(new File([csv], name, { type: 'text/csv;charset=utf-8' }));
    return true;
  } catch (failure) {
    console.warn('[CSV]', failure);
    toast('Export failed');
    return false;
  }
}

function base64Of(text: string): string {
  // `btoa` takes only characters up to code 255 and throws on others, so the text is first turned
  // into UTF-8 bytes, one character for each.
  const bytes = Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte));
  return btoa(bytes.join(''));
}
