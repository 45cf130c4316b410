/** The Income tab: the money side of one financial year, worked out anew whenever it's drawn. */
import { todayStr } from '#core/days';
import { fyLabel } from '#core/financial-years';
import { inDollars } from '#core/money';
import { BIZ } from '#data/business';
import { figureTiles } from '#ui/figures';
import { control, element, html, paint, type TemplateResult } from '#ui/paint';
import { chosenYear } from '#ui/year-select';
import { monthBars, taxCard, weekBars, weekCard } from './income-cards';
import { taxTimeMenu } from './tax-time';
import { invoiceFigures, invoiceYears, YEAR_SELECT } from './year-figures';

/**
 * The keys are the labels on show, in this order, and the values are numbers of weeks.
 */
const WEEKS = { '4 wks': 4, '8 wks': 8, '12 wks': 12, Year: 52 };

/**
 * Lays out the frame only: the year select has no options yet and the panels are empty.
 * renderIncome fills them by id, so an id changed here must be changed there as well. Both selects
 * call renderIncome again on a change.
 */
export function incomeTab(): TemplateResult {
  // Twelve weeks is preselected, the same number that renderIncome falls back on.
  const weeks = Object.entries(WEEKS).map(
    ([label, count]) => html`<option value=${count} ?selected=${count === 12}>${label}</option>`,
  );
  return html`<div class="section-head">
      <div class="income-title">
        <h1>Financials</h1>
        <p class="soft" id="fin-label"></p>
      </div>
      <select id=${YEAR_SELECT} aria-label="Financial year" @change=${renderIncome}></select>
      ${taxTimeMenu()}
    </div>
    <div id="fin-figures"></div>
    <div class="income-cards">
      <div>
        <section class="panel" id="fin-this-week"></section>
        <section class="panel" id="fin-tax"></section>
      </div>
      <div>
        <section class="panel">
          <div class="section-head"><h2>Monthly</h2></div>
          <div id="fin-months"></div>
        </section>
        <section class="panel">
          <div class="section-head">
            <h2>Weekly</h2>
            <select id="fin-weeks" aria-label="Weeks to show" @change=${renderIncome}>
              ${weeks}
            </select>
          </div>
          <div id="fin-weekly"></div>
        </section>
      </div>
    </div>
    <p class="notice">
      <b>Estimating tool only.</b> Figures shown are based on data entered into this app and are
      provided for organisational purposes only. Kestravon is not a registered tax agent or
      accounting software. Always consult a registered tax agent or accountant for your tax
      obligations, BAS lodgements, and financial advice.
    </p>`;
}

export function renderIncome(): void {
  // The year select has to be filled and read first, since the label, the tiles, the tax card and
  // the months all depend on the year it answers.
  const fy = fyOptions(YEAR_SELECT);
  const today = todayStr();
  paint('fin-label', `${fyLabel(fy)} (1 Jul ${fy} - 30 Jun ${fy + 1})`);
  // These need not add up. On a cash basis, received is the money that came in during the year,
  // while invoiced is the full total of the invoices counted: an invoice of $2,200 paid half in
  // June and half in July adds $1,100 to each year's received.
  const { received, outstanding, invoiced, count } = invoiceFigures(fy);
  paint(
    'fin-figures',
    figureTiles([
      { label: 'Received', value: inDollars(received) },
      { label: 'Outstanding', value: inDollars(outstanding), hue: 'orange' },
      { label: 'Total Invoiced', value: inDollars(invoiced) },
      { label: 'Invoices', value: String(count) },
    ]),
  );
  paint('fin-this-week', weekCard(today));
  // Hiding comes before the check because the panel is left unpainted without GST registration;
  // whatever an earlier drawing put there would otherwise stay in view.
  element('fin-tax').hidden = !BIZ.gstRegistered;
  if (BIZ.gstRegistered) paint('fin-tax', taxCard(fy, today));
  paint('fin-months', monthBars(fy, today));
  // A select without a usable number gives NaN, which the fallback turns into 12 weeks. This
  // week's card and the weekly bars follow today and not the chosen year.
  paint('fin-weekly', weekBars(Number.parseInt(control('fin-weeks').value, 10) || 12, today));
}

/** Offers the years of the invoices and answers the one that is chosen. */
function fyOptions(selectId: string): number {
  return chosenYear(selectId, invoiceYears());
}
