/*
 * Checks the choice of voice and the spoken output against a stubbed phone bridge. Fake timers
 * stand in for the clock, so that each test moves the waits on by hand. The mocks are shared by
 * all tests and set back before each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WakePlugin } from '#platform/phone-plugins';
import { _ttsScore } from './voice-choice';
import { _voiceSpeak, _voiceTtsStop, isSpeakingLoud } from './voice-speech';

const speak = vi.fn<(options: { text?: string; voice?: number }) => Promise<void>>();
const setLoud = vi.fn<NonNullable<WakePlugin['setLoud']>>(async () => {});

beforeEach(() => {
  vi.useFakeTimers();
  speak.mockReset().mockResolvedValue();
  setLoud.mockClear();
  // The order matters: the engine is given a voice by its index, so Karen is voice 1.
  const voices = [
    { lang: 'de-DE', name: 'Anna', voiceURI: 'a' },
    { lang: 'en_AU', name: 'Karen', voiceURI: 'k' },
  ];
  vi.stubGlobal('phoneBridge', {
    getPlatform: () => 'ios',
    Plugins: {
      TextToSpeech: { speak, stop: async () => {}, getSupportedVoices: async () => ({ voices }) },
      QarnWake: { setLoud },
    },
  });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// Neighbouring rows differ in one trait: `localService: false` lifts 140 to 170, and "female" in
// place of "male" lowers it to 110.
test.each([
  [{ lang: 'en-GB', name: 'Oliver male', voiceURI: 'enhanced' }, 140],
  [{ lang: 'en-GB', name: 'Oliver male', voiceURI: 'enhanced', localService: false }, 170],
  [{ lang: 'en-GB', name: 'female Oliver', voiceURI: 'enhanced' }, 110],
  [{ lang: 'en_AU', name: 'Voice', voiceURI: 'en-au-x-aub-network' }, 135],
  [{ lang: 'en-US', name: 'Microsoft David Desktop' }, -70],
  [{ lang: 'en', name: 'English (Great Britain)' }, -95],
  [{ lang: 'fr-FR', name: 'Google français' }, -1000],
])('%o scores %i', (voice, score) => {
  expect(_ttsScore(voice)).toBe(score);
});

// `&amp;` has to be replaced before the bare `&`, or "and amp;" would be spoken.
test('texts are said as words, by the Australian voice', async () => {
  const said = _voiceSpeak('Taps &amp; pipes/valves&nbsp;&#39;  90 & up ');
  await vi.runAllTimersAsync();
  await said;
  expect(speak.mock.lastCall?.[0]).toMatchObject({
    text: 'Taps and pipes, valves 90 and up',
    voice: 1,
  });
});

// The second text takes its lease before the first gives its own back. The count runs 1, 2, 1, 0,
// and only its first and last steps switch the audio.
test('the phone is loud from the first word to the last', async () => {
  void _voiceSpeak('One');
  void _voiceSpeak('Two');
  expect(isSpeakingLoud()).toBe(true);
  await vi.runAllTimersAsync();
  expect(setLoud.mock.calls).toEqual([[{ on: true }], [{ on: false }]]);
  expect(isSpeakingLoud()).toBe(false);
});

// Five letters would give 5 × 95 + 1500 = 1975 ms, so the minimum of 2500 holds. 300 letters give
// 28,500 + 1500 = 30,000 ms.
test.each([
  ['short', 2500],
  ['x'.repeat(300), 30_000],
])('an engine that stalls holds nobody up for longer than the text takes', async (text, limit) => {
  speak.mockReturnValue(new Promise(() => {}));
  let isOver = false;
  void _voiceSpeak(text).then(() => (isOver = true));
  await vi.advanceTimersByTimeAsync(limit - 1);
  expect([isOver, isSpeakingLoud()]).toEqual([false, true]);
  await vi.advanceTimersByTimeAsync(1);
  expect([isOver, isSpeakingLoud()]).toEqual([true, false]);
});

// Loud audio never becomes ready here, so the text is still in its 1200 ms wait when the stop
// comes at 500. Running the timers out lets that wait end, and the changed stop count then keeps
// the text from the engine.
test('what was stopped before it began is never said', async () => {
  setLoud.mockReturnValue(new Promise(() => {}));
  void _voiceSpeak('Shall I send it?');
  await vi.advanceTimersByTimeAsync(500);
  _voiceTtsStop();
  await vi.runAllTimersAsync();
  expect(speak).not.toHaveBeenCalled();
});
