import { beforeEach, expect, test, vi } from 'vitest';
import { hold, lists } from '#data/lists';
import { put } from '#data/records';
import { subbieAutoCapture, subbiePickList } from './subbie-picker';

vi.mock('#data/records', { spy: true });

beforeEach(() => {
  vi.clearAllMocks();
  hold('subbies', [
    { id: 'sub_1', name: 'Harbour Electrical', abn: '', address: '1 Lake St', note: 'Fridays' },
  ]);
});

test('an expense fills what a known payee lacks and never overwrites', () => {
  subbieAutoCapture(' harbour electrical', '51 824 753 556', 'Elsewhere');
  expect(lists.subbies).toMatchObject([
    {
      id: 'sub_1',
      name: 'Harbour Electrical',
      abn: '51 824 753 556',
      address: '1 Lake St',
      note: 'Fridays',
    },
  ]);
  expect(put).toHaveBeenCalledTimes(1);

  subbieAutoCapture('Harbour Electrical', '99', 'Elsewhere');
  subbieAutoCapture('  ', '99', 'Elsewhere');
  hold('subbies', [{ id: 'sub_1', name: 'Harbour Electrical' }]);
  subbieAutoCapture('Harbour Electrical', ' ', '');
  expect(put).toHaveBeenCalledTimes(1);
});

test('an expense to somebody new saves them', () => {
  subbieAutoCapture(' Bob ', ' 12 ', '');
  expect(lists.subbies[1]).toMatchObject({
    id: expect.stringMatching(/^sub_\d+_/),
    name: 'Bob',
    abn: '12',
    phone: '',
    address: '',
    note: '',
  });
});

test('whoever was paid most for subcontracting is suggested first', () => {
  hold(
    'subbies',
    ['cara', 'Bob', 'Anna', 'Dan', ' '].map((name, place) => ({
      id: `${place}`,
      name,
    })),
  );
  hold('exps', [
    { id: '1', category: 'Subcontractors', paidTo: ' BOB', amount: '1200.50' },
    { id: '2', category: 'Subcontractors', paidTo: 'Bob', amount: 'unknown' },
    { id: '3', category: 'Subcontractors', paidTo: 'Dan', amount: 300 },
    { id: '4', category: 'Materials', paidTo: 'Anna', amount: 9000 },
  ]);
  expect(subbiePickList().map(({ name, total }) => [name, total])).toEqual([
    ['Bob', 1200.5],
    ['Dan', 300],
    ['Anna', 0],
    ['cara', 0],
  ]);
});
