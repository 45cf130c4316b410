/** Opens the expense form and reads it. */
import { _localDay, todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { hasGst } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import type { Expense } from '#core/types';
import { find } from '#data/records';
import { supervisorFeatureDenied } from '#data/roles';
import { setupSubbiePicker } from '#features/subbies/subbie-picker';
import { fillTexts, readTexts } from '#ui/form-texts';
import { control, element, focusField, paint } from '#ui/paint';
import { openScreen } from '#ui/screens';
import { type BilledTo, readBillOn, showBillOn } from './bill-on-form';
import { usuallyHoldsGst } from './expense-categories';
import { expenseDraft } from './expense-draft';
import { _setReceiptBadge } from './receipt-badge';

const TEXTS = {
  date: 'e-date',
  amount: 'e-amount',
  category: 'e-cat',
  gst: 'e-gst',
  note: 'e-note',
  paidTo: 'e-paidto',
  subTaxNo: 'e-subtax',
  subAddr: 'e-subaddr',
} as const;

export type ExpenseTexts = Record<keyof typeof TEXTS, string>;

/** Whatever is saved on such a device would never leave it. */
export function expensesDenied(): boolean {
  return supervisorFeatureDenied('Expenses and kilometres');
}

/** Opens an empty form, or one that somebody or something has begun to fill in. */
export function newExp(begun: Partial<Expense> = {}): void {
  if (expensesDenied()) return;
  openForm('New Expense', { date: todayStr(), category: 'Fuel', gst: '10', ...begun }, null);
}

export function editExp(expenseId: string): void {
  const expense = find('exps', expenseId);
  if (!expense || expensesDenied()) return;
  openForm('Edit Expense', expense, expense);
}

/** Opens a new expense that is billed on to a job or document. */
export function addExpenseFor(kind: BilledTo['kind'], id: string): void {
  if (expensesDenied()) return;
  newExp({ billedTo: { kind, id } });
  focusField(TEXTS.amount);
}

function openForm(title: string, shown: Partial<Expense>, opened: Expense | null): void {
  Object.assign(expenseDraft, { opened, _pendingReceiptId: null, _pendingReceiptUrl: null });
  paint('e-title', title);
  element('e-del').hidden = !opened;
  offerCategory(shown.category);
  fillTexts(TEXTS, {
    ...shown,
    date: _localDay(shown.date),
    gst: hasGst(shown) ? '10' : '0',
  });
  control('e-recur').checked = false;
  toggleExpRecur();
  element('e-recur-block').hidden = Boolean(opened?.seriesId);
  showBillOn(shown.billedTo);
  togSubFields();
  _setReceiptBadge();
  expenseDraft.shown = { ...expenseFields(expenseTexts()), billedTo: readBillOn() ?? undefined };
  openScreen('m-exp');
}

/** An older record, or one from a crew phone, may hold a category that the form doesn't offer. */
function offerCategory(category = ''): void {
  const select = element<HTMLSelectElement>(TEXTS.category);
  select.querySelector(':scope > option')?.remove();
  const isOffered = Array.from(select.options).some(({ value }) => value === category);
  if (!isOffered) select.append(new Option(category || 'No category', category));
}

export function expenseTexts(): ExpenseTexts {
  return readTexts(TEXTS);
}

/** What the form says, as a record holds it; undefined takes a field away. */
export function expenseFields(texts: ExpenseTexts): Partial<Expense> {
  const { date, amount, category, gst, note, paidTo, subTaxNo, subAddr } = texts;
  const isSubcontractor = category === 'Subcontractors';
  return {
    date,
    amount: toCents(toNumber(amount)).toFixed(2),
    category,
    gst,
    note,
    // Of other expenses it's the shop, which only a crew phone tells.
    ...(isSubcontractor && paidTo && { paidTo }),
    subTaxNo: isSubcontractor ? subTaxNo : undefined,
    subAddr: isSubcontractor ? subAddr : undefined,
  };
}

export function onCategory(): void {
  autoGst();
  togSubFields();
}

function autoGst(): void {
  if (usuallyHoldsGst(control(TEXTS.category).value)) control(TEXTS.gst).value = '10';
}

function togSubFields(): void {
  guarded('subcontractor suggestions', setupSubbiePicker);
  element('e-sub-fields').hidden = control(TEXTS.category).value !== 'Subcontractors';
}

export function toggleExpRecur(): void {
  element('e-recur-options').hidden = !control('e-recur').checked;
}
