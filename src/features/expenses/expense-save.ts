/** Saves and deletes the expense that is open in the form. */
import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { changedFields, editedRecord, freshId } from '#core/records';
import type { Expense } from '#core/types';
import { logChanges } from '#data/change-log';
import { lists } from '#data/lists';
import { find, put, remove } from '#data/records';
import { tellDearerInvoice, worthOf } from '#features/documents/cheaper-work';
import { subbieAutoCapture } from '#features/subbies/subbie-picker';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { type BilledTo, readBillOn } from './bill-on-form';
import { _expApplyBill } from './billing-on';
import {
  type Charge,
  chargesFor,
  renewDrafts,
  takeLineAlong,
  tellCharged,
} from './charged-customers';
import { expenseDraft } from './expense-draft';
import { expenseFields, expenseTexts } from './expense-form';
import { seriesDayOf, type SeriesFrequency, startSeries } from './recurring-expenses';
import { openRecurDelSheet } from './recurring-sheet';

const LOGGED = ['amount', 'category', 'gst', 'note', 'paidTo', 'date'];

export function saveExp(): void {
  const texts = expenseTexts();
  if (!texts.date || !texts.amount) {
    toast('Date and amount required');
    flashField(texts.date ? 'e-amount' : 'e-date');
    return;
  }
  const billOn = readBillOn();
  if (billOn === null) {
    toast('Pick a job, quote or invoice to bill this on to');
    flashField('e-bill-btn');
    return;
  }
  if (texts.category === 'Subcontractors') {
    const { paidTo, subTaxNo, subAddr } = texts;
    guarded('keep the subcontractor', () => subbieAutoCapture(paidTo, subTaxNo, subAddr));
  }

  const stored = find('exps', expenseDraft.opened?.id) ?? expenseDraft.opened;
  const record = formRecord(expenseFields(texts), billOn);
  const repeats = control('e-recur').checked && !stored?.seriesId;
  const frequency = control('e-freq').value;
  const isSeries = repeats && frequency !== 'yearly';
  const worth = worthOf(jobOf(record));
  let message = 'Expense logged';
  if (isSeries) {
    const count = startSeries(logChanges(stored, record, LOGGED), frequency as SeriesFrequency);
    message = `Recurring set up${count > 1 ? ` (${count} entries to date)` : ''}`;
  } else {
    put(
      'exps',
      logChanges(stored, { ...record, ...seriesFields(record, stored, repeats) }, LOGGED),
    );
  }
  const saved = find('exps', record.id)!;
  const isMoved = stored && stored.billedTo?.id !== saved.billedTo?.id;
  const stillCharged = isMoved ? takeLineAlong(saved) : [];
  // First, or the message would miss on a draft what that is about to bill.
  if (stored) renewDrafts(saved, stored);
  // Whoever has the line again has it as the expense says by now.
  const where = _expApplyBill(saved, isMoved ? null : stored);
  finish(where && !isSeries ? `${message} — ${where}` : message, stillCharged);
  tellDearerInvoice(jobOf(saved), worth);
}

function jobOf({ billedTo }: Expense): string | null | undefined {
  return billedTo?.kind === 'doc' ? find('docs', billedTo.id)?.jobId : billedTo?.id;
}

/** What the form changed, on the expense as it's stored by now: its receipt may have arrived. */
function formRecord(fields: Partial<Expense>, billOn: BilledTo | undefined): Expense {
  const { opened, shown, _pendingReceiptId, _pendingReceiptUrl } = expenseDraft;
  if (opened) {
    const edited = editedRecord(lists.exps, opened, shown, fields);
    const billedTo = editedBillOn(shown.billedTo, billOn, edited.billedTo);
    // What a crew member paid has been dealt with now.
    return { ...edited, billedTo, ...(edited._crewNew && { _crewNew: false }) };
  }
  return {
    id: freshId('e_'),
    ...fields,
    receiptUrl: _pendingReceiptUrl,
    receiptPending: _pendingReceiptUrl ? null : _pendingReceiptId,
    billedTo: billOn && { ...billOn, at: todayStr() },
  };
}

/** Somebody else may have moved the expense or set its markup while the form was open. */
function editedBillOn(
  opened: BilledTo | undefined,
  now: BilledTo | undefined,
  stored: BilledTo | undefined,
): BilledTo | undefined {
  if (!now) return opened ? undefined : stored;
  const changes = changedFields(opened ?? {}, now);
  if (!Object.keys(changes).length) return stored;
  return { ...(stored ?? now), ...changes, ...(changes.id && { kind: now.kind }), at: todayStr() };
}

/** An entry of a series stays the one for its day when its date is corrected. */
function seriesFields(
  { date }: Expense,
  stored: Expense | null,
  isYearly: boolean,
): Partial<Expense> {
  if (!stored?.seriesId) {
    return isYearly
      ? { recurring: true, recurFreq: 'yearly' }
      : { recurring: undefined, recurFreq: undefined };
  }
  return date === stored.date ? {} : { seriesDay: seriesDayOf(stored) };
}

function finish(message: string, stillCharged: readonly Charge[]): void {
  closeScreen('m-exp');
  tellCharged(message, stillCharged);
}

export async function delExp(): Promise<void> {
  const expense = find('exps', expenseDraft.opened?.id);
  if (!expense) return;
  if (expense.seriesId) openRecurDelSheet(expense);
  else if (await ask('Delete this expense?', { yes: 'Delete', danger: true })) {
    remove('exps', expense.id);
    finish('', chargesFor(expense.id));
  }
}
