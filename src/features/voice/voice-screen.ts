/*
 * Draws the voice screen and turns taps on its mic button into steps of the shared session.
 * Opening it first ends whatever still runs, then resets the panel, and only then puts the screen
 * on top. From there `voice._voiceState` decides what a tap means: start a take, finish it, ask
 * again or nothing. A new take clears what the last one left before the microphone is opened. The
 * screen's own hooks end or silence the session when it is covered or closed.
 */
import { guarded } from '#core/guard';
import { coachVoice } from '#features/coach/coach-triggers';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { element, html, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { _screenStack, openScreen } from '#ui/screens';
import { _voiceAllowSleep, _voiceKeepAwake } from './screen-awake';
import { _voiceStartWhisper } from './voice-capture';
import { voicePickerRow, voiceRenderTtsPicker } from './voice-choice';
import { openVoiceGuide, voiceGuideScreen } from './voice-guide';
import { voiceLogClear, voiceLogCopy } from './voice-log';
import { _voiceResetUI, _voiceSetStatus, clearPanel } from './voice-panel';
import { _voiceEnsureSrPerm } from './voice-recogniser';
import { _voiceCutOff } from './voice-rounds';
import { dropPending, isIdle, voice, voiceHooks } from './voice-session';
import { _voiceSpeak } from './voice-speech';
import { _voiceCancelTake, _voiceStopEverything } from './voice-teardown';
import { _voiceFinishWhisper } from './voice-transcription';
import { _isDevUser, openWakeDiag, wakeDiagScreen } from './wake-diagnostics';
import { voiceToggleWake } from './wake-switch';
import { wakeWord } from './wake-word';
import { webVoiceNote } from './web-voice-note';

/** Where the owner talks to the app. */
export function voiceScreens(): TemplateResult[] {
  return [
    screen({
      id: 'm-voice',
      title: 'Voice',
      body: html`<p class="voice-intro">
          Talk to Kestravon like you’d tell a mate — book jobs, quote, invoice, log your trips, set
          reminders and more. It drafts everything for you to check. Nothing saves or sends without
          you.
        </p>
        <div id="voice-dev-row" class="chips" hidden>
          <button type="button" class="chip" @click=${voiceLogCopy}>Copy voice log</button>
          <button type="button" class="chip" @click=${openWakeDiag}>Diagnostics</button>
          <button type="button" class="chip" @click=${voiceLogClear}>Clear log</button>
        </div>
        <button type="button" class="btn quiet" id="voice-guide-btn" @click=${openVoiceGuide}>
          ${ICO.help} How do I use voice?
        </button>
        <button
          type="button"
          id="voice-mic-btn"
          aria-label="Speak"
          aria-describedby="voice-status"
          @click=${voiceMicTap}
        >
          ${ICO.mic}
        </button>
        <p id="voice-status" role="status">Tap the mic and describe the job</p>
        <p id="voice-transcript" hidden></p>
        <div id="voice-result" hidden></div>
        <div class="voice-settings">
          <button
            type="button"
            class="chip"
            id="voice-wake-chip"
            @click=${voiceToggleWake}
          ></button>
          ${voicePickerRow()}
        </div>`,
      onOpened() {
        guarded('voice note', webVoiceNote);
        guarded('voice picker', voiceRenderTtsPicker);
        guarded('screen awake', _voiceKeepAwake);
      },
      // A take that records, or still waits for its microphone, is cancelled. Otherwise
      // `_voiceCutOff` silences a running confirmation but keeps the card that waits for its
      // answer. During 'processing' it does nothing, so a transcription goes on under the other
      // screen.
      onCovered() {
        if (voice._voiceState === 'listening' || voice._voiceOpening) _voiceCancelTake('covered');
        else _voiceCutOff();
      },
      // Unlike covering, closing also drops the cards that wait. It raises the take's number too,
      // so that replies still under way find their take gone.
      onClosed() {
        _voiceStopEverything();
        _voiceAllowSleep();
      },
    }),
    voiceGuideScreen(),
    wakeDiagScreen(),
  ];
}

export function openVoice(): void {
  element('voice-dev-row').hidden = !guarded('developer tools', _isDevUser);
  // The microphone has one owner, also where another screen dictates.
  if (!isIdle() || voice._voiceExternalCapture) _voiceStopEverything();
  _voiceResetUI();
  // It may be open already, under a screen that was opened from it.
  if (_screenStack.at(-1) !== 'm-voice') openScreen('m-voice');
  // Asked for on opening, and not waited for: the answer is remembered for later. Opening the
  // screen again while the question is pending joins the same request.
  guarded('speech permission', _voiceEnsureSrPerm);
  if (!wakeWord._wakeHandoff) guarded('voice hint', coachVoice);
}

/** What the mic button does depends on what is going on. */
export async function voiceMicTap(): Promise<void> {
  // Busy means that a round is speaking or listening, and a tap then changes nothing. Once it has
  // been cut off, the state can still be 'confirming' with busy false: that tap asks again.
  const isBusy = voice._voiceConfirmBusy;
  switch (voice._voiceState) {
    case 'processing':
      return;
    case 'confirming':
      if (!isBusy) await voiceHooks.confirmAgain();
      return;
    case 'picking':
      if (!isBusy && voice._voiceCandidates) await voiceHooks.pickAgain();
      return;
    case 'listening':
      return _voiceFinishWhisper();
    case 'idle':
      // The state is still 'idle' while the microphone is being opened, so without this check a
      // quick second tap would start a second take.
      if (!voice._voiceOpening) await startTake();
  }
}

async function startTake(): Promise<void> {
  // Checked before anything is cleared: without a connection the last transcript and a waiting
  // card stay as they are.
  if (!navigator.onLine) {
    toast('Voice needs signal — type this one in for now');
    void _voiceSpeak('Voice needs signal.');
    _voiceSetStatus('No signal — voice needs a connection. Tap a field to type it in.');
    return;
  }
  voice._voiceTranscript = '';
  voice._voiceStructured = null;
  voice._voiceWakeTake = false;
  // What waited on a card that can't be seen any more must not be confirmed by what is said next.
  dropPending();
  clearPanel();
  await _voiceStartWhisper();
}
