/** What each subcontractor was paid in a year, for the taxable payments report. */
import { expensesBetween } from '#core/expense-figures';
import { fyLabel, fyPeriod } from '#core/financial-years';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Expense } from '#core/types';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { askFor, BODY_GREY, INK, rule } from '#services/pdf-page';
import { write } from '#services/pdf-text';
import { toast } from '#ui/message-bar';
import {
  AMBER,
  closeReport,
  colHeader,
  type Column,
  contactLines,
  cut,
  DARK_RULE,
  deliverReport,
  openReport,
  ROW,
  tableRow,
} from './report-page';
import { YEAR_SELECT, yearIn } from './year-figures';

const TITLE = 'Subcontractor Payments';

/**
 * A column with align 'right' reaches leftwards from its x, so TOTAL PAID covers 247 to 283 and
 * stays clear of ADDRESS, which ends at 244.
 */
const COLUMNS: readonly Column[] = [
  { title: 'PAID TO', x: 14, width: 80 },
  { title: 'ABN', x: 98, width: 42 },
  { title: 'ADDRESS', x: 144, width: 100 },
  { title: 'TOTAL PAID', x: 283, width: 36, align: 'right' },
];

/**
 * The name is never empty, as '(no name)' stands in; abn and address are empty text when nothing
 * was typed.
 */
interface Payee {
  name: string;
  abn: string;
  address: string;
  total: number;
}

export async function downloadSubbiesReport(): Promise<void> {
  const fy = yearIn(YEAR_SELECT);
  const { start, end } = fyPeriod(fy);
  const payees = payeesOf(expensesBetween(lists.exps, start, end));
  // Leaves before a PDF is begun, so a year without payees gives a message and no empty report.
  if (!payees.length) {
    toast(`No subcontractor payments for ${fyLabel(fy)}`);
    return;
  }
  const lines = contactLines(BIZ.abn && `ABN: ${BIZ.abn}`, BIZ.phone);
  const year = `${fyLabel(fy)}  (1 Jul ${fy} - 30 Jun ${fy + 1})`;
  const head = { title: TITLE, year, logoSize: 20, lines };
  const sheet = await openReport(head, { landscape: true, margin: 14, lowest: 190 });
  // openReport has already told the user what failed, so nothing more is said here.
  if (!sheet) return;
  colHeader(sheet, COLUMNS);
  for (const { name, abn, address, total } of payees) {
    const cells = [
      cut(name, 40),
      abn ? cut(abn, 24) : 'NO ABN QUOTED',
      cut(address, 40) || '-',
      dollars(total),
    ];
    // One colour for each column, in the order of the cells; a missing ABN stands out in amber.
    tableRow(sheet, COLUMNS, cells, [INK, abn ? BODY_GREY : AMBER, BODY_GREY, INK]);
  }
  // Asks for the whole closing block at once: the total is written 4 below the current y and the
  // note about missing ABNs 6 below that, which makes 10.
  askFor(sheet, 10);
  const { pdf, left, right } = sheet;
  rule(sheet, sheet.y - 2, DARK_RULE);
  sheet.y += 4;
  const bold = { size: 10.5, style: 'bold', colour: INK } as const;
  write(pdf, 'Total subcontractor payments', left, sheet.y, bold);
  const total = payees.reduce((sum, payee) => sum + payee.total, 0);
  write(pdf, dollars(total), right, sheet.y, { ...bold, align: 'right' });
  if (payees.some(({ abn }) => !abn)) {
    const note =
      'Payments marked NO ABN QUOTED may require tax to be withheld - check with your accountant.';
    write(pdf, note, left, sheet.y + ROW, { size: 8.5, style: 'italic', colour: AMBER });
  }
  // Has to follow the last row, because it writes the page count and puts its notes on the last
  // page.
  closeReport(sheet, [
    'For your records / TPAR if applicable. Kestravon is an estimating tool, not tax advice - verify with a registered tax agent.',
  ]);
  await deliverReport(sheet, TITLE, fy);
}

/** One name with one ABN is one payee, however they were typed. */
export function payeesOf(expenses: readonly Expense[]): Payee[] {
  // A Map keeps the place of a key that is set again, so payees come out in the order of their
  // first payment in the list.
  const payees = new Map<string, Payee>();
  for (const { category, paidTo, subTaxNo, subAddr, amount } of expenses) {
    if (category !== 'Subcontractors') continue;
    // The ABN is part of the key, so the same name with and without an ABN makes two payees.
    const key = `${text(paidTo).toLowerCase()}|${text(subTaxNo).replace(/\s/g, '')}`;
    const before = payees.get(key);
    // Name and ABN keep their first spelling, while an empty address is filled by the next expense
    // that has one.
    payees.set(key, {
      name: before?.name ?? (text(paidTo) || '(no name)'),
      abn: before?.abn || text(subTaxNo),
      address: before?.address || text(subAddr),
      total: (before?.total ?? 0) + toNumber(amount),
    });
  }
  return [...payees.values()];
}

function text(value: string | undefined): string {
  return String(value ?? '').trim();
}
