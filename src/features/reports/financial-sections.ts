/** All that the financial report says of a year, from top to bottom. */
import { expensesBetween, expenseSums } from '#core/expense-figures';
import { expGroup } from '#core/expense-groups';
import { fyPeriod } from '#core/financial-years';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { byText, counted } from '#core/text';
import type { Expense, Trip } from '#core/types';
import { acctMethod } from '#data/accounting';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { type VehicleDeduction, vehicleDeduction } from '#features/expenses/vehicle-deduction';
import { drivenBetween } from '#features/travel/trips';
import { GREEN } from '#services/pdf-page';
import type { Colour } from '#services/pdf-text';
import { AMBER, DARK_GOLD, RED } from './report-page';
import { invoiceFigures, quarterFigures, type TaxFigures, taxFigures } from './year-figures';

/**
 * The value is already formatted text, so whatever lays out the report needs no knowledge of money
 * or distances.
 */
type ReportRow = readonly [label: string, value: string, colour?: Colour];

/**
 * Each part may be left out: a quarter has a heading and rows, the GST summary notes and rows, and
 * the logbook block notes alone.
 */
export interface ReportBlock {
  heading?: string;
  notes?: readonly string[];
  rows?: readonly ReportRow[];
}

/**
 * The logbook note has no title and comes right after the vehicle section, to which it belongs.
 */
export interface ReportSection {
  title?: string;
  blocks: readonly ReportBlock[];
}

/**
 * Works out the year's figures once and hands them to the sections, so that figures shown in
 * several places agree. The order of the returned list is the order of the report; the GST parts
 * appear only for a registered business, and the logbook note only if there are trips.
 */
export function financialSections(fy: number): ReportSection[] {
  const year = fyPeriod(fy);
  const tax = taxFigures(year);
  const invoices = invoiceFigures(fy);
  const expenses = expensesBetween(lists.exps, year.start, year.end);
  const trips = drivenBetween(year);
  const vehicle = vehicleDeduction(expenses, trips);
  // All expenses, vehicle costs included. For the net position those costs are taken out again,
  // because the vehicle deduction stands in for them there.
  const spent = expenseSums(expenses).paid;
  return [
    {
      title: 'INCOME SUMMARY',
      blocks: [
        {
          rows: [
            ['Total Invoiced', dollars(invoices.invoiced)],
            ['Received (paid)', dollars(invoices.received), GREEN],
            owing('Outstanding', invoices.outstanding, AMBER, GREEN),
            ['Number of invoices', String(invoices.count)],
          ],
        },
      ],
    },
    ...(BIZ.gstRegistered ? [gstSummary(tax), quarterlyBas(fy)] : []),
    {
      title: 'EXPENSES BY GROUP',
      blocks: [
        { rows: [['Total Expenses', dollars(spent), RED]] },
        ...(BIZ.gstRegistered
          ? [{ rows: [['GST Credits (1B)', dollars(tax.credits), GREEN] as const] }]
          : []),
        ...groupTotals(expenses).map(([group, total]) => ({
          rows: [[`  ${group}`, dollars(total)] as const],
        })),
      ],
    },
    vehicleAndTravel(vehicle),
    ...(trips.length ? [logbookNote(trips, vehicle)] : []),
    netPosition(invoices.received, spent - vehicle.costs.paid, vehicle),
  ];
}

function gstSummary({ sales, gst, credits, net }: TaxFigures): ReportSection {
  // This picks only the wording; the amounts arrive finished from `taxFigures`.
  const basis =
    acctMethod() === 'accruals'
      ? 'Accruals basis (GST on invoices issued)'
      : 'Cash basis (GST on payments received)';
  return {
    title: 'GST SUMMARY',
    blocks: [
      {
        notes: [basis],
        rows: [
          ['Gross Income (inc GST)', dollars(sales)],
          ['Income ex-GST', dollars(sales - gst), GREEN],
          ['GST Collected (1A)', dollars(gst), DARK_GOLD],
          ['GST Credits from Expenses (1B)', dollars(credits), GREEN],
          owing('Net GST Payable', net, RED, DARK_GOLD),
        ],
      },
    ],
  };
}

/**
 * One block for each quarter, with the same kinds of figures as the yearly summary. The indented
 * labels set the rows off from the quarter's heading.
 */
function quarterlyBas(fy: number): ReportSection {
  return {
    title: 'QUARTERLY BAS',
    blocks: quarterFigures(fy).map(({ label, months, sales, gst, credits, net }) => ({
      heading: `${label} ${months.join('–')}`,
      rows: [
        ['  Total Sales (G1)', dollars(sales)],
        ['  GST Collected (1A)', dollars(gst), DARK_GOLD],
        ['  GST Credits (1B)', dollars(credits), GREEN],
        owing('  Net GST Payable', net, RED, GREEN),
      ],
    })),
  };
}

/** By name: the report group of each expense and what it came to. */
function groupTotals(expenses: readonly Expense[]): [group: string, total: number][] {
  // Unlike the expense summary, this keeps all vehicle costs together in one group. A group starts
  // from 0 when first met, and amounts pass through `toNumber` because they may be stored as text.
  const groups = new Map<string, number>();
  for (const { category, amount } of expenses) {
    const group = expGroup(category);
    groups.set(group, (groups.get(group) ?? 0) + toNumber(amount));
  }
  return [...groups].sort(([a], [b]) => byText(a, b));
}

/**
 * Only formats: both methods and the better of them were worked out by `vehicleDeduction`. Total
 * KM is rounded after adding, so 10.4 and 10.4 show as 10 and 10 with a total of 21.
 */
function vehicleAndTravel(vehicle: VehicleDeduction): ReportSection {
  const { workKm, personalKm, workUse, costs, centsPerKm, logbook, best } = vehicle;
  return {
    title: 'VEHICLE & TRAVEL',
    blocks: [
      {
        rows: [
          ['Work KM', inKm(workKm)],
          ['Personal KM', inKm(personalKm)],
          ['Total KM', inKm(workKm + personalKm)],
          ['Work use %', `${workUse}%`],
          ['Vehicle Expenses', dollars(costs.paid)],
          ['Cents per km deduction (max 5,000km)', dollars(centsPerKm)],
          [`Logbook deduction (exp × ${workUse}%)`, dollars(logbook)],
          ['Best method deduction', dollars(best), GREEN],
        ],
      },
    ],
  };
}

/**
 * Of the trips only their number is used; the distance is the work share already summed in the
 * vehicle figures.
 */
function logbookNote({ length }: readonly Trip[], { workKm }: VehicleDeduction): ReportSection {
  const notes = [
    `Travel logbook: ${counted(length, 'trip')} recorded, ${Math.round(workKm)} work km.`,
    'Full per-trip ATO logbook is available as a separate Travel Logbook PDF (Income screen, Tax Time).',
  ];
  return { blocks: [{ notes }] };
}

/**
 * `otherExpenses` must come without vehicle costs, or they would count twice. With 50,000
 * received, 10,000 spent of which 4,000 on vehicles, and a best deduction of 3,000, the result is
 * 50,000 − 6,000 − 3,000 = 41,000.
 */
function netPosition(
  received: number,
  otherExpenses: number,
  { best, bestMethod }: VehicleDeduction,
): ReportSection {
  const net = received - otherExpenses - best;
  return {
    title: 'NET POSITION',
    blocks: [
      {
        rows: [
          ['Income Received', dollars(received)],
          ['Less Non-Vehicle Expenses', `(${dollars(otherExpenses)})`, RED],
          [`Less Vehicle Deduction (${bestMethod})`, `(${dollars(best)})`, RED],
          ['Net Income (est.)', dollars(net), net >= 0 ? GREEN : RED],
        ],
      },
    ],
  };
}

/**
 * The first colour is for an amount above zero. Zero and a negative amount, where credits exceed
 * the GST collected, both get the second; the amount itself is shown unchanged.
 */
function owing(label: string, amount: number, above: Colour, otherwise: Colour): ReportRow {
  return [label, dollars(amount), amount > 0 ? above : otherwise];
}

function inKm(distance: number): string {
  return `${Math.round(distance)} km`;
}
