/** My Receipts: the receipts of a financial year as pictures, with what was spent on them. */
import { expensesBetween, expenseSums } from '#core/expense-figures';
import { _localDay, fmtDate } from '#core/days';
import { fyPeriod, yearsOf } from '#core/financial-years';
import { dollars, hasGst } from '#core/money';
import { byMaking } from '#core/records';
import { byText, counted } from '#core/text';
import type { Expense } from '#core/types';
import { lists } from '#data/lists';
import { cldUrl } from '#features/photos/image-delivery';
import { _pqHydrate } from '#features/photos/photo-queue';
import { ICO } from '#ui/icons';
import { element, html, ifDefined, nothing, paint, repeat, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { openScreen } from '#ui/screens';
import { chosenYear } from '#ui/year-select';
import { expensesDenied } from './expense-form';
import { isOpenable, openReceipt } from './receipt-viewing';

const SCREEN = 'm-receipts';

/**
 * The summary and the gallery start empty: `renderMyReceipts` paints both by their ids, and runs
 * again whenever another year is chosen.
 */
export function receiptGalleryScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: 'My Receipts',
    actions: html`<select
      id="rcpt-fy"
      class="year"
      aria-label="Financial year"
      @change=${renderMyReceipts}
    ></select>`,
    body: html`<p class="soft" id="rcpt-summary" role="status"></p>
      <div id="rcpt-body"></div>`,
  });
}

/**
 * Paints before it opens, so the screen doesn't first show the gallery as it was the last time.
 */
export function openMyReceipts(): void {
  if (expensesDenied()) return;
  renderMyReceipts();
  openScreen(SCREEN);
}

export function renderMyReceipts(): void {
  // A receipt that still waits for its upload counts too. The years on offer come from these
  // expenses alone, not from those without a receipt.
  const withReceipt = lists.exps.filter((expense) => expense.receiptUrl || expense.receiptPending);
  const { start, end } = fyPeriod(
    chosenYear('rcpt-fy', yearsOf(withReceipt.map(({ date }) => date))),
  );
  // `sort` works in place, but on what was taken from the filtered copy, so the order of
  // `lists.exps` stays as it is.
  const shown = expensesBetween(withReceipt, start, end).sort(latestFirst);
  paint('rcpt-summary', summary(shown));
  paint(
    'rcpt-body',
    shown.length
      ? html`<div class="receipts">
          ${repeat(
            shown,
            ({ id }) => id,
            (expense) => tile(expense),
          )}
        </div>`
      : emptyState(
          'receipt',
          'No receipts here',
          'Receipts you attach to an expense show up in this gallery.',
        ),
  );
  // Has to follow the painting, as it is given the painted tiles, in which waiting receipts carry
  // `data-photo` and no address. Nothing waits for it: the gallery can be used meanwhile.
  void _pqHydrate(element('rcpt-body'));
}

/**
 * Both comparisons take `b` before `a`, which turns them round: the latest day comes first, and of
 * one day the expense made last.
 */
export function latestFirst(a: Expense, b: Expense): number {
  return byText(_localDay(b.date), _localDay(a.date)) || byMaking(b, a);
}

/**
 * The sums cover just the expenses passed in, those with a receipt in the chosen year, so they can
 * be lower than all that was spent.
 */
function summary(expenses: readonly Expense[]): string {
  const count = expenses.length;
  if (!count) return 'No receipts in this financial year.';
  const { paid, gstCredits } = expenseSums(expenses);
  const receipts = counted(count, 'receipt');
  return `${receipts} · ${dollars(paid)} spent · ${dollars(gstCredits)} GST credits`;
}

/**
 * A screen reader says the label in place of the button's contents, so name and amount are
 * repeated in it.
 */
function tile(expense: Expense): TemplateResult {
  const { id, amount, category, date } = expense;
  const name = category || 'Expense';
  return html`<button
    type="button"
    class="receipt"
    aria-label="Receipt: ${name}, ${dollars(amount)}"
    @click=${() => openReceipt(id)}
  >
    ${picture(expense)}
    <b>${dollars(amount)}</b>
    <span>${name}</span>
    <span class="soft">${fmtDate(date)}${hasGst(expense) ? ' · GST' : ''}</span>
  </button>`;
}

/** The icon shows where there is no picture: of a PDF, and of a receipt that waits elsewhere. */
function picture({ receiptUrl, receiptPending }: Expense): TemplateResult {
  // An address that can't be opened becomes empty, and then the image gets no `src`.
  const address = receiptUrl && isOpenable(receiptUrl) ? receiptUrl : '';
  // An empty address passes as a picture on purpose of the waiting receipts: they need the `img`
  // for their `data-photo`. `bill.PDF` is recognised, but an address with something after `.pdf`
  // counts as a picture; if that fails to load, the error handler removes its `src` and the icon
  // remains.
  const isPicture = !/\.pdf$/i.test(address);
  return html`<span class="receipt-picture">
    ${ICO.receipt}
    ${
      isPicture
        ? html`<img
            data-photo=${ifDefined(receiptUrl ? undefined : (receiptPending ?? undefined))}
            src=${ifDefined(cldUrl(address, 'thumb') || undefined)}
            alt=""
            loading="lazy"
            @error=${(event: Event) => (event.target as HTMLElement).removeAttribute('src')}
          />`
        : nothing
    }
    ${receiptUrl ? nothing : html`<span class="photo-note">uploading…</span>`}
  </span>`;
}
