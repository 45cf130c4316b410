/*
 * Follows an expense whose line is already on a customer's job, and often on an invoice made from
 * it, while it's billed to somebody else, to nobody or at another amount. An unsent invoice gives
 * the line up or takes the new price; one that was sent, or holds money for that line alone, keeps
 * it, and the message names who still pays. The tests work on real lists and records; only the
 * message bar is replaced, so that they can read what was said and press its button.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { billedStatus, nextToBill } from '#core/job-account';
import type { Doc, Expense, Job } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { hold } from '#data/lists';
import { change, find } from '#data/records';
import { buildInvoiceFromJob } from '#features/documents/invoice-from-job';
import { storeBuilt } from '#features/documents/store-document';
import { toast, toastAction } from '#ui/message-bar';
import { _expApplyBill } from './billing-on';
import { chargesFor, renewDrafts, takeLineAlong, tellCharged } from './charged-customers';

vi.mock('#ui/message-bar', () => ({ toast: vi.fn(), toastAction: vi.fn() }));

const deck: Job = {
  id: 'deck',
  status: 'done',
  doneAt: '2026-02-02',
  customerName: 'Anna',
  price: 500,
};
const shed: Job = { id: 'shed', status: 'confirmed', customerName: 'Bob' };
const onDeck = { kind: 'job', id: 'deck', markupPct: 20 } as const;
/**
 * Charged at 110 × 1.2 = 132, the sum that the messages below name.
 */
const timber: Expense = { id: 'e1', note: 'Timber', amount: 110, billedTo: onDeck };

// The jobs have to be held before the expense is applied, because its line is written to the job
// found in the list. Every test so begins with the timber on the deck.
beforeEach(() => {
  vi.clearAllMocks();
  hold('jobs', [deck, shed]);
  hold('docs', []);
  _expApplyBill(timber);
});

const linesOf = (id: string) =>
  (find('jobs', id)?.lineItems ?? find('docs', id)?.items ?? []).map(({ desc }) => desc);

/**
 * Takes the line off where it no longer belongs, renews the drafts, writes the line on its new
 * target and then tells who is still charged. Called with nothing, it bills the timber on to
 * nobody.
 */
function billTo(billedTo?: Expense['billedTo'], amount = timber.amount): void {
  const expense = { ...timber, amount, billedTo };
  const stillCharged = takeLineAlong(expense);
  renewDrafts(expense, timber);
  _expApplyBill(expense);
  tellCharged('Saved', stillCharged);
}

/**
 * A message with a button wins over a plain one, even over a later one. After such a message a
 * test has to ask toast itself for its last call.
 */
const told = () => vi.mocked(toastAction).mock.lastCall?.[0] ?? vi.mocked(toast).mock.lastCall?.[0];
/**
 * Runs the callback of the last message with a button, which holds the charges as they were when
 * it was shown.
 */
const pressTakeOff = () => vi.mocked(toastAction).mock.lastCall![2]();

test('a moved expense takes its line along, also from an invoice that nobody has sent', () => {
  const invoice = storeBuilt(buildInvoiceFromJob(find('jobs', 'deck'))!);
  // Paid towards the other work, too: two customers mustn't pay for the timber.
  change('docs', invoice.id, { amountPaid: 100 });
  billTo({ kind: 'job', id: 'shed' });
  expect([linesOf('deck'), linesOf(invoice.id), linesOf('shed')]).toEqual([
    [],
    ['Work completed'],
    ['Timber'],
  ]);
  expect(told()).toBe('Saved');

  // Back again, it's open work: the invoice doesn't bill it any more.
  billTo(onDeck);
  // Taking the line off the invoice also dropped its piece there, so the timber counts as not
  // billed yet, under its line id.
  expect(nextToBill(accountOf(find('jobs', 'deck')!)).map(({ id }) => id)).toEqual(['x_e1']);
  billTo();
  expect([linesOf('deck'), linesOf('shed'), chargesFor('e1')]).toEqual([[], [], []]);
});

test('billed on to the invoice that has its line already, an expense is charged once', () => {
  const { id } = storeBuilt(buildInvoiceFromJob(find('jobs', 'deck'))!);
  // The invoice belongs to the deck's work, so nothing is taken along, and the line is found there
  // by its id and replaced instead of added.
  billTo({ kind: 'doc', id });
  expect(linesOf(id)).toEqual(['Work completed', 'Timber']);
});

test('an unsent invoice for that line alone goes with it', () => {
  // With no price of its own, the job has the timber as its only line to invoice. Taking that off
  // removes the invoice, and the job goes back from invoiced to done.
  change('jobs', 'deck', { price: 0 });
  const { id } = storeBuilt(buildInvoiceFromJob(find('jobs', 'deck'))!);
  change('jobs', 'deck', { status: 'invoiced' });
  billTo({ kind: 'job', id: 'shed' });
  expect([find('docs', id), find('jobs', 'deck')?.status]).toEqual([undefined, 'done']);
});

test('money on an unsent invoice stays there with the only line that it can be for', () => {
  change('jobs', 'deck', { price: 0 });
  const { id } = storeBuilt(buildInvoiceFromJob(find('jobs', 'deck'))!);
  change('docs', id, { amountPaid: 100 });
  for (const work of [{ kind: 'job', id: 'shed' } as const, undefined]) {
    // The draft keeps its 132 although the expense is now 150, as only the drafts of the customer
    // it's billed on to are renewed.
    billTo(work, 150);
    expect(find('docs', id)).toMatchObject({ amountPaid: 100, items: [{ price: 132 }] });
    expect(told()).toBe('Saved. Anna is still charged $132.00');
  }
  // Back on the deck, the draft follows the new amount: 150 × 1.2 = 180.
  billTo(onDeck, 150);
  expect(find('docs', id)?.items).toMatchObject([{ desc: 'Timber', price: 180 }]);
  expect(toast).toHaveBeenLastCalledWith('Saved');
});

test('an unsent invoice that somebody else has put the extra on doesn’t ask for it twice', () => {
  const { id, items = [] } = storeBuilt(buildInvoiceFromJob(find('jobs', 'deck'))!);
  const extra = { id: 'x_e1+132', desc: 'Timber (extra)', qty: '1', price: 48 };
  change('docs', id, { items: [...items, extra] });
  // The new charge of 180 is there already as 132 + 48, so a draft with an extra line is left as
  // it is.
  renewDrafts({ ...timber, amount: 150 }, timber);
  expect(find('docs', id)?.items?.map(({ price }) => Number(price))).toEqual([500, 132, 48]);
});

test('a line that has gone out stays, and its customer is named until somebody takes it off', () => {
  const { id } = storeBuilt(buildInvoiceFromJob(find('jobs', 'deck'))!);
  change('docs', id, { status: 'sent' });
  billTo({ kind: 'job', id: 'shed' });
  expect(told()).toBe('Saved. Anna is still charged $132.00');
  // Moved once more, it only leaves who hasn't been sent anything.
  billTo({ kind: 'doc', id: 'none' });
  expect([linesOf('deck'), linesOf('shed')]).toEqual([['Timber'], []]);
  expect(told()).toBe('Saved. Anna is still charged $132.00');
  // Back where it's charged, nobody else pays for it.
  billTo(onDeck);
  expect(toast).toHaveBeenLastCalledWith('Saved');

  tellCharged('', chargesFor('e1'));
  expect(told()).toBe('Anna is still charged $132.00');
  pressTakeOff();
  // Pressing the button takes the line off the job and the sent invoice alike, which is why the
  // message asks to send that again.
  expect([linesOf('deck'), linesOf(id)]).toEqual([[], ['Work completed']]);
  expect(toast).toHaveBeenLastCalledWith(`Taken off — send ${find('docs', id)?.number} again`);
  const job = find('jobs', 'deck')!;
  expect(billedStatus(job, accountOf(job))).toBe('invoiced');
});

test('what has been paid can’t be taken off', () => {
  const { id } = storeBuilt(buildInvoiceFromJob(find('jobs', 'deck'))!);
  change('docs', id, { status: 'sent' });
  billTo();
  const paid: Partial<Doc> = { status: 'paid', amountPaid: 632 };
  change('docs', id, paid);
  // The payment came in after the button was shown. The document is looked up again on pressing,
  // so nothing is taken off.
  pressTakeOff();
  expect(toast).toHaveBeenLastCalledWith('That has just been paid');
  vi.mocked(toastAction).mockClear();
  tellCharged('', chargesFor('e1'));
  expect(toastAction).not.toHaveBeenCalled();
  expect(toast).toHaveBeenLastCalledWith('Anna is still charged $132.00');
  expect(linesOf(id)).toHaveLength(2);
});
