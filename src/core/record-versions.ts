import { docTotal, isSettled } from './money';
import { toCents, toNumber } from './numbers';
import { isPaidOnline } from './payment-methods';
import { byText, isObject } from './text';
import type { Doc, Draft, StoredRecord } from './types';

/**
 * How two versions of a record become one: what one person changed stands until somebody changes
 * that very thing. `private.joined` in backend/schema.sql is the same rule for the stored rows, in
 * the same steps: what changes here changes there.
 *
 * Beside `_u` a record carries the times of what changed lately, `_when`: of a field (`status`), of
 * an entry that came or went (`items/l1`), of a field of an entry (`items/l1/price`) and of a list's
 * order (`items`). Everything else has the time under `*`.
 *
 * A job has the price 80 and the line l1 "Call-out" at 30. Two people change it apart:
 *
 *     at 110   price 90                   l1 "Call-out" at 35
 *     at 120   price 95   status "done"   l1 "Weekend call-out" at 30   l2 "Tap" at 20
 *     joined   price 95   status "done"   l1 "Weekend call-out" at 35   l2 "Tap" at 20
 *
 * Of the two new prices the later one stands, and so does the 35: whoever was later never changed it.
 *
 * What follows from several changes is reckoned anew each time and never decides by itself: `amountPaid`
 * from the payments, and whether an invoice is paid from what people set (`_set`, where the record shows
 * another status) and what the money covers by now.
 */

type Fields = Readonly<Record<string, unknown>>;
type Times = Readonly<Record<string, number>>;

interface Version {
  readonly fields: Fields;
  readonly times: Times;
}

/** What somebody has set of whether a record is paid, and when. */
interface Choice {
  readonly at: number;
  readonly status?: unknown;
  readonly paidAt?: unknown;
  readonly paidBy?: unknown;
  /** What came in beside the listed payments. */
  readonly beside: number;
  /** Whether the money covered the total then. */
  readonly covered: boolean;
}

/** The lists that are joined entry by entry. */
const LISTS = ['photos', 'items', 'pieces', 'lineItems', 'payments', 'msgs'];
/** What tells entries without an id apart: older versions of the app wrote such. */
const TELLING = ['date', 'amount', 'method', 'qty', 'price', 'desc', 'url', 'at', 'text'];
const LONGEST_KEY = 60;
const STAMPS = ['_u', '_by', '_when', '_unpaid', '_set'];
/** What is set together, at the time of the status. */
const SETTLED = ['status', 'paidAt', 'paidBy', 'amountPaid'];
/** When work is done. Whoever moves it sets all of that: the day of one and the time of another are nobody's. */
const PLANNED = ['date', 'time', 'dateTo', 'multiDay', 'ongoing'];
/** What an invoice asks its customer for. Once it has gone out, only who has heard of that changes it. */
const ASKED = ['items', 'pieces', 'gst'];
const LONGEST_LOG = 40;
/** Set by a restore. Otherwise a missing payment was only removed if its own path says so. */
const ALL_PAYMENTS = 'payments/*';
/** Older changes keep one time for them all. */
const REMEMBERED_MS = 30 * 24 * 3_600_000;

/**
 * What to store for a change at a time that is later than the record's own; null when nothing has
 * changed. The fields of `anew` count as changed then, also where they are as before.
 */
export function changedVersion<T extends StoredRecord>(
  was: T | undefined,
  now: T,
  time: number,
  anew: readonly (keyof T)[] = [],
): T | null {
  const next = prepared(now, was, was && time);
  if (!was) return withoutMissing({ ...next, _u: time, _when: undefined, _set: undefined });
  const before = timesOf(was);
  // What two people start from has no moment but counts from 1. With an upload's time for all of it, a
  // missing field would beat what another device has set.
  const old = Object.values(before).filter(
    (changed) => changed > REMEMBERED_MS && changed < time - REMEMBERED_MS,
  );
  const said = Object.fromEntries(anew.map((field) => [field, time]));
  const times = { ...before, '*': Math.max(before['*'] ?? 0, ...old), ...said };
  return withTimes(was, next, times, () => time);
}

/**
 * What to store for a change that nobody asked for, as after an upload: each thing counts as changed
 * right after its last change, before whatever a person makes of it meanwhile on another device.
 */
export function amendedVersion<T extends StoredRecord>(was: T, now: T): T | null {
  const next = prepared(now, was, asTime(was._u) + 1);
  const before = timesOf(was);
  return withTimes(was, next, before, (path) => {
    // An entry that goes has to go with all that was changed of it: else it would come back from other devices.
    const isEntry = path.includes('/');
    const names = Object.keys(before).filter(
      (name) => `${path}/`.startsWith(`${name}/`) || (isEntry && name.startsWith(`${path}/`)),
    );
    return Math.max(before['*'] ?? 0, ...names.map((name) => before[name]!)) + 1;
  });
}

function withTimes<T extends StoredRecord>(
  was: T,
  next: T,
  before: Times,
  timeFor: (path: string) => number,
): T | null {
  const paths = changedPaths(was, next);
  if (!paths.length) return null;
  const times = { ...before, ...Object.fromEntries(paths.map((path) => [path, timeFor(path)])) };
  // Also where it isn't shown as paid any more, since somebody has put more work on it.
  const wasPaid = [was, ...choicesOf(versionOf(was))].some(isPaid);
  const isInvoice = fieldOf(next, 'type') === 'invoice';
  // Money outlasts the word of somebody who hadn't heard of it. Any other status goes by its time.
  const turnedBack = (wasPaid || !isInvoice) && !isPaid(next) && paths.includes('status');
  return withoutMissing({
    ...next,
    _u: Math.max(...Object.values(times)),
    _when: shortened(times),
    _unpaid: turnedBack ? times.status : was._unpaid,
    _set: paths.includes('status') ? undefined : versionOf(was).fields._set,
  });
}

/**
 * What to store for a change that was made at a time of its own, as news that arrives late tells it:
 * what has been changed or removed since then stays. Null when there is nothing left to change.
 */
export function lateVersion<T extends StoredRecord>(was: T, now: T, time: number): T | null {
  const before = timesOf(was);
  // What has one time for all its fields was hardly changed in each of them.
  const at = Math.max(time, (before['*'] ?? 0) + 1);
  const version = withTimes(was, prepared(now, was, at), before, () => at);
  if (!version) return null;
  const late = joined(version, was);
  const isNews = (field: string) =>
    field !== '_log' && !isSame(fieldOf(was, field), fieldOf(late, field));
  return fieldNames(was, late).some(isNews) ? late : null;
}

/** A record as a restore brings it back: it undoes whatever was changed before, payments too. */
export function wholeVersion<T extends StoredRecord>(record: T, time: number): T {
  const times = { '*': time, [ALL_PAYMENTS]: time };
  const version = {
    ...withEntryIds(record),
    _u: time,
    _when: times,
    _unpaid: time,
    _set: undefined,
  };
  return withoutMissing(version);
}

/**
 * What goes up for a deleted record. Payments outlast it: somebody else may bring the invoice back. One that
 * has gone out elsewhere stands against a delete that was meant for a draft, and so does one with money that
 * the delete doesn't list.
 */
export function deletedVersion(record: StoredRecord, time: number): object {
  const isUnsent = fieldOf(record, 'status') === 'draft' && !fieldOf(record, 'sentAt');
  const deleted = { id: record.id, deleted: true, _u: time, ...(isUnsent && { unsent: true }) };
  const payments = entriesOf(record, 'payments');
  if (!payments.length && fieldOf(record, 'type') !== 'invoice') return deleted;
  const times = Object.entries(timesOf(record)).filter(([path]) => path.startsWith('payments/'));
  return { ...deleted, payments, _when: { ...Object.fromEntries(times), deleted: time } };
}

/**
 * A record that was changed after its delete, as the backend has it: what's older than the delete counts as
 * changed with it. Else a line that is added as late news would count as removed there.
 */
export function survivingVersion<T extends StoredRecord>(record: T, deletedAt: number): T {
  const times = timesOf(record);
  if ((times['*'] ?? 0) >= deletedAt) return record;
  return { ...record, _when: shortened({ ...times, '*': deletedAt }) };
}

/** When a field, a list or an entry (`items/l1`) was last changed, as far as the record tells. */
export function changedAt(record: StoredRecord, path: string): number {
  return lastChange(versionOf(record), path);
}

/**
 * Whether a document as it `was` here holds changes under a path of which its sender hadn't heard, and that no
 * restore has undone since.
 */
export function isUnheard(was: Doc, path: string, sent: Doc): boolean {
  const heard = sent.sentAsOf ?? { '*': changedAt(sent, 'sentAt') };
  const restoredAt = broughtBackAt(sent);
  return Object.entries(timesOf(was)).some(([changed, time]) => {
    // Older changes have one time for them all: the latest's, which the sender may still have apart.
    if (changed === '*' && Object.values(heard).includes(time)) return false;
    const isOfPath = changed === '*' || `${changed}/`.startsWith(`${path}/`);
    return isOfPath && time > Math.max(restoredAt, heard['*'] ?? 0, heard[changed] ?? 0);
  });
}

/** When a restore has brought a record back; 0 when none did. */
export function broughtBackAt(record: StoredRecord): number {
  return timeOf(versionOf(record), ALL_PAYMENTS);
}

/** A copy for a form to work on. Its entries have ids, which stay whatever is changed on them. */
export function draftOf<T extends StoredRecord>(record: T): Draft<T> {
  return structuredClone(withEntryIds(record)) as Draft<T>;
}

/**
 * The record that two versions make together, whichever of them comes first: devices agree in the end. Only
 * of a list that three people change apart, one of them by removing lines or putting them in order, the
 * result can depend on who is heard first. So can what an invoice asks for, where one of them has sent it and
 * another one takes that back, by a restore or by making a quote of it.
 */
export function joined<T extends StoredRecord>(held: T, other: T): T {
  if (isSame(held, other)) return other;
  const [ours, theirs] = [versionOf(held), versionOf(other)];
  const sent = sentVersion(ours, theirs);
  const record: Record<string, unknown> = {};
  for (const field of fieldNames(held, other)) {
    const [our, their] = [fieldOf(held, field), fieldOf(other, field)];
    if (isSame(our, their)) record[field] = their;
    else if (sent && ASKED.includes(field)) record[field] = sent.fields[field];
    else if (LISTS.includes(field) && hasEntries(held, field) && hasEntries(other, field)) {
      record[field] = joinedList(field, ours, theirs);
    } else record[field] = laterOf(field, ours, theirs).fields[field];
  }
  const unpaid = Math.max(asTime(held._unpaid), asTime(other._unpaid));
  const choices = joinedChoices([...choicesOf(ours), ...choicesOf(theirs)], unpaid);
  settle(record, choices[0]!);

  const isTheirs = isLater(asTime(other._u), other._by, asTime(held._u), held._by);
  const { _u, _by } = isTheirs ? other : held;
  const _when = joinedTimes(ours, theirs, sent);
  const version = withoutMissing({
    ...record,
    _u,
    _by,
    // One time for everything is what `_u` says. Apps that leave it out would send the record again and again.
    _when: isSame(_when, { '*': _u }) ? undefined : _when,
    _unpaid: unpaid || undefined,
    _log: joinedLog(held, other),
  } as unknown as T);
  if (isSame(choicesOf(versionOf(version)), choices)) return version;
  return { ...version, _when, _set: choices };
}

/** Of two changes from one moment the one with the greater text stands: every device can tell which. */
function isLater(time: number, value: unknown, otherTime: number, other: unknown): boolean {
  return time === otherTime ? textOf(value) > textOf(other) : time > otherTime;
}

/** The version of which a field stands. */
function laterOf(field: string, ours: Version, theirs: Version): Version {
  const [our, their] = [changedWith(ours.fields, field), changedWith(theirs.fields, field)];
  return isLater(timeOf(theirs, field), their, timeOf(ours, field), our) ? theirs : ours;
}

/** The version of an invoice that its customer was sent, where the other one hasn't heard of that. */
function sentVersion(ours: Version, theirs: Version): Version | undefined {
  if (isSame(ours.fields.sentAt, theirs.fields.sentAt)) return undefined;
  const sent = laterOf('sentAt', ours, theirs);
  const { type } = laterOf('type', ours, theirs).fields;
  return sent.fields.sentAt && type === 'invoice' ? sent : undefined;
}

/** What a field of a record is set together with, or the field alone. */
function changedWith(record: object, field: string): unknown {
  if (!PLANNED.includes(field)) return fieldOf(record, field);
  return Object.fromEntries(PLANNED.map((planned) => [planned, fieldOf(record, planned)]));
}

function joinedList(list: string, ours: Version, theirs: Version): readonly Fields[] {
  const [first, second] = isListLater(list, theirs, ours) ? [theirs, ours] : [ours, theirs];
  const [held, other] = [keyed(first.fields, list), keyed(second.fields, list)];
  const keys = [...held.keys(), ...[...other.keys()].filter((key) => !held.has(key))];
  const entries = keys.flatMap((key) => {
    const path = `${list}/${key}`;
    const [our, their] = [held.get(key), other.get(key)];
    const isKept =
      our && their
        ? true
        : our
          ? lastChange(first, path) >= removedAt(second, list, path, our)
          : lastChange(second, path) >= removedAt(first, list, path, their!);
    if (!isKept) return [];
    const entry = withId(joinedEntry(path, our, their, first, second), key);
    const came = Math.max(first.times[path] ?? 0, second.times[path] ?? 0);
    // Payments come in the order in which the money did, each before its corrections, which have its date.
    // What else came since somebody put the list in order follows in the order in which it came.
    if (list === 'payments') return { entry, date: String(entry.date ?? ''), came: 0 };
    return { entry, date: '', came: came > timeOf(first, list) ? came : 0 };
  });
  return entries
    .sort((a, b) => byText(a.date, b.date) || a.came - b.came)
    .map(({ entry }) => entry);
}

/** Of two lists in which nobody has changed the order the longer one knows more. */
function isListLater(list: string, version: Version, other: Version): boolean {
  const [time, otherTime] = [timeOf(version, list), timeOf(other, list)];
  if (time !== otherTime) return time > otherTime;
  const [entries, others] = [entriesOf(version.fields, list), entriesOf(other.fields, list)];
  return isLater(entries.length, entries, others.length, others);
}

function joinedEntry(
  path: string,
  our: Fields | undefined,
  their: Fields | undefined,
  ours: Version,
  theirs: Version,
): Fields {
  if (!our || !their) return our ?? their!;
  const entry: Record<string, unknown> = {};
  for (const name of namesIn(our, their)) {
    const [time, otherTime] = [ours, theirs].map((one) => timeOf(one, path, `${path}/${name}`));
    entry[name] = (isLater(time!, our[name], otherTime!, their[name]) ? our : their)[name];
  }
  return withoutMissing(entry);
}

/** What somebody has set of a record's status: it goes together, and with what the money covered then. */
function choicesOf(version: Version): readonly Choice[] {
  const { status, paidAt, paidBy } = version.fields;
  const set = entriesOf(version.fields, '_set') as unknown as readonly Choice[];
  // A version of the app that doesn't know them passes them on with a status that was set later.
  if (set.some(({ at }) => at >= (version.times.status ?? 0))) return set;
  const at = timeOf(version, 'status');
  const beside = unlisted(version.fields);
  return [
    withoutMissing({ at, status, paidAt, paidBy, beside, covered: isCovered(version.fields) }),
  ];
}

/**
 * What stands of them comes first. Only somebody who saw an invoice paid can turn it back, whatever the times
 * of other changes say; but then the latest of those stands.
 */
function joinedChoices(choices: readonly Choice[], unpaid: number): readonly Choice[] {
  const known = choices.filter(({ status }) => status !== undefined);
  const latest = (wanted: readonly Choice[]) =>
    wanted.reduce((one, other) => (isLater(other.at, other, one.at, one) ? other : one));
  if (!known.length) return [latest(choices)];
  const [paid, open] = [known.filter(isPaid), known.filter((choice) => !isPaid(choice))];
  if (!paid.length) return [latest(open)];
  const stands = latest(paid);
  if (!open.length) return [stands];
  const other = latest(open);
  if (stands.at < unpaid) return [other];
  return other.at > stands.at ? [stands, other] : [stands];
}

/** What the payments of both versions cover is paid, and what one has put on top of a paid invoice is owing. */
function settle(
  record: Record<string, unknown>,
  { status, paidAt, paidBy, beside, covered }: Choice,
): void {
  const payments = entriesOf(record, 'payments');
  const paid = toCents(beside + sumOf(payments));
  if (paid || 'amountPaid' in record) record.amountPaid = paid;
  Object.assign(record, { status, paidAt, paidBy });
  const isCoveredNow = isCovered(record);
  if (isCoveredNow === covered) return;
  if (isCoveredNow) {
    record.status = 'paid';
    record.paidAt ??= payments.at(-1)?.date;
  } else if (isPaid(record)) record.status = 'sent';
}

function joinedTimes(ours: Version, theirs: Version, sent: Version | undefined): Times {
  const times: Record<string, number> = {};
  for (const version of [ours, theirs]) {
    for (const [changed, time] of Object.entries(version.times)) {
      const isDropped = sent && version !== sent && ASKED.includes(changed.split('/')[0]!);
      // It must not decide about a third version. The log decides nothing, and `_u` may be this time.
      const path = isDropped ? '_log' : changed;
      times[path] = Math.max(times[path] ?? 0, time);
    }
  }
  return shortened(times);
}

/** A value as the database writes it, which has the same rule; nothing is less than anything. */
function textOf(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(textOf).join(', ')}]`;
  if (!isObject(value)) return JSON.stringify(value) ?? '';
  const names = Object.keys(value)
    .filter((name) => value[name] !== undefined)
    .sort((a, b) => a.length - b.length || byText(a, b));
  return `{${names.map((name) => `${JSON.stringify(name)}: ${textOf(value[name])}`).join(', ')}}`;
}

function joinedLog(held: StoredRecord, other: StoredRecord): unknown {
  const entries = [...entriesOf(held, '_log'), ...entriesOf(other, '_log')];
  const each = new Map(entries.map((entry) => [textOf(entry), entry]));
  const log = [...each].sort(([one], [another]) => byText(one, another)).map(([, entry]) => entry);
  return log.length ? inOrder(log) : undefined;
}

function inOrder(log: readonly Fields[]): readonly Fields[] {
  return log.toSorted((a, b) => asTime(a.t) - asTime(b.t)).slice(-LONGEST_LOG);
}

function versionOf(record: StoredRecord): Version {
  const { _set, ...fields } = record;
  return { fields: isKnown(record) ? { ...fields, _set } : fields, times: timesOf(record) };
}

/** An older version of the app changes `_u` and passes the other stamps on as they were. */
function isKnown({ _u, _when }: StoredRecord): boolean {
  const times = isObject(_when) ? Object.values(_when) : [];
  return times.every((time) => typeof time === 'number') && Math.max(...times) === _u;
}

export function timesOf(record: StoredRecord): Times {
  const times = isKnown(record) ? record._when! : { '*': asTime(record._u) };
  const payments = [...keyed(record, 'payments').keys()].map((key) => `payments/${key}`);
  const came = payments.map((path) => [path, times[path] ?? times['*'] ?? 0]);
  // Older versions of the app noted a time for each of the fields.
  const moved = Math.max(...PLANNED.map((field) => times[field] ?? 0));
  const plan = moved ? PLANNED.map((field) => [field, moved]) : [];
  return { ...times, ...Object.fromEntries([...came, ...plan]) };
}

function asTime(noted: unknown): number {
  return typeof noted === 'number' ? noted : 0;
}

/**
 * When the last of these paths changed, of which each contains the next. Payments have a time each: what
 * else has changed tells nothing of them.
 */
function timeOf({ times }: Version, ...paths: string[]): number {
  const all = paths[0]!.startsWith('payments/') ? 0 : (times['*'] ?? 0);
  return Math.max(all, ...paths.map((path) => times[path] ?? 0));
}

/** When an entry that is there came or was last changed. */
function lastChange(version: Version, path: string): number {
  const within = Object.keys(version.times).filter((name) => name.startsWith(`${path}/`));
  return timeOf(version, path, ...within);
}

/**
 * Since when an entry is known to be missing. A removal stands against a change from its moment. What a
 * customer has paid by card on the web no restore takes back: nobody in the business has entered it.
 */
function removedAt({ times }: Version, list: string, path: string, entry: Fields): number {
  const restored = isPaidOnline(entry) ? -1 : (times[ALL_PAYMENTS] ?? -1);
  const others = list === 'payments' ? restored : (times['*'] ?? 0);
  return Math.max(others, (times[path] ?? -1) + 0.5);
}

/** Without the times that say no more than the one for everything, which tells nothing of payments. */
function shortened(times: Times): Times {
  const isNews = ([path, time]: [string, number]) =>
    path === '*' || path.startsWith('payments/') || time > (times['*'] ?? 0);
  return Object.fromEntries(Object.entries(times).filter(isNews));
}

function changedPaths(was: StoredRecord, now: StoredRecord): string[] {
  return fieldNames(was, now).flatMap((field) => {
    if (isSame(fieldOf(was, field), fieldOf(now, field))) return [];
    if (LISTS.includes(field) && hasEntries(was, field) && hasEntries(now, field)) {
      return changedEntries(field, keyed(was, field), keyed(now, field));
    }
    // What the payments add up to changes with them.
    if (field === 'amountPaid' && unlisted(was) === unlisted(now)) return [];
    if (PLANNED.includes(field)) return PLANNED;
    return SETTLED.includes(field) ? 'status' : field;
  });
}

function changedEntries(
  list: string,
  was: ReadonlyMap<string, Fields>,
  now: ReadonlyMap<string, Fields>,
): string[] {
  const kept = [...was.keys()].filter((key) => now.has(key));
  const added = [...now.keys()].filter((key) => !was.has(key));
  const removed = [...was.keys()].filter((key) => !now.has(key));
  const changed = kept.flatMap((key) => {
    const [before, after] = [was.get(key)!, now.get(key)!];
    return namesIn(before, after)
      .filter((field) => field !== 'id' && !isSame(before[field], after[field]))
      .map((field) => `${key}/${field}`);
  });
  const isOrdered = isSame([...now.keys()], [...kept, ...added]);
  const paths = [...added, ...removed, ...changed].map((path) => `${list}/${path}`);
  return isOrdered ? paths : [list, ...paths];
}

/** As versions are stored: entries with ids, and the log by time whosever clock wrote it. */
function prepared<T extends StoredRecord>(record: T, was?: T, time?: number): T {
  const log = entriesOf(record, '_log');
  return { ...withEntryIds(record, was, time), ...(log.length && { _log: inOrder(log) }) };
}

/** The record with an id on every entry of its lists: the one that it had, else the entry's key. */
export function withEntryIds<T extends StoredRecord>(record: T, was?: T, time?: number): T {
  const lists = LISTS.filter((list) => {
    const ids = entriesOf(record, list).map(({ id }) => id);
    return !ids.every(Boolean) || new Set(ids).size < ids.length;
  });
  if (!lists.length) return record;
  const named = lists.map((list) => [
    list,
    withIds(entriesOf(record, list), keyed(was, list), time),
  ]);
  return { ...record, ...Object.fromEntries(named) };
}

function withIds(entries: readonly Fields[], before: ReadonlyMap<string, Fields>, time?: number) {
  const given = new Set<string>();
  const there = new Set(entries.map(({ id }) => id));
  const free = [...before].filter(([key]) => !there.has(key));
  return entries.map((entry) => {
    const text = tellingText(entry);
    const place = entry.id ? -1 : free.findIndex(([, was]) => tellingText(was) === text);
    const known = entry.id || free.splice(place, place < 0 ? 0 : 1)[0]?.[0];
    // Two devices may add a line with the same words: those are two lines.
    const key = String(known ?? (time === undefined ? text : `${text} ${time}`));
    let id = key;
    for (let number = 2; given.has(id); number++) id = `${key} ${number}`;
    given.add(id);
    return withId(entry, id);
  });
}

function withId(entry: Fields, id: string): Fields {
  return String(entry.id) === id ? entry : { ...entry, id };
}

/** The entries of a list by what tells them apart: their id or their text, numbered where equal. */
function keyed(record: object | undefined, list: string): Map<string, Fields> {
  const found = new Map<string, Fields>();
  const counts = new Map<string, number>();
  for (const entry of record ? entriesOf(record, list) : []) {
    const text = String(entry.id || tellingText(entry));
    const number = (counts.get(text) ?? 0) + 1;
    counts.set(text, number);
    found.set(number > 1 ? `${text} ${number}` : text, entry);
  }
  return found;
}

function tellingText(entry: Fields): string {
  const texts = TELLING.map((field) => entry[field] ?? {}).filter((text) => !isObject(text));
  return [...texts.join(' ')].slice(0, LONGEST_KEY).join('');
}

function entriesOf(record: object, list: string): readonly Fields[] {
  return hasEntries(record, list) ? ((fieldOf(record, list) ?? []) as Fields[]) : [];
}

/** False for what isn't a list of entries, as odd records have it: it's joined as a plain field. */
function hasEntries(record: object, list: string): boolean {
  const entries = fieldOf(record, list) ?? [];
  return Array.isArray(entries) && entries.every(isObject);
}

function isPaid(record: object): boolean {
  return 'status' in record && record.status === 'paid';
}

function isCovered(doc: object): boolean {
  const total = docTotal({ ...doc, items: entriesOf(doc, 'items') as unknown as Doc['items'] });
  return total > 0 && isSettled(toNumber(fieldOf(doc, 'amountPaid')), total);
}

function sumOf(payments: readonly Fields[]): number {
  return payments.reduce((sum, { amount }) => sum + toNumber(amount), 0);
}

/** What came in beside the listed payments. */
function unlisted(doc: object): number {
  return toCents(toNumber(fieldOf(doc, 'amountPaid')) - sumOf(entriesOf(doc, 'payments')));
}

/** The fields that people change, of either version. */
function fieldNames(one: object, other: object): string[] {
  return namesIn(one, other).filter((field) => !STAMPS.includes(field));
}

function fieldOf(record: object, field: string): unknown {
  return (record as Fields)[field];
}

function namesIn(one: object, other: object): string[] {
  return [...new Set([...Object.keys(one), ...Object.keys(other)])];
}

function withoutMissing<T extends object>(record: T): T {
  const stored: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(record)) if (value !== undefined) stored[name] = value;
  return stored as T;
}

/** Whether two values are stored as the same: whatever the order of their fields. */
function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((value, at) => isSame(value, other[at]));
  }
  if (!isObject(one) || !isObject(other)) return false;
  return namesIn(one, other).every((name) => isSame(one[name], other[name]));
}
