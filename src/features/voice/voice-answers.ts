/**
 * Reads short spoken answers. A radio, a passenger and a sat-nav say “yeah”, “right” and “go”, too:
 * an answer counts only when nothing else is said with it.
 */

/**
 * The phrases that an answer is made of, without apostrophes; where two begin alike the longer one
 * counts. Any other word makes the answer unclear.
 */
const PHRASES = {
  yes: `yes, yeah, yeh, yea, yep, yup, yeap, yeah good, sure, sure thing, for sure, of course, ok, okay,
    righto, rightio, definitely, absolutely, certainly, please do, do it, go ahead, go for it,
    no worries, no dramas, no drama, no problem, no problems, no probs, no stress, too easy,
    too right, you bet, why not`,
  no: 'no, nah, na, nup, nope, no way, no good, not really, negative, dont do it, dont bother',
  save: `save, keep, draft, drafts, a draft, as a draft, as draft, as drafts, book it in,
    lock it in`,
  send: 'send, send it off, send them off, email',
  drop: `cancel, discard, scrap, delete, stop, bin, get rid of, forget it, forget that,
    forget about it, never mind, nevermind, wrong, wrong one, thats wrong, not right,
    thats not right, dont save, dont keep, no invoice, dont invoice`,
  another: `another, another one, another time, another slot, another day, different, different one,
    different time, different slot, different day, a different one, a different time,
    a different slot, a different day`,
  /** A no to sending, or to doing it now. */
  later: 'dont send, dont email, later, maybe later, not yet, not now',
  /** A no by itself; before anything else it turns that. */
  dont: 'dont',
  /** A yes where something is saved; beside another answer it says nothing. */
  fine: `thats right, thats correct, thats it, thats fine, thats good, thatll do, all good, all right,
    alright, sounds good, looks good, sweet, beauty, cool, spot on, correct, confirm, confirmed,
    perfect`,
  /** As good, but only as the whole answer: otherwise it belongs to “keep right” and “go back”. */
  whole: 'go, go it, right, its right, good, its good, done, its done',
  /** Says nothing by itself. */
  small: `um, umm, uh, ah, er, hmm, oh, well, mate, please, thanks, thank you, cheers, ta, just, then,
    now, yet, it, that, this, them, those, all, find, that one, this one, the draft, the drafts,
    the invoice, the invoices, the quote, the job, the booking, the lot, for now, for later,
    for me, i reckon, leave it, leave that, leave them, go on, shell be right, she will be right,
    dont worry, dont worry about it`,
} as const;

type Meaning = keyof typeof PHRASES | 'other';

/** The meanings that a question takes, and what each of them answers it with. */
export type Takes<Answer> = { readonly [meaning in Meaning]?: Answer };

const MEANINGS: ReadonlyMap<string, Meaning> = new Map(
  Object.entries(PHRASES).flatMap(([meaning, phrases]) =>
    phrases.split(/,\s+/).map((phrase) => [phrase, meaning as Meaning] as const),
  ),
);
const LONGEST_FIRST = [...MEANINGS.keys()].toSorted((one, other) => other.length - one.length);
const PHRASE = new RegExp(`\\b(?:${LONGEST_FIRST.join('|')})\\b|\\w+`, 'g');

const REFUSING = new Set<Meaning>(['no', 'drop', 'later', 'dont', 'other']);

/** Whoever says one of these beside other words has answered, but nobody can tell what. */
const ANSWERING = new Set<Meaning>(['yes', 'no', 'later', 'dont']);

/** What is said to a question: an answer that it takes, “unclear”, or null for noise. */
export function readAnswer<Answer>(heard: string, takes: Takes<Answer>): Answer | 'unclear' | null {
  const text = plainText(heard);
  const said = (text.match(PHRASE) ?? []).map((phrase) => {
    const meaning = MEANINGS.get(phrase) ?? 'other';
    if (meaning === 'whole') return phrase === text ? 'fine' : 'other';
    return meaning;
  });
  const answer = said.includes('other') ? null : takes[lastOf(said)];
  return answer ?? (said.some((meaning) => ANSWERING.has(meaning)) ? 'unclear' : null);
}

/** The last meaning decides. A yes adds nothing to what was named, and takes no refusal back. */
function lastOf(said: readonly Meaning[]): Meaning {
  const named = said.filter((meaning) => meaning !== 'small' && meaning !== 'fine');
  if (!named.length) return said.includes('fine') ? 'fine' : 'other';
  const last = named.reduce((before, meaning) => {
    const agrees = meaning === 'yes' || meaning === 'send';
    if (before === 'dont' || (agrees && REFUSING.has(before))) return 'other';
    return meaning === 'yes' ? before : meaning;
  });
  return last === 'dont' ? 'no' : last;
}

const NOT_SENT =
  /\b(?:dont|not|never|without)(?: (?:dont|not|never|without|i|you|we|it|that|them|to|be|yet|just|even|actually|really|want|need|a|an|the))* (?:send|sent|sending|email|emailed|emailing)\b/;

/** Whether a whole request says that something shall be sent; null when it says nothing of it. */
export function saysToSend(text: string): boolean | null {
  const said = plainText(text);
  if (NOT_SENT.test(said)) return false;
  return /\b(?:send|email)\b/.test(said) || null;
}

export function _voiceWordsOf(text: string | null | undefined): string[] {
  return (text ?? '').toLowerCase().match(/[a-z0-9]+/g) ?? [];
}

/** "Don't" is one word here. */
function plainText(heard: string): string {
  return _voiceWordsOf(heard.replace(/['’]/g, '')).join(' ').replaceAll('do not', 'dont');
}
