/**
 * Sound-alike matching of spoken names against stored ones: transcribed speech often misspells
 * names. Scores run from 0 to 1; each caller sets its own threshold.
 */

/** English spelling folded bluntly into sounds; the order matters. */
const SOUNDS: readonly (readonly [RegExp, string])[] = [
  [/[^a-z]/g, ''],
  [/^kn/, 'n'],
  [/^wr/, 'r'],
  [/^ps/, 's'],
  [/^gn/, 'n'],
  [/sch/g, 'sh'],
  [/tch/g, 'ch'],
  [/ph/g, 'f'],
  [/gh/g, ''],
  [/ck/g, 'k'],
  [/qu/g, 'kw'],
  [/x/g, 'ks'],
  [/z/g, 's'],
  [/c(?=[ei])/g, 's'],
  [/c/g, 'k'],
  [/[aeiouy]+/g, 'a'],
  [/(.)\1+/g, '$1'],
];

/** The sound key of a word. Different words often share one, so it never decides on its own. */
export function _fuzzKey(text: string): string {
  return SOUNDS.reduce((key, [sound, folded]) => key.replace(sound, folded), text.toLowerCase());
}

/**
 * Spellings of one sound; the order matters. Unlike those above they keep what makes another name: Jack is
 * neither Jake nor Jackie.
 */
const SPELLINGS: readonly (readonly [RegExp, string])[] = [
  [/^sean$/, 'shaun'],
  [/^g(?=[ei])/, 'j'],
  [/^jeo/, 'je'],
  [/^ch(?=r)/, 'k'],
  [/^th/, 't'],
  [/ph|v/g, 'f'],
  [/c(?=[eiy])|z/g, 's'],
  [/ck?(?!h)/g, 'k'],
  [/(?<=[^cst])g?h/g, ''],
  [/a[eiy]/g, 'a'],
  [/aw/g, 'au'],
  [/ew/g, 'u'],
  [/ey$|ie$/, 'i'],
  [/e[aei]|ie/g, 'ee'],
  [/y/g, 'i'],
  // Anne and Greene, but not Michelle
  [/(?<=[^aeioul]{2}|ee.)e$/, ''],
  [/([^aeiou\d])\1/g, '$1'],
  // Only the first vowel is told apart from others: Allen and Alan
  [/(?<=[aeiou][^aeiou]+)[aeiou](?=[^aeiou])/g, 'a'],
];

/** Whether only their spelling tells two names apart: whoever writes what was said has to guess. */
export function isHomophone(name: string, other: string): boolean {
  const [sound, otherSound] = [name, other].map((text) =>
    SPELLINGS.reduce((key, [spelling, plain]) => key.replace(spelling, plain), text.toLowerCase()),
  );
  return sound === otherSound;
}

/** The Levenshtein distance of two texts. */
function _lev(a: string, b: string): number {
  let previous = Array.from({ length: b.length + 1 }, (_, column) => column);
  for (let row = 1; row <= a.length; row++) {
    const current = [row];
    for (let column = 1; column <= b.length; column++) {
      const substituted = previous[column - 1]! + (a[row - 1] === b[column - 1] ? 0 : 1);
      current.push(Math.min(substituted, previous[column]! + 1, current[column - 1]! + 1));
    }
    previous = current;
  }
  return previous[b.length]!;
}

/** How alike two words are. */
export function _tokSim(a: string, b: string): number {
  if (!a || !b) return 0;
  if (a === b) return 1;
  const keyA = _fuzzKey(a);
  const keyB = _fuzzKey(b);
  if (keyA && keyA === keyB) return 0.92;

  const distance = _lev(a, b);
  const longer = Math.max(a.length, b.length);
  // A short word must be nearly right.
  if (longer <= 4 && distance > 1) return 0;
  let similarity = 1 - distance / longer;
  if (keyA && keyB) {
    const keySimilarity = 1 - _lev(keyA, keyB) / Math.max(keyA.length, keyB.length);
    similarity = Math.max(similarity, 0.9 * keySimilarity);
  }
  return similarity < 0.6 ? 0 : similarity;
}

/** How well a spoken name matches a stored one: every spoken word must find a home in it. */
export function nameScore(spoken: string, stored: string): number {
  const spokenWords = wordsOf(spoken);
  const storedWords = wordsOf(stored);
  if (!spokenWords.length || !storedWords.length) return 0;
  if (spokenWords.join(' ') === storedWords.join(' ')) return 1;

  const best = spokenWords.map((word) =>
    Math.max(...storedWords.map((candidate) => _tokSim(word, candidate))),
  );
  const average = best.reduce((sum, similarity) => sum + similarity, 0) / best.length;
  const hasAnchor = best.some((similarity) => similarity >= 0.99);
  return Math.min(1, average + (hasAnchor ? 0.06 : 0));
}

function wordsOf(name: string): string[] {
  return name.toLowerCase().match(/[a-z0-9]+/g) ?? [];
}
