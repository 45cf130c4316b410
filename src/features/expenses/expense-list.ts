/** The expenses of a financial year, newest first. */
import { _localDay, fmtDate, todayStr } from '#core/days';
import { expGroup } from '#core/expense-groups';
import { gstCredit } from '#core/expense-figures';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { counted } from '#core/text';
import type { Expense } from '#core/types';
import { emptyList } from '#features/account/business-loading';
import { paintCards } from '#ui/long-list';
import { html, nothing, paint, type Paintable, type TemplateResult } from '#ui/paint';
import { chargedFor, isCharged } from './billing-on';
import { editExp } from './expense-form';
import { latestFirst } from './receipt-gallery';
import { openReceipt } from './receipt-viewing';

/**
 * Gets the expenses of the chosen year, those dated ahead included, so the count can be higher
 * than the number behind the tab's totals. toSorted orders a copy and leaves the caller's array as
 * it was.
 */
export function renderExpList(expenses: readonly Expense[]): void {
  paint('exp-count', counted(expenses.length, 'expense'));
  if (expenses.length) paintCards('exp-list', expenses.toSorted(latestFirst), expenseCard);
  else {
    const hint = 'Add what you spend, or scan its receipt: the tax office wants to see both.';
    paint('exp-list', emptyList('receipt', 'No expenses yet', hint));
  }
}

function expenseCard(expense: Expense): TemplateResult {
  const { id, category, amount, note, date, recurring } = expense;
  const credit = gstCredit(expense);
  // Days are compared as text, which works because year, month and day stand in that order:
  // '2026-03-10' comes after '2026-03-02'. An expense dated today isn't ahead.
  const isAhead = _localDay(date) > todayStr();
  return html`<div class="card expense">
    <button type="button" class="card-title" @click=${() => editExp(id)}>
      ${category || 'Expense'}
    </button>
    <span class="card-side">${dollars(amount)}</span>
    ${note ? html`<span class="card-line">${note}</span>` : nothing}
    <span class="card-tags">
      ${isCharged(expense) ? html`<span class="badge green">${billedOn(expense)}</span>` : nothing}
      <span>${isAhead ? 'Counts from ' : ''}${fmtDate(date)}</span>
      <span class="badge">${expGroup(category)}</span>
      ${recurring ? html`<span>🔁 Recurring</span>` : nothing}
      ${credit > 0 ? html`<span>GST: ${dollars(credit)}</span>` : nothing} ${receiptLink(expense)}
    </span>
  </div>`;
}

function billedOn(expense: Expense): string {
  // A markup of zero is left out of the badge, while 15 adds ' +15%'. The amount after it is what
  // the customer is charged, not what was paid.
  const markup = toNumber(expense.billedTo?.markupPct);
  return `✓ Billed on${markup ? ` +${markup}%` : ''} · ${dollars(chargedFor(expense))}`;
}

function receiptLink({ id, receiptUrl, receiptPending }: Expense): Paintable {
  // Either field is enough for a link. The address decides the wording, so a receipt that has one
  // is never shown as still uploading, even if the pending mark is set as well.
  if (!receiptUrl && !receiptPending) return nothing;
  return html`<button type="button" class="link" @click=${() => openReceipt(id)}>
    ${receiptUrl ? '📎 Receipt' : '📎 Receipt uploading…'}
  </button>`;
}
