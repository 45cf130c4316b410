import { beforeEach, expect, test, vi } from 'vitest';
import type { ChangeLogEntry, LineItem } from '#core/types';
import { logChanges, logEventOn, logLines } from './change-log';
import { setSession } from './session';

const NOW = 1_770_000_000_000;

interface Logged {
  name?: unknown;
  price?: unknown;
  _log?: ChangeLogEntry[];
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  setSession({ access_token: 'token', user: { id: 'me' } });
});

test('field changes are logged as text, in the order asked for', () => {
  const before = { name: null, price: 12.3456, date: '10.00', same: 1 };
  const after: Logged = { name: 'Ann', price: 100 };
  logChanges(before, after, ['price', 'name', 'same', 'other']);
  const entry = { t: NOW, by: 'me', a: 'set' };
  expect(after._log).toEqual([
    { ...entry, f: 'price', o: '12.35', n: '100' },
    { ...entry, f: 'name', o: '', n: 'Ann' },
    { ...entry, f: 'same', o: '1', n: '' },
  ]);
});

test('a new record gets one entry, and one that didn’t change gets no log', () => {
  expect(logChanges(null, {} as Logged, ['name'])._log).toEqual([{ t: NOW, by: 'me', a: 'new' }]);
  expect(logChanges({ price: 2.5 }, { price: 2.499999 } as Logged, ['price'])).not.toHaveProperty(
    '_log',
  );
});

test('lines are told apart by what they describe', () => {
  const line = (desc: string, price: string, qty = '1'): LineItem => ({ desc, price, qty });
  const before = [line('Tap', '10'), line('Pipe', '5'), line('Labour', '80'), line(' ', '1')];
  const after = [line('labour ', '80', '2'), line('Valve', '7'), line('TAP', '12'), line('', '3')];
  const log = logLines(before, after, {} as Logged)._log!;
  expect(log.map(({ a, f, o, n }) => [a, f, o, n])).toEqual([
    ['qty', 'labour ', '1', '2'],
    ['line+', 'Valve', undefined, '7'],
    ['price', 'TAP', '10', '12'],
    ['line-', 'Pipe', undefined, undefined],
  ]);
  expect(logLines(before, before.toReversed(), {} as Logged)).not.toHaveProperty('_log');
});

test('events carry who did it, and the oldest of more than 40 entries go', () => {
  setSession(null);
  const record: Logged = {};
  for (let at = 0; at < 42; at++) logEventOn(record, 'photo+', String(at));
  logEventOn(record, 'approved', undefined, 'Mrs Tran');
  expect(record._log).toHaveLength(40);
  expect(record._log![0]).toMatchObject({ f: '3' });
  expect(record._log!.at(-1)).toEqual({ t: NOW, by: '', a: 'approved', f: '', w: 'Mrs Tran' });
});
