/** Finds the entries that answer a question: on the device, without a network. */
import { guarded } from '#core/guard';
import { byText } from '#core/text';
import { isEmployeeDevice } from '#data/roles';
import { supRole } from '#data/session';
import { HELP_FAQS } from './help-catalogue';
import type { HelpFaqEntry, HelpRole } from './help-entry';

interface RankedHit {
  entry: HelpFaqEntry;
  score: number;
  /** The question holds all words of one of the entry's phrases, and so asks what the entry answers. */
  whole: boolean;
}

interface HelpLookup {
  /** The first hit is sure enough to be shown at once. */
  direct: boolean;
  best?: RankedHit;
  choices: RankedHit[];
}

/** Words that say nothing about what is asked. */
const _HELP_STOP = new Set(
  (
    'a an the i my me we our please do does did how where what when can could would is are to of ' +
    'for in on at from with and or it this that kestravon'
  ).split(' '),
);

/** Words that every sentence may hold, however few entries do: they hardly say what it's about. */
const GRAMMAR = new Set(
  (
    'he him his she her they them their us you your who which there here be been was were am im ive ' +
    'its have has had will not no dont wont cant but if so as by into about just still now then also ' +
    'again well all any some more get gets got go goes going gone make need needs want wants let old ' +
    'says said don hasn isn didn doesn t s m ve re ll d'
  ).split(' '),
);
const GRAMMAR_WEIGHT = 0.8;

/** Different words for one thing. */
const FOLDS: readonly [words: RegExp, word: string][] = [
  [/\b(?:bills?)\b/g, 'invoice'],
  [/\b(?:prices?|estimates?)\b/g, 'quote'],
  [/\b(?:payments?|payed)\b/g, 'paid'],
  [/\b(?:regos?|registrations?)\b/g, 'rego'],
  [/\b(?:kays?|ks|kms|kilometres?|kilometers?)\b/g, 'km'],
  [/\b(?:fones?)\b/g, 'phone'],
  [/\b(?:pics?|fotos?)\b/g, 'photos'],
  [/\bback(?:ing|ed)?[ -]?ups?\b/g, 'backup'],
];

const EXACT_SCORE = 10;
const DIRECT_SCORE = 0.78;
const DIRECT_LEAD = 0.12;
export const MOST_CHOICES = 3;

/** A text by its words alone: neither case nor punctuation counts. */
export function helpNormalise(text?: string): string {
  let normal = (text ?? '').toLowerCase();
  for (const [words, word] of FOLDS) normal = normal.replace(words, word);
  return normal.replace(/[^a-z0-9]+/g, ' ').trim();
}

/** The words that say what a text is about, each once. */
export function helpTokens(text?: string): string[] {
  return wordsOf(helpNormalise(text));
}

function wordsOf(normal: string): string[] {
  return [...new Set(normal.split(' '))].filter((word) => word && !_HELP_STOP.has(word));
}

export function helpRole(): HelpRole {
  if (guarded('crew phone', isEmployeeDevice)) return 'crew';
  return supRole() ?? 'owner';
}

export function _helpAllowedEntries(role: HelpRole): HelpFaqEntry[] {
  return HELP_FAQS.filter(({ roles }) => roles.includes(role));
}

interface Phrase {
  text: string;
  words: readonly string[];
}

interface Vocabulary {
  phrases: readonly Phrase[];
  words: ReadonlySet<string>;
}

/** Made when an entry is first searched: the search runs on every key that is pressed. */
const vocabularies = new WeakMap<HelpFaqEntry, Vocabulary>();

function vocabularyOf(entry: HelpFaqEntry): Vocabulary {
  let vocabulary = vocabularies.get(entry);
  if (!vocabulary) {
    const texts = [entry.title, ...entry.aliases].map(helpNormalise);
    const phrases = texts.map((text) => ({ text, words: wordsOf(text) }));
    vocabulary = { phrases, words: new Set(phrases.flatMap(({ words }) => words)) };
    vocabularies.set(entry, vocabulary);
  }
  return vocabulary;
}

/** How much words tell of what is asked: 'abn' stands in few entries and says more than 'put' or 'send'. */
function weightOf(words: readonly string[]): number {
  weights ??= wordWeights();
  return words.reduce((sum, word) => sum + (weights!.get(word) ?? UNKNOWN_WEIGHT), 0);
}

/** Of a word that the guide doesn't have. It may be a name, or what the question is about. */
const UNKNOWN_WEIGHT = 3;

let weights: ReadonlyMap<string, number> | undefined;

function wordWeights(): ReadonlyMap<string, number> {
  const entries = new Map<string, number>();
  for (const word of HELP_FAQS.flatMap((entry) => [...vocabularyOf(entry).words])) {
    entries.set(word, (entries.get(word) ?? 0) + 1);
  }
  const rarity = Array.from(entries, ([word, count]): [string, number] => [
    word,
    Math.log(1 + HELP_FAQS.length / count),
  ]);
  return new Map([...rarity, ...Array.from(GRAMMAR, (word) => [word, GRAMMAR_WEIGHT] as const)]);
}

/** The entries that have to do with a question, best first. */
export function helpSearch(question: string, role = helpRole()): RankedHit[] {
  const asked = helpNormalise(question);
  if (!asked) return [];
  const words = wordsOf(asked);
  return _helpAllowedEntries(role)
    .map((entry) => hitOf(entry, asked, words))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score || byText(one.entry.id, other.entry.id));
}

function hitOf(entry: HelpFaqEntry, asked: string, words: readonly string[]): RankedHit {
  const { phrases, words: known } = vocabularyOf(entry);
  if (phrases.some(({ text }) => text === asked)) {
    return { entry, score: EXACT_SCORE, whole: true };
  }
  const weight = weightOf(words);
  const cover = weight && weightOf(words.filter((word) => known.has(word))) / weight;
  const likeness = Math.max(...phrases.map((phrase) => alike(words, phrase.words)));
  const isPart = phrases.some(({ text }) => text.includes(asked) || asked.includes(text));
  const whole = phrases.some((phrase) => isWithin(phrase.words, words));
  return { entry, score: cover * 0.72 + likeness * 0.12 + (isPart ? 0.16 : 0), whole };
}

function isWithin(phrase: readonly string[], words: readonly string[]): boolean {
  return phrase.length > 0 && phrase.every((word) => words.includes(word));
}

/** From 0 to 1: how much of two phrases is the same. */
function alike(one: readonly string[], other: readonly string[]): number {
  const both = weightOf(one) + weightOf(other);
  return both && (2 * weightOf(one.filter((word) => other.includes(word)))) / both;
}

export function helpLookup(question: string, role = helpRole()): HelpLookup {
  const hits = helpSearch(question, role);
  const [best, second] = hits;
  const lead = best ? best.score - (second?.score ?? -Infinity) : 0;
  const direct = !!best?.whole && best.score >= DIRECT_SCORE && lead >= DIRECT_LEAD;
  return { direct, best, choices: hits.slice(0, MOST_CHOICES) };
}
