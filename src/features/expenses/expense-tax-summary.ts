/** The year at tax time: where the money went, and what the driving is worth. */
import { expenseSums } from '#core/expense-figures';
import { expGroup } from '#core/expense-groups';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Expense } from '#core/types';
import { barRows } from '#ui/figures';
import { html, nothing, paint, type Paintable, type TemplateResult } from '#ui/paint';
import { chargedFor, isCharged } from './billing-on';
import type { VehicleDeduction } from './vehicle-deduction';

/**
 * The look is a CSS class for the whole row; a row without one gets an empty class.
 */
type Row = readonly [label: string, value: string, look?: string];

/**
 * Paints the four cards in one go from figures the caller has already limited to a year. Both
 * arguments have to cover the same year, or the cards would contradict each other.
 */
export function renderExpSum(expenses: readonly Expense[], driving: VehicleDeduction): void {
  paint(
    'exp-summary',
    html`<section class="panel">${groupCard(expenses)}</section>
      <section class="panel">${kmCard(driving)}</section>
      <section class="panel">${vehicleCard(driving)}</section>
      <section class="panel">${methodCard(driving)}</section>`,
  );
}

function rows(entries: readonly Row[]): TemplateResult {
  return html`<dl class="totals">
    ${entries.map(
      ([label, value, look = '']) =>
        html`<div class=${look}>
          <dt>${label}</dt>
          <dd>${value}</dd>
        </div>`,
    )}
  </dl>`;
}

function groupCard(expenses: readonly Expense[]): TemplateResult {
  const groups = new Map<string, { total: number; count: number }>();
  for (const { category, amount } of expenses) {
    const name = expGroup(category);
    // toNumber is needed because amounts may be stored as text, as the form does, and adding those
    // would join them. '12.50' and '7.50' in one group give a total of 20 and a count of 2.
    const { total, count } = groups.get(name) ?? { total: 0, count: 0 };
    groups.set(name, { total: total + toNumber(amount), count: count + 1 });
  }
  // The spread makes an array that can be sorted, largest total first. Groups with equal totals
  // stay in the order in which they first turned up.
  const bars = [...groups]
    .sort(([, a], [, b]) => b.total - a.total)
    .map(([name, { total, count }]) => ({
      label: `${name} (${count})`,
      amount: total,
      value: dollars(total),
      hue: 'blue',
    }));
  return html`<h2>By Group</h2>
    ${bars.length ? barRows(bars) : html`<p class="soft">No expenses this FY</p>`}
    ${billedOn(expenses)}
    ${rows([['Total GST Credits', dollars(expenseSums(expenses).gstCredits)]])}`;
}

/** The expenses themselves stay in their groups and in the GST credits. */
function billedOn(expenses: readonly Expense[]): Paintable {
  const billed = expenses.filter(isCharged);
  if (!billed.length) return nothing;
  const charged = billed.reduce((sum, expense) => sum + chargedFor(expense), 0);
  // Summed over the billed expenses only, so that the margin sets the charge against the cost of
  // the same purchases. With 110 paid and 121 charged, the margin is 11.
  const { paid } = expenseSums(billed);
  return rows([
    [`Billed on to clients (${billed.length})`, dollars(charged)],
    ['— you paid', dollars(paid)],
    ['— margin recovered', dollars(charged - paid)],
  ]);
}

/**
 * Each row is rounded by itself, so the total can differ from the sum of the two rows above it:
 * 10.4 and 10.4 km show as 10 and 10, with a total of 21.
 */
function kmCard({ workKm, personalKm, workUse, centsPerKm }: VehicleDeduction): TemplateResult {
  return html`<h2>KM Summary</h2>
    ${rows([
      ['Work KM', wholeKm(workKm)],
      ['Personal KM', wholeKm(personalKm)],
      ['Total KM (all trips)', wholeKm(workKm + personalKm)],
      ['Work use %', `${workUse}%`],
      ['ATO Rate', '88c/km (2024-25)'],
      ['KM Deduction (work only)', dollars(centsPerKm)],
    ])}`;
}

function wholeKm(km: number): string {
  return `${Math.round(km)} km`;
}

/**
 * The rows list single expenses, but the totals come ready-made in costs instead of being added up
 * here. An expense without a note shows its category alone, and the GST row appears only for
 * credits above zero.
 */
function vehicleCard({ expenses, costs }: VehicleDeduction): TemplateResult {
  const entries = expenses.map(({ category = '', note, amount }): Row => {
    return [note ? `${category} – ${note}` : category, dollars(amount)];
  });
  return html`<h2>Vehicle Expenses</h2>
    ${entries.length ? rows(entries) : html`<p class="soft">No vehicle expenses logged yet</p>`}
    ${rows([
      ['Total Vehicle Expenses', dollars(costs.paid), 'total'],
      ...(costs.gstCredits > 0 ? [['GST Credits', dollars(costs.gstCredits)] as const] : []),
    ])}`;
}

function methodCard(driving: VehicleDeduction): TemplateResult {
  const { centsPerKm, logbook, workUse, bestMethod, best } = driving;
  // The names passed in below have to match the wording of bestMethod exactly. If one is reworded
  // on one side only, its row is no longer highlighted, though the last row still names the best
  // method.
  const look = (method: string) => (method === bestMethod ? 'best' : '');
  return html`<h2>Deduction Methods</h2>
    ${rows([
      ['Cents per km (max 5,000km)', dollars(centsPerKm), look('Cents per km')],
      [`Logbook (vehicle exp × ${workUse}%)`, dollars(logbook), look('Logbook')],
      [`Best method: ${bestMethod}`, dollars(best), 'total'],
    ])}
    <p class="soft">Consult your accountant to confirm the best method for your situation.</p>`;
}
