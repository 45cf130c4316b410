/*
 * Runs the vehicle list, its form and the odometer migration against the held lists, with screens
 * and painting mocked. The form reads its controls through the mocked control(), so a test types
 * by writing into the shared typed map. The cases follow the default id v1: who receives it, which
 * trips fall to it, and what keeps its vehicle from being removed.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Vehicle } from '#core/types';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { readText, writeText } from '#data/storage';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { _odoMigrate, getOdoReadings } from './odometer-readings';
import { openVehForm, saveVehForm, vehAdd, vehFormRemove } from './vehicle-settings';
import {
  _activeVehicleId,
  ensureDefaultVehicle,
  setActiveVehicle,
  vehDetail,
  vehLabel,
} from './vehicles';

/** What the form's controls hold, by id. */
const typed = vi.hoisted(() => new Map<string, { value: string }>());

vi.mock('#ui/screens', () => ({ openScreen: vi.fn(), closeScreen: vi.fn() }));
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  paint: vi.fn(),
  element: () => ({}),
  // The same id gets the same object on each call, so what a test types is what the form reads.
  control: (id: string) => {
    if (!typed.has(id)) typed.set(id, { value: '' });
    return typed.get(id);
  },
}));

beforeEach(() => {
  vi.clearAllMocks();
  forgetLists('vlm_');
});

/**
 * Gives the id of the last vehicle in the list, which is the new one only if the form was saved.
 * vehAdd has to come first, as it brings the nickname control into the map.
 */
function addVehicle(nickname: string): string | undefined {
  vehAdd();
  typed.get('v-nickname')!.value = nickname;
  saveVehForm();
  return lists.vehicles.at(-1)?.id;
}

// Without trips or readings the first call does nothing. With one trip the second call adds v1,
// and the third finds a vehicle and stops.
test('history from before there were vehicles gets one, a new business none', () => {
  ensureDefaultVehicle();
  expect(lists.vehicles).toEqual([]);
  hold('kms', [{ id: 'k_1' }]);
  ensureDefaultVehicle();
  ensureDefaultVehicle();
  // The stamp keeps it from replacing the vehicle that the business has given this id.
  expect(lists.vehicles).toMatchObject([{ id: 'v1', nickname: 'Vehicle 1', _u: 1 }]);
});

test.each<[Partial<Vehicle>, string, string]>([
  [{ nickname: 'Ute', year: '2018', make: 'Harrow', rego: '1AB' }, 'Ute', '2018 Harrow · Rego 1AB'],
  [{ year: '2018', make: 'Harrow' }, '2018 Harrow', ''],
  [{ rego: '1AB' }, '1AB', 'Rego 1AB'],
  [{}, 'Vehicle', ''],
])('%o is called %o', (vehicle, label, detail) => {
  expect(vehLabel({ id: 'v1', ...vehicle })).toBe(label);
  expect(vehDetail({ id: 'v1', ...vehicle })).toBe(detail);
});

test('the first vehicle owns the older trips, and one with a logbook stays', async () => {
  expect(addVehicle('')).toBeUndefined();
  expect(addVehicle('Ute')).toBe('v1');
  const van = addVehicle('Van')!;
  expect(van).toMatch(/^veh_/);
  setActiveVehicle(van);
  expect(_activeVehicleId()).toBe(van);

  hold('kms', [{ id: 'k_1' }]);
  openVehForm('v1');
  // The trip names no vehicle, so it counts as v1's and blocks the removal.
  await vehFormRemove();
  expect(toast).toHaveBeenLastCalledWith(expect.stringContaining('it stays for your ATO records'));
  vi.mocked(ask).mockResolvedValue(true);
  openVehForm(van);
  await vehFormRemove();
  expect(lists.vehicles.map(({ id }) => id)).toEqual(['v1']);
  // The remembered van can't be found any more, so the first vehicle in the list takes over.
  expect(_activeVehicleId()).toBe('v1');
});

test.each([
  ['by day', { '2026-01-05': { start: 100, end: 120 }, '2026-01-06': 120 }],
  [
    'by vehicle and day',
    { _pv: 1, veh: { v1: { '2026-01-05': { start: 100, end: 120 }, '2026-01-06': 120 } } },
  ],
])('readings that an older version stored %s are taken over once', (_how, older) => {
  writeText('vlm_odometer', JSON.stringify(older));
  _odoMigrate();
  _odoMigrate();
  // Both older shapes end up alike under v1: a bare 120 becomes a start without an end.
  expect(getOdoReadings('v1')).toEqual({
    '2026-01-05': { start: 100, end: 120 },
    '2026-01-06': { start: 120 },
  });
  expect(lists.odo.every(({ _u }) => _u === 1)).toBe(true);
  expect(JSON.parse(readText('vlm_odometer_legacy')!)).toEqual(older);
});
