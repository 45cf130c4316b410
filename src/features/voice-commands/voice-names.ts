import { _tokSim, isHomophone } from '#core/fuzzy-names';
import type { Customer, SavedItem } from '#core/types';
import { lists } from '#data/lists';
import { _voiceWordsOf } from '#features/voice/voice-answers';
import { _voiceEditDist, _voiceWordHit } from '#features/voice/voice-token';

/**
 * Finds what was heard among what was typed: customers and saved items. Whoever uses a match reads
 * its stored name back, so that a wrong one is caught before anything is saved.
 */

/** Few are saved by them: "Mrs Walsh" is Mary Walsh. */
const TITLES = /\b(?:mrs?|ms|miss|dr|and|the)\b/gi;

/** The saved customer that a spoken name means. */
export function _voiceMatchClient(spokenName: string | null | undefined): Customer | null {
  const { found, isVague } = called(spokenName, lists.custs, ({ name }) => name);
  const [customer, another] = found;
  return customer && !(isVague && another) ? customer : null;
}

/** Whom a spoken name means, among customers or what is for them; several if it may be each. */
export function thoseCalled<Found>(
  spokenName: string | null | undefined,
  records: readonly Found[],
  nameOf: (record: Found) => string | undefined,
): readonly Found[] {
  return called(spokenName, records, nameOf).found;
}

function called<Found>(
  spokenName: string | null | undefined,
  records: readonly Found[],
  nameOf: (record: Found) => string | undefined,
): { found: readonly Found[]; isVague: boolean } {
  const spoken = (spokenName ?? '').trim();
  const untitled = spoken.replace(TITLES, ' ');
  const find = (name: string, among = records) =>
    closest(nameText(name), among, (record) => nameText(nameOf(record) ?? ''), _voiceNameWordHit);
  const isSurname = _voiceWordsOf(nameText(untitled)).length === 1;

  let found = records.filter((record) => isWholeName(spoken, nameOf(record)));
  if (!found.length) found = find(spoken);
  if (!found.length && !isSurname) found = find(untitled);
  if (found.length) return { found, isVague: false };
  // "Mr Smith" may be any Smith, and "Jo" Joanne or John.
  if (isSurname) found = records.filter((record) => find(untitled, [record]).length);
  if (!found.length) found = records.filter((one) => isShortFor(untitled, nameOf(one) ?? ''));
  return { found, isVague: true };
}

/** Whether it begins with the first two letters of a first name: "Jo Smith" is Joanne Smith. */
function isShortFor(spoken: string, stored: string): boolean {
  const [short = '', ...others] = _voiceWordsOf(nameText(spoken));
  const [first, ...rest] = _voiceWordsOf(nameText(stored));
  const isShort = short.length === 2 && first?.startsWith(short);
  return !!isShort && others.every((word) => _voiceNameWordHit(rest, word));
}

/** "O’Brien" is one word, and may be heard as "O Brien". */
function nameText(name: string): string {
  return name.replace(/\bo['’\s]+/gi, 'o');
}

/** The saved item that a spoken line means: it sets the price. */
export function _voiceProdMatch(text: string | null | undefined): SavedItem | null {
  const spoken = itemText(text);
  const sorted = wordsInOrder(spoken);
  const whole = lists.prods.find(({ desc }) => sorted && wordsInOrder(itemText(desc)) === sorted);
  return (
    whole ?? closest(spoken, lists.prods, ({ desc }) => itemText(desc), itemWordHit)[0] ?? null
  );
}

/** One or many are the same goods, and so are "90 by 45" and "90x45", "labor" and "labour". */
function itemText(text: string | null | undefined): string {
  return (text ?? '')
    .replace(/(\d)\s*(?:by|x|×)\s*(?=\d)/gi, '$1x')
    .replace(/s\b/gi, '')
    .replace(/(\w\w)our/gi, '$1or');
}

function wordsInOrder(text: string): string {
  return _voiceWordsOf(text).toSorted().join(' ');
}

/**
 * The records whose text holds the spoken one or is held by it, and has most of its words: a "gutter
 * guard" isn't a "gutter". Else those with words like them.
 */
function closest<Found>(
  spoken: string,
  records: readonly Found[],
  textOf: (record: Found) => string,
  isHit: (storedWords: readonly string[], spokenWord: string) => boolean,
): Found[] {
  const wordsIn = (record: Found) =>
    Math.min(_voiceWordsOf(textOf(record)).length, _voiceWordsOf(spoken).length);
  const held = records.filter((record) => isSaid(spoken, textOf(record)));
  const most = Math.max(...held.map(wordsIn));
  return held.length
    ? held.filter((record) => wordsIn(record) === most)
    : records.filter((record) => coversShorter(spoken, textOf(record), isHit));
}

/** Whether a text holds a name, word for word: "Joanne" doesn't say Ann. */
function saysName(text: string | undefined, name: string | undefined): boolean {
  const words = _voiceWordsOf(name).join(' ');
  return words !== '' && ` ${_voiceWordsOf(text).join(' ')} `.includes(` ${words} `);
}

/** Whether one of two names holds the other: "Ann" is Ann Lee, and nobody had to guess. */
export function isSaid(spoken: string | undefined, stored: string | undefined): boolean {
  return saysName(stored, spoken) || saysName(spoken, stored);
}

/** Whether a stored name was spoken in full. */
export function isWholeName(spoken: string | undefined, stored: string | undefined): boolean {
  const [said, words] = [spoken, stored].map((name) =>
    _voiceWordsOf(nameText(name ?? '')).join(' '),
  );
  return words !== '' && said === words;
}

/**
 * Whether a spoken word is one of a stored name's: the same, sounding the same, an initial, or short
 * for the first one. Not the other way round: "Annabel" isn't Anna.
 */
export function _voiceNameWordHit(nameWords: readonly string[], spoken: string): boolean {
  return nameWords.some((word, at) => {
    const isShortForm = spoken.length === 1 || (at === 0 && spoken.length >= 3);
    return (isShortForm && word.startsWith(spoken)) || soundsLike(word, spoken);
  });
}

/** A stored name, spelled as the spoken one is: nobody can hear whether a Steven is a Stephen. */
export function spelledAs(spoken: string, stored: string | undefined): string {
  const said = _voiceWordsOf(nameText(spoken));
  return _voiceWordsOf(nameText(stored ?? ''))
    .map((word) => said.find((heard) => isHomophone(word, heard)) ?? word)
    .join(' ');
}

/** One sound makes another name: Gary isn't Mary, and Tim isn't Tom. */
function soundsLike(word: string, other: string): boolean {
  if (isHomophone(word, other)) return true;
  const startsAlike = word[0] === other[0];
  const isLong = Math.min(word.length, other.length) >= 5;
  if (startsAlike && isLong && _voiceEditDist(word, other) === 1) return true;
  // Katherine and Catherine begin alike all the same.
  if (_voiceSoundex(word).slice(1) !== _voiceSoundex(other).slice(1)) return false;
  const isAlike = _tokSim(word, other) > (startsAlike ? 0.65 : 0.9);
  return isAlike && (isLong || firstVowel(word) === firstVowel(other));
}

/** Those that are mistaken for one another count as one. */
function firstVowel(word: string): number {
  const [vowel = '?'] = /[aeiouy]/.exec(word) ?? [];
  return ['ae', 'iy', 'ou'].findIndex((vowels) => vowels.includes(vowel));
}

/** Sizes and short words one letter apart are other goods: pine is no pipe, 190x45 no 140x45. */
function itemWordHit(itemWords: readonly string[], spoken: string): boolean {
  return itemWords.some((word) => {
    if (word === spoken) return true;
    const [shorter, longer] = word.length < spoken.length ? [word, spoken] : [spoken, word];
    const isAlike = shorter.length >= 6 || (shorter.length >= 4 && longer.startsWith(shorter));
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
