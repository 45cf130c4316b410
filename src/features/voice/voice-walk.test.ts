/*
 * Drives the voice session through random and scripted orders of taps, sound, answers and
 * teardown, with the platform faked at its edges. Microphone requests, spoken sentences and
 * backend calls are parked in `waiting` or `requests` and settle only when a test says so, while
 * fake timers hold the clock. The fakes note what is recording, and `openMicrophones` adds that up
 * for the checks. Confirmed commands and the walk's dictations end up in `done`. The session is
 * module state and outlives a test, so `afterEach` has to stop it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pick, type Random, randomNumbers } from '#core/random-versions-for-tests';
import type { PhonePlugins } from '#platform/phone-plugins';
import { type ScriptedRecogniser, scriptedRecogniser } from '#platform/recogniser-for-tests';
import {
  voiceCancelExternalCapture,
  voiceCaptureText,
  voiceFinishExternalCapture,
} from './voice-dictation';
import { _voiceListenMatch } from './voice-listening';
import { enableMic } from './voice-panel';
import { _voiceEndRound, _voiceRound } from './voice-rounds';
import { openVoice, voiceMicTap } from './voice-screen';
import { sameTake, voice, voiceHooks } from './voice-session';
import { _voiceSpeak } from './voice-speech';
import { _voiceStopEverything } from './voice-teardown';

/**
 * Somebody taps, talks, leaves and comes back in any order, and everything answers when it likes.
 */

interface Waiting {
  settle(isFine: boolean): void;
}

/** The classes of each element. */
const elements = vi.hoisted(() => new Map<string, Set<string>>());
/**
 * Hoisted because `vi.mock` factories run before the ordinary variables of this module exist.
 */
const requests = vi.hoisted(() => [] as { send(body: object | null): void }[]);

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  paint: vi.fn(),
  // Makes the set on first use and keeps it by id, so a test can read the classes later.
  element: (id: string) => {
    const classes = elements.get(id) ?? new Set();
    elements.set(id, classes);
    const toggle = (name: string, on: boolean) => classes[on ? 'add' : 'delete'](name);
    return { classList: { toggle } };
  },
}));
vi.mock('#features/coach/coach-triggers', () => ({ coachVoice: vi.fn() }));
vi.mock('#ui/screens', () => ({ _screenStack: ['m-voice'], openScreen: vi.fn() }));
vi.mock('#data/backend-client', () => ({
  // The arguments are ignored, the abort signal too: no time limit ends a request here, only
  // `send` does.
  efFetch: () =>
    new Promise((resolve, reject) => {
      requests.push({
        // Any body arrives with status 200, even one with an `error`. Null rejects with a
        // `TypeError`, which `askForWords` reports as "no connection".
        send: (body) => (body ? resolve(Response.json(body)) : reject(new TypeError('offline'))),
      });
    }),
}));

/** Microphones that record now, whoever opened them. */
let streams: Set<object>;
let recorderOn: boolean;
let recogniser: ScriptedRecogniser;
let waiting: Waiting[];
let blocks: ((event: object) => void)[];
let done: string[];

/**
 * A page stream, the phone's recorder and its recogniser count alike: one stream while the
 * recorder runs makes 2, which fails the walk.
 */
function openMicrophones(): number {
  return streams.size + Number(recorderOn) + Number(recogniser.isRecording);
}

/**
 * `value` runs on settling, not on asking. A microphone therefore opens at that moment, even if
 * the session has moved on, and a refusal opens nothing.
 */
function later<T>(value: () => T): Promise<T> {
  return new Promise((resolve, reject) => {
    waiting.push({
      settle: (isFine) => (isFine ? resolve(value()) : reject(new Error('refused'))),
    });
  });
}

function openStream(): object {
  const stream = { getTracks: () => [{ stop: () => streams.delete(stream) }] };
  streams.add(stream);
  return stream;
}

/**
 * `disconnect` leaves the handler in `blocks`, so sound still reaches captures that have been
 * closed, and they have to ignore it themselves.
 */
class FakeAudio {
  sampleRate = 16_000;
  destination = {};
  close = async () => {};
  createGain = () => ({ gain: {}, connect: () => {} });
  createMediaStreamSource = () => ({ connect: (node: object) => node });
  createScriptProcessor = () => ({
    addEventListener: (_: string, handler: (event: object) => void) => blocks.push(handler),
    connect: (node: object) => node,
    disconnect: () => {},
  });
}

/** Half a second of sound reaches whoever still listens to it. */
async function sound(level: number): Promise<void> {
  // 4096 samples at 16 kHz last 256 ms, the step by which the clock moves after each block. Two
  // blocks make 512 ms; size, rate and step belong together.
  const block = new Float32Array(4096).fill(level);
  for (let count = 0; count < 2; count++) {
    for (const handler of blocks) handler({ inputBuffer: { getChannelData: () => block } });
    await vi.advanceTimersByTimeAsync(256);
  }
}

/** A moment of quiet first: what is heard then counts as the background. */
async function talk(): Promise<void> {
  for (const level of [0, 0, 0.2, 0.2]) await sound(level);
}

beforeEach(() => {
  vi.useFakeTimers();
  streams = new Set();
  recorderOn = false;
  recogniser = scriptedRecogniser();
  waiting = [];
  blocks = [];
  done = [];
  // Emptied in place, since the backend mock holds on to this very array.
  requests.length = 0;
  const plugins: Partial<PhonePlugins> = {
    SpeechRecognition: recogniser,
    TextToSpeech: {
      getSupportedVoices: async () => ({ voices: [] }),
      speak: () => later(() => undefined),
      stop: async () => {},
    },
    VoiceRecorder: {
      canDeviceVoiceRecord: async () => ({ value: true }),
      requestAudioRecordingPermission: () => later(() => ({ value: true })),
      // The recorder is on only once the start settles, which may be after the session has given
      // it up.
      startRecording: () => later(() => void (recorderOn = true)),
      stopRecording: async () => {
        recorderOn = false;
        return { value: { recordDataBase64: 'AAAA', msDuration: 2000 } };
      },
    },
  };
  vi.stubGlobal('phoneBridge', { getPlatform: () => 'ios', Plugins: plugins });
  vi.stubGlobal('AudioContext', FakeAudio);
  vi.stubGlobal('document', { getElementById: () => null, hidden: false });
  vi.stubGlobal('navigator', {
    onLine: true,
    mediaDevices: { getUserMedia: () => later(openStream) },
  });
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // Stands in for running a command: one wait, a spoken question, then up to eight seconds for a
  // "yes". After each wait it checks that it's still wanted, and only a confirmed command reaches
  // `done`.
  voiceHooks.process = async (words) => {
    const isOn = sameTake();
    // A refusal counts as an end of the wait too; only its timing matters here.
    await later(() => undefined).catch(() => {});
    if (!isOn()) return;
    voice._voiceState = 'confirming';
    // `_voiceFinishWhisper` has disabled the button, and a tap must be possible during the
    // question.
    enableMic();
    // This `isOn` hides the outer one: from here on the round decides, no longer the take.
    await _voiceRound(async (isOn) => {
      await _voiceSpeak('Shall I save it?');
      if (!isOn()) return;
      const { verdict } = await _voiceListenMatch(8000, (heard) => heard === 'yes');
      if (!isOn()) return;
      voice._voiceState = 'idle';
      if (verdict) done.push(words);
    });
  };
});

afterEach(() => {
  // Comes first, while the fake timers and globals that the session uses are still in place.
  _voiceStopEverything();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** What can happen at any moment, and how often. Those marked end what went on before. */
const EVENTS: readonly [weight: number, happens: (random: Random) => unknown, ends?: true][] = [
  [10, () => void voiceMicTap()],
  [1, openVoice, true],
  [1, _voiceStopEverything, true],
  [
    1,
    () => {
      // The hook returns without touching the state once its round is over, so "confirming" would
      // stay for good.
      _voiceEndRound();
      if (voice._voiceState === 'confirming') voice._voiceState = 'idle';
    },
  ],
  [2, () => void voiceCaptureText((text) => done.push(`dictated ${text}`))],
  [1, voiceCancelExternalCapture],
  [8, talk],
  [4, () => sound(0)],
  [20, (random) => settleOne(random)],
  [10, (random) => answerOne(random)],
  [6, () => recogniser.hear('yes')],
  [1, () => recogniser.stopByItself()],
  [3, (random) => vi.advanceTimersByTimeAsync(pick(random, [10, 400, 3000]))],
];
/**
 * Each event is repeated by its weight: of the 68 entries, 20 settle something and 10 tap the mic.
 */
const OFTEN = EVENTS.flatMap((event) => Array.from({ length: event[0] }, () => event));

/**
 * With three waiting, a random 0.5 picks index 1. With none, `one` is undefined and the step does
 * nothing. Nine in ten succeed.
 */
function settleOne(random: Random): void {
  const [one] = waiting.splice(Math.floor(random() * waiting.length), 1);
  one?.settle(random() < 0.9);
}

const BOOKING = { text: 'book a job' };

function answerOne(random: Random): void {
  const [one] = requests.splice(Math.floor(random() * requests.length), 1);
  one?.send(pick(random, [BOOKING, BOOKING, BOOKING, { text: '' }, { error: 'busy' }, null]));
}

// Session and fakes carry over from seed to seed, so each round has to drain what it left before
// the next begins.
test('never two microphones, never one left on, and the mic button always comes back', async () => {
  for (let seed = 1; seed <= 250; seed++) {
    const random = randomNumbers(seed * 7919);
    for (let step = 0; step < 80; step++) {
      const [, happens, ends] = pick(random, OFTEN);
      await happens(random);
      if (ends) {
        // Nothing that was under way may act from here on.
        const count = done.length;
        // Everything parked now succeeds too late, the case in which a forgotten check would open
        // a microphone or run a command.
        for (const one of waiting.splice(0)) one.settle(true);
        while (requests.length) requests.pop()!.send({ text: 'too late' });
        recogniser.hear('yes');
        await vi.advanceTimersByTimeAsync(1500);
        // A second "yes", for a recogniser that started listening only in the meantime.
        recogniser.hear('yes');
        expect(done.slice(count), `seed ${seed} step ${step}`).toEqual([]);
        expect(openMicrophones(), `seed ${seed} step ${step}`).toBe(0);
      }
      // What the system opens too late is closed in the same moment.
      await vi.advanceTimersByTimeAsync(0);
      expect(openMicrophones(), `seed ${seed} step ${step}`).toBeLessThanOrEqual(1);
    }
    _voiceStopEverything();
    // Settling one thing can lead the code to ask for another, so this goes on until both lists
    // stay empty.
    do {
      for (const one of waiting.splice(0)) one.settle(true);
      while (requests.length) requests.pop()!.send({ text: 'too late' });
      await vi.advanceTimersByTimeAsync(2000);
    } while (waiting.length || requests.length);
    expect(openMicrophones(), `seed ${seed}`).toBe(0);
    expect(voice._voiceState).toBe('idle');
    expect(elements.get('voice-mic-btn')).not.toContain('busy');
    void voiceMicTap();
    await vi.advanceTimersByTimeAsync(1000);
    // Exactly one request: none would mean a stuck session, two a doubled start.
    expect(waiting, `the mic opens again after seed ${seed}`).toHaveLength(1);
    waiting.pop()!.settle(true);
    await vi.advanceTimersByTimeAsync(0);
    expect(voice._voiceState).toBe('listening');
    // The fake processors never take their handlers out, so they would pile up over the seeds.
    blocks = [];
    _voiceStopEverything();
  }
  // The walk says something only if commands and dictations do come through.
  const commands = done.filter((words) => !words.startsWith('dictated'));
  expect(commands.length).toBeGreaterThan(10);
});

/** A take that says something, up to its request for words. */
async function speakUntilAsked(): Promise<void> {
  await vi.advanceTimersByTimeAsync(10);
  // Needs a capture under way whose microphone request is the newest thing waiting.
  waiting.pop()!.settle(true);
  await vi.advanceTimersByTimeAsync(10);
  await talk();
}

test('a dictation gets its words once, and runs no command', async () => {
  const [onText, onState, onError, refused] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()];
  void voiceCaptureText(onText, onState, onError);
  void voiceCaptureText(undefined, undefined, refused);
  // Checked before any await: the second caller is turned down at once, and the first keeps its
  // take.
  expect(refused).toHaveBeenCalledWith('The microphone is already in use.');
  await speakUntilAsked();
  expect(onState).toHaveBeenCalledWith('listening', expect.stringContaining('heard you'));
  voiceFinishExternalCapture();
  // Between `_voiceFinishWhisper` and `efFetch` nothing is awaited, so the request is already
  // there to pop. The spaces around the words check the trimming.
  requests.pop()!.send({ text: ' How do I add a client ' });
  await vi.advanceTimersByTimeAsync(10);
  expect(onText.mock.calls).toEqual([['How do I add a client']]);

  void voiceCaptureText(onText, onState, onError);
  await speakUntilAsked();
  voiceFinishExternalCapture();
  requests.pop()!.send({ error: 'busy' });
  await vi.advanceTimersByTimeAsync(10);
  // The `error` field alone makes `askForWords` throw "HTTP 200 — busy", and `failTranscription`
  // puts "Dictation failed — " before it.
  expect(onError.mock.calls).toEqual([['Dictation failed — HTTP 200 — busy']]);
  expect([onText.mock.calls.length, done, voice._voiceState]).toEqual([1, [], 'idle']);
});

test('while the microphone opens, another tap does nothing', async () => {
  void voiceMicTap();
  void voiceMicTap();
  await vi.advanceTimersByTimeAsync(10);
  void voiceMicTap();
  await vi.advanceTimersByTimeAsync(10);
  expect(waiting).toHaveLength(1);
});

test('a phone whose page may not record uses its recorder, until the next tap', async () => {
  void voiceMicTap();
  await vi.advanceTimersByTimeAsync(10);
  // In turn: the page's microphone is refused, the recorder's permission granted, and its start
  // succeeds.
  for (const isFine of [false, true, true]) {
    waiting.pop()!.settle(isFine);
    await vi.advanceTimersByTimeAsync(10);
  }
  expect([recorderOn, voice._voiceState]).toEqual([true, 'listening']);
  await vi.advanceTimersByTimeAsync(60_000);
  void voiceMicTap();
  await vi.advanceTimersByTimeAsync(10);
  expect([recorderOn, requests.length]).toEqual([false, 1]);
});

test('whoever taps hears that the phone may not record', async () => {
  const speak = vi.fn(async () => {});
  // Answers at once instead of waiting in `waiting`, so the `pop` below gets the microphone
  // request.
  Object.assign(globalThis.phoneBridge!.Plugins!.TextToSpeech!, { speak });
  Object.assign(globalThis.phoneBridge!.Plugins!.VoiceRecorder!, {
    requestAudioRecordingPermission: async () => ({ value: false }),
  });
  void voiceMicTap();
  await vi.advanceTimersByTimeAsync(10);
  waiting.pop()!.settle(false);
  await vi.advanceTimersByTimeAsync(10);
  const text = 'Microphone permission is needed — enable it in phone Settings.';
  expect(speak).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ text }));
});
