/** The words of short spoken answers. A refusal outweighs everything else that was said. */

const YES = words('yes yeah yep yup sure send ok okay please definitely absolutely go');
const NO = words('no nah nope not dont later draft just hold');
const SAVE = words(
  'yes yeah yep yup sure ok okay save saved confirm confirmed correct right go done good mark yeap',
);
const DONT_SAVE = words('no nah nope not dont cancel discard stop wait wrong scrap');
/** "Okay, scrap it" agrees to nothing. */
const AGREE = words('yes yeah yep yup yeap sure');
/** Whoever says one of these beside a yes has thought again: "yep, hang on", "send another one". */
const HESITATE = words('hang hold wait stop cancel discard scrap wrong different another other');
const HOLD = words('hang hold wait');
const KEEP = words('save saved draft keep leave');
/** After a no, "leave it" keeps nothing. */
const KEEP_AFTER_ALL = words('save saved draft keep');
const REFUSE = words('no nope nah');
const DISCARD = words('cancel discard stop scrap wrong');
const SEND = words('send email');
const SENDING = words('send sent sending email emailed emailing');
/** What refuses nothing after a "don't". */
const SPARING: ReadonlySet<string> = new Set([...SENDING, ...DISCARD]);

const REVERSING = words('dont not never without');
/** What may stand between a "don't" and the word that it belongs to: "don't you want to send it". */
const BETWEEN = words(
  'i you we it that them to be yet just even actually really want need a an the',
);

/** True, false, or null when it's neither. */
export function _voiceParseYesNo(heard: string | null | undefined): boolean | null {
  return answer(heard, YES, NO);
}

export function _voiceParseSaveConfirm(heard: string | null | undefined): boolean | null {
  return answer(heard, SAVE, DONT_SAVE);
}

/**
 * For a document that could be sent: "don't send it" neither keeps it nor throws it away. A no may be
 * one to sending, too: "no, save it as a draft".
 */
export function _voiceHybridWord(heard: string | null | undefined): 'save' | 'discard' | null {
  const { said, reversed } = wordsByMeaning(heard);
  const keeps = saysToKeep(heard);
  if (keeps !== false && hasSecondThought(said)) return null;
  if (keeps === false || saysToDrop(heard)) return 'discard';
  const lastNo = said.findLastIndex((word) => REFUSE.has(word));
  const isToSending = hasAny(said.slice(lastNo + 1), KEEP_AFTER_ALL) || hasAny(reversed, SPARING);
  if (lastNo >= 0 && !isToSending) return 'discard';
  return keeps ? 'save' : null;
}

/**
 * For a document that can only be saved as a draft: its button's words count first, and "don't send
 * it" and "don't scrap it" are no answer. `parse` takes the others.
 */
export function savesDraft(
  heard: string,
  parse: (heard: string) => boolean | null,
): 'save' | 'discard' | null {
  // "Leave it" is no yes to saving.
  const named = _voiceHybridWord(heard.replace(/\bleave\b/gi, ''));
  if (named) return named;
  const agrees = hasAny(wordsByMeaning(heard).reversed, SPARING) ? null : parse(heard);
  if (agrees === null) return null;
  return agrees ? 'save' : 'discard';
}

/** Whether something shall be saved; null when nothing is said of it, or more: "save and send". */
export function saysToKeep(text: string | null | undefined): boolean | null {
  const { said, reversed } = wordsByMeaning(text);
  if (hasAny(reversed, KEEP)) return false;
  const lastKeep = said.findLastIndex((word) => KEEP.has(word));
  // "Save it … hang on"
  const isHeldBack = hasAny(said.slice(lastKeep + 1), HOLD);
  return (lastKeep >= 0 && !isHeldBack && !hasAny(said, SEND)) || null;
}

/** A plain no doesn't say so: it may be one to sending. */
export function saysToDrop(text: string | null | undefined): boolean {
  const { said } = wordsByMeaning(text);
  return hasAny(said, DISCARD) && !hasSecondThought(said);
}

/** Whether something shall be sent; null when nothing is said of it. */
export function saysToSend(text: string): boolean | null {
  const { said, reversed } = wordsByMeaning(text);
  if (hasAny(reversed, SENDING)) return false;
  return hasAny(said, SEND) || null;
}

export function _voiceWordsOf(text: string | null | undefined): string[] {
  return (text ?? '').toLowerCase().match(/[a-z0-9]+/g) ?? [];
}

function answer(
  heard: string | null | undefined,
  agreeing: ReadonlySet<string>,
  refusing: ReadonlySet<string>,
): boolean | null {
  // "Don't send it" must not count as "send".
  const said = answerWords(heard);
  const agrees = hasAny(said, agreeing);
  // "Yes … wait" is no refusal either.
  if (said.some((word) => refusing.has(word) && !(agrees && HESITATE.has(word)))) return false;
  return (agrees && !hasAny(said, HESITATE)) || null;
}

/** A yes that is taken back, without a no: it decides nothing. */
function hasSecondThought(said: readonly string[]): boolean {
  return hasAny(said, AGREE) && hasAny(said, HESITATE) && !hasAny(said, REFUSE);
}

/** Parts the words that are meant as they stand from those that a "don't" or a "not" belongs to. */
function wordsByMeaning(text: string | null | undefined) {
  const said: string[] = [];
  const reversed: string[] = [];
  let isReversing = false;
  for (const word of answerWords(text)) {
    if (REVERSING.has(word)) isReversing = true;
    else if (!BETWEEN.has(word)) {
      (isReversing ? reversed : said).push(word);
      isReversing = false;
    }
  }
  return { said, reversed };
}

/** "Don't" is one word here. */
function answerWords(heard: string | null | undefined): string[] {
  return _voiceWordsOf(heard?.replace(/['’]/g, ''));
}

function hasAny(said: readonly string[], listed: ReadonlySet<string>): boolean {
  return said.some((word) => listed.has(word));
}

function words(list: string): ReadonlySet<string> {
  return new Set(list.split(' '));
}
