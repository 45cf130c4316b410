import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { browserSpeech, type TextToSpeech } from './browser-speech';

/** A speech engine that publishes its voices when the test says so. */
class FakeEngine extends EventTarget {
  voices: object[] = [];
  said: SpeechSynthesisUtterance[] = [];
  speaking = false;
  getVoices = () => this.voices;
  pause = vi.fn();
  resume = vi.fn();
  cancel = vi.fn();

  speak(speech: SpeechSynthesisUtterance): void {
    this.said.push(speech);
    this.speaking = true;
  }

  publish(...names: string[]): void {
    this.voices = names.map((name) => ({ name, lang: 'en-AU' }));
    this.dispatchEvent(new Event('voiceschanged'));
  }
}

let engine: FakeEngine;
let speech: TextToSpeech;

beforeEach(() => {
  vi.useFakeTimers();
  engine = new FakeEngine();
  vi.stubGlobal('speechSynthesis', engine);
  vi.stubGlobal(
    'SpeechSynthesisUtterance',
    class extends EventTarget {
      constructor(public text: string) {
        super();
      }
    },
  );
  speech = browserSpeech()!;
});

afterEach(() => vi.unstubAllGlobals());

test('voices that come late are waited for, but not for ever', async () => {
  const listed = speech.getSupportedVoices();
  await vi.advanceTimersByTimeAsync(300);
  engine.publish('Kylie', 'Lee');
  expect((await listed).voices).toEqual([
    { lang: 'en-AU', name: 'Kylie', voiceURI: 'Kylie' },
    { lang: 'en-AU', name: 'Lee', voiceURI: 'Lee' },
  ]);
  // Callers hold indexes into that list, so it must never change.
  engine.publish('Other');
  expect((await speech.getSupportedVoices()).voices[0]?.name).toBe('Kylie');

  engine.voices = [];
  const silent = browserSpeech()!.getSupportedVoices();
  await vi.advanceTimersByTimeAsync(1200);
  expect((await silent).voices).toEqual([]);
});

test('speaking ends with the speech, on an error, and when the engine falls silent', async () => {
  engine.publish('Kylie', 'Lee');
  const endings: ((said: SpeechSynthesisUtterance) => unknown)[] = [
    (said) => said.dispatchEvent(new Event('end')),
    (said) => said.dispatchEvent(new Event('error')),
    () => (engine.speaking = false),
  ];
  for (const [voice, end] of endings.entries()) {
    const ended = vi.fn();
    void speech.speak({ text: 'Job saved', voice }).then(ended);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(engine.resume).toHaveBeenCalledTimes(voice + 1);
    expect(ended).not.toHaveBeenCalled();
    end(engine.said[voice]!);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(ended).toHaveBeenCalledOnce();
  }
  // Only two voices stand there: the third speaks with the engine's own.
  expect(engine.said.map((said) => said.voice?.name)).toEqual(['Kylie', 'Lee', undefined]);
});
