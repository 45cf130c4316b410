/** A year's expenses by deduction category, on one page. */
import { fmtShort, todayStr } from '#core/days';
import { expensesBetween, expenseSums } from '#core/expense-figures';
import { expGroup } from '#core/expense-groups';
import { fyLabel, fyPeriod } from '#core/financial-years';
import { messageOf } from '#core/guard';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { byText } from '#core/text';
import type { Expense } from '#core/types';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { type VehicleDeduction, vehicleDeduction } from '#features/expenses/vehicle-deduction';
import { drivenBetween } from '#features/travel/trips';
import { shareWritten, writeOnPhone } from '#platform/phone-files';
import { phoneFileOf, savePdf } from '#services/pdf-file';
import {
  box,
  FOOTER_GREY,
  GREEN,
  HIGHLIGHT,
  INK,
  INSET,
  LABEL_GREY,
  MID_GREY,
  newSheet,
  pdfFailure,
  ROW_RULE,
  rule,
  RULE_GREY,
  type Sheet,
} from '#services/pdf-page';
import { type Look, write } from '#services/pdf-text';
import { toast } from '#ui/message-bar';
import type { jsPDF } from 'jspdf';
import { contactLines, DARK_RULE, letterhead, RED } from './report-page';
import { yearIn } from './year-figures';

const TITLE = 'Expense Summary';
/** The right edge of the item counts. */
const ITEMS_X = 150;
/**
 * The common look of figures. Callers spread it and override size, style or colour, which keeps
 * the right alignment.
 */
const FIGURE: Look = { size: 10, colour: INK, align: 'right' };

interface DeductionLine {
  label: string;
  count: number;
  total: number;
}

/** Without a year it's the one that the Expenses screen shows. */
export async function exportExpenseSummary(year?: number): Promise<void> {
  const fy = year ?? yearIn('exp-fy');
  const name = `Expense-Summary-FY${fy}-${fy + 1}.pdf`;
  try {
    const pdf = await buildExpenseSummaryPDF(fy);
    const file = phoneFileOf({ pdf, name, title: name }, 'Save or share expense summary');
    // Three outcomes: null means that writing failed and the user has been told; an address means
    // that the file is on a phone and goes on to sharing; an empty answer leads to the ordinary
    // saving below.
    const address = await saying('File error', () => writeOnPhone(file));
    if (address === null) return;
    if (address) {
      // The result isn't looked at, as a failed share has already been told and a successful one
      // needs no message.
      await saying('Share error', () => shareWritten(address, file));
      return;
    }
    await savePdf({ pdf, name, title: name });
    toast('Expense summary saved');
  } catch (failure) {
    // Catches what building or saving the PDF throws. The two phone steps go through `saying`,
    // which reports under its own heading, so no failure is told twice.
    toast(pdfFailure('PDF error: ', failure));
  }
}

/** What the step answers; null once its failure has been told. */
async function saying<T>(what: string, step: () => Promise<T>): Promise<T | null> {
  try {
    // The `await` matters: returning the bare promise would let a rejection slip past this catch.
    return await step();
  } catch (failure) {
    toast(`${what}: ${messageOf(failure)}`);
    return null;
  }
}

/**
 * The parts share `sheet.y`, the height at which the next thing is written. Title, lines and
 * totals each start where the one before left it and move it down, so their order here is their
 * order on the page. Only the footer stands at fixed heights.
 */
async function buildExpenseSummaryPDF(fy: number): Promise<jsPDF> {
  const year = fyPeriod(fy);
  const expenses = expensesBetween(lists.exps, year.start, year.end);
  const sheet = await newSheet({ title: TITLE });
  // An empty phone or ABN is handed on as it is, so that no bare 'Phone: ' label is made.
  const lines = contactLines(
    BIZ.phone && `Phone: ${BIZ.phone}`,
    BIZ.email,
    BIZ.abn && `ABN: ${BIZ.abn}`,
  );
  letterhead(sheet, 24, BIZ.name, lines);
  writeTitle(sheet, fy);
  writeLines(sheet, deductionLines(expenses));
  // The vehicle figures come from the same expenses as the totals and from trips of the same
  // period.
  writeTotals(sheet, expenses, vehicleDeduction(expenses, drivenBetween(year)));
  writeFooter(sheet, fy);
  return sheet.pdf;
}

function writeTitle(sheet: Sheet, fy: number): void {
  const { pdf, left, right, width } = sheet;
  box(sheet, left, sheet.y + 6, width, 1.5, INK);
  sheet.y += 17;
  write(pdf, TITLE, left, sheet.y, { size: 20, style: 'bold', colour: INK });
  // Year and days stand to the right of the title, one a little above its baseline and one below.
  // For 2025 the days read 1 Jul 2025 – 30 Jun 2026.
  write(pdf, fyLabel(fy), right, sheet.y - 2, { ...FIGURE, size: 12, style: 'bold' });
  const days = `1 Jul ${fy} – 30 Jun ${fy + 1}`;
  write(pdf, days, right, sheet.y + 3, { ...FIGURE, size: 8.5, colour: LABEL_GREY });
  sheet.y += 10;
}

/** By label. Vehicle costs are shown category by category: the tax return asks for them so. */
export function deductionLines(expenses: readonly Expense[]): DeductionLine[] {
  const lines = new Map<string, DeductionLine>();
  for (const { category, amount } of expenses) {
    const group = expGroup(category);
    // Label and map key are the same text, so a category Fuel in the Vehicle group gets its own
    // line 'Vehicle – Fuel', while categories of another group add up under the group's name.
    const label = group === 'Vehicle' ? `Vehicle – ${category}` : group;
    // The line is changed in place; storing it again matters only the first time a label turns up.
    const line = lines.get(label) ?? { label, count: 0, total: 0 };
    line.count += 1;
    line.total += toNumber(amount);
    lines.set(label, line);
  }
  return [...lines.values()].sort((a, b) => byText(a.label, b.label));
}

function writeLines(sheet: Sheet, lines: readonly DeductionLine[]): void {
  const { pdf, left, right, width } = sheet;
  const heading: Look = { size: 8.5, style: 'bold', colour: LABEL_GREY };
  box(sheet, left, sheet.y, width, 7, HIGHLIGHT);
  // Text is placed by its baseline, so this moves down into the 7-high box just drawn, and the 8
  // further on leads out of it to the first row.
  sheet.y += 4.8;
  write(pdf, 'Deduction category', left + INSET, sheet.y, heading);
  write(pdf, 'Items', ITEMS_X, sheet.y, { ...heading, align: 'right' });
  write(pdf, 'Amount ($)', right - INSET, sheet.y, { ...heading, align: 'right' });
  sheet.y += 8;
  for (const { label, count, total } of lines) {
    write(pdf, label, left + INSET, sheet.y, { size: 10, colour: INK });
    write(pdf, String(count), ITEMS_X, sheet.y, { ...FIGURE, size: 8.5, colour: LABEL_GREY });
    write(pdf, dollars(total), right - INSET, sheet.y, FIGURE);
    // The rule lies 2.4 below the text, within the 7 that each row takes up.
    rule(sheet, sheet.y + 2.4, ROW_RULE);
    sheet.y += 7;
  }
  // Without expenses the table still gets its heading, followed by a sentence in place of rows.
  if (lines.length) return;
  const none = 'No expenses recorded for this financial year.';
  write(pdf, none, left + INSET, sheet.y, { size: 10, style: 'italic', colour: LABEL_GREY });
  sheet.y += 7;
}

function writeTotals(
  sheet: Sheet,
  expenses: readonly Expense[],
  { workKm, centsPerKm }: VehicleDeduction,
): void {
  const { pdf, left, right } = sheet;
  const { paid, gstCredits } = expenseSums(expenses);
  // Writes one row and moves down. The look is the label's; the amount keeps the size of `FIGURE`
  // in bold and takes the label's colour unless another is given.
  const row = (label: string, amount: number, look: Look, colour = look.colour) => {
    write(pdf, label, left + INSET, sheet.y, look);
    write(pdf, dollars(amount), right - INSET, sheet.y, { ...FIGURE, style: 'bold', colour });
    sheet.y += 7;
  };
  rule(sheet, sheet.y - 3, DARK_RULE);
  sheet.y += 3;
  row('Total Expenses', paid, { size: 11, style: 'bold', colour: INK }, RED);
  const plain: Look = { size: 9, colour: MID_GREY };
  // GST credits are shown only for a business registered for GST. They are part of the total
  // above, not something to add to it.
  if (BIZ.gstRegistered) {
    row('GST Credits (1B) — included in the totals above', gstCredits, plain, GREEN);
  }
  // Without work kilometres there is nothing to claim, so both the claim and its note are left
  // out.
  if (workKm <= 0) return;
  const claim = 'KM deduction (cents-per-km, work only, max 5,000 km) — claimed separately';
  // The deduction is only stated and never taken off the total, since it is an alternative to the
  // actual vehicle costs.
  row(claim, centsPerKm, plain, INK);
  const note =
    'Note: the cents-per-km method and actual vehicle-expense claims are alternatives — use one, not both. Check with your accountant.';
  const small: Look = { size: 7.5, style: 'italic', colour: FOOTER_GREY };
  // The row before has already moved down by 7; going back 2 keeps the note close to the claim it
  // explains.
  write(pdf, note, left + INSET, sheet.y - 2, small);
}

function writeFooter(sheet: Sheet, fy: number): void {
  const { pdf, left, right } = sheet;
  const small: Look = { size: 7.5, style: 'italic', colour: FOOTER_GREY };
  rule(sheet, 279, RULE_GREY);
  const year = fyLabel(fy);
  const said = [
    `This is a summary of expenses you recorded in Kestravon for ${year}, grouped by category. It is an organisational`,
    'record, not tax advice or a lodgement. Confirm all figures and eligibility with your registered tax agent or accountant.',
  ];
  // The two lines land at 283 and 287, which leaves 291 for the line with the date.
  for (const [place, line] of said.entries()) write(pdf, line, left, 283 + 4 * place, small);
  const made = `Generated ${fmtShort(todayStr())} · ${BIZ.name || 'Kestravon'}`;
  write(pdf, made, right, 291, { ...small, align: 'right' });
}
