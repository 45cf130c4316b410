import { wait } from '#core/waits';
import { _dbg, _vlogSeg } from '#features/voice/voice-log';
import {
  _voiceMicVisual,
  _voiceSetStatus,
  _voiceShowResult,
  _voiceShowTranscript,
} from '#features/voice/voice-panel';
import { _voiceCanHearAnswers } from '#features/voice/voice-recogniser';
import { _voiceEndRound, _voiceRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _wakeAck } from '#features/voice/wake-chimes';
import { toast } from '#ui/message-bar';
import { html } from '#ui/paint';
import { hearAnswer, SAVING } from './voice-answer';
import type { CardRow } from './voice-confirm-card';
import { _voiceHandOffReset, outcomeCard } from './voice-outcome';

/**
 * What a spoken change of an existing record passes through: it's shown and read back, and written
 * only after a clear yes or a tap. Silence writes nothing.
 */

const TAP = 'Tap the button below to confirm';
/** The microphone would still hear the end of the question. */
const ECHO_MS = 250;

interface ProposedChange {
  title: string;
  /** Of the card. */
  lines: readonly CardRow[];
  button: string;
  status: string;
  /** Ends in a sentence that begins with "Say yes". */
  question: string;
  /** How it's put again after an unclear answer. */
  again?: string;
  /** What waits for the answer: "The payment". */
  waiting: string;
  write: () => void;
}

export async function proposeChange(change: ProposedChange): Promise<void> {
  _voiceShowTranscript(voice._voiceTranscript);
  voice._voiceActPending = change.write;
  _voiceActCard(change, _voiceCanHearAnswers() ? 'say yes to confirm' : TAP);
  if (await _voiceConfirmAct(change)) voiceActConfirm();
  // Nobody listens any more.
  else if (voice._voiceActPending === change.write) _voiceActCard(change, TAP);
}

function _voiceActCard({ title, lines, button }: ProposedChange, how: string): void {
  _voiceShowResult(
    outcomeCard(
      title,
      lines,
      [
        { label: button, press: voiceActConfirm, look: 'gold' },
        { label: 'Cancel', press: voiceActCancel },
      ],
      html`<p class="voice-question">${how}</p>`,
    ),
  );
}

/** Reads the change back. True only after a clear yes. */
async function _voiceConfirmAct(change: ProposedChange): Promise<boolean> {
  const { question, status } = change;
  let isAgreed = false;
  await _voiceRound(async (isOn) => {
    voice._voiceState = 'confirming';
    _voiceSetStatus(status);
    _vconf(`gate round=${voice._voiceConfirmGen} letters=${question.length}`);
    if (_voiceCanHearAnswers()) {
      isAgreed = await ask(change, isOn);
    } else {
      _voiceSetStatus(TAP);
      await _voiceSpeak(`${question.replace(/\s*say yes[^.]*\.$/i, '')} ${TAP}.`);
    }
    if (isOn()) voice._voiceState = 'idle';
  });
  return isAgreed;
}

async function ask(
  { question, again = 'Say yes to save it as it is, or no.', waiting }: ProposedChange,
  isOn: () => boolean,
): Promise<boolean> {
  await _voiceSpeak(question);
  if (isOn()) await wait(ECHO_MS);
  if (!isOn()) return false;
  _voiceSetStatus('Wait for the tone…');
  const onLive = () => {
    _voiceSetStatus('Listening — say yes or no');
    void _wakeAck();
  };
  const answer = await hearAnswer({ name: 'act', takes: SAVING, again, onLive }, isOn);
  _vconf(isOn() ? `answer ${answer}` : 'ended from elsewhere');
  if (!isOn()) return false;
  if (answer === 'yes') return true;
  _voiceSetStatus(answer ? 'Left it' : 'Tap to confirm');
  void _voiceHandOffReset(
    answer
      ? 'Left it. Nothing changed.'
      : `I did not catch that, so I have not changed anything. ${waiting} still waits. Tap to confirm.`,
  );
  return false;
}

function voiceActConfirm(): void {
  const write = takeChange();
  if (write) write();
  else toast('Nothing waiting');
}

function voiceActCancel(): void {
  takeChange();
  _voiceSetStatus('Cancelled — nothing changed');
  _voiceShowResult(outcomeCard('Cancelled — nothing changed.', []));
  toast('Cancelled');
}

/** Whoever takes it ends the question: it's written once, whatever is still heard. */
function takeChange(): (() => void) | null {
  const write = voice._voiceActPending;
  voice._voiceActPending = null;
  _voiceEndRound();
  _voiceMicVisual(false);
  voice._voiceState = 'idle';
  return write;
}

function _vconf(message: string): void {
  _dbg('VCONF', message);
  _vlogSeg(message, 'confirm');
}
