import { _tokSim } from '#core/fuzzy-names';
import type { Customer, SavedItem } from '#core/types';
import { lists } from '#data/lists';
import { _voiceWordsOf } from '#features/voice/voice-answers';
import { _voiceWordHit } from '#features/voice/voice-token';

/**
 * Finds what was heard among what was typed: customers and saved items. Whoever uses a match reads
 * its stored name back, so that a wrong one is caught before anything is saved.
 */

/** The saved customer that a spoken name means. */
export function _voiceMatchClient(spokenName: string | null | undefined): Customer | null {
  const spoken = (spokenName ?? '').trim();
  if (!spoken) return null;
  const named = lists.custs.filter((customer) => customer.name);
  return (
    named.find(({ name }) => name.toLowerCase() === spoken.toLowerCase()) ??
    named.find(({ name }) => saysName(name, spoken) || saysName(spoken, name)) ??
    named.find(({ name }) => coversShorter(spoken, name, _voiceNameWordHit)) ??
    null
  );
}

/** The saved item that a spoken line means: it sets the price. */
export function _voiceProdMatch(text: string | null | undefined): SavedItem | null {
  const spoken = text ?? '';
  if (!_voiceWordsOf(spoken).length) return null;
  const items = lists.prods.filter((item) => item.desc);
  return (
    items.find(({ desc }) => isWholeName(spoken, desc)) ??
    items.find(({ desc }) => saysName(desc, spoken) || saysName(spoken, desc)) ??
    items.find(({ desc }) => coversShorter(spoken, desc!, itemWordHit)) ??
    null
  );
}

/** Whether a text holds a name, word for word: "Joanne" doesn't say Ann. */
export function saysName(text: string | undefined, name: string | undefined): boolean {
  const words = _voiceWordsOf(name).join(' ');
  return words !== '' && ` ${_voiceWordsOf(text).join(' ')} `.includes(` ${words} `);
}

/** Whether a stored name was spoken in full. */
export function isWholeName(spoken: string | undefined, stored: string | undefined): boolean {
  const words = _voiceWordsOf(stored).join(' ');
  return words !== '' && _voiceWordsOf(spoken).join(' ') === words;
}

/**
 * Whether a spoken word is one of a stored name's: spelt much the same, sounding the same, or its
 * beginning. Not the other way round: "Annabel" isn't Anna.
 */
export function _voiceNameWordHit(nameWords: readonly string[], spoken: string): boolean {
  const sound = _voiceSoundex(spoken);
  return nameWords.some((word) => {
    // The code by itself would make a Jane of Jim.
    if (sound && _voiceSoundex(word) === sound && _tokSim(spoken, word)) return true;
    if (spoken.startsWith(word)) return spoken.length <= word.length + 1;
    return _voiceWordHit([word], spoken);
  });
}

/** Sizes and short words one letter apart are other goods: pine is no pipe, 190x45 no 140x45. */
function itemWordHit(itemWords: readonly string[], spoken: string): boolean {
  return itemWords.some((word) => {
    if (word === spoken) return true;
    const [shorter, longer] = word.length < spoken.length ? [word, spoken] : [spoken, word];
    const isForm = longer.startsWith(shorter) && (shorter.length >= 4 || longer === `${shorter}s`);
    const isAlike = isForm || shorter.length >= 6;
    return isAlike && !/\d/.test(word + spoken) && _voiceWordHit([word], spoken);
  });
}

/** Whether each word of the text with fewer words has its like in the other one. */
function coversShorter(
  spoken: string,
  stored: string,
  isHit: (storedWords: readonly string[], spokenWord: string) => boolean,
): boolean {
  const said = _voiceWordsOf(spoken);
  const typed = _voiceWordsOf(stored);
  if (!said.length || !typed.length) return false;
  return said.length <= typed.length
    ? said.every((word) => isHit(typed, word))
    : typed.every((word) => said.some((spokenWord) => isHit([word], spokenWord)));
}

/** Letters that sound alike share a digit. */
const SOUNDS = ['bfpv', 'cgjkqsxz', 'dt', 'l', 'mn', 'r'];

/** A letter and three digits for how a word sounds; '' for no word. A silent "gh" counts nothing. */
export function _voiceSoundex(word: string): string {
  const letters = word
    .toLowerCase()
    .replace(/[^a-z]/g, '')
    .replaceAll('gh', '');
  if (!letters) return '';
  let code = letters[0]!;
  let previous = soundOf(code);
  for (const letter of letters.slice(1)) {
    // A letter that is doubled, or parted by h or w only, is heard once.
    if (letter === 'h' || letter === 'w') continue;
    const sound = soundOf(letter);
    if (sound && sound !== previous) code += sound;
    previous = sound;
  }
  return code.padEnd(4, '0').slice(0, 4);
}

function soundOf(letter: string): number {
  return SOUNDS.findIndex((letters) => letters.includes(letter)) + 1;
}
