/** Help: one screen for everybody, which answers from the guide first and then asks the assistant. */
import { guarded } from '#core/guard';
import { SB_SESSION } from '#data/session';
import { coachResetForThisDevice } from '#features/coach/coach-progress';
import { voiceCancelExternalCapture } from '#features/voice/voice-dictation';
import { ICO } from '#ui/icons';
import { control, element, focusField, html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import {
  _helpRenderPopular,
  _helpReset,
  answerBox,
  dropQuestion,
  helpCategory,
  stuckRow,
} from './help-answers';
import { helpAsk, helpOnInput } from './help-asking';
import { helpCanDictate, helpMicTap, showMicrophone } from './help-dictation';
import { helpFlushReports, helpOpenReport, reportPanel } from './help-reports';
import { helpRole } from './help-search';
import { _helpNewInteraction } from './help-session';

/**
 * Drawing, opening and closing all go by this one id.
 */
const SCREEN = 'm-help';

/**
 * The keys are handed to helpCategory and the labels are what the chips show, so a label can
 * change without touching the search for its entries.
 */
const CATEGORIES = {
  jobs: 'Jobs',
  docs: 'Quotes & invoices',
  expenses: 'Expenses & KM',
  team: 'Team',
  account: 'Account',
};

/**
 * Draws the whole screen once with its changing parts empty or hidden. The other Help modules find
 * those parts by id, so an id changed here has to be changed there too.
 */
export function helpScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: 'Help',
    body: html`${answerBox()} ${questionBlock()}
      <div class="help-list" id="help-suggestions" hidden></div>
      ${stuckRow()} ${reportPanel()} ${homeBlock()}
      <button type="button" class="btn" id="help-hints-btn" @click=${coachResetForThisDevice}>
        Show hints
      </button>
      <button
        type="button"
        class="link"
        id="help-report-link"
        @click=${() => helpOpenReport('bug')}
      >
        Report a problem
      </button>`,
    // A capture may still be running when the screen closes. It's cancelled, or its words could
    // land in the box after Help has gone.
    onClosed() {
      dropQuestion();
      guarded('dictation for Help', voiceCancelExternalCapture);
    },
  });
}

function questionBlock(): TemplateResult {
  const onKey = (event: KeyboardEvent) => {
    // Shift and Enter still make a new line, and an Enter that only confirms a word in an input
    // method doesn't send half a question.
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    // Otherwise the Enter that asks would also put a line break into the box.
    event.preventDefault();
    void helpAsk();
  };
  return html`<h2 id="help-heading">What do you need help with?</h2>
    <p class="soft" id="help-privacy"></p>
    <textarea
      id="help-question"
      rows="2"
      maxlength="1200"
      aria-labelledby="help-heading"
      placeholder="For example: How do I record a part payment?"
      @input=${helpOnInput}
      @keydown=${onKey}
    ></textarea>
    <div class="help-buttons">
      <button
        type="button"
        class="btn icon"
        id="help-mic"
        title="Dictate a Help question"
        aria-label="Dictate a Help question"
        @click=${helpMicTap}
      >
        ${ICO.mic}
      </button>
      <button type="button" class="btn gold" id="help-ask" @click=${helpAsk}>Ask</button>
    </div>
    <p id="help-status" role="status" hidden></p>`;
}

/**
 * The list of popular questions is drawn empty and filled by openHelp, so that it can follow the
 * role of whoever opens it.
 */
function homeBlock(): TemplateResult {
  return html`<div id="help-home">
    <div class="chips" role="group" aria-label="Browse">
      ${Object.entries(CATEGORIES).map(
        ([key, label]) =>
          html`<button type="button" class="chip" @click=${() => helpCategory(key)}>
            ${label}
          </button>`,
      )}
    </div>
    <h2>Popular questions</h2>
    <div class="help-list" id="help-popular"></div>
  </div>`;
}

/** Opens Help for whoever uses this device; a given question is asked at once. */
export function openHelp(question = ''): void {
  // Role and login can differ from one opening to the next, so what is shown or hidden is set anew
  // each time.
  const isCrew = helpRole() === 'crew';
  _helpNewInteraction();
  dropQuestion();
  control('help-question').value = question;
  // Takes off whatever an earlier dictation left on the button.
  showMicrophone({});
  element('help-mic').hidden = !helpCanDictate();
  paint(
    'help-privacy',
    isCrew
      ? 'Crew Help uses the guide stored on this phone. It does not use AI.'
      : 'Common answers come from the guide stored in the app. Help does not read your jobs, customers, invoices or bank details.',
  );
  // On a crew phone helpOpenReport returns without doing anything, so the link would be dead
  // there.
  element('help-report-link').hidden = isCrew;
  element('help-hints-btn').hidden = isCrew || !SB_SESSION;
  _helpReset();
  _helpRenderPopular();
  openScreen(SCREEN);
  // helpAsk reads the question from the box, so the box has to be filled before this. Without a
  // question the cursor goes there instead.
  if (question) void helpAsk();
  else focusField('help-question');
  // Each opening is another try for reports that are still waiting. Nobody waits for it, and it
  // does nothing offline or for crew.
  void helpFlushReports();
}

export function closeHelp(): void {
  closeScreen(SCREEN);
}
