import { beforeEach, expect, test, vi } from 'vitest';
import type { LineItem } from '#core/types';
import { toast } from '#ui/message-bar';
import { draft } from './doc-draft';
import {
  calcBack,
  calcClear,
  calcEval,
  calcPercent,
  calcPress,
  calcUse,
  openCalc,
  safeCalc,
} from './price-calculator';

/** What the display shows, by the id of its place. */
const shown = vi.hoisted(() => new Map<string, string>());

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  paint: (place: string, text: string) => shown.set(place, text),
}));
vi.mock('#ui/screens', () => ({ openM: vi.fn(), closeM: vi.fn() }));
vi.mock('./doc-lines', () => ({ renderLI: vi.fn() }));

const line = (price: number | string): LineItem => ({ desc: 'Work', qty: '1', price });

beforeEach(() => {
  vi.clearAllMocks();
  draft.lineItems = [line('12.50'), line(0)];
});

function press(keys: string): void {
  const actions: Record<string, () => void> = {
    C: calcClear,
    '<': calcBack,
    '%': calcPercent,
    '=': calcEval,
  };
  for (const key of keys) (actions[key] ?? (() => calcPress(key)))();
}

test.each([
  ['2+3*4', 14],
  ['5-2*3+1', 0],
  ['8/2/2', 2],
  ['10/3', 3.33],
  ['.5+5.', 5.5],
  ['1.005', 1.01],
  ['8/0', null],
  ['1.2.3', null],
  ['-5*2+1', -9],
  ['-', null],
  ['5+', null],
  ['', null],
  ['alert(1)', null],
])('%s is worth %s', (expression, value) => {
  expect(safeCalc(expression)).toBe(value);
});

test.each([
  ['100+30%', '100+30', '= 130'],
  ['200-10%', '200-20', '= 180'],
  ['33.33+15%', '33.33+5', '= 38.33'],
  ['200*15%', '200*0.15', '= 30'],
  ['200*1.1%', '200*0.011', '= 2.2'],
  ['50%', '0.5', ''],
  ['100-%', '1', ''],
  ['+', '0', ''],
  ['--20+5', '-20+5', '= -15'],
  ['5+*', '5*', ''],
  ['100+30=5', '1305', ''],
  ['10-30=-10%', '-20+2', '= -18'],
  ['10-30=+10%', '-20-2', '= -22'],
  ['10-30=<<+5', '-5', ''],
  ['12<', '1', ''],
  ['8/0=', '8/0', ''],
])('the keys %s show %s %s', (keys, expression, preview) => {
  openCalc(1);
  press(keys);
  expect([shown.get('calc-expression'), shown.get('calc-preview')]).toEqual([expression, preview]);
});

test('a line takes its price back from the calculator, also a discount, but none that cannot be', () => {
  openCalc(0);
  expect(shown.get('calc-expression')).toBe('12.5');
  press('/0');
  calcUse();
  expect(toast).toHaveBeenLastCalledWith('Check the sum');
  press('C1250+30%');
  calcUse();
  expect(toast).toHaveBeenLastCalledWith('Added $1,625.00');
  openCalc(1);
  press('10-30=');
  calcUse();
  expect(toast).toHaveBeenLastCalledWith('Added -$20.00');
  expect(draft.lineItems.map(({ price }) => price)).toEqual([1625, -20]);
  openCalc(1);
  expect(shown.get('calc-expression')).toBe('-20');
});
