/*
 * Checks the three layers of name matching one on top of the other: the sound key of a word, the
 * likeness of two words, and the score of a whole spoken name against a stored one. The curated
 * list of names that sound the same is tested apart, because equal sound keys alone prove nothing
 * there. Expected scores are worked out from the constants in the matcher, so a changed weight or
 * threshold shows up here as a changed number.
 */
import { expect, test } from 'vitest';
import { _fuzzKey, _tokSim, isHomophone, nameScore } from './fuzzy-names';

// The order of the folds shows in these keys: 'knight' loses its k, then 'gh', and its vowel
// becomes 'a', which gives 'nat'. In 'cedar' the c turns into s only because that rule runs before
// the vowels are folded. Text without letters has the empty key.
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

// Jan, Jean, Jen and Joan share the sound key 'jan' and still must not count as one name.
test.each([
  ['Steven Stephen', true],
  ['Geoff Jeff', true],
  ['Sean Shaun Shawn', true],
  ['Chris Kris', true],
  ['Jon John', true],
  ['Ann Anne', true],
  ['Claire Clare', true],
  ['Alan Allan Allen', true],
  ['Stuart Stewart', true],
  ['Lee Leigh', true],
  ['Tracy Tracey', true],
  ['Teresa Theresa', true],
  ['Reid Reed Read', true],
  ['Smith Smyth', true],
  ['Greene Green', true],
  ['Graham Graeme', true],
  ['Jo Joe', true],
  ['Thompson Thomson', true],
  ['Michael Michelle Mick Mike', false],
  ['Daniel Danielle Dan Dean', false],
  ['Jack Jackie Jake', false],
  ['Paul Paula', false],
  ['Jan Jane Jean Jen Joan John', false],
  ['Kate Kath Katie', false],
  ['Steve Steph Steven', false],
  ['Mary Moore', false],
  ['1 11', false],
  ['Hall Hale Hill', false],
  ['Lee Leah', false],
  ['Mary Marie Maria', false],
  ['Sarah Zara', false],
  ['Yvonne Ivan', false],
])('%s: one sound is %s', (names, isOne) => {
  const words = names.toLowerCase().split(' ');
  // Pairs each name with those after it, so three names give three pairs.
  const pairs = words.flatMap((name, at) => words.slice(at + 1).map((other) => [name, other]));
  // Keeps the pairs that disagree with the row, so that a failure lists the very names.
  expect(pairs.filter(([name, other]) => isHomophone(name!, other!) !== isOne)).toEqual([]);
});

// 'nite' and 'night' are three edits apart, only 0.4, but their keys 'nata' and 'nat' differ by
// one in four: 0.9 × 0.75 = 0.675. Two short words that are two edits apart, as 'ab' and 'ba', get
// 0.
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

// 'Harbor Electrical' averages (0.92 + 1) / 2 = 0.96, gains 0.06 for its exact word and is capped
// at 1. 'harbor' alone has no exact word and stays at 0.92. A word without a match halves the
// score of two: 0.92 / 2 = 0.46.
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
