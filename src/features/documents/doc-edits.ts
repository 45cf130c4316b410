/** What the person changed in the document form, on the document as it is stored by now. */
import { docTotal, isSettled } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { editedList, editedRecord } from '#core/records';
import type { Doc, LineItem } from '#core/types';
import { lists } from '#data/lists';
import { _who } from './doc-record';
import { dueDateFor } from './doc-start';

/** `opened` is the document as the form showed it first, `stored` as it is by now. */
export function editedDoc(opened: Doc, stored: Doc, fields: Partial<Doc>): Doc {
  const doc = editedRecord(lists.docs, opened, opened, fields);
  doc.items = editedLines(opened.items, fields.items, stored.items);
  doc.photos = editedList(
    stored.photos ?? [],
    opened.photos ?? [],
    fields.photos ?? [],
    ({ id }) => id,
  );
  doc.date ||= stored.date;
  doc.dueDate ||= dueDateFor(doc.date ?? '');
  if (doc.type === 'quote') {
    // The statuses of an invoice say nothing about a quote, and the other way round.
    if (opened.type === 'invoice') doc.status = 'draft';
    return doc;
  }
  if (doc.status === 'approved') doc.status = 'draft';
  const isPaidMeanwhile = stored.status === 'paid' && opened.status !== 'paid';
  if (isPaidMeanwhile) doc.status = 'paid';
  if (isPaidMeanwhile || toNumber(stored.amountPaid) !== toNumber(opened.amountPaid)) {
    // A payment that came in while the form was open stands.
    doc.amountPaid = stored.amountPaid;
  }
  return doc;
}

/**
 * The lines in the form's order. What the person left alone follows the stored line, and lines that
 * reached the document since the form opened join at the end.
 */
function editedLines(
  opened: LineItem[] = [],
  form: LineItem[] = [],
  stored: LineItem[] = [],
): LineItem[] {
  const before = linesByName(opened);
  const now = linesByName(stored);
  const kept = [...linesByName(form)].flatMap(([name, line]) => {
    const isUntouched = JSON.stringify(line) === JSON.stringify(before.get(name));
    return (isUntouched ? now.get(name) : line) ?? [];
  });
  const arrived = [...now].filter(([name]) => !before.has(name)).map(([, line]) => line);
  return [...kept, ...arrived];
}

/** Lines have no id: those that share a name are told apart by their order. */
function linesByName(lines: readonly LineItem[]): Map<string, LineItem> {
  const named = new Map<string, LineItem>();
  for (const line of lines) {
    const { fromExpense, _crew, desc } = line;
    let name = String(fromExpense || _crew || desc || '')
      .trim()
      .toLowerCase();
    while (named.has(name)) name += '+';
    named.set(name, line);
  }
  return named;
}

/**
 * Keeps an invoice's status in line with its money: paid exactly when the money covers the total.
 * Answers what is missing on an invoice that was set to Paid by hand: the caller records it as
 * the payment that it is, and that makes the invoice paid.
 */
export function matchMoney(doc: Doc, before: Doc | null): number {
  if (doc.type === 'quote') doc.amountPaid = 0;
  else matchStatus(doc, before);
  takeBackPayments(doc, before);

  if (doc.status !== 'paid' || before?.status === 'paid') return 0;
  const missing = toCents(docTotal(doc) - toNumber(doc.amountPaid));
  if (missing > 0) {
    doc.status = before?.status ?? 'draft';
    return missing;
  }
  Object.assign(doc, { paidAt: new Date().toISOString(), paidBy: _who() });
  return 0;
}

/** While an edit leaves the money as good as it was, the status is the person's choice. */
function matchStatus(invoice: Doc, before: Doc | null): void {
  const covered = isCovered(invoice);
  if (covered === (before !== null && isCovered(before))) return;
  if (covered) invoice.status = 'paid';
  // Work added to a paid invoice makes it owe again.
  else if (before?.status === 'paid' && invoice.status === 'paid') invoice.status = 'sent';
}

function isCovered(invoice: Doc): boolean {
  const paid = toNumber(invoice.amountPaid);
  return paid > 0 && isSettled(paid, docTotal(invoice));
}

/**
 * Listed payments are never changed. Money that hasn't come in after all leaves the books by an
 * entry of its own, as on a bank statement: paying again then doesn't count twice.
 */
function takeBackPayments(doc: Doc, before: Doc | null): void {
  const paid = toNumber(doc.amountPaid);
  if (paid >= toNumber(before?.amountPaid)) return;
  const { payments = [] } = doc;
  const listed = payments.reduce((sum, { amount }) => sum + toNumber(amount), 0);
  const excess = toCents(listed - paid);
  if (excess <= 0) return;
  const date = new Date().toISOString();
  doc.payments = [...payments, { amount: -excess, date, method: 'other' }];
}
