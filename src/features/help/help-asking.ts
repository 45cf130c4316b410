/** From a question to its answer: the guide on the device first, then the assistant. */
import { _aiProxy, type AiHelpRequest, type AiReply } from '#services/ai';
import { toast } from '#ui/message-bar';
import { control, element } from '#ui/paint';
import {
  _helpRenderAnswer,
  _helpRenderChoices,
  _helpSetStatus,
  _helpShowNotice,
  clearNotice,
  helpShowFaq,
  offer,
} from './help-answers';
import { HELP_FAQ_VERSION } from './help-catalogue';
import type { HelpFaqEntry } from './help-entry';
import { helpOpenReport } from './help-reports';
import {
  helpLookup,
  helpNormalise,
  helpRole,
  helpSearch,
  helpTokens,
  MOST_CHOICES,
} from './help-search';
import { help, type HelpAnswer } from './help-session';
import { helpSpelling } from './help-spelling';

/**
 * Counted in characters after trimming, and three are enough: "gst" is looked up, "km" only brings
 * the message.
 */
const SHORTEST_QUESTION = 3;
/**
 * The least that is offered while somebody still types; a score of exactly 0.22 is in.
 */
const SUGGESTED_SCORE = 0.22;
/** Sure enough to offer its entries without asking the assistant. */
const CHOICE_SCORE = 0.48;
/** Less has nothing to do with the question. */
const PASSAGE_SCORE = 0.1;
const CHECKING = 'Checking the Kestravon guide…';

/** What the assistant has answered since the page was loaded, by guide, role and question. */
const _helpAiCache = new Map<string, HelpAnswer>();

/** Suggests entries while somebody types. */
export function helpOnInput(): void {
  const question = control('help-question').value;
  // The words are counted as typed, before any correction. Repeats count once, so "invoice the
  // invoice" holds a single word that matters and isn't searched yet.
  const hits = helpTokens(question).length < 2 ? [] : helpSearch(helpSpelling(question));
  // Weak hits are dropped from the top ones and nothing moves up in their place: scores of 0.5,
  // 0.3 and 0.1 leave two suggestions.
  const likely = hits.slice(0, MOST_CHOICES).filter(({ score }) => score >= SUGGESTED_SCORE);
  // With nothing likely the list is hidden, or suggestions for an earlier wording would stay under
  // the new one.
  if (likely.length) offer(entriesOf(likely), 'Did you mean…');
  else element('help-suggestions').hidden = true;
}

function entriesOf(hits: readonly { entry: HelpFaqEntry }[]): HelpFaqEntry[] {
  return hits.map(({ entry }) => entry);
}

/**
 * The order of the branches is the rule here: a crew phone and a device without signal both leave
 * before the last branch, which alone can reach the assistant.
 */
export async function helpAsk(): Promise<void> {
  // The class on the button is also the lock: askAssistant sets it before it waits, so a second
  // tap or Enter ends here.
  if (element('help-ask').classList.contains('busy')) return;
  const question = control('help-question').value.trim();
  if (question.length < SHORTEST_QUESTION) {
    toast('Type a short question first');
    return;
  }
  clearNotice();
  // Only the lookup gets the corrected spelling. The assistant is sent the question as it was
  // typed.
  const { direct, best, choices } = helpLookup(helpSpelling(question));
  const entries = entriesOf(choices);
  // What only a corrected word finds may not be what was meant.
  const isTyped = helpLookup(question).best?.entry === best?.entry;
  if (best && direct && isTyped) {
    helpShowFaq(best.entry.id);
  } else if (best && best.score >= CHOICE_SCORE) {
    _helpRenderChoices(entries);
  } else if (helpRole() === 'crew') {
    offerOrSay(
      entries,
      'Closest answers in the crew guide',
      'That isn’t in the crew guide yet. Ask the business owner to report what is missing.',
    );
  } else if (!navigator.onLine) {
    offerOrSay(
      entries,
      'No signal — closest saved answers',
      'No signal. The saved guide still works, but the assistant needs a connection.',
    );
  } else {
    // With scores of 0.3, 0.12 and 0.05 the assistant gets two passages, while all three entries
    // go along as a fallback in case it has no answer.
    const passages = entriesOf(choices.filter(({ score }) => score >= PASSAGE_SCORE));
    if (passages.length) await askAssistant(question, passages, entries);
    else {
      _helpShowNotice(
        'I don’t have a trustworthy guide answer for that yet. You can request it below.',
      );
      // With no passage to answer from, nothing is sent, and the form for a request opens instead.
      helpOpenReport('feature');
    }
  }
}

function offerOrSay(entries: readonly HelpFaqEntry[], heading: string, notice: string): void {
  if (entries.length) _helpRenderChoices(entries, heading);
  else _helpShowNotice(notice);
}

async function askAssistant(
  question: string,
  passages: readonly HelpFaqEntry[],
  entries: readonly HelpFaqEntry[],
): Promise<void> {
  // Normalising lets "HOW, do I: bill!!" and "how do i invoice" share one answer. A new version of
  // the guide or another role makes another key.
  const key = [HELP_FAQ_VERSION, helpRole(), helpNormalise(question)].join('|');
  const known = _helpAiCache.get(key);
  if (known) {
    _helpRenderAnswer(known);
    return;
  }
  // This request's own number. If the shared counter has moved on by the time the reply comes, the
  // reply is late.
  const asked = ++help._helpAsked;
  element('help-ask').classList.add('busy');
  _helpSetStatus(CHECKING);
  // A failed request becomes null, so that it takes the same way below as a reply without text.
  const reply = await _aiProxy(requestOf(question, passages)).catch((failure: unknown) => {
    console.warn('[HELP] no answer from the assistant', failure);
    return null;
  });
  // Empty for a failed request, for a used-up allowance and for a reply without text; the branches
  // below tell these apart.
  const text = reply && !reply.cap_reached ? paragraphsOf(reply) : '';
  const faqIds = passages.map(({ id }) => id);
  const title = passages[0]?.title ?? question;
  const answer = { source: 'assistant', title, answer: text, faqIds } as const;
  // Kept before the check for lateness, so even a reply nobody waited for is there when the
  // question is asked again. Failures aren't kept and can be tried anew.
  if (text) _helpAiCache.set(key, answer);
  // Somebody has gone on to something else.
  if (asked !== help._helpAsked) return;
  // Reached only by the latest request: a late one must not unlock the button or clear the status
  // while a newer one is waiting.
  element('help-ask').classList.remove('busy');
  _helpSetStatus('');
  if (text) {
    _helpRenderAnswer(answer);
  } else if (reply?.cap_reached) {
    _helpShowNotice(
      reply.message ||
        'The Help assistant allowance has been used for this month. Saved answers still work.',
    );
    if (entries.length) _helpRenderChoices(entries, 'Closest saved answers');
  } else {
    offerOrSay(
      entries,
      'Assistant unavailable — closest saved answers',
      'The assistant couldn’t answer just now. Your saved guide is still available.',
    );
  }
}

/**
 * Only the id, title and answer of an entry are sent; its aliases, roles and category stay on the
 * device.
 */
function requestOf(question: string, entries: readonly HelpFaqEntry[]): AiHelpRequest {
  const passages = entries.map(({ id, title, answer }) => ({ id, title, answer }));
  return { purpose: 'help', question, passages, kb_version: HELP_FAQ_VERSION };
}

/**
 * Text parts are joined by line breaks and other kinds are skipped. Nothing but white space is
 * trimmed to an empty string, which the caller takes for no answer.
 */
function paragraphsOf({ content = [] }: AiReply): string {
  return content
    .filter(({ type }) => type === 'text')
    .map(({ text = '' }) => text)
    .join('\n')
    .trim();
}
