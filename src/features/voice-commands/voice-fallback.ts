/*
 * Paints a message over two fixed buttons, with room for a third, and turns the spoken words into
 * a job draft when asked. The draft button reads `voice._voiceTranscript` at the moment of the
 * tap, not the `transcript` that was painted.
 */
import { newJob } from '#features/jobs/job-form';
import { _voiceShowResult, _voiceShowTranscript } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';
import { voiceMicTap } from '#features/voice/voice-screen';
import { _wakeRearmNow } from '#features/voice/wake-capture';
import { toast } from '#ui/message-bar';
import { html, nothing, type Paintable } from '#ui/paint';
import { closeScreen } from '#ui/screens';

/** How every take ends that finds nothing to act on: the words stay, with a way forward. */
export function _voiceOfferFallback(
  transcript: string,
  message: Paintable,
  furtherButton: Paintable = nothing,
): void {
  _voiceShowTranscript(transcript);
  _voiceShowResult(
    html`<div class="card voice-card"><p class="card-line">${message}</p></div>
      <div class="voice-buttons">
        <button type="button" class="btn gold wide" @click=${voiceUseAsJob}>
          Draft a job with these words
        </button>
        <button type="button" class="btn wide" @click=${voiceMicTap}>Try again</button>
        ${furtherButton}
      </div>`,
  );
  _wakeRearmNow();
}

function voiceUseAsJob(): void {
  // Blanks alone count as no words: the screen stays open and no job is begun.
  const words = voice._voiceTranscript.trim();
  if (!words) {
    toast('Nothing recorded yet');
    return;
  }
  // The words are already held in `words`, so they don't depend on what closing the screen does to
  // the session.
  closeScreen('m-voice');
  newJob('', { notes: words });
  toast('Your words are in the job notes — fill in the rest and save');
}
