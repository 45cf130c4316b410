import { _vlogEnd, _vlogSet } from '#features/voice/voice-log';
import { _voiceMicVisual, _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { _voiceEndRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _wakeRearmNow } from '#features/voice/wake-capture';
import { html, nothing, type Paintable, type TemplateResult } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { type CardRow, rows } from './voice-confirm-card';
import { _voiceOfferFallback } from './voice-fallback';

/** How the dialogues end: what is said, shown and noted, and the session free for the next take. */

interface Outcome {
  /** The word in the log of the take, and what exactly was done. */
  outcome: string;
  did?: string;
  status: string;
  spoken: string;
  /** What is to be said is so only when this has come true. */
  sending?: Promise<boolean>;
}

/** Something has been done, or answered. */
export function endTake(
  { outcome, did, status, spoken, sending }: Outcome,
  card?: TemplateResult,
): void {
  if (did) _vlogSet('out', did);
  _vlogEnd(outcome);
  _voiceSetStatus(status);
  if (card) _voiceShowResult(card);
  void _voiceHandOffReset(sending ? '' : spoken);
  void sending?.then((hasLeft) => {
    if (hasLeft) void _voiceSpeak(spoken);
  });
}

/** Nothing could be done: that is said, and the words stay, with a way forward. */
export function giveUp(
  {
    outcome,
    status,
    spoken = `${status}.`,
  }: Pick<Outcome, 'outcome' | 'status'> & { spoken?: string },
  transcript: string,
  message: string,
): void {
  _voiceEndRound();
  voice._voiceState = 'idle';
  _vlogEnd(outcome);
  _voiceSetStatus(status);
  void _voiceSpeak(spoken);
  _voiceOfferFallback(transcript, message);
}

/**
 * Frees the session after a change, or before another app takes over, and says a last line; answers
 * when that has been said. A change that waits on its card can still be tapped.
 */
export function _voiceHandOffReset(line: string): Promise<void> {
  _voiceEndRound();
  voice._voiceState = 'idle';
  voice._voicePendingJob = null;
  voice._voicePendingChecks = null;
  voice._voiceToken = null;
  voice._voiceCandidates = null;
  voice._voiceSlotCtx = null;
  _voiceMicVisual(false);
  // The wake word gives way to speech, so that has to come first.
  const said = _voiceSpeak(line);
  _wakeRearmNow();
  return said;
}

export interface CardButton {
  label: string;
  press: () => void;
  look?: 'gold' | 'danger';
}

/** A card of the result area: a title, a line each for what is there, what is asked, and buttons. */
export function outcomeCard(
  title: Paintable,
  lines: readonly CardRow[],
  buttons: readonly CardButton[] = [],
  question: Paintable = nothing,
): TemplateResult {
  return html`<div class="card voice-card">
      <h2 class="card-title">${title}</h2>
      ${rows(lines)} ${question}
    </div>
    ${cardButtons(buttons)}`;
}

export function cardButtons(buttons: readonly CardButton[]): Paintable {
  if (!buttons.length) return nothing;
  return html`<div class="voice-buttons">
    ${buttons.map(
      ({ label, press, look = '' }) =>
        html`<button type="button" class="btn wide ${look}" @click=${press}>${label}</button>`,
    )}
  </div>`;
}

/** Leaves the voice screen for another one. */
export function leaveVoice(open: () => void): void {
  closeScreen('m-voice');
  open();
}
