import { docTotal, isSettled } from './money';
import { toNumber } from './numbers';
import { amendedVersion, changedVersion, draftOf, wholeVersion } from './record-versions';
import type { Doc, Draft, StoredRecord } from './types';

/**
 * For tests: records as several devices change them apart from each other. A seed always gives the
 * same ones.
 */

export interface Version extends StoredRecord {
  readonly [field: string]: unknown;
}

interface Entry {
  id?: string;
  [field: string]: unknown;
}

export type Random = () => number;

export function randomNumbers(seed: number): Random {
  let state = seed;
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647;
}

export function pick<T>(random: Random, choices: readonly T[]): T {
  return choices[Math.floor(random() * choices.length)]!;
}

/** A new record, as this version of the app makes it or as an older one did. */
export function randomRecord(random: Random, id: string, time: number): Version {
  const lines = [
    { desc: 'Call-out', qty: '1', price: 30 },
    { desc: 'Call-out', qty: '1', price: 30 },
    { desc: 'Gutter guard – 1/2 day, with all the fixings and a second person to hold it', qty: 2 },
  ].slice(0, Math.floor(random() * 4));
  const record: Version = pick(random, [
    { id, type: 'invoice', status: 'sent', gst: '10', items: lines, payments: [], amountPaid: 0 },
    { id, type: 'invoice', status: 'sent', items: lines, photos: [{ id: 'p0', pending: true }] },
    { id, status: 'confirmed', lineItems: lines, notes: 'Gate', date: '2026-02-03', time: '09:00' },
    { id, amount: '12.50', items: lines },
    { id, name: 'Kim', msgs: [{ id: 'm0', text: 'Hi', at: time }] },
  ]);
  return pick(random, [changedVersion(undefined, record, time)!, { ...record, _u: time }, record]);
}

/** What somebody, a poll, an older version of the app or a restore makes of a record. */
export function randomChange(random: Random, was: Version, time: number): Version {
  if (random() < 0.03) return wholeVersion(structuredClone(was), time);
  if (random() < 0.1 && was.type === 'invoice') {
    const sentAt = new Date(time).toISOString();
    return changedVersion(undefined, { ...draftOf(was), status: 'sent', sentAt }, time)!;
  }
  const isOlderApp = random() < 0.1;
  const now = isOlderApp ? (structuredClone(was) as Draft<Version>) : draftOf(was);
  const doings = 1 + Math.floor(random() * 3);
  for (let doing = 0; doing < doings; doing++) edit(random, now, time);
  matchMoney(now, isCovered(was));
  if (isOlderApp) return { ...now, _u: time };
  const changed = random() < 0.2 ? amendedVersion(was, now) : changedVersion(was, now, time);
  // The app before this one passes on what it doesn't know.
  return {
    ...(changed ?? was),
    ...(time % 7 === 0 && was._set !== undefined && { _set: was._set }),
  };
}

/** As every version of the app does it: what the money covers from now on is paid, and the other way round. */
function matchMoney(now: Draft<Version>, wasCovered: boolean): void {
  if (isCovered(now) === wasCovered) return;
  if (!wasCovered) now.status = 'paid';
  else if (now.status === 'paid') now.status = 'sent';
}

function isCovered(record: Version): boolean {
  const total = docTotal(record as unknown as Doc);
  return total > 0 && isSettled(toNumber(record.amountPaid), total);
}

function edit(random: Random, now: Draft<Version>, time: number): void {
  const list = pick(random, ['items', 'lineItems', 'photos', 'payments', 'msgs']);
  const entries = (now[list] ?? []) as Entry[];
  const entry = pick(random, entries);
  // Payments all have a date, and come in its order.
  const dated = list === 'payments' && { date: new Date(time).toISOString() };
  const value = pick(random, [`${time}`, time % 1000, null, undefined, { a: [time] }]);
  pick<() => void>(random, [
    () => (now[pick(random, ['notes', 'name', 'address'])] = value),
    () => (now[pick(random, ['date', 'time', 'dateTo'])] = value),
    () => 'status' in now && (now.status = pick(random, ['draft', 'sent', 'done', 'paid'])),
    () => pay(random, now, time),
    () => pay(random, now, time),
    () => 'status' in now && (now.amountPaid = pick(random, [0, '20', 45.5])),
    () => (now._log = [...(now._log ?? []), { t: time - (time % 3), by: 'me', a: `${value}` }]),
    () =>
      (now[list] = [...entries, { desc: 'More', qty: 1, price: pick(random, [5, 90]), ...dated }]),
    () => (now[list] = [{ id: `n${time}`, text: 'First', ...dated }, ...entries]),
    () => (now[list] = entries.filter((other) => other !== entry)),
    () => !dated && (now[list] = entries.toReversed()),
    () => entry && (entry[pick(random, ['price', 'desc', 'url'])] = value),
    () => entry && delete entry[pick(random, ['price', 'pending'])],
  ])();
}

function pay(random: Random, now: Draft<Version>, time: number): void {
  if (!('status' in now)) return;
  const amount = pick(random, [10, 20.5, 100]);
  const date = new Date(time).toISOString();
  const method = time % 2 ? 'cash' : 'stripe';
  now.payments = [...((now.payments ?? []) as Entry[]), { amount, date, method }];
  now.amountPaid = Number(now.amountPaid ?? 0) + amount;
  if ((now.amountPaid as number) > 50) Object.assign(now, { status: 'paid', paidAt: date });
}
