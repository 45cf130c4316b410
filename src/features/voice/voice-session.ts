/**
 * The one voice session of the page: what the engine is doing, what was said last, and what the
 * dialogues have left between their steps.
 */
import type { VoiceFields, VoiceIntent } from './voice-intent';
import { nothingPending, type PendingKind, type VoicePending } from './voice-pending';

type VoiceState = 'idle' | 'listening' | 'processing' | 'confirming' | 'picking';

interface VoiceSession extends VoicePending {
  _voiceState: VoiceState;
  /** The last transcript, exactly as it came. */
  _voiceTranscript: string;
  _voiceStructured: VoiceIntent | null;
  /** The dictation of another screen that the take belongs to. */
  _voiceExternalCapture: Dictation | null;
  /** A take waits for its microphone: another tap must not open a second one. */
  _voiceOpening: boolean;
  /** The wake word started the take. */
  _voiceWakeTake: boolean;

  /** Raised by each take, dictation, cancel, reset and closed screen: see `sameTake`. */
  _voiceTake: number;
  /** Raised by each round of a confirmation, and by every tap that ends one: see ./voice-rounds. */
  _voiceConfirmGen: number;
  /** A round speaks or listens: the wake word stays off. */
  _voiceConfirmBusy: boolean;

  _voicePendingKind: PendingKind;
  /** What was committed last: it picks the closing word and what the saved card opens. */
  _voicePendingKindLast: PendingKind | 'send-after-save';
  _voiceSavedJobId: string | null;
  _voiceLastDocAttempt: {
    type: 'quote' | 'invoice';
    f: VoiceFields;
    transcript: string;
  } | null;
  _voiceHandOffJobId: string | null;
  _voiceHandOffKind: 'nav' | 'omw' | '';
  _voiceHandOffTargetKind: 'job' | 'visit' | '';
}

export interface Dictation {
  onText?: (text: string) => void;
  onState?: (state: VoiceState, message: string) => void;
  onError?: (message: string) => void;
}

export const voice: VoiceSession = {
  _voiceState: 'idle',
  _voiceTranscript: '',
  _voiceStructured: null,
  _voiceExternalCapture: null,
  _voiceOpening: false,
  _voiceWakeTake: false,
  _voiceTake: 0,
  _voiceConfirmGen: 0,
  _voiceConfirmBusy: false,
  ...nothingPending(),
  _voicePendingKind: 'job',
  _voicePendingKindLast: 'job',
  _voiceSavedJobId: null,
  _voiceLastDocAttempt: null,
  _voiceHandOffJobId: null,
  _voiceHandOffKind: '',
  _voiceHandOffTargetKind: '',
};

/** Calls that go up to the spoken commands: filled in src/app. */
export const voiceHooks = {
  /** A take has its words: finds out what is wanted and starts the dialogue. */
  process: (transcript: string): void | Promise<void> => void transcript,
  /** The mic was tapped while a confirmation waits: asks again, in short. */
  confirmAgain: (): void | Promise<void> => {},
  /** The mic was tapped while a pick list is read out: reads it again. */
  pickAgain: (): void | Promise<void> => {},
};

/**
 * For whoever waits for something (a reply, speech, the microphone): the answer says whether the
 * take is still the same. If not, its words and its actions are nobody's any more.
 *
 *     const isOn = sameTake();
 *     const reply = await …;
 *     if (!isOn()) return;
 */
export function sameTake(): () => boolean {
  const take = voice._voiceTake;
  return () => voice._voiceTake === take;
}

let takeEnds = new AbortController();

/**
 * Ends whatever belongs to the take before: what it holds open closes at once, and what still waits
 * does nothing when it wakes up.
 */
export function nextTake(): void {
  voice._voiceTake++;
  voice._voiceConfirmGen++;
  voice._voiceConfirmBusy = false;
  voice._voiceOpening = false;
  takeEnds.abort();
  takeEnds = new AbortController();
}

/** For what a take holds open (a microphone, a recogniser): it closes with the take. */
export function endOfTake(): AbortSignal {
  return takeEnds.signal;
}

/** Nothing is going on: a take can start, and the wake word can listen. */
export function isIdle(): boolean {
  return voice._voiceState === 'idle' && !voice._voiceOpening && !voice._voiceConfirmBusy;
}

export function dropPending(): void {
  Object.assign(voice, nothingPending());
}
