import { beforeEach, expect, test, vi } from 'vitest';
import { hold } from '#data/lists';
import { setDemoMode } from '#data/mode';
import { setSession } from '#data/session';
import { removeKey, storedKeys } from '#data/storage';
import { _aiProxy, OutOfReach } from '#services/ai';
import { toast } from '#ui/message-bar';
import { dismissInbox, fwdOrders, mailsSince, pollInboxEmails } from './forwarded-orders';
import { type InboxRow, jobFor } from './inbox-row';
import { answerTo } from './mail-cards';

vi.mock('#services/ai', async (original) => ({
  ...(await original<typeof import('#services/ai')>()),
  _aiProxy: vi.fn(),
}));

type TableRow = InboxRow & { user_id: string; attachment_b64?: string };

/** The backend's table: what waits there, and how it answers. */
const table = {
  rows: [] as TableRow[],
  dealtWith: [] as TableRow[],
  hold: Promise.resolve() as Promise<unknown>,
  refuses: null as ((query: URLSearchParams, method: string) => Response | null) | null,
};

async function answer(address: string, { method = 'GET' }: RequestInit): Promise<Response> {
  if (address.endsWith('/members')) return Response.json({ addresses: ['boss@gmail.com'] });
  const query = new URL(address, 'http://backend').searchParams;
  const refusal = table.refuses?.(query, method);
  if (refusal) return refusal;
  const ids = /^in\.\((.+)\)$/.exec(query.get('id') ?? '')?.[1]?.split(',');
  if (method === 'PATCH') {
    const isMarked = ({ id }: InboxRow) => ids!.includes(String(id));
    table.dealtWith.push(...table.rows.filter(isMarked));
    table.rows = table.rows.filter((row) => !isMarked(row));
    return new Response(null, { status: 204 });
  }
  const is = (name: string, value: unknown) => [null, `eq.${value}`].includes(query.get(name));
  const after = Number(/^gt\.(\d+)$/.exec(query.get('id') ?? '')?.[1] ?? 0);
  const { rows, dealtWith } = table;
  const all = { 'eq.true': dealtWith, 'eq.false': rows }[query.get('processed') ?? ''];
  const found = (all ?? [...rows, ...dealtWith]).filter(
    ({ id, user_id }) =>
      is('user_id', user_id) &&
      (ids ? ids.includes(String(id)) : after ? Number(id) > after : is('id', id)),
  );
  const reply = JSON.stringify(found.slice(0, Number(query.get('limit') ?? 1000)));
  await table.hold;
  return new Response(reply);
}

/** Every test works on a business of its own: what was used stays used. */
let owner = '';
let orders = 0;

function arrive(fields: Partial<InboxRow> & { attachment_b64?: string } = {}): number {
  orders += 1;
  table.rows.push({ id: orders, user_id: owner, body: 'Please attend', ...fields });
  return orders;
}

const PDF = { attachment_mime: 'application/pdf', attachment_b64: 'JVBERi0=' };

function shown(): string[] {
  return fwdOrders().map(({ rowId }) => rowId);
}

/** Lets a PDF that has been asked for be read. */
async function settled(): Promise<void> {
  for (let turn = 0; turn < 40; turn++) await new Promise(setImmediate);
}

beforeEach(() => {
  vi.clearAllMocks();
  for (const key of storedKeys()) removeKey(key);
  Object.assign(table, { rows: [], dealtWith: [], hold: Promise.resolve(), refuses: null });
  vi.stubGlobal('fetch', vi.fn(answer));
  vi.stubGlobal('navigator', { onLine: true });
  owner = `owner ${orders}`;
  setSession({ access_token: 'token', user: { id: owner, email: 'me@example.com' } });
  setDemoMode(false);
  hold('custs', []);
  hold('jobs', []);
});

test('every waiting order arrives, however many lie there, and only new ones are announced', async () => {
  for (let count = 0; count < 120; count += 1) arrive();
  await pollInboxEmails();
  expect(fwdOrders()).toHaveLength(120);
  expect(toast).toHaveBeenCalledWith('120 new work orders received ✉');
  const last = arrive();
  await pollInboxEmails();
  expect(shown().at(-1)).toBe(String(last));
  expect(toast).toHaveBeenLastCalledWith('1 new work order received ✉');
});

test('orders stay with their business, also those that were on their way', async () => {
  arrive();
  await pollInboxEmails();
  expect(fwdOrders()).toHaveLength(1);
  setDemoMode(true);
  expect(fwdOrders()).toEqual([]);
  setDemoMode(false);

  let go = () => {};
  table.hold = new Promise<void>((resolve) => (go = resolve));
  const late = pollInboxEmails();
  const former = owner;
  owner = 'another business';
  setSession({ access_token: 'token', user: { id: owner } });
  expect(fwdOrders()).toEqual([]);
  const own = arrive();
  const next = pollInboxEmails();
  go();
  await Promise.all([late, next]);
  expect(shown()).toEqual([String(own)]);
  expect(former).not.toBe(owner);
});

test('a dismissed order stays away: from a poll under way, and until its mark has arrived', async () => {
  const order = arrive();
  await pollInboxEmails();
  let go = () => {};
  table.hold = new Promise<void>((resolve) => (go = resolve));
  const late = pollInboxEmails();
  table.refuses = (_query, method) =>
    method === 'PATCH' ? new Response('{}', { status: 503 }) : null;
  dismissInbox(`fwd_${order}`);
  go();
  await late;
  expect(shown()).toEqual([]);
  expect(table.rows).toHaveLength(1);
  table.refuses = null;
  await pollInboxEmails();
  await settled();
  expect(shown()).toEqual([]);
  expect(table.rows).toEqual([]);
});

test('a PDF is read once, tried three times, and is the order', async () => {
  const order = arrive(PDF);
  const reply = (text: string) => ({ content: [{ type: 'text', text }] });
  vi.mocked(_aiProxy).mockRejectedValueOnce(new Error('busy'));
  vi.mocked(_aiProxy).mockResolvedValueOnce(reply('no sense'));
  vi.mocked(_aiProxy).mockResolvedValueOnce(
    reply('Here: {"customer":"Bayside Strata","order_no":"7","due":"5/9/26"}'),
  );
  const states: string[] = [];
  for (let poll = 0; poll < 4; poll += 1) {
    await pollInboxEmails();
    await settled();
    states.push(fwdOrders()[0]!.pdfState);
  }
  expect(states).toEqual(['reading', 'reading', 'done', 'done']);
  expect(_aiProxy).toHaveBeenCalledTimes(3);
  expect(fwdOrders()[0]).toMatchObject({
    from: 'Bayside Strata',
    full: { orderNo: '7', dueDate: '5/9/26', notes: 'Work Order #7', sourceEmail: 'Please attend' },
  });

  dismissInbox(`fwd_${order}`);
  arrive(PDF);
  vi.mocked(_aiProxy).mockRejectedValue(new Error('busy'));
  for (let poll = 0; poll < 5; poll += 1) {
    await pollInboxEmails();
    await settled();
  }
  expect(fwdOrders()[0]!.pdfState).toBe('failed');
  expect(_aiProxy).toHaveBeenCalledTimes(6);
});

test('however many PDFs wait, none is read twice', async () => {
  for (let count = 0; count < 70; count += 1) arrive(PDF);
  vi.mocked(_aiProxy).mockResolvedValue({ content: [{ type: 'text', text: '{"due":"5/9/26"}' }] });
  for (let poll = 0; poll < 3; poll += 1) {
    // Another list of customers has the orders compared again.
    hold('custs', []);
    await pollInboxEmails();
    await expect.poll(() => fwdOrders().every(({ pdfState }) => pdfState === 'done')).toBe(true);
  }
  expect(_aiProxy).toHaveBeenCalledTimes(70);
});

test('while the AI is out of reach it’s asked ever more rarely, and never given up', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  arrive(PDF);
  vi.mocked(_aiProxy).mockRejectedValue(new OutOfReach('busy'));
  for (let poll = 0; poll < 120; poll += 1) {
    await pollInboxEmails();
    await settled();
    vi.setSystemTime(Date.now() + 30_000);
  }
  expect(fwdOrders()[0]!.pdfState).toBe('late');
  expect(vi.mocked(_aiProxy).mock.calls.length).toBeLessThan(10);
  // Nobody opens the app over the weekend, and on Monday the signal takes a moment.
  vi.setSystemTime(Date.now() + 3 * 86_400_000);
  await pollInboxEmails();
  await settled();
  vi.mocked(_aiProxy).mockResolvedValue({ content: [{ type: 'text', text: '{"due":"5/9/26"}' }] });
  vi.setSystemTime(Date.now() + 3_600_000);
  await pollInboxEmails();
  await expect.poll(() => fwdOrders()[0]!.pdfState).toBe('done');
  vi.useRealTimers();
});

const ORDER = '{"customer":"Bayside Strata"}';
const PAPER = '{"not_job":true}';

test.each([
  ['two orders are two cards', [ORDER, ORDER], [0, 1]],
  ['terms beside an order add none', [PAPER, ORDER], [1]],
  ['one that can’t be read keeps its card', [ORDER, 'no sense'], [0, 1]],
  ['without an order in any PDF the mail is one', [PAPER, PAPER], [0]],
])('of the PDFs of a mail %s', async (_rule, answers, cards) => {
  const mail = { ...PDF, mail_id: `mail ${owner}`, mail_parts: 2 };
  const ids = answers.map((text) => arrive({ ...mail, attachment_b64: btoa(text) }));
  vi.mocked(_aiProxy).mockImplementation(async (request) => {
    const text = atob(/"data":"([^"]+)"/.exec(JSON.stringify(request))![1]!);
    return { content: [{ type: 'text', text }] };
  });
  await pollInboxEmails();
  expect(fwdOrders()).toHaveLength(1);
  expect(toast).toHaveBeenCalledWith('1 new work order received ✉');
  for (let poll = 0; poll < 4; poll += 1) {
    await settled();
    await pollInboxEmails();
  }
  expect(shown()).toEqual(cards.map((place) => String(ids[place])));

  // Each is one event, and nothing of the mail comes back when the last one is gone.
  for (const card of fwdOrders()) dismissInbox(card.id);
  await settled();
  await pollInboxEmails();
  await settled();
  expect([shown(), table.rows]).toEqual([[], []]);
});

test('a waiting mail is fetched once', async () => {
  const body = 'Please attend. '.repeat(500);
  for (let count = 0; count < 60; count += 1) arrive({ body });
  await pollInboxEmails();
  vi.mocked(fetch).mockClear();
  await pollInboxEmails();
  expect(vi.mocked(fetch).mock.calls.map(([address]) => String(address))).toEqual([
    expect.stringContaining('select=id&'),
    expect.stringContaining('select=id&'),
  ]);
});

test('a used-up allowance is asked again in the next month, and no work order leaves the text', async () => {
  arrive(PDF);
  vi.mocked(_aiProxy).mockResolvedValueOnce({ cap_reached: true });
  vi.mocked(_aiProxy).mockResolvedValueOnce({
    content: [{ type: 'text', text: '{"not_job":true}' }],
  });
  await pollInboxEmails();
  await settled();
  await pollInboxEmails();
  expect(fwdOrders()[0]!.pdfState).toBe('capped');
  expect(_aiProxy).toHaveBeenCalledTimes(1);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 32 * 86_400_000 });
  await pollInboxEmails();
  await settled();
  vi.useRealTimers();
  expect(fwdOrders()[0]).toMatchObject({ pdfState: '', hasPdf: true });
});

test('an older table is asked for what it has: only one without the columns for PDFs goes without them', async () => {
  arrive(PDF);
  const asked: string[] = [];
  const refuse = (status: number, code: string, column: string) => (query: URLSearchParams) => {
    const columns = query.get('select') ?? '';
    if (columns.includes('body')) asked.push(columns.split(',').at(-1)!);
    return columns.includes(column) ? Response.json({ code }, { status }) : null;
  };
  table.refuses = refuse(500, 'XX000', 'body');
  await pollInboxEmails();
  expect(fwdOrders()).toEqual([]);
  table.refuses = refuse(400, '42703', 'sender_name');
  await pollInboxEmails();
  expect(fwdOrders()).toMatchObject([{ hasPdf: true }]);
  arrive();
  table.refuses = refuse(400, '42703', 'attachment_mime');
  await pollInboxEmails();
  expect(fwdOrders()).toHaveLength(2);
  expect(asked).toEqual(['sender_name', 'sender_name', 'mail_parts', 'mail_parts', 'received_at']);
});

test.each([
  [{ body: 'Please quote for this work order' }, { type: 'work-order' }],
  [{ body: 'How much for a fence?' }, { type: 'quote-request' }],
  [{ body: 'The gate is broken' }, { type: 'work-order' }],
  [
    { sender: 'Me@Example.com', body: 'Hello' },
    { from: 'Me@Example.com', full: { senderEmail: '' } },
  ],
  [{ sender: 'Me@Example.com', body: 'A gate for jo@gmail.com' }, { from: 'jo@gmail.com' }],
  [
    { sender: 'Boss@gmail.com', body: 'From: Boss <boss@gmail.com>\n\nPlease attend' },
    { from: 'Boss@gmail.com', full: { senderEmail: '' } },
  ],
  [
    { attachment_name: 'photo.jpg', attachment_mime: 'image/jpeg' },
    { hasPdf: false, pdfState: '' },
  ],
  [
    { attachment_count: 3, photo_count: 3 },
    { notKept: '3 photos aren’t kept here: see the e-mail itself' },
  ],
  [
    { ...PDF, attachment_count: 3, photo_count: 1 },
    { notKept: '1 photo and 1 file aren’t kept here: see the e-mail itself' },
  ],
  [{ ...PDF, attachment_count: 1 }, { notKept: '' }],
  [
    { sender: 'me@example.com', body: 'From: Jo <jo@b.example>\n\nThe gate is broken' },
    { full: { writer: 'Jo <jo@b.example>' } },
  ],
])('%j becomes a card with %j', async (row, card) => {
  arrive(row);
  await pollInboxEmails();
  expect(fwdOrders()[0]).toMatchObject(card);
});

const BAYSIDE = { sender: 'jo@bayside.example', sender_name: 'Bayside Strata' };
const QUOTED = 'From: Bayside Strata <jo@bayside.example>\nSubject: Gate\n\nPlease fix the gate';

test.each([
  ['the same place, however it’s written', 'Fix the gate.\nAddress: 5  High St', 'gate'],
  ['another place', 'Fix the gate.\nAddress: 6 High St', undefined],
  ['a place that an answer has put right', `It’s 6 High St.\n\n${QUOTED} at 5 High St`, 'gate'],
  ['the same order number', 'Order 2214: 7 High St', 'numbered'],
])('the job for an order of a customer: %s', async (_rule, body, id) => {
  hold('jobs', [
    { id: 'other', customerName: 'Anna Lund', address: '5 High St' },
    { id: 'gate', customerName: 'BAYSIDE Strata', address: '5 high st' },
    {
      id: 'numbered',
      customerName: 'Bayside Strata',
      address: '8 High St',
      notes: 'Work Order #2214',
    },
  ]);
  arrive({ ...BAYSIDE, body });
  await pollInboxEmails();
  expect(jobFor(fwdOrders()[0]!)?.id).toBe(id);
});

test('an order that waits knows of the newest mail that answers it, also once that is dealt with', async () => {
  const order = (number: number, address: string) =>
    arrive({ ...BAYSIDE, subject: `Order ${number}`, body: `Please fix the gate at ${address}` });
  order(2214, '5 High St');
  order(2215, '5 High St');
  arrive({ ...BAYSIDE, subject: 'Gate', body: 'Please fix the gate' });
  arrive({ ...BAYSIDE, subject: 'Re: Order 2214', body: 'Please wait' });
  const last = arrive({ ...BAYSIDE, subject: 'Re: Order 2214', body: 'No need to attend' });
  arrive({ ...BAYSIDE, subject: 'RE: Gate', body: `It’s the one at 9 High St.\n\n${QUOTED}` });
  arrive({ sender: 'kim@else.example', subject: 'Re: Order 2215', body: 'Thanks' });
  await pollInboxEmails();
  const answers = () => fwdOrders().map((card) => answerTo(card, mailsSince())?.firstWords);
  const newest = ['No need to attend', undefined, 'It’s the one at 9 High St.'];
  expect(answers().slice(0, 4)).toEqual([...newest, 'No need to attend']);
  expect(answers().slice(4)).toEqual([undefined, undefined, undefined]);

  dismissInbox(`fwd_${last}`);
  expect(answers().slice(0, 3)).toEqual(newest);
  // On another device, or after a restart, only the backend knows of it.
  setSession({ access_token: 'token', user: { id: 'somebody else' } });
  await pollInboxEmails();
  setSession({ access_token: 'token', user: { id: owner } });
  await pollInboxEmails();
  expect(answers().slice(0, 3)).toEqual(newest);
});
