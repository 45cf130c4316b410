import { expect, test } from 'vitest';
import { _fuzzKey, _tokSim, nameScore } from './fuzzy-names';

test.each([
  ['harbour', 'harbar'],
  ['Kwik', 'kwak'],
  ['quick', 'kwak'],
  ['fone', 'fana'],
  ['phone', 'fana'],
  ['knight', 'nat'],
  ['night', 'nat'],
  ['cedar', 'sadar'],
  ['seeder', 'sadar'],
  ['4 & 5', ''],
])('%s sounds like %s', (word, key) => {
  expect(_fuzzKey(word)).toBe(key);
});

test.each([
  ['lake', 'lakes', 0.8],
  ['nite', 'night', 0.675],
  ['tap', 'top', 0.92],
  ['bob', 'rob', 0.667],
  ['ab', 'ba', 0],
  ['tap', '', 0],
  ['12', '12', 1],
])('%s and %s are alike by %d', (a, b, similarity) => {
  expect(_tokSim(a, b)).toBeCloseTo(similarity, 3);
});

test.each([
  ['Harbor Electrical', 'Harbour Electrical', 1],
  ['harbor', 'Harbour Electrical', 0.92],
  ['electrical', 'Harbour Electrical', 1],
  ['sunny bank', 'Sunnybank Motors', 0],
  ['', 'Harbour Electrical', 0],
  ['harbor plumbing', 'Harbour Electrical', 0.46],
])('"%s" scores against "%s"', (spoken, stored, score) => {
  expect(nameScore(spoken, stored)).toBeCloseTo(score, 3);
});
