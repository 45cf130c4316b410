/** Questions are typed with gloves on and misheard by dictation: one slip in a word is forgiven. */
import { EVERYDAY_WORDS } from './everyday-words';
import { HELP_FAQS } from './help-catalogue';
import { helpNormalise, helpTokens } from './help-search';

const SHORTEST_WORD = 5;

/** The words that the guide knows, made when a question first holds another one. */
let known: ReadonlySet<string> | undefined;

/** The question with each word that the guide doesn't know as the known one that it's a slip of. */
export function helpSpelling(question: string): string {
  known ??= new Set(
    HELP_FAQS.flatMap(({ title, aliases }) => [title, ...aliases]).flatMap(helpTokens),
  );
  const doubtful = new Set(
    helpTokens(question).filter((word) => !known!.has(word) && !EVERYDAY_WORDS.has(word)),
  );
  const spelt = (word: string) => (doubtful.has(word) && meant(word)) || word;
  return helpNormalise(question).split(' ').map(spelt).join(' ');
}

function meant(word: string): string | undefined {
  if (word.length < SHORTEST_WORD) return undefined;
  // A letter is left out more often than one too many is typed.
  return [...known!]
    .filter((other) => other[0] === word[0] && isSlip(word, other))
    .sort((one, other) => other.length - one.length)[0];
}

/** One letter missing, too many or wrong, or two that changed places. */
function isSlip(word: string, other: string): boolean {
  let start = 0;
  while (word[start] && word[start] === other[start]) start++;
  let end = 0;
  const most = Math.min(word.length, other.length) - start;
  while (end < most && word.at(-1 - end) === other.at(-1 - end)) end++;
  const typed = word.slice(start, word.length - end);
  const right = other.slice(start, other.length - end);
  if (typed.length <= 1 && right.length <= 1) return true;
  return typed.length === 2 && right === `${typed[1]}${typed[0]}`;
}
