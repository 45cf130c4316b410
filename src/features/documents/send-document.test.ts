/*
 * Sends documents through emailWithPDF and checks what was mailed, what the user was told and what
 * the sent log holds. The lists are real and are filled anew before each test, while the backend,
 * the editor, the preview and the way out to other apps are mocks. The module under test remembers
 * documents between calls, and so between tests: its timers have to run out before the next test
 * sends d_1 again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Doc, SentLogEntry } from '#core/types';
import { efFetch } from '#data/backend-client';
import { hold, lists } from '#data/lists';
import { _openExternal } from '#platform/outside-links';
import { ask, tell } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast, toastAction } from '#ui/message-bar';
import { ensureApprovalTokenSaved } from './customer-links';
import { editDoc } from './doc-editor';
import { openPDF } from './doc-preview';
import { emailWithPDF } from './send-document';
import { autoMarkSent } from './sent-mark';

// Vitest lifts these calls above the imports, so the modules under test already load with the
// mocks.
vi.mock('#data/backend-client', () => ({ efFetch: vi.fn() }));
vi.mock('#core/waits', async (original) => ({
  ...(await original<object>()),
  // The clock is faked and stands still, so a wait on a real timer would never end.
  wait: async () => {},
}));
vi.mock('#data/usage-events', () => ({ logEvent: vi.fn() }));
vi.mock('#platform/outside-links', () => ({ _openExternal: vi.fn() }));
vi.mock('#ui/screens', () => ({ _screenStack: [], closeScreen: vi.fn() }));
vi.mock('#features/accounting/accounting-push', () => ({ autoSendXeroOnIssue: vi.fn() }));
vi.mock('./customer-links', () => ({
  approvalURL: (token: string) => `https://site.example/approve?token=${token}`,
  payURL: (token: string) => `https://site.example/pay?token=${token}`,
  ensureApprovalTokenSaved: vi.fn(),
  pollApprovals: vi.fn(),
}));
vi.mock('./doc-editor', () => ({ editDoc: vi.fn() }));
vi.mock('./sent-mark', () => ({ autoMarkSent: vi.fn(), noteTry: vi.fn() }));
// Hands back the promise of goOn. Without it emailWithPDF would read its result before the send is
// over.
vi.mock('./photos-question', () => ({
  checkPhotosWarning: (doc: Doc, goOn: (doc: Doc) => void) => goOn(doc),
}));
// openPDF has to give a promise, because the fallback chains a catch onto it.
vi.mock('./doc-preview', () => ({
  openPDF: vi.fn(async () => {}),
  previewInApp: vi.fn(),
  refreshPreview: vi.fn(),
}));

/**
 * Has a typed address but no customerId, and comes to $100.00.
 */
const quote: Doc = {
  id: 'd_1',
  number: 'QT-001',
  type: 'quote',
  status: 'draft',
  customerName: 'Anna',
  custEmail: "o'brien@example.com",
  siteAddress: '1 Bay St',
  approvalToken: 'abc',
  items: [{ desc: 'Tap', qty: '1', price: '100' }],
};

/** What has been mailed, by recipient and subject. */
function mailed(): string[] {
  // Counts every call to the backend, so a second attempt at the same mail would show up as a
  // second entry.
  return vi
    .mocked(efFetch)
    .mock.calls.map(([, body]) => body as { to: string; subject: string })
    .map(({ to, subject }) => `${to}: ${subject}`);
}

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  // Clearing the mocks forgets their calls but not their answers. Tests replace these answers, so
  // they are set again here.
  vi.mocked(ensureApprovalTokenSaved).mockResolvedValue(true);
  // A response body can be read once, so each call gets a response of its own.
  vi.mocked(efFetch).mockImplementation(async () => Response.json({ sent: true }));
  hold('docs', [quote]);
  hold('custs', []);
  hold('sentLog', []);
});

// Lets the two seconds pass in which a document that was just sent ignores presses. Otherwise the
// next test couldn't send d_1.
afterEach(() => vi.runAllTimers());

/**
 * In lower case, unlike the quote's Anna: the namesake is found all the same.
 */
const anna = { id: 'c_1', name: 'anna', email: 'anna@saved.example' };

// The first two cases keep the typed address, so they show what it yields to and what it outranks.
test.each<[string, Partial<Doc>, string]>([
  ['the saved customer’s address', { customerId: 'c_1' }, 'anna@saved.example'],
  ['the typed address before a namesake’s', {}, "o'brien@example.com"],
  ['a namesake’s when nothing else is known', { custEmail: '' }, 'anna@saved.example'],
])('a document goes to %s', async (_whose, changes, to) => {
  hold('custs', [anna]);
  hold('docs', [{ ...quote, ...changes }]);
  await emailWithPDF('d_1');
  expect(mailed()).toEqual([`${to}: Quote QT-001 — 1 Bay St`]);
});

test('pressed twice, a document goes out once, as it is by then', async () => {
  let register!: (known: boolean) => void;
  // The executor runs at once, so register is set before it is called. Until then the approval
  // link stays unsecured and the send is held up.
  const registered = new Promise<boolean>((resolve) => (register = resolve));
  vi.mocked(ensureApprovalTokenSaved).mockReturnValue(registered);
  // Both calls have got no further than their first await when the list is replaced below. The
  // mail says 2 Bay St because send looks the document up again by its id.
  const presses = [emailWithPDF('d_1'), emailWithPDF('d_1')];
  // A pull brings what was changed on another device.
  hold('docs', [{ ...quote, siteAddress: '2 Bay St' }]);
  register(true);
  await Promise.all([...presses, emailWithPDF('d_1')]);
  // The clock hasn't moved, so d_1 still counts as just sent and this press is passed over.
  await emailWithPDF('d_1');
  expect(mailed()).toEqual(["o'brien@example.com: Quote QT-001 — 2 Bay St"]);

  // Past the 2000 ms of the second press, a press is a new send.
  vi.advanceTimersByTime(3000);
  await emailWithPDF('d_1');
  expect(mailed()).toHaveLength(2);
});

test('whoever sends a document hears that its price has changed while it was on its way', async () => {
  vi.mocked(efFetch).mockImplementation(async () => {
    // The price changes while the mail is under way. The mail was built at $100.00 and the list
    // now says $50.00; the message names the amount that the customer got.
    hold('docs', [{ ...quote, items: [{ desc: 'Tap', qty: '1', price: '50' }] }]);
    return Response.json({ sent: true });
  });
  expect(await emailWithPDF('d_1')).toBe(true);
  const text = 'QT-001 has gone out meanwhile, at $100.00. Send it again.';
  expect(toastAction).toHaveBeenCalledWith(text, 'Open', expect.any(Function), { stays: true });
});

test('without a connection nothing leaves, and at once when it is back', async () => {
  // A queued token is truthy but not enough: send goes on only with true. The answer holds for one
  // call, so the next press succeeds, with no need to move the clock.
  vi.mocked(ensureApprovalTokenSaved).mockResolvedValueOnce('queued');
  await emailWithPDF('d_1');
  expect(toast).toHaveBeenLastCalledWith(
    "Couldn't secure the approval link — not sent. Reconnect and try again.",
  );
  expect([mailed(), lists.sentLog]).toEqual([[], []]);
  expect(autoMarkSent).not.toHaveBeenCalled();
  await emailWithPDF('d_1');
  expect(mailed()).toHaveLength(1);
});

test('when the mail service refuses, the mail program opens with the PDF beside it', async () => {
  vi.mocked(efFetch).mockImplementation(async () => Response.json({}, { status: 500 }));
  expect(await emailWithPDF('d_1')).toBe(false);
  expect(toast).toHaveBeenLastCalledWith('Send failed — opening share sheet');
  expect(openPDF).toHaveBeenCalledExactlyOnceWith(quote);
  const [link] = vi.mocked(_openExternal).mock.calls[0]!;
  expect(decodeURIComponent(new URL(link).pathname)).toBe("o'brien@example.com");
  expect(new URL(link).searchParams.get('subject')).toBe('Quote QT-001 — 1 Bay St');
  // The document is marked before the fallback opens, since the owner is now to send it by hand.
  // The log still says failed, and the call gives false.
  expect(autoMarkSent).toHaveBeenCalledWith('d_1');
  expect(lists.sentLog).toMatchObject([{ docId: 'd_1', status: 'failed' }]);
});

// In these cases nobody can tell whether the mail left. A page that isn't JSON belongs here too,
// although its status is 200.
test.each<[string, () => Promise<Response>, string]>([
  [
    'nobody answers in time',
    () => Promise.reject(new DOMException('Too late', 'TimeoutError')),
    'it won’t arrive twice',
  ],
  [
    'the connection breaks',
    () => Promise.reject(new TypeError('Failed to fetch')),
    'it won’t arrive twice',
  ],
  ['a hotel’s sign-in page answers', async () => new Response('<html>'), 'it won’t arrive twice'],
  [
    'the mail server is silent',
    async () => Response.json({}, { status: 504 }),
    'Check with them before',
  ],
])('when %s, the customer may have it: it isn’t sent another way', async (_, answer, advice) => {
  vi.mocked(efFetch).mockImplementation(answer);
  expect(await emailWithPDF('d_1')).toBe(false);
  expect(vi.mocked(tell).mock.lastCall?.[0]).toContain('may have gone out');
  expect(vi.mocked(tell).mock.lastCall?.[0]).toContain(advice);
  // Neither the mail program nor the PDF opens, as either could lead to a second copy.
  expect([vi.mocked(_openExternal).mock.calls, vi.mocked(openPDF).mock.calls]).toEqual([[], []]);
  expect(lists.sentLog).toMatchObject([{ docId: 'd_1', status: 'unsure' }]);
  // They may know it by its number.
  expect(lists.docs).toMatchObject([{ status: 'draft', numberGiven: 'QT-001' }]);
});

test('a repeat is the same mail though the draft is due later by then, and another one at another price', async () => {
  // A broken connection logs nothing as sent. The count of sent mails, which is part of what
  // identifies a mail, therefore stays the same over the three rounds.
  vi.mocked(efFetch).mockRejectedValue(new TypeError('Failed to fetch'));
  const invoice = { ...quote, number: 'INV-001', type: 'invoice' } as const;
  const ids: Set<unknown>[] = [];
  // The second round differs from the first in its due day alone, which is taken out of the
  // compared text. The third differs from the second in its price alone.
  for (const changes of [
    { dueDate: addDays(todayStr(), 7) },
    { dueDate: addDays(todayStr(), 8) },
    { dueDate: addDays(todayStr(), 8), items: [{ desc: 'Tap', qty: '1', price: '90' }] },
  ]) {
    hold('docs', [{ ...invoice, ...changes }]);
    // Drops the calls of the round before, but keeps the rejection.
    vi.mocked(efFetch).mockClear();
    await emailWithPDF('d_1');
    // A set, because one send may call the backend more than once; its attempts must share one id.
    ids.push(new Set(vi.mocked(efFetch).mock.calls.map(([, body]) => (body as { id: string }).id)));
  }
  expect(ids[1]).toEqual(ids[0]);
  expect(ids[2]).not.toEqual(ids[0]);
  expect(ids[2]!.size).toBe(1);
});

test('lines without a price hold a document back; a free invoice goes out only on purpose', async () => {
  const free = { desc: 'Check', qty: '1', price: '' };
  hold('docs', [
    { ...quote, items: [...quote.items!, { ...free, _crew: 'crew:1' }] },
    { ...quote, id: 'd_2', number: 'INV-001', type: 'invoice', items: [free] },
  ]);
  // The quote comes to more than nothing, yet is held back: crew lines are checked before the
  // total. The unpriced one has index 1, hence the field d-line-price-1.
  await emailWithPDF('d_1');
  expect(toast).toHaveBeenLastCalledWith('Price the crew-added line before sending');
  expect(flashField).toHaveBeenLastCalledWith('d-line-price-1');

  await emailWithPDF('d_2');
  expect(toast).toHaveBeenLastCalledWith('Add a price before sending');
  expect(vi.mocked(editDoc).mock.calls).toEqual([['d_1'], ['d_2']]);
  // The first press has noted d_2 as turned back, so from now on the user is asked. A no keeps
  // that note, and the next press asks again.
  vi.mocked(ask).mockResolvedValueOnce(false);
  await emailWithPDF('d_2');
  expect(mailed()).toEqual([]);
  vi.mocked(ask).mockResolvedValueOnce(true);
  await emailWithPDF('d_2');
  expect(mailed()).toHaveLength(1);
});

test('what comes to less than nothing is asked about each time, with its amount', async () => {
  const slip = { desc: 'Tap', qty: '1', price: '-200' };
  hold('docs', [{ ...quote, type: 'invoice', items: [slip] }]);
  vi.mocked(ask)
    .mockResolvedValueOnce(false)
    .mockResolvedValueOnce(true)
    .mockResolvedValueOnce(false);
  // The third press follows a send at once and is still asked about, because the price check comes
  // before the one for repeated presses.
  for (const left of [false, true, false]) {
    expect(await emailWithPDF('d_1')).toBe(left);
    expect(ask).toHaveBeenLastCalledWith(
      'This invoice is −$200.00 — are you sure you want to send it?',
    );
  }
  expect(ask).toHaveBeenCalledTimes(3);
  expect(editDoc).not.toHaveBeenCalled();
});

test('the sent log keeps the newest entries, whichever device they come from', async () => {
  const entry = (id: number) => ({ id: `snt_${id}`, at: new Date(id).toISOString() });
  // These run from snt_1000 down to snt_502, newest first.
  const older = Array.from({ length: 499 }, (_, index) => entry(1000 - index));
  // Pulled entries stand at the end of the list.
  hold('sentLog', [...older, entry(2000)] as SentLogEntry[]);
  await emailWithPDF('d_1');
  // The 499 older entries, the pulled one and the new mail make 501, so the oldest, snt_502, is
  // dropped. Cutting by position would have lost snt_2000.
  expect(lists.sentLog).toHaveLength(500);
  const kept = lists.sentLog.map(({ docNumber, id }) => docNumber || id);
  expect(kept).toEqual(expect.arrayContaining(['QT-001', 'snt_2000', 'snt_1000', 'snt_503']));
});
