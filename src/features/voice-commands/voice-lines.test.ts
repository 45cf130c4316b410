/*
 * Feeds spoken lines to _voiceLines and to the quantity helpers, and checks the count, name, price
 * and notes that come out. The saved items are held anew before each test, because they decide
 * both whether a number is split from a name and what an unpriced line costs. Line tests go
 * through one small builder that returns the notes beside the built line; the others call the
 * quantity helpers directly.
 */
import { beforeEach, expect, test } from 'vitest';
import { hold } from '#data/lists';
import type { VoiceLine } from '#features/voice/voice-intent';
import { _voiceLines } from './voice-lines';
import { _voiceExtractQty, _voiceNumEquivs, _voiceWordsToNum } from './voice-quantities';

beforeEach(() => {
  // “2 pack epoxy” has a number in its own name, so “two pack epoxy” must not turn into two of
  // something. Nothing here is a gutter or sand, so those lines find no saved item.
  const items: [string, number][] = [
    ['bags of concrete', 9.5],
    ['2 pack epoxy', 60],
    ['stone pavers', 4],
    ['downlight', 35],
    ['house clean', 180],
  ];
  hold(
    'prods',
    items.map(([desc, price], at) => ({ id: `p${at}`, desc, price })),
  );
});

/**
 * A `qty` in `line` replaces the 1. With 1 a number among the words may still be taken as the
 * count; with 3 it is only cut from the name.
 */
function build(line: Partial<VoiceLine>, mode: 'job' | 'doc' = 'doc') {
  const checks: string[] = [];
  const [built] = _voiceLines([{ qty: 1, ...line }], checks, mode);
  return { ...built, checks };
}

test.each<[string, number, string, string]>([
  ['10 bags of concrete', 1, '10', 'bags of concrete'],
  ['ten bags of concrete', 1, '10', 'bags of concrete'],
  ['twenty-five bags of concrete', 1, '25', 'bags of concrete'],
  ['two dozen downlights', 1, '24', 'downlights'],
  ['6 x downlights', 1, '6', 'downlights'],
  ['concrete bags x10', 1, '10', 'concrete bags'],
  ['fence palings × 40', 1, '40', 'fence palings'],
  // The AI's own count holds.
  ['10 bags of concrete', 3, '3', 'bags of concrete'],
  // The number belongs to the name, or nothing says that it doesn't.
  ['10 bags of sand', 1, '1', '10 bags of sand'],
  ['two pack epoxy', 1, '1', 'two pack epoxy'],
  ['1 stone pavers', 1, '1', '1 stone pavers'],
  // Sizes and kinds are no counts, at either end.
  ['pine 90x45', 1, '1', 'pine 90x45'],
  ['pine 90 x 45', 1, '1', 'pine 90 x 45'],
  ['3 bedroom house clean', 1, '1', '3 bedroom house clean'],
  ['toolbox 10', 1, '1', 'toolbox 10'],
])('“%s” (%d) is %s of “%s”', (desc, qty, count, name) => {
  // The given price lets priceOf return before it looks for a saved one, so only count and name
  // are tested.
  expect(build({ desc, qty, price: 5 })).toMatchObject({ qty: count, desc: name });
});

test.each([
  '90 by 45 pine',
  'ninety by forty-five pine',
  '20 mm pipe',
  '20mm pipe',
  'twenty mil pipe',
  '15 amp power point',
  '12 metre ladder',
  '900 cooktop',
  '600 wide vanity',
  '5 star gas heater',
  'four star WELS mixer',
  '4 star wels mixer',
  'two and a half hours labour',
  'two-pack epoxy',
  'gutter',
  '',
])('there is no count in “%s”', (desc) => {
  expect(_voiceExtractQty(desc).qty).toBeNull();
});

test('what is measured out is counted', () => {
  expect(_voiceExtractQty('twelve metres of gutter')).toMatchObject({
    qty: 12,
    desc: 'metres of gutter',
  });
  // A unit alone doesn't make a size: “5 kg of nails” counts 5, while “20 mm pipe” counts nothing.
  expect(_voiceExtractQty('5 kg of nails').qty).toBe(5);
  expect(_voiceExtractQty('3 door handles').qty).toBe(3);
  // The leading 3 counts although a size follows it.
  expect(_voiceExtractQty('3 90x45 pine').qty).toBe(3);
});

test.each<[string, number | undefined]>([
  ['twenty five downlights', 25],
  ['a hundred screws', 100],
  ['three hundred and twenty bricks', 320],
  ['a dozen', 12],
  ['a couple of taps', undefined],
  ['12 taps', undefined],
  ['zero', undefined],
])('“%s” begins with %s', (text, value) => {
  // Digits and “zero” don't begin a number in words, so they give no value.
  expect(_voiceWordsToNum(text.split(' '))?.value).toBe(value);
});

test('a number is known however it is written', () => {
  expect(['ten', '10', 'a dozen', '45'].map(_voiceNumEquivs)).toEqual([
    ['ten', '10'],
    ['10', 'ten'],
    ['a dozen', '12', 'twelve'],
    ['45'],
  ]);
});

// A cost with a markup comes first: 10 with 12.5% is 11.25, and 600% is cut to 500%, so 10 becomes
// 60. A price without markup is kept at 0 or more and leaves no note. Without any price the saved
// item counts: 35 + 30% = 45.5.
test.each<[Partial<VoiceLine>, number, string[]]>([
  [{ price: 60 }, 60, []],
  [{ price: -5 }, 0, []],
  [{ basePrice: 10, markupPct: 20 }, 12, ['“gutter” priced $10.00 + 20% = $12.00']],
  // The cost is said again as the price.
  [{ price: 10, basePrice: 10, markupPct: 20 }, 12, ['“gutter” priced $10.00 + 20% = $12.00']],
  [{ price: 10, markupPct: 12.5 }, 11.25, ['“gutter” priced $10.00 + 12.5% = $11.25']],
  [{ price: 10, markupPct: 600 }, 60, ['“gutter” priced $10.00 + 500% = $60.00']],
  [{ markupPct: 20 }, 0, ['no saved item matched “gutter” — price to fill in']],
  [{}, 0, ['price to fill in on “gutter”']],
  [{ desc: 'downlight' }, 35, ['“downlight” priced from saved items ($35.00)']],
  [
    { desc: 'downlights', markupPct: 30 },
    45.5,
    ['“downlights” priced from saved items ($35.00 + 30% = $45.50)'],
  ],
])('%j costs %d', (line, price, checks) => {
  // Arrays must match in full here, so one note too many fails the row.
  expect(build({ desc: 'gutter', ...line })).toMatchObject({ price: String(price), checks });
});

test('a job counts in numbers, a document in texts, and only that has a spoken gist', () => {
  const line = { desc: 'Gutter guard', qty: 0.5, price: 60, vl: ' guard ' };
  // A copied `_vl` would fail this comparison, which toMatchObject would let pass. The id is new
  // on each call, so only its type is fixed.
  expect(build(line, 'job')).toEqual({
    id: expect.any(String),
    desc: 'Gutter guard',
    qty: '0.5',
    price: 60,
    unit: 'item',
    checks: [],
  });
  expect(build(line)).toMatchObject({ qty: '0.5', price: '60', _vl: 'guard' });
  expect(build({ ...line, qty: -2 }).qty).toBe('1');
  expect(_voiceLines([{ desc: ' ' }], [], 'doc')).toEqual([]);
});
