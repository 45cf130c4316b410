/*
 * Runs the search against small record lists held in memory and compares the ids it finds, order
 * included. Before each test the lists are filled anew and the session is reset; a test may then
 * change records, replace a list or sign in with a role before it searches again.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Job } from '#core/types';
import { hold } from '#data/lists';
import { change } from '#data/records';
import { setSession } from '#data/session';
import { runSearch } from './search-index';

// Needed before each test because later ones rename a customer, replace the jobs and leave a
// session set.
beforeEach(() => {
  setSession(null);
  hold('custs', [
    { id: 'c1', name: 'Café Müller', phone: '0491 570 156' },
    { id: 'c2', name: 'bob' },
    { id: 'c3', name: 'Anna' },
  ]);
  hold('jobs', [
    { id: 'j1', type: 'Paint', notes: 'the back fence', customerId: 'c1', date: '2026-01-05' },
    { id: 'j2', type: 'Paint', lineItems: [{ desc: 'Merbau decking', qty: 1, price: 2 }] },
    { id: 'j3', type: 'Paint fence', seriesHidden: true },
    { id: 'j4', type: 'Mow', status: 'invoiced', notes: 'Gate code 020' },
  ]);
  // The number of d3 ends in 0 and its address starts with 21: run together they would wrongly
  // match "021".
  hold('docs', [
    { id: 'd1', number: 'INV-020', type: 'invoice', customerName: 'Bob' },
    { id: 'd2', number: 'QT-007', type: 'quote', customerId: 'c1' },
    { id: 'd3', number: 'QT-3440', type: 'quote', siteAddress: '21 High St' },
    { id: 'd4', number: 'INV-021', type: 'invoice' },
    {
      id: 'd5',
      number: 'QT-008',
      type: 'quote',
      siteAddress: 'Redcliffe 4021',
      date: '2026-01-05',
    },
  ]);
  hold('exps', [{ id: 'e1', category: 'Fuel', paidTo: 'Corner Café', amount: '20.50' }]);
});

/**
 * Joins the groups in a fixed order, so the expected ids also check the sorting within a group.
 */
function found(query: string): string[] {
  const { jobs, docs, custs, exps } = runSearch(query);
  return [jobs, docs, custs, exps].flatMap(({ rows }) => rows.map(({ id }) => id));
}

// "paint/fence" first becomes "paintfence", which stands in hidden j3 alone; that leaves a total
// of 0, so the separate words are tried and find j1.
test.each([
  ['paint fence', ['j1']],
  ['decking', ['j2']],
  ['20', ['j4', 'd1', 'e1']],
  ['inv020', ['d1']],
  ['inv-020', ['d1']],
  ['021', ['d4', 'd5']],
  ['inv021', ['d4']],
  ['paint/fence', ['j1']],
  ['CAFE muller', ['j1', 'd2', 'c1']],
  ['café', ['j1', 'd2', 'c1', 'e1']],
  ['0491570', ['c1']],
  ['bob', ['d1', 'c2']],
  ['—?!', []],
  ['paint nothing', []],
])('%s finds %j', (query, ids) => {
  expect(found(query)).toEqual(ids);
});

test('changed records and renamed customers are found by what they say now', () => {
  // Searching before the change makes sure that j1 and the old name have already been read.
  expect(found('muller')).toContain('j1');
  change('custs', 'c1', { name: 'Harbour Kiosk' });
  change('jobs', 'j2', { notes: 'beside the kiosk' });
  expect(found('muller')).toEqual([]);
  expect(found('kiosk')).toEqual(['j1', 'j2', 'd2', 'c1']);
});

test('the newest twelve of each kind are shown, and all are counted', () => {
  const job = (day: number): Job => ({
    id: `j${day}`,
    type: 'Mow',
    date: `2026-01-${String(day).padStart(2, '0')}`,
  });
  hold(
    'jobs',
    Array.from({ length: 30 }, (_, place) => job(place + 1)),
  );
  const { jobs, total } = runSearch('mow');
  expect([jobs.count, jobs.rows.length, jobs.rows[0]!.id, total]).toEqual([30, 12, 'j30', 30]);
});

test('a restricted supervisor finds no expenses: their tab is closed to them', () => {
  const owner = '11111111-1111-4111-8111-111111111111';
  const session = (sup_role: string) => ({
    access_token: 'token',
    user: { id: 'me', app_metadata: { sup_owner: owner, sup_role } },
  });
  setSession(session('supervisor'));
  expect(found('fuel')).toEqual([]);
  setSession(session('office'));
  expect(found('fuel')).toEqual(['e1']);
});
