import type { Doc } from '#core/types';
import type { Lapse } from '#features/documents/offered-invoice';
import { previewInApp } from '#features/documents/doc-preview';
import { viewDoc } from '#features/documents/doc-viewer';
import { _vlogEnd } from '#features/voice/voice-log';
import { _voiceSetStatus, _voiceShowResult, clearPanel } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _wakeRearmNow } from '#features/voice/wake-capture';
import { toast } from '#ui/message-bar';
import { html, nothing } from '#ui/paint';
import { voiceDiscardPending } from './voice-confirmation';
import type { Refusal } from './voice-doc-checks';
import { leaveVoice } from './voice-outcome';

export const NO_JOB = 'That job isn’t there any more';

interface RefusalWords {
  readonly spoken: string;
  readonly status: string;
  readonly text: string;
  readonly outcome: string;
}

/** Says why a document can't go to its customer, and leads to where that can be mended. */
export function showRefusal(doc: Doc, refusal: Refusal): void {
  const { spoken, status, text, outcome } = wordsFor(doc, refusal);
  voice._voiceSavedJobId = doc.id;
  voice._voiceState = 'idle';
  _voiceSetStatus(status);
  _voiceShowResult(
    html`<div class="card voice-card"><p class="card-line">${text}</p></div>
      <div class="voice-buttons">
        ${
          refusal === 'email'
            ? html`<button type="button" class="btn gold" @click=${voicePreviewDoc}>
                Open preview to share
              </button>`
            : html`<button type="button" class="btn gold" @click=${openRefused}>
                Open the ${doc.type}
              </button>`
        }
        <button type="button" class="btn" @click=${voiceDiscardPending}>Cancel</button>
      </div>`,
  );
  _vlogEnd(outcome);
  void _voiceSpeak(spoken);
}

/** What was to be changed has been deleted, or finished, while it was read back. */
export function showGone(status: string): void {
  clearPanel();
  _voiceSetStatus(status);
  _vlogEnd('gone');
  void _voiceSpeak(`${status}.`);
  _wakeRearmNow();
}

/** Why an offered invoice wasn't stored. What its job comes to by now is read out anew. */
export function showLapse({ is }: Lapse, buildAnew: () => void): void {
  if (is === 'changed') {
    checkAgain('That work');
    buildAnew();
  } else {
    showGone(is === 'gone' ? NO_JOB : 'That job has been invoiced already');
  }
}

/** Nobody has agreed to what it says by now: the caller reads it out once more. */
export function checkAgain(what: string): void {
  toast(`${what} has just been changed — check it again`);
  // With new buttons: the second half of a double click must not press them.
  _voiceShowResult(nothing);
}

function voicePreviewDoc(): void {
  const id = voice._voiceSavedJobId;
  if (!id) return;
  leaveVoice(() => previewInApp(id));
}

function openRefused(): void {
  const id = voice._voiceSavedJobId;
  if (!id) return;
  leaveVoice(() => viewDoc(id));
}

function wordsFor({ type, number, customerName }: Doc, refusal: Refusal): RefusalWords {
  const customer = customerName || 'that client';
  switch (refusal) {
    case 'email':
      return {
        spoken: `No email on file for ${customer}.`,
        status: 'No email on file',
        text: `No email on file for ${customer} — you can share or print the PDF instead, or add an email to the ${type}.`,
        outcome: 'send-noemail',
      };
    case 'crew':
      return {
        spoken: `A crew-added line still needs a price. Opening the ${type} so you can fill it in.`,
        status: 'Price the crew-added line first',
        text: `A crew-added line on ${number} still has no price. It has not been sent.`,
        outcome: 'send-unpriced-crew',
      };
    case 'zero':
      return {
        spoken: `That ${type} totals zero dollars — fill the prices in first.`,
        status: `$0 ${type} — prices need filling in`,
        text: `${number} totals $0.00 — fill in the prices before sending.`,
        outcome: 'send-zero-dollar',
      };
  }
}
