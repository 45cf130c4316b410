/** The Expenses tab: what one financial year cost, what was driven in it, and both at tax time. */
import { expensesBetween, expenseSums } from '#core/expense-figures';
import { _localDay } from '#core/days';
import { fyLabel, fyPeriod, yearsOf } from '#core/financial-years';
import { guarded } from '#core/guard';
import { _inPeriod, inDollars } from '#core/money';
import { lists } from '#data/lists';
import { openAddresses } from '#features/places/addresses-screen';
import { exportExpenseSummary } from '#features/reports/expense-summary';
import { reconcileAllDaysOdo } from '#features/travel/odometer-days';
import { newKm } from '#features/travel/trip-form';
import { renderKmList } from '#features/travel/trip-list';
import { drivenBetween } from '#features/travel/trips';
import { figureTiles } from '#ui/figures';
import { ICO } from '#ui/icons';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { chosenYear } from '#ui/year-select';
import { newExp } from './expense-form';
import { expenseFormScreen } from './expense-form-screen';
import { renderExpList } from './expense-list';
import { renderExpSum } from './expense-tax-summary';
import { openMyReceipts, receiptGalleryScreen } from './receipt-gallery';
import { openPhotoScan, receiptScanScreen } from './receipt-scan';
import { catchUpRecurExp } from './recurring-expenses';
import { recurDelSheet } from './recurring-sheet';
import { vehicleDeduction } from './vehicle-deduction';

/**
 * The keys are part of element ids: 'km' belongs to the chip et-km and the panel ep-km. renderExp
 * looks up both for each key, so a new entry here also needs its ep- block in expensesTab. The
 * chips appear in the order written here.
 */
const PANELS = { exp: 'Expenses', km: 'KM Log', sum: 'Summary' } as const;

type Panel = keyof typeof PANELS;

/**
 * Kept outside the page, so a repaint or a change of year stays on the panel that was open.
 */
let expTab: Panel = 'exp';

/**
 * These screens have to be in the page before an expense is opened, because openForm finds its
 * controls by id.
 */
export function expenseScreens(): TemplateResult {
  return html`${expenseFormScreen()} ${recurDelSheet()} ${receiptScanScreen()}
  ${receiptGalleryScreen()}`;
}

/**
 * Builds only the frame, with empty places for the year options, figures and lists; renderExp
 * fills them and has to run once the frame is in the page.
 */
export function expensesTab(): TemplateResult {
  // The handler is passed the click event. That is why newExp is wrapped in an arrow function
  // below: handed over directly, it would take the event for the fields to begin with.
  const button = (text: TemplateResult | string, press: () => void, look = '') =>
    html`<button type="button" class="btn small ${look}" @click=${press}>${text}</button>`;
  return html`<div class="section-head">
      <div class="expenses-title">
        <h1>Expenses &amp; KM</h1>
        <p class="soft" id="exp-label"></p>
      </div>
      <select id="exp-fy" aria-label="Financial year" @change=${renderExp}></select>
    </div>
    <div id="exp-figures"></div>
    <div class="chips" role="group" aria-label="Show">
      ${Object.entries(PANELS).map(
        ([panel, label]) =>
          html`<button
            type="button"
            class="chip"
            id="et-${panel}"
            @click=${() => etab(panel as Panel)}
          >
            ${label}
          </button>`,
      )}
    </div>
    <div id="ep-exp">
      <div class="section-head">
        <h2 id="exp-count"></h2>
        ${button(html`${ICO.receipt}Receipts`, openMyReceipts)}
        ${button(html`${ICO.camera}Scan`, openPhotoScan)}
        ${button('+ Expense', () => newExp(), 'gold')}
      </div>
      <div id="exp-list"></div>
    </div>
    <div id="ep-km">
      <div class="section-head">
        <h2>Trips</h2>
        ${button('Addresses', openAddresses)} ${button('+ Trip', newKm, 'gold')}
      </div>
      <div id="km-list"></div>
    </div>
    <div id="ep-sum">
      <button type="button" class="btn" @click=${() => exportExpenseSummary()}>
        ${ICO.doc}Export Expense Summary (PDF)
      </button>
      <div id="exp-summary"></div>
    </div>`;
}

/** Paints the tab; first the records get what has come due since. */
export function renderExp(): void {
  // Both updates come before the lists are read, so that what they add or change is already in the
  // year options, the figures and the open panel of this same paint.
  guarded('odometer days', reconcileAllDaysOdo);
  guarded('recurring expenses', catchUpRecurExp);

  const fy = expFyOptions();
  const { start, end } = fyPeriod(fy);
  // What is dated ahead is listed, or it would look lost, but doesn't count yet.
  const isOfYear = ({ date }: { date?: string }) => _inPeriod(_localDay(date), start, end);
  const expenses = expensesBetween(lists.exps, start, end);
  // Vehicle costs are taken from the same expenses as the totals, and the trips from the same
  // period. The Summary panel gets this very object, so its deduction agrees with the tile above.
  const driving = vehicleDeduction(expenses, drivenBetween({ start, end }));
  const { paid, gstCredits } = expenseSums(expenses);
  paint('exp-label', fyLabel(fy));
  paint(
    'exp-figures',
    figureTiles([
      { label: 'Expenses', value: inDollars(paid) },
      { label: 'GST Credits', value: inDollars(gstCredits) },
      { label: 'Work KM', value: `${Math.round(driving.workKm)}km` },
      { label: 'KM Deduction', value: inDollars(driving.centsPerKm) },
    ]),
  );

  // Visibility, the active class and aria-pressed are set from one comparison, so the chip and its
  // panel can't disagree.
  for (const panel of Object.keys(PANELS)) {
    const isOpen = panel === expTab;
    element(`ep-${panel}`).hidden = !isOpen;
    element(`et-${panel}`).classList.toggle('active', isOpen);
    element(`et-${panel}`).setAttribute('aria-pressed', String(isOpen));
  }
  // Only the open panel is filled; the others keep what they had until etab opens them and paints
  // again. The two lists filter by isOfYear to include entries dated ahead, while the summary gets
  // the expenses that already count.
  if (expTab === 'exp') renderExpList(lists.exps.filter(isOfYear));
  else if (expTab === 'km') renderKmList(lists.kms.filter(isOfYear));
  else renderExpSum(expenses, driving);
}

/** Offers the years that have any expense or trip, and answers the chosen one. */
function expFyOptions(): number {
  const days = [...lists.exps, ...lists.kms].map(({ date }) => date);
  return chosenYear('exp-fy', yearsOf(days));
}

function etab(panel: Panel): void {
  // Has to be set before the repaint, which reads it to choose the panel.
  expTab = panel;
  renderExp();
}
