/** What Help shows: answers, entries to choose from, and what can be done when none helped. */
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { control, element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { HELP_FAQS, HELP_POPULAR } from './help-catalogue';
import type { HelpFaqEntry } from './help-entry';
import { _helpMetric, closeReport, helpOpenReport } from './help-reports';
import { _helpAllowedEntries, helpRole } from './help-search';
import { help, type HelpAnswer, helpHooks } from './help-session';

/** The categories behind each button of the screen. */
const BROWSED: Record<string, readonly string[]> = {
  jobs: ['Schedule and jobs'],
  docs: ['Quotes and invoices', 'Getting paid'],
  expenses: ['Expenses, receipts and kilometres'],
  team: ['Crew phones', 'Office and supervisors'],
  account: ['Getting around and account', 'Business and money settings'],
};

/**
 * Counted after the filter by category, so entries of other categories don't use it up. With 30
 * that match, the last 6 are left out.
 */
const MOST_BROWSED = 24;

/**
 * Drawn once, empty and hidden; _helpRenderAnswer then fills the parts by their ids, so an id
 * changed here must change there too. The tabindex of -1 lets focusAnswer put the focus on the
 * section without making it a stop for the Tab key.
 */
export function answerBox(): TemplateResult {
  return html`<section class="panel" id="help-answer" tabindex="-1" aria-live="polite" hidden>
    <span class="badge gold" id="help-source" hidden></span>
    <h2 id="help-answer-title"></h2>
    <p class="as-typed" id="help-answer-text"></p>
    <div class="help-buttons">
      <button type="button" class="btn gold" id="help-action" hidden @click=${takeThere}>
        Take me there
      </button>
      <button
        type="button"
        class="btn"
        id="help-flag"
        hidden
        @click=${() => helpOpenReport('bad_answer')}
      >
        Flag this answer
      </button>
    </div>
    <div class="help-buttons" id="help-follow">
      <button type="button" class="btn small" @click=${() => helpFeedback(true)}>
        That sorted it
      </button>
      <button type="button" class="btn small" @click=${() => helpFeedback(false)}>
        Still stuck
      </button>
    </div>
  </section>`;
}

/**
 * Stays hidden until a notice is shown or “Still stuck” is tapped, and on a crew phone in both
 * cases.
 */
export function stuckRow(): TemplateResult {
  return html`<div class="help-buttons" id="help-stuck" hidden>
    <button type="button" class="btn" @click=${() => helpOpenReport('bug')}>
      Report a problem
    </button>
    <button type="button" class="btn" @click=${() => helpOpenReport('feature')}>
      Request a feature
    </button>
  </div>`;
}

/** An empty screen, as it opens. */
export function _helpReset(): void {
  // Unlike clearNotice, this also closes a report with text in it.
  for (const id of ['help-suggestions', 'help-answer', 'help-stuck']) element(id).hidden = true;
  closeReport();
  _helpSetStatus('');
  paint('help-answer-text', '');
}

/**
 * An empty text hides the line, which is how callers clear it.
 */
export function _helpSetStatus(text: string): void {
  paint('help-status', text);
  element('help-status').hidden = !text;
}

/** What was said of the last question is over; a report that somebody is writing stays. */
export function clearNotice(): void {
  _helpSetStatus('');
  element('help-stuck').hidden = true;
  if (!control('help-report-text').value.trim()) closeReport();
}

/** Says why there is no answer, and offers to tell the makers. */
export function _helpShowNotice(text: string): void {
  element('help-answer').hidden = true;
  _helpSetStatus(text);
  element('help-stuck').hidden = helpRole() === 'crew';
}

/**
 * Walks HELP_POPULAR and not the allowed entries, so the buttons keep the order of that list. An
 * id that the role may not see, or that no longer exists, yields an empty array, which flatMap
 * drops.
 */
export function _helpRenderPopular(): void {
  const allowed = new Map(_helpAllowedEntries(helpRole()).map((entry) => [entry.id, entry]));
  paint('help-popular', HELP_POPULAR.flatMap((id) => allowed.get(id) ?? []).map(entryButton));
}

/**
 * Takes the answer away, where offer alone would leave it. An empty list still shows the heading,
 * with no buttons below it.
 */
export function _helpRenderChoices(
  entries: readonly HelpFaqEntry[],
  heading = 'Which one did you mean?',
): void {
  offer(entries, heading);
  element('help-answer').hidden = true;
}

/** Lists entries below the question; an answer on show stays. */
export function offer(entries: readonly HelpFaqEntry[], heading: string): void {
  paint(
    'help-suggestions',
    html`<p class="help-offer" role="status">${heading}</p>
      ${entries.map(entryButton)}`,
  );
  element('help-suggestions').hidden = false;
}

function entryButton({ id, title }: HelpFaqEntry): TemplateResult {
  return html`<button type="button" @click=${() => helpShowFaq(id)}>${title} ${ICO.next}</button>`;
}

/**
 * Searches the whole catalogue, so the role is checked here again. An unknown id or an entry for
 * other roles returns before anything changes: the question, a pending request and the answer on
 * show all stay.
 */
export function helpShowFaq(id: string): void {
  const entry = HELP_FAQS.find((candidate) => candidate.id === id);
  if (!entry?.roles.includes(helpRole())) return;
  dropQuestion();
  clearNotice();
  const { title, answer } = entry;
  control('help-question').value = title;
  _helpRenderAnswer({ source: 'guide', title, answer, faqIds: [id] });
}

/** Whatever the assistant still answers to the last question comes too late. */
export function dropQuestion(): void {
  // The count only goes up, so a number noted before this call can't match it again.
  help._helpAsked++;
  element('help-ask').classList.remove('busy');
}

export function _helpRenderAnswer(shown: HelpAnswer): void {
  const { source, title, answer, faqIds } = shown;
  const isAssistant = source === 'assistant';
  // Must be read before the list is hidden below, since the focus can be lost along with the
  // button that held it.
  const isChosen = document.activeElement?.closest('.help-list');
  _helpSetStatus('');
  element('help-suggestions').hidden = true;
  paint('help-source', isAssistant ? 'Kestravon assistant' : nothing);
  element('help-source').hidden = !isAssistant;
  paint('help-answer-title', title || 'Here’s what to do');
  paint('help-answer-text', answer);
  // Only the first id counts, here and in takeThere. If the second of two entries has a way but
  // the first has none, the button stays hidden.
  element('help-action').hidden = !helpHooks.wayTo(faqIds[0] ?? '');
  element('help-flag').hidden = !isAssistant;
  element('help-follow').hidden = false;
  element('help-stuck').hidden = true;
  // takeThere reads this on the tap. Left unset, the button would lead to the screen of the answer
  // before.
  help._helpLast = shown;
  // Shown only after its parts are filled, and before focusAnswer, because a hidden element can't
  // take the focus.
  element('help-answer').hidden = false;
  // The question goes with its list, and the focus with it.
  if (isChosen) focusAnswer();
  element('help-answer').parentElement!.scrollTop = 0;
  _helpMetric('answer_shown');
}

function focusAnswer(): void {
  element('help-answer').focus({ preventScroll: true });
}

/**
 * Looks the way up again at the tap; with no answer yet, or no way for its entry, nothing happens.
 */
function takeThere(): void {
  helpHooks.wayTo(help._helpLast?.faqIds[0] ?? '')?.();
}

/**
 * Drops the pending question first, so a late reply doesn't replace the list. A key that BROWSED
 * lacks gives no categories and so just the heading.
 */
export function helpCategory(key: string): void {
  dropQuestion();
  clearNotice();
  const categories = BROWSED[key] ?? [];
  const entries = _helpAllowedEntries(helpRole())
    .filter(({ category }) => categories.includes(category))
    .slice(0, MOST_BROWSED);
  _helpRenderChoices(entries, `Browse ${key}`);
  // It stands above the buttons that it's opened with.
  element('help-suggestions').scrollIntoView();
}

/**
 * “Still stuck” brings up the report buttons and scrolls to them, except for the crew, who get a
 * line of text in their place. “That sorted it” hides those buttons for everybody.
 */
function helpFeedback(sorted: boolean): void {
  _helpMetric(sorted ? 'sorted' : 'stuck');
  // The buttons go, and the focus with them.
  focusAnswer();
  element('help-follow').hidden = true;
  const isCrew = helpRole() === 'crew';
  element('help-stuck').hidden = sorted || isCrew;
  if (sorted) toast('Good — back to your day');
  else if (isCrew) {
    _helpSetStatus('Still stuck? Ask the business owner to report what the crew guide is missing.');
  } else element('help-stuck').scrollIntoView({ block: 'nearest' });
}
