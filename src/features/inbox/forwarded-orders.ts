/**
 * The forwarded e-mails that wait for somebody to make a quote or a job of them. The backend's table
 * says which: nothing of it is stored here, and a change of business leaves nothing behind.
 */
import { guarded } from '#core/guard';
import { counted, parseObject } from '#core/text';
import type { Customer } from '#core/types';
import type { ForwardedOrder } from '#core/work-order';
import { lists } from '#data/lists';
import { _isDemoMode } from '#data/mode';
import { type Answer, patientRequest } from '#data/patient-request';
import { noteChange } from '#data/records';
import { dataOwner, uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { SETTINGS } from '#platform/build-settings';
import { fetchTeamAddresses } from '#features/team/team-addresses';
import { desktopNotify } from '#services/notifications';
import { toast } from '#ui/message-bar';
import { _mapInboxRow, type InboxRow } from './inbox-row';
import { cardsOf, papersBeside, partsOf } from './mail-cards';
import { _scanInboxAttachment, keepScansOf } from './order-reading';

/** What each version of the backend's table has added. */
const COLUMNS = [
  'id,sender,subject,body,received_at',
  'attachment_mime,attachment_name,attachment_count,photo_count,mail_id,mail_parts',
  'sender_name',
];
const IDS_AT_ONCE = 1000;
const TEXTS_AT_ONCE = 50;
/** The backend's answer to a column that its table doesn't have. */
const UNKNOWN_COLUMN = /"code":\s*"(?:42703|PGRST204)"/;
const USED_KEY = 'quorvel_fwd_used';

interface Waiting {
  owner: string | null;
  /** The customers that the orders were compared with. */
  among: readonly Customer[];
  /** One for each row. */
  orders: readonly ForwardedOrder[];
  /** The latest that somebody has dealt with: an order that still waits may be answered by one. */
  dealtWith: readonly ForwardedOrder[];
  rows: readonly InboxRow[];
  /** Those of the orders that are shown. */
  cards: readonly ForwardedOrder[];
}

let waiting: Waiting = {
  owner: null,
  among: [],
  orders: [],
  dealtWith: [],
  rows: [],
  cards: [],
};
/** How many of these this backend knows. */
let versions = COLUMNS.length;
/** The business whose poll is under way. */
let polling: string | null = null;
/** Used or dismissed here, by row: a poll that was under way then still brings them. */
const used = new Set<string>();

function currentOwner(): string | null {
  return _isDemoMode ? null : dataOwner();
}

/** The cards of the business that's open now, oldest first. */
export function fwdOrders(): readonly ForwardedOrder[] {
  return waiting.owner === currentOwner() ? waiting.cards : [];
}

/** All mails since the first that waits, also those that somebody has dealt with. */
export function mailsSince(): readonly ForwardedOrder[] {
  return waiting.owner === currentOwner() ? [...waiting.cards, ...waiting.dealtWith] : [];
}

export async function pollInboxEmails(): Promise<void> {
  const owner = currentOwner();
  if (!owner || polling === owner) return;
  polling = owner;
  try {
    const ids = await waitingIds(owner);
    const marked = ids && (await markedSince(owner, ids[0]));
    const rows = marked && (await rowsOf(owner, [...ids, ...marked]));
    if (rows && currentOwner() === owner) takeIn(owner, rows, marked);
  } catch (failure) {
    console.info('[INBOX] the next poll asks again', failure);
  } finally {
    if (polling === owner) polling = null;
  }
}

/** Only what is new is fetched with its text, since the poll comes every half minute. */
async function rowsOf(owner: string, ids: readonly InboxRow['id'][]): Promise<InboxRow[] | null> {
  const rows = new Map(waiting.owner === owner ? waiting.rows.map((row) => [row.id, row]) : []);
  const unknown = ids.filter((id) => !rows.has(id));
  // Somebody may have joined who forwards mail, too.
  if (unknown.length) await fetchTeamAddresses();
  for (let start = 0; start < unknown.length; start += TEXTS_AT_ONCE) {
    const some = await rowsWith(owner, unknown.slice(start, start + TEXTS_AT_ONCE));
    if (!some) return null;
    for (const row of some) rows.set(row.id, row);
  }
  return ids.flatMap((id) => rows.get(id) ?? []);
}

/** All of them: whoever leaves many lying must hear of a new one, too. */
async function waitingIds(owner: string): Promise<InboxRow['id'][] | null> {
  const ids: InboxRow['id'][] = [];
  for (;;) {
    const after = ids.length ? `&id=gt.${ids.at(-1)}` : '';
    const page = rowsIn(
      await askTable(
        'GET',
        `user_id=eq.${owner}&processed=eq.false${after}&select=id&order=id.asc&limit=${IDS_AT_ONCE}`,
      ),
    );
    if (!page) return null;
    ids.push(...page.map(({ id }) => id));
    if (page.length < IDS_AT_ONCE) return ids;
  }
}

/** The latest that came after the first one that waits, and that somebody has dealt with. */
async function markedSince(
  owner: string,
  first: InboxRow['id'] | undefined,
): Promise<InboxRow['id'][] | null> {
  if (first === undefined) return [];
  const filter = `user_id=eq.${owner}&processed=eq.true&id=gt.${first}`;
  const latest = `select=id&order=id.desc&limit=${TEXTS_AT_ONCE}`;
  return rowsIn(await askTable('GET', `${filter}&${latest}`))?.map(({ id }) => id) ?? null;
}

async function rowsWith(owner: string, ids: readonly InboxRow['id'][]): Promise<InboxRow[] | null> {
  const filter = `id=in.(${ids.join(',')})&user_id=eq.${owner}`;
  const answer = await askTable('GET', `${filter}&select=${COLUMNS.slice(0, versions).join()}`);
  if (answer.ok || versions === 1 || !UNKNOWN_COLUMN.test(answer.text)) return rowsIn(answer);
  // An older backend: the inbox works without what it doesn't tell.
  versions -= 1;
  return rowsWith(owner, ids);
}

function rowsIn({ ok, text }: Answer): InboxRow[] | null {
  const rows: unknown = ok ? JSON.parse(text) : null;
  return Array.isArray(rows) ? (rows as InboxRow[]) : null;
}

function askTable(method: 'GET' | 'PATCH', filter: string, body?: object): Promise<Answer> {
  const address = `${SETTINGS.SB_URL}/rest/v1/vlm_inbox?${filter}`;
  return patientRequest(address, { method, ...(body && { body: JSON.stringify(body) }) });
}

function takeIn(owner: string, all: readonly InboxRow[], marked: readonly InboxRow['id'][]): void {
  const before = new Set(waiting.owner === owner ? waiting.orders.map(({ mailId }) => mailId) : []);
  const done = new Set([...used, ...unmarked(), ...marked.map(String)]);
  const rows = all.filter(({ id }) => !done.has(String(id)));
  const others = all.filter(({ id }) => done.has(String(id)));
  const lost = others.filter(({ id }) => !marked.includes(id)).map(({ id }) => String(id));
  if (lost.length) guarded('marks of used orders', () => mark(lost));

  keepScansOf(rows.map(({ id }) => String(id)));
  const among = lists.custs;
  const isSame = waiting.owner === owner && waiting.among === among;
  const mapped = isSame ? [...waiting.orders, ...waiting.dealtWith] : [];
  const known = new Map(mapped.map((order) => [order.rowId, order]));
  const read = (row: InboxRow) => guarded('forwarded order', () => _mapInboxRow(row)) ?? [];
  const orders = rows.flatMap((row) => {
    const order = known.get(String(row.id));
    // Most polls bring nothing new. What may have been read since is looked at again.
    const isSettled = order && !['reading', 'late', 'capped'].includes(order.pdfState);
    return isSettled ? order : read(row);
  });
  const dealtWith = others.flatMap((row) => known.get(String(row.id)) ?? read(row));
  hold({ owner, among, orders, dealtWith, rows: all });
  for (const order of orders) readPdf(order);
  announce(fwdOrders().filter(({ mailId }) => !before.has(mailId)));
  const papers = papersBeside(orders).map(({ rowId }) => rowId);
  if (papers.length) guarded('marks of papers beside orders', () => mark(papers));
}

function hold(next: Omit<Waiting, 'cards'>): void {
  waiting = { ...next, cards: cardsOf(next.orders) };
  // The Inbox and the bell draw themselves again.
  noteChange('ibJobs');
}

function readPdf({ rowId, pdfState }: ForwardedOrder): void {
  if (pdfState !== 'reading' && pdfState !== 'late') return;
  guarded('PDF of a forwarded order', async () => {
    if (!(await _scanInboxAttachment(rowId))) return;
    const row = waiting.rows.find(({ id }) => String(id) === rowId);
    if (!row || waiting.owner !== currentOwner()) return;
    const read = _mapInboxRow(row);
    const before = fwdOrders();
    const orders = waiting.orders.map((order) => (order.rowId === rowId ? read : order));
    hold({ ...waiting, orders });
    // A second order in the same mail; the first has been announced with it.
    if (fwdOrders().length > before.length) announce([read]);
  });
}

function announce(orders: readonly ForwardedOrder[]): void {
  if (!orders.length) return;
  const many = orders.length > 1;
  toast(`${counted(orders.length, 'new work order')} received ✉`);
  guarded('vibration', () => navigator.vibrate?.(15));
  desktopNotify({
    title: many ? `${orders.length} new work orders` : 'New work order',
    body: 'Received by email — waiting in your notifications',
    kind: 'notifs',
    id: `inbox${orders.map(({ rowId }) => rowId).join('-')}`,
  });
}

/**
 * Takes orders out of the Inbox, here and on every other device: somebody has dismissed them, or has
 * saved what they made of them.
 */
export function ordersUsed(ids: readonly string[]): void {
  const rowIds = fwdOrders()
    .filter(({ id }) => ids.includes(id))
    .flatMap((card) => partsOf(card, waiting.orders))
    .map(({ rowId }) => rowId);
  if (!rowIds.length) return;
  for (const rowId of rowIds) used.add(rowId);
  keepUnmarked([...unmarked(), ...rowIds]);
  const isUsed = ({ rowId }: ForwardedOrder) => rowIds.includes(rowId);
  const orders = waiting.orders.filter((order) => !isUsed(order));
  const dealtWith = [...waiting.dealtWith, ...waiting.orders.filter(isUsed)];
  hold({ ...waiting, orders, dealtWith });
  guarded('mark of used orders', () => mark(rowIds));
}

export function dismissInbox(id: string): void {
  ordersUsed([id]);
}

/** A mark that doesn't arrive is repeated by the next poll that still brings the order. */
async function mark(rowIds: readonly string[]): Promise<void> {
  const owner = currentOwner();
  const answer = await askTable('PATCH', `id=in.(${rowIds.join(',')})`, { processed: true }).catch(
    () => null,
  );
  if (answer?.ok && currentOwner() === owner) {
    keepUnmarked(unmarked().filter((rowId) => !rowIds.includes(rowId)));
  }
}

/** The used orders that the backend hasn't heard of: a new start of the page must know them. */
function unmarked(): string[] {
  const { rows } = parseObject(readText(uidKey(USED_KEY))) ?? {};
  return Array.isArray(rows) ? rows.map(String) : [];
}

function keepUnmarked(rows: readonly string[]): void {
  writeText(uidKey(USED_KEY), JSON.stringify({ rows }));
}
