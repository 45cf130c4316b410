/*
 * Plays out what happens when two people work on one document without hearing of each other. Each
 * step runs as one person at one hour on that person's copy, and gives back the version that comes
 * of it. `joined` then merges two such versions as a pull would, and `sendsPulled` gets the
 * reader's version from before the merge while the merged one is held. What counts is the message
 * the reader gets, or the record that is left. Invoices are expected to stand as they went out,
 * quotes to keep what was changed meanwhile.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { joined } from '#core/record-versions';
import type { Doc } from '#core/types';
import { hold, lists } from '#data/lists';
import { amend, change, find, restore } from '#data/records';
import { setSession } from '#data/session';
import { tell } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { autoMarkSent } from './sent-mark';
import { sendsPulled } from './unheard-sends';

vi.mock('#ui/dialogs', () => ({ tell: vi.fn() }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn() }));

/**
 * The line keeps its id `l1` at whatever price, so two versions differ in the price of one line,
 * not in which lines they have.
 */
const lineAt = (price: string): Pick<Doc, 'items'> => ({
  items: [{ id: 'l1', desc: 'Deck', qty: '1', price }],
});
/**
 * With GST at 0 the total is the plain sum of the lines, which is why the messages below can be
 * checked against 4000 or 4100 directly.
 */
const draft: Doc = { id: 'i', number: 'INV-001', type: 'invoice', gst: '0', ...lineAt('4000') };

// The counts of `tell` and `toast` run on from case to case unless they are cleared, and several
// tests expect no call at all.
beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
});

/** What somebody makes of the invoice at an hour of their clock. */
function at(hour: number, who: string, was: Doc, act: () => void): Doc {
  // Months count from 0, so this is 4 February 2026. Only the order of the hours matters: it
  // decides which change is the later one.
  vi.setSystemTime(new Date(2026, 1, 4, hour));
  setSession({ access_token: 'token', user: { id: who } });
  // Replaces whatever the step before left behind, so a step knows just the version it is given.
  // Passing the same `was` to two steps is what makes their changes unaware of each other.
  hold('docs', [was]);
  act();
  return lists.docs[0]!;
}

// `how` is the middle of the message, or null for silence. At 11 the change is later than the send
// at 10, hence "before you changed it"; at 9 it is earlier, hence "without your change". The last
// case changes the text of the price but not the total, so there is nothing to tell.
test.each<[string, hour: number, price: string, reader: string, how: string | null]>([
  ['changed after that', 11, '2000', 'bo', 'before you changed it'],
  ['changed before that, or by a clock that is behind', 9, '2000', 'bo', 'without your change'],
  ['changed by somebody else', 11, '2000', 'ann', null],
  ['that still comes to the same', 11, '4000.00', 'bo', null],
])('an invoice that went out at ten, %s', (_, hour, price, reader, how) => {
  const start = at(8, 'ann', draft, () => change('docs', 'i', { notes: 'Thanks' }));
  const sent = at(10, 'ann', start, () => autoMarkSent('i'));
  const changed = at(hour, 'bo', start, () => change('docs', 'i', lineAt(price)));
  // The reader's device holds the merged invoice, while `changed` is what it had before the pull.
  // Both are needed: the message depends on comparing the two.
  at(12, reader, joined(changed, sent), () => sendsPulled([changed]));
  // Holds in the silent cases too: whoever reads, the invoice stays at the price it was sent at.
  expect(find('docs', 'i')).toMatchObject(lineAt('4000'));
  const text = `INV-001 had gone out at $4,000.00 ${how}. It stands as it was sent.`;
  expect(vi.mocked(tell).mock.calls).toEqual(how ? [[text]] : []);
});

test('whoever wrote an invoice hears nothing when somebody corrects and sends it', () => {
  const written = at(9, 'bo', draft, () => change('docs', 'i', lineAt('3900')));
  // The send starts from `written`, so it has heard of the 3900. The total still differs from the
  // 4000 that went out, but no change was lost, and that alone keeps this silent.
  const sent = at(10, 'ann', written, () => {
    change('docs', 'i', lineAt('4000'));
    autoMarkSent('i');
  });
  at(12, 'bo', joined(written, sent), () => sendsPulled([written]));
  expect(tell).not.toHaveBeenCalled();
});

test('whoever added a line hears that the invoice was corrected and sent without it', () => {
  const start = at(8, 'ann', draft, () => change('docs', 'i', { notes: 'Thanks' }));
  const rail = { id: 'l2', desc: 'Handrail', qty: '1', price: '200' };
  // Comes to 4200 with the handrail, against the 4100 that ann sends. The line is written at 9 and
  // the send is at 11, so the message says "without your change".
  const added = at(9, 'bo', start, () => change('docs', 'i', { items: [...draft.items!, rail] }));
  const corrected = at(10, 'ann', start, () => change('docs', 'i', lineAt('4100')));
  const sent = at(11, 'ann', corrected, () => autoMarkSent('i'));
  at(12, 'bo', joined(added, sent), () => sendsPulled([added]));
  const text = 'INV-001 had gone out at $4,100.00 without your change. It stands as it was sent.';
  expect(tell).toHaveBeenCalledExactlyOnceWith(text);
});

test('whoever sent an invoice hears that somebody else has sent it at another price', () => {
  const start = at(8, 'ann', draft, () => change('docs', 'i', { notes: 'Thanks' }));
  // All that bo does is send. That is enough for a message, because `invoicePulled` checks
  // `sentAt` along with the items and the GST.
  const first = at(10, 'bo', start, () => autoMarkSent('i'));
  const second = at(11, 'ann', start, () => {
    change('docs', 'i', lineAt('4100'));
    autoMarkSent('i');
  });
  at(12, 'bo', joined(first, second), () => sendsPulled([first]));
  const text = 'INV-001 had gone out at $4,100.00 without your change. It stands as it was sent.';
  expect(tell).toHaveBeenCalledExactlyOnceWith(text);
});

test('whoever bills an expense on to an invoice of somebody else hears that it had gone out', () => {
  const start = at(8, 'ann', draft, () => change('docs', 'i', { notes: 'Thanks' }));
  const sent = at(10, 'ann', start, () => autoMarkSent('i'));
  // Each step replaces only the documents, so this expense is still there when the last step looks
  // up who wrote it.
  hold('exps', [{ id: 'e', _by: 'bo' }]);
  const screws = { id: 'x_e', desc: 'Screws', qty: '1', price: '90', fromExpense: 'e' };
  // Uses `amend` where the other steps use `change`: the person is to be found through the expense
  // that the line came from, not through the signature on the invoice.
  const changed = at(11, 'bo', start, () =>
    amend('docs', 'i', { items: [...draft.items!, screws] }, Date.now()),
  );
  at(12, 'bo', joined(changed, sent), () => sendsPulled([changed]));
  expect(tell).toHaveBeenCalledOnce();
});

const steps = { id: 'l2', desc: 'Steps', qty: '1', price: '90' };
const withSteps = { items: [...draft.items!, steps] };
const MISSING = 'QT-001 has gone out without your change. Send it again.';

// A message needs a change to items or GST that the send hadn't heard of, made by the reader, and
// a total other than the one sent. With steps on both sides, both totals are 4090; in the last
// case ann's later 4100 is also what went out. A note doesn't touch the price.
test.each<[string, bo: Partial<Doc>, ann: Partial<Doc>, reader: string, text: string | null]>([
  ['with a line more', withSteps, {}, 'bo', MISSING],
  ['with GST', { gst: '10' }, {}, 'bo', MISSING],
  ['and somebody else reads of it', withSteps, {}, 'ann', null],
  ['with a line more, which was in the mail as well', withSteps, withSteps, 'bo', null],
  ['with a note', { notes: 'Gate code 4471' }, {}, 'bo', null],
  ['at a price that was corrected after that', lineAt('3900'), lineAt('4100'), 'bo', null],
])('a quote that somebody left without signal, %s', (_, bo, ann, reader, text) => {
  const quote: Doc = { ...draft, type: 'quote', number: 'QT-001', status: 'draft' };
  // Written long ago, and its price corrected a little later.
  const [written, priced] = [new Date(2025, 10, 1), new Date(2025, 11, 1)].map(Number);
  // The price of line `l1` has a time of its own, a month after the `*` entry: 1 December against
  // 1 November 2025. Both lie well before the changes made in the steps.
  const _when = { '*': written, 'items/l1/price': priced } as Record<string, number>;
  const start = { ...quote, _u: priced, _when } as Doc;
  const changed = at(9, 'bo', start, () => change('docs', 'i', bo));
  const sent = at(10, 'ann', start, () => {
    change('docs', 'i', ann);
    autoMarkSent('i');
  });
  at(12, reader, joined(changed, sent), () => sendsPulled([changed]));
  expect(vi.mocked(tell).mock.calls).toEqual(text ? [[text]] : []);
});

const OTHER_PRICE = 'Quote QT-001 was approved at $4,000.00, not $4,100.00';

// The yes was given at 4000. If the draft goes out at 4000 too, the quote becomes approved again;
// if it goes out at 4100, it stays sent, keeps 4000 as the approved total and a toast names both
// prices.
test.each<[string, ann: Partial<Doc>, then: Partial<Doc>, toasts: string[]]>([
  ['as it was', {}, { status: 'approved' }, []],
  ['dearer', lineAt('4100'), { status: 'sent', approvedTotal: 4000 }, [OTHER_PRICE]],
])('a yes on site outlasts the send of the draft %s', (_, ann, then, toasts) => {
  const quote: Doc = { ...draft, type: 'quote', number: 'QT-001', status: 'draft' };
  const approved = at(9, 'bo', quote, () => change('docs', 'i', { status: 'approved' }));
  const sent = at(10, 'ann', quote, () => {
    change('docs', 'i', ann);
    autoMarkSent('i');
  });
  const known = at(12, 'bo', joined(approved, sent), () => sendsPulled([approved]));
  expect(vi.mocked(toast).mock.calls.flat()).toEqual(toasts);
  // Joins the outcome back into the sender's version: the yes has to win there as well, not just
  // on the device that noticed.
  expect(joined(sent, known)).toMatchObject(then);
});

// Here somebody who knew of the send set the status afterwards, so it wasn't the send that undid
// the yes, and the yes mustn't come back.
test.each<[string, (sent: Doc) => void]>([
  [
    'taken back after the send',
    () => {
      change('docs', 'i', { status: 'approved' });
      change('docs', 'i', { status: 'sent' });
    },
  ],
  ['undone by a restore', (sent) => restore('docs', sent)],
])('a yes on site that was %s stays so', (_, undo) => {
  const quote: Doc = { ...draft, type: 'quote', number: 'QT-001', status: 'draft' };
  const approved = at(9, 'bo', quote, () =>
    change('docs', 'i', { ...withSteps, status: 'approved' }),
  );
  const sent = at(10, 'ann', quote, () => autoMarkSent('i'));
  const undone = at(11, 'ann', sent, () => undo(sent));
  // A later edit to another field gives bo's copy a newer time than the undoing at 11. The yes
  // itself still dates from 9 and must be judged by that.
  const noted = at(12, 'bo', approved, () => change('docs', 'i', { visitNotes: 'Gate code 4471' }));
  const known = at(13, 'bo', joined(noted, undone), () => sendsPulled([noted]));
  expect(known.status).toBe('sent');
  expect(toast).not.toHaveBeenCalled();
});

// Phone and address are put back only while the customer is the same. Once the name differs, Gus's
// number would end up on an invoice that went to Flo.
test.each<[string, bo: Partial<Doc>, then: Partial<Doc>]>([
  [
    'the same customer',
    { phone: '2', siteAddress: '2 Elm St' },
    { phone: '2', siteAddress: '2 Elm St' },
  ],
  ['another customer', { customerName: 'Gus', phone: '2' }, { customerName: 'Flo', phone: '1' }],
])('an invoice goes out while somebody corrects the details of %s', (_, bo, then) => {
  const flo: Doc = { ...draft, customerName: 'Flo', phone: '1', siteAddress: '1 Elm St' };
  const corrected = at(9, 'bo', flo, () => change('docs', 'i', bo));
  const sent = at(10, 'ann', flo, () => autoMarkSent('i'));
  const known = at(12, 'bo', joined(corrected, sent), () => sendsPulled([corrected]));
  expect(joined(sent, known)).toMatchObject(then);
});

// The first send carried phone 1 without anybody having changed it there, so it doesn't count as a
// correction and must not replace the 2.
test('a phone number that was corrected for one of two sends stands', () => {
  const start: Doc = { ...draft, phone: '1' };
  const corrected = at(9, 'ann', start, () => change('docs', 'i', { phone: '2' }));
  const first = at(10, 'bo', start, () => autoMarkSent('i'));
  const second = at(11, 'ann', corrected, () => autoMarkSent('i'));
  const known = at(12, 'bo', joined(first, second), () => sendsPulled([first]));
  expect(known.phone).toBe('2');
});

// The 3900 was never sent, but the second send went out at 4100, which is what the quote now comes
// to. The customer has the current price, so sending again would add nothing.
test('nobody is asked to send a quote again that has gone out again as it is', () => {
  const quote: Doc = { ...draft, type: 'quote', status: 'draft' };
  const changed = at(9, 'bo', quote, () => change('docs', 'i', lineAt('3900')));
  const sent = at(10, 'ann', quote, () => autoMarkSent('i'));
  const again = at(11, 'ann', sent, () => {
    change('docs', 'i', lineAt('4100'));
    autoMarkSent('i');
  });
  at(12, 'bo', joined(changed, again), () => sendsPulled([changed]));
  expect(tell).not.toHaveBeenCalled();
});
