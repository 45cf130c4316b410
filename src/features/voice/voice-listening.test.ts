/*
 * These tests run the short-answer listener against a scripted recogniser on fake timers, so each
 * wait is an exact number of milliseconds. Each test opens a listen, moves the clock until the
 * recogniser is up, feeds it words or stops, and then checks the answer. Several also check that
 * the microphone is let go, since the next listen needs it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ScriptedRecogniser, scriptedRecogniser } from '#platform/recogniser-for-tests';
import { micHeld } from './microphone-lease';
import { readAnswer } from './voice-answers';
import { _voiceListenMatch, stopListening } from './voice-listening';
import { nextTake, voice } from './voice-session';
import { _voiceTokenMatch } from './voice-token';
import { wakeWord } from './wake-word';

let recogniser: ScriptedRecogniser;

beforeEach(() => {
  vi.useFakeTimers();
  wakeWord._wakeEnabled = false;
  recogniser = scriptedRecogniser();
  vi.stubGlobal('phoneBridge', {
    // As `ios` the set-up skips the settling wait that Android gets before its first start.
    getPlatform: () => 'ios',
    Plugins: { SpeechRecognition: recogniser },
  });
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const yesOrNo = (heard: string) => readAnswer(heard, { yes: 'yes', no: 'no' });

/** Until the recogniser is up. */
const live = () => vi.advanceTimersByTimeAsync(1000);

test('what no word can turn ends it at once, and the microphone is free again', async () => {
  const onLive = vi.fn();
  const answer = _voiceListenMatch(7000, yesOrNo, { onLive, final: 'no' });
  await live();
  expect(onLive).toHaveBeenCalledOnce();
  expect(micHeld()).toBe(true);
  recogniser.hear('um');
  // "no" is passed as `final`, so it resolves with no clock advance; any other verdict would first
  // wait out the 700 ms pause.
  recogniser.hear('um no');
  expect(await answer).toEqual({ verdict: 'no', heard: 'um no' });
  expect([recogniser.isRecording, micHeld()]).toEqual([false, false]);
});

test.each([
  ['a later word turns it', ['yeah', 'yeah nah'], 'no'],
  ['a no can turn, too', ['no', 'no worries'], 'yes'],
  ['a yes is one with nothing else', ['yeah', 'yeah but', 'yeah but only a grand'], 'unclear'],
  ['what is said once more is no new word', ['yeah', 'Yeah.', 'yeah'], 'yes'],
])('an answer counts after a pause: %s', async (_, texts, verdict) => {
  const answer = _voiceListenMatch(7000, yesOrNo);
  await live();
  for (const text of texts) {
    recogniser.hear(text);
    // 300 ms is shorter than the 700 ms pause, so new words still cancel the waiting verdict:
    // "yeah" at 0 would count at 700, but "yeah nah" at 300 replaces it. Repeated words don't
    // restart that pause.
    await vi.advanceTimersByTimeAsync(300);
  }
  await vi.advanceTimersByTimeAsync(1000);
  expect((await answer).verdict).toBe(verdict);
});

// `before` is how much of the 7000 ms window is left when "yeah" is heard. Both cases must end
// before the 700 ms pause could: a stop waits only 60 ms for last words, and with 200 ms left the
// deadline comes first.
test.each([
  ['the recogniser stops', 6000, () => recogniser.stopByItself(), 100],
  ['the time is up', 200, () => {}, 250],
])('an answer counts as soon as %s', async (_, before, happens, after) => {
  const end = vi.fn();
  void _voiceListenMatch(7000, yesOrNo).then(end);
  // Steps of 1 ms find the moment recording begins, from which the window is counted.
  while (!recogniser.isRecording) await vi.advanceTimersByTimeAsync(1);
  await vi.advanceTimersByTimeAsync(7000 - before);
  recogniser.hear('yeah');
  happens();
  await vi.advanceTimersByTimeAsync(after);
  expect(end).toHaveBeenCalledWith({ verdict: 'yes', heard: 'yeah' });
});

test('two words on either side of a pause count together', async () => {
  voice._voiceToken = { a: 'MEADOW', b: 'HAMMER', expiresAt: 0 };
  const answer = _voiceListenMatch(12_000, (_, all) => _voiceTokenMatch(all), {
    final: true,
  });
  await live();
  recogniser.hear('meadow');
  recogniser.stopByItself();
  // The restart comes 60 + 500 ms after the stop, so one second covers it. "meadow" has then moved
  // to the earlier words, which only the judge's second argument still holds.
  await live();
  expect(recogniser.isRecording).toBe(true);
  recogniser.hear('hammer');
  expect(await answer).toEqual({ verdict: true, heard: 'meadow hammer' });
});

test('noise before a pause belongs to no answer', async () => {
  const answer = _voiceListenMatch(7000, yesOrNo);
  await live();
  recogniser.hear('turn right');
  recogniser.stopByItself();
  await live();
  recogniser.hear('yes');
  await live();
  expect((await answer).verdict).toBe('yes');
});

// Without a start the window is never counted afresh, so the first deadline stands: 7000 + 4200
// ms. A refused start is tried again every 400 ms until then.
test.each([
  ['nobody answers: the time counts from when it listens', undefined, 7000 + 350 + 300],
  ['it never comes up', 'start', 7000 + 4200],
  ['it can’t be started', 'refuse', 7000 + 4200],
])('ends without a verdict when %s', async (_, fault, after) => {
  if (fault === 'start') recogniser.start = vi.fn(async () => {});
  if (fault === 'refuse') recogniser.start = () => Promise.reject(new Error('busy'));
  let ended = 0;
  const start = Date.now();
  void _voiceListenMatch(7000, yesOrNo).then(() => (ended = Date.now() - start));
  await vi.advanceTimersByTimeAsync(20_000);
  expect(ended).toBeGreaterThanOrEqual(after);
  expect(ended).toBeLessThan(after + 700);
  expect(micHeld()).toBe(false);
});

test.each([
  ['a tap', stopListening],
  ['the end of the take', nextTake],
])('%s ends it, also before it’s up', async (_, end) => {
  // 10 ms falls before the recogniser is up, 1000 ms after it. The second round also needs the
  // first to have released the microphone.
  for (const time of [10, 1000]) {
    const answer = _voiceListenMatch(7000, yesOrNo);
    await vi.advanceTimersByTimeAsync(time);
    end();
    await vi.advanceTimersByTimeAsync(1000);
    expect(await answer).toEqual({ verdict: null, heard: '' });
    expect([recogniser.isRecording, micHeld()]).toEqual([false, false]);
  }
});

// With no plugin it returns before a listening is built, so the microphone is never asked for.
test('without a recogniser it answers at once', async () => {
  vi.stubGlobal('phoneBridge', { getPlatform: () => 'web', Plugins: {} });
  expect(await _voiceListenMatch(7000, yesOrNo)).toEqual({ verdict: null, heard: '' });
  expect(micHeld()).toBe(false);
});
