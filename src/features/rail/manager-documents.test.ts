/*
 * Sends quotes and invoices over a simulated rail, to pin down which versions reach the property
 * manager and when a document counts as sent. `send` pushes the document as held, `cuts` decides
 * call by call whether the line breaks before or after the event is logged, and `railFlushOutbox`
 * tries again with the document as it stands by then. Each test starts with one job, one unsent
 * quote of 165, an empty outbox and an empty log.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { amend, change, remove } from '#data/records';
import { removeKey } from '#data/storage';
import { pullLatest } from '#data/sync';
import { ensureApprovalTokenSaved } from '#features/documents/customer-links';
import { repairDocNumberClashes } from '#features/documents/doc-repairs';
import {
  asItStands,
  noteDocLanded,
  noteMailed,
  outdatedTotal,
  railSendDoc,
} from './manager-documents';
import { railCall } from './rail-call';
import { railDocWaits } from './rail-outbox';
import { railFlushOutbox, railPushHooks } from './rail-push';

vi.mock('./rail-call');
vi.mock('#data/sync', () => ({ pullLatest: vi.fn() }));
vi.mock('#features/documents/customer-links', () => ({
  ensureApprovalTokenSaved: vi.fn(async () => true),
}));

const job: Job = { id: 'j_1', railRepairId: 'r1', status: 'quote-pending', _u: 1 };
const items = [{ id: 'l1', desc: 'Tap', qty: '1', price: '165' }];
const quote: Doc = { id: 'd', number: 'QT/1', type: 'quote', _u: 5, jobId: 'j_1', items };

interface Pushed {
  type: string;
  payload: Record<string, unknown>;
  client_event_id: string;
}

/** What has landed on the rail, each event once, and how often the line is cut: before it, or after. */
const log: Pushed[] = [];
const cuts: ('before' | 'after')[] = [];

// Both are needed for the whole path: `asItStands` rebuilds a waiting event when its turn comes,
// and `noteDocLanded` records the arrival and marks the document as sent.
railPushHooks.documentDue = asItStands;
railPushHooks.documentLanded = noteDocLanded;

beforeEach(() => {
  vi.clearAllMocks();
  removeKey('vlm_rail_outbox');
  hold('railConnections', [{ id: 'pm', token: 't' }]);
  hold('jobs', [job]);
  hold('docs', [quote]);
  log.length = 0;
  cuts.length = 0;
  // Set anew each time, as one test below makes it false. A bare mock answers undefined, with
  // which every document would wait.
  vi.mocked(pullLatest).mockResolvedValue(true);
  vi.mocked(railCall).mockImplementation(async (_name, body) => {
    const event = body as Pushed;
    const cut = cuts.shift();
    if (cut === 'before') throw new TypeError('Failed to fetch');
    const known = log.findIndex(({ client_event_id }) => client_event_id === event.client_event_id);
    // The answer is the event's place in the log, counted from 1. The first event gets 1, and a
    // repeat of it gets 1 again.
    const seq = known < 0 ? log.push(event) : known + 1;
    // A cut that is left here is 'after': the event has been logged and only its answer is lost.
    if (cut) throw new TypeError('Failed to fetch');
    return { status: 200, body: { ok: true, seq } };
  });
});

const send = () => railSendDoc(lists.docs[0]!, job);
const prices = () => log.map(({ payload }) => payload.quoted_price);
/** As the backend hands records back. */
const shuffled = (): Doc => {
  // Reversed fields mustn't make another version: `versionOf` reads them by name, so the event
  // keeps its id and the log takes it once.
  const [line] = items;
  return {
    ...lists.docs[0]!,
    items: [Object.fromEntries(Object.entries(line!).toReversed())] as never,
  };
};
const priced = (price: string) => change('docs', 'd', { items: [{ ...items[0]!, price }] });
/** Somebody who has heard of nothing. */
function onTheOtherDevice(act: () => unknown): unknown {
  // An empty outbox and a quote without landings stand for the other device. `sendTried` isn't
  // part of the wording, so its event gets the same id as the first one.
  removeKey('vlm_rail_outbox');
  hold('docs', [quote]);
  change('docs', 'd', { sendTried: true });
  return act();
}

// Each row gives what happens while the quote waits, where the line was cut, the prices that
// arrive and the final status. With a new price the cut matters: 'before' leaves [550], but
// 'after' has already logged 165, and the correction follows under its own id as [165, 550].
test.each<[string, () => unknown, 'before' | 'after', number[], Doc['status'] | undefined]>([
  ['as it was', () => {}, 'before', [165], 'sent'],
  ['once, though only the answer was lost', () => {}, 'after', [165], 'sent'],
  [
    'once, whatever order its fields come back in',
    () => hold('docs', [shuffled()]),
    'after',
    [165],
    'sent',
  ],
  ['once, though a colleague sends it, too', () => onTheOtherDevice(send), 'after', [165], 'sent'],
  ['with its new price', () => priced('550'), 'before', [550], 'sent'],
  ['with its new price after the old one', () => priced('550'), 'after', [165, 550], 'sent'],
  ['once, though sent again', () => (cuts.push('before'), send()), 'before', [165], 'sent'],
  ['never, when it’s deleted', () => remove('docs', 'd'), 'before', [], undefined],
  [
    'never, when it’s withdrawn',
    () => change('docs', 'd', { status: 'void' }),
    'before',
    [],
    'void',
  ],
])('a quote that waits goes out %s', async (_how, meanwhile, cut, arrived, status) => {
  cuts.push(cut);
  expect([await send(), railDocWaits('d'), lists.docs[0]!.status]).toEqual([
    false,
    true,
    undefined,
  ]);
  await meanwhile();
  await railFlushOutbox();
  expect([prices(), railDocWaits('d'), lists.docs[0]?.status]).toEqual([arrived, false, status]);
});

test('back at a price that may have arrived before, it goes out once more', async () => {
  // Both answers are lost, so the waiting entry is at 550 when the price returns to 165. The id
  // also holds the time of the latest change; from the content alone it would equal the first one,
  // and the log would drop the third event.
  cuts.push('after', 'after');
  await send();
  for (const price of ['550', '165']) {
    priced(price);
    await railFlushOutbox();
  }
  expect(prices()).toEqual([165, 550, 165]);
});

test.each([
  ['counts as sent only once it has arrived, too', '550', [550]],
  ['and back again has arrived already', '165', []],
])('what is corrected on the way %s', async (_rule, price, arrived) => {
  // This one call bypasses the log, so `log` shows only what the flush sends. The price changes
  // while the call is under way: 165 is noted as landed, but the document no longer matches it and
  // keeps waiting. Back at 165, the flush finds that version landed and sends nothing.
  vi.mocked(railCall).mockImplementationOnce(async () => {
    priced('550');
    return { status: 200, body: { ok: true, seq: 1 } };
  });
  await send();
  expect([lists.docs[0]!.status, railDocWaits('d')]).toEqual([undefined, true]);
  priced(price);
  await railFlushOutbox();
  expect([prices(), lists.docs[0]!.status, railDocWaits('d')]).toEqual([arrived, 'sent', false]);
});

test('without the backend nobody knows how a document stands: it waits, and holds up nothing', async () => {
  vi.mocked(pullLatest).mockResolvedValue(false);
  expect([await send(), railDocWaits('d'), log]).toEqual([false, true, []]);
  expect(await railFlushOutbox()).toBe(0);
});

test('an invoice goes out under the number that it’s given when its turn comes', async () => {
  change('docs', 'd', { type: 'invoice', number: 'INV-1' });
  // Any answer but true, here 'queued', keeps the invoice waiting, since its number isn't settled
  // yet.
  vi.mocked(ensureApprovalTokenSaved).mockResolvedValueOnce('queued');
  expect([await send(), railDocWaits('d')]).toEqual([false, true]);
  // Somebody else has sent another invoice with that number meanwhile.
  vi.mocked(ensureApprovalTokenSaved).mockImplementationOnce(async () => {
    amend('docs', 'd', { number: 'INV-2' });
    return true;
  });
  expect(await railFlushOutbox()).toBe(1);
  expect(log).toMatchObject([{ payload: { invoice_ref: 'INV-2', invoice_amount: 165 } }]);
});

test('what may have arrived keeps its number, though a colleague’s older draft has the same', async () => {
  const draft = { number: 'QT-001', status: 'draft' } as const;
  change('docs', 'd', draft);
  // The number is noted as given before the call, so it holds although the answer is lost. The
  // older draft has to move to QT-002, and the retry keeps its id.
  cuts.push('after');
  await send();
  const older = { ...quote, ...draft, id: 'older', createdAt: '2020-01-01' };
  hold('docs', [lists.docs[0]!, older]);
  repairDocNumberClashes();
  await railFlushOutbox();
  expect(lists.docs.map(({ number }) => number)).toEqual(['QT-001', 'QT-002']);
  expect(log).toHaveLength(1);
});

test('what another device has sent since isn’t sent again, but on purpose it is', async () => {
  cuts.push('before');
  await send();
  // The other one has sent the corrected version; this one hears of both with its next pull.
  const waiting = { ...lists.docs[0]! };
  priced('550');
  await railFlushOutbox();
  const sent = lists.docs[0]!;
  hold('docs', [waiting]);
  // The old version waits here with no landing known. When the record with the landed 550 comes
  // in, the flush sees one landing more than the entry knew of, with the same wording, and drops
  // the entry. The last `send` already knows of that landing, so it goes out under a new id.
  cuts.push('before');
  await send();
  hold('docs', [sent]);
  await railFlushOutbox();
  expect(prices()).toEqual([550]);
  await send();
  expect(prices()).toEqual([550, 550]);
});

test('a quote’s lines add up to its total, line by line', async () => {
  const lines = [
    { desc: 'Tap', qty: '2', price: '50' },
    { desc: 'Call-out', qty: '', price: '30' },
    { desc: '', qty: '1', price: '0.333' },
    { desc: '', qty: '', price: '' },
  ];
  // The lines come to 100.333, with GST 110.37. The GST line is that total less the rounded lines,
  // 110.37 - 100.33 = 10.04, where rounding the tax itself would give 10.03. The empty last line
  // is left out.
  change('docs', 'd', { gst: '10', items: lines });
  await send();
  expect(log[0]!.payload).toMatchObject({
    quoted_price: 110.37,
    lines: [
      { description: 'Tap', amount: 100 },
      { description: 'Call-out', amount: 0 },
      { description: '', amount: 0.33 },
      { description: 'GST', amount: 10.04 },
    ],
  });
});

test.each([
  [
    'delivers it',
    async () => Response.json({ secure_url: 'https://host/i.pdf' }),
    'https://host/i.pdf',
  ],
  ['refuses it', async () => Response.json({ error: {} }), undefined],
  ['is away', () => Promise.reject(new TypeError('Failed to fetch')), undefined],
])('an invoice goes out when the host of its PDF %s', async (_how, reply, address) => {
  change('docs', 'd', { type: 'invoice' });
  // The same stub answers the upload and the check whether the PDF can be fetched.
  vi.stubGlobal('fetch', vi.fn(reply));
  await send();
  vi.unstubAllGlobals();
  expect(log).toMatchObject([{ type: 'invoice.issued' }]);
  expect(log[0]!.payload.invoice_url).toBe(address);
});

test('an invoice that waited overnight is due later, and arrives once', async () => {
  change('docs', 'd', { type: 'invoice', dueDate: '2026-02-10' });
  vi.stubGlobal('fetch', async () => Response.json({ secure_url: 'https://host/i.pdf' }));
  cuts.push('after');
  await send();
  // The due date isn't part of the wording, so the event keeps its id though its PDF is made
  // again, and the log recognises it.
  vi.mocked(ensureApprovalTokenSaved).mockImplementationOnce(async () => {
    amend('docs', 'd', { dueDate: '2026-02-11' });
    return true;
  });
  await railFlushOutbox();
  vi.unstubAllGlobals();
  expect([log.length, lists.docs[0]!.status]).toEqual([1, 'sent']);
});

test('an invoice tells what its property manager has, until they have the new total', async () => {
  const known = () => outdatedTotal(lists.docs[0]!);
  change('docs', 'd', { type: 'invoice' });
  await send();
  expect(known()).toBeUndefined();
  priced('242');
  expect(known()).toBe(165);
  await send();
  expect(known()).toBeUndefined();
  // The link has ended since.
  priced('99');
  // Adds a landing of 99 without the rail, so the last known total matches the invoice again.
  noteMailed(lists.docs[0]!);
  expect(known()).toBeUndefined();
});
