import { voice } from './voice-session';
import type { ChallengeToken } from './voice-pending';

/**
 * Whatever goes to a customer by voice is guarded by two uncommon words, fresh each time: a stray
 * "yes" sends nothing. Hearing is forgiven a lot, since what protects is how rare the pair is.
 */

/**
 * Each has six or seven letters, sounds unlike the others, and lies at least three edits from them
 * and from every word that commands something.
 */
export const _VOICE_TOK = [
  'COPPER',
  'TIMBER',
  'MARBLE',
  'VELVET',
  'GRANITE',
  'HARBOUR',
  'LANTERN',
  'ANCHOR',
  'SADDLE',
  'MEADOW',
  'WALNUT',
  'THUNDER',
  'COMPASS',
  'ORCHARD',
  'CACTUS',
  'MAGNET',
  'TROPHY',
  'JUNGLE',
  'PENGUIN',
  'HAMMER',
] as const;

/** Makes a new pair the session's token. Its clock starts when the dialogue has read it out. */
export function _voiceMintToken(): ChallengeToken {
  const first = randomBelow(_VOICE_TOK.length);
  const other = randomBelow(_VOICE_TOK.length - 1);
  const second = other < first ? other : other + 1;
  const token = { a: _VOICE_TOK[first]!, b: _VOICE_TOK[second]!, expiresAt: 0 };
  voice._voiceToken = token;
  return token;
}

/** Whether both words were heard. Whether in time is for the caller to see. */
export function _voiceTokenMatch(heard: string | null | undefined): boolean {
  const token = voice._voiceToken;
  if (!token || !heard) return false;
  const said = heard.toLowerCase().match(/[a-z]+/g) ?? [];
  if (_voiceWordHit(said, token.a) && _voiceWordHit(said, token.b)) return true;

  const [a, b] = [token.a.toLowerCase(), token.b.toLowerCase()];
  const joined = a + b;
  const tolerance = joined.length >= 10 ? 3 : 2;
  return said.some(
    (word) =>
      word.length >= joined.length - 3 &&
      ((word.includes(a) && word.includes(b)) || _voiceEditDist(word, joined) <= tolerance),
  );
}

/** Whether one of the heard words is this one: a plural, clipped or slightly misheard too. */
export function _voiceWordHit(heardWords: readonly string[], tokWord: string): boolean {
  const word = tokWord.toLowerCase();
  const tolerance = word.length >= 6 ? 2 : 1;
  return heardWords.some((heard) => {
    if (!heard) return false;
    const isPart = heard.length >= 4 && (heard.startsWith(word) || word.startsWith(heard));
    return isPart || _voiceEditDist(heard, word) <= tolerance;
  });
}

/** How many letters have to be added, dropped or replaced to make one text of the other. */
export function _voiceEditDist(a: string, b: string): number {
  let row = Array.from({ length: b.length + 1 }, (_, index) => index);
  for (let i = 1; i <= a.length; i++) {
    const next = [i];
    for (let j = 1; j <= b.length; j++) {
      const replaced = row[j - 1]! + (a[i - 1] === b[j - 1] ? 0 : 1);
      next.push(Math.min(replaced, row[j]! + 1, next[j - 1]! + 1));
    }
    row = next;
  }
  return row[b.length]!;
}

function randomBelow(limit: number): number {
  return Math.floor(Math.random() * limit);
}
