import { beforeEach, expect, test, vi } from 'vitest';
import type { Customer } from '#core/types';
import { hold, lists } from '#data/lists';
import { put, remove } from '#data/records';
import { ask } from '#ui/dialogs';
import { armClientSavedHook, delClient, newClient, saveClient, viewCust } from './customer-form';

/** The controls of the form; the screens around them are driven in the browser. */
const controls = vi.hoisted(() => new Map<string, { value: string; hidden?: boolean }>());

vi.mock('#ui/paint', async (original) => {
  const control = (id: string) => {
    if (!controls.has(id)) controls.set(id, { value: '' });
    return controls.get(id);
  };
  return { ...(await original<object>()), control, element: control, paint: vi.fn() };
});
vi.mock('#ui/screens', () => ({ openScreen: vi.fn(), closeScreen: vi.fn() }));
vi.mock('#data/records', { spy: true });

const anna: Customer = { id: 'c_1', name: 'Anna', phone: '1', email: 'anna@reed.example' };

beforeEach(() => {
  vi.clearAllMocks();
  hold('custs', [anna]);
});

function type(id: string, value: string): void {
  controls.get(id)!.value = value;
}

test('a save keeps what a pull changed in other fields, and brings back a deleted customer', () => {
  viewCust('c_1');
  type('c-phone', ' 2 ');
  const pulled = { ...anna, name: 'Anna Reed', email: '', later: 'a field of a later version' };
  hold('custs', [pulled]);
  saveClient();
  expect(lists.custs).toMatchObject([{ ...pulled, phone: '2' }]);

  viewCust('c_1');
  type('c-notes', 'Ring first');
  hold('custs', []);
  saveClient();
  expect(lists.custs).toMatchObject([{ id: 'c_1', name: 'Anna Reed', notes: 'Ring first' }]);
});

test('whoever asked for a new customer gets the next one, once', () => {
  const asked = vi.fn();
  armClientSavedHook(asked);
  newClient();
  saveClient();
  expect(put).not.toHaveBeenCalled();
  type('c-name', 'Bob');
  saveClient();
  expect(asked).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ id: lists.custs[1]?.id }),
  );
  expect(lists.custs[1]).toMatchObject({ name: 'Bob', type: 'Real Estate Agency', phone: '' });

  armClientSavedHook(asked);
  viewCust('c_1');
  saveClient();
  newClient();
  type('c-name', 'Cara');
  saveClient();
  expect(asked).toHaveBeenCalledTimes(1);
  expect(new Set(lists.custs.map(({ id }) => id)).size).toBe(3);
});

test('a customer is deleted only after a yes, for the other devices too', async () => {
  viewCust('c_1');
  vi.mocked(ask).mockResolvedValueOnce(false);
  await delClient();
  expect(lists.custs).toEqual([anna]);
  vi.mocked(ask).mockResolvedValueOnce(true);
  await delClient();
  expect(lists.custs).toEqual([]);
  expect(remove).toHaveBeenCalledExactlyOnceWith('custs', 'c_1');
});
