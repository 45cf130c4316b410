/** Text to speech as the phone plug-in offers it, over the browser's own speech synthesis. */

export interface SpeechVoice {
  lang: string;
  name: string;
  voiceURI: string;
}

interface SpeakOptions {
  text?: string;
  lang?: string;
  rate?: number;
  pitch?: number;
  volume?: number;
  /** Index into the list of `getSupportedVoices`. */
  voice?: number;
}

export interface TextToSpeech {
  getSupportedVoices(): Promise<{ voices: SpeechVoice[] }>;
  /** Settles once the speech has ended; never fails. */
  speak(options: SpeakOptions): Promise<void>;
  stop(): Promise<void>;
}

const VOICES_WAIT_MS = 1200;
const KEEP_ALIVE_MS = 10_000;

/** Null where the browser can't speak. */
export function browserSpeech(): TextToSpeech | null {
  const engine = globalThis.speechSynthesis;
  if (!engine) return null;

  // One list for the life of the page: callers choose a voice by its place in it.
  let captured: Promise<SpeechSynthesisVoice[]> | undefined;
  const voices = () => (captured ??= captureVoices(engine));

  return {
    async getSupportedVoices() {
      const list = await voices();
      return {
        voices: list.map((voice) => ({
          lang: voice.lang || '',
          name: voice.name || '',
          voiceURI: voice.voiceURI || voice.name || '',
        })),
      };
    },
    async speak(options) {
      const list = await voices();
      try {
        await speakOnce(engine, utterance(options, list));
      } catch (failure) {
        console.warn('[SPEECH] could not speak', failure);
      }
    },
    async stop() {
      engine.cancel();
    },
  };
}

/** Engines publish their voices some time after the page starts, and some never do. */
function captureVoices(engine: SpeechSynthesis): Promise<SpeechSynthesisVoice[]> {
  const ready = engine.getVoices();
  if (ready.length > 0) return Promise.resolve(ready);
  return new Promise((resolve) => {
    const finish = () => {
      engine.removeEventListener('voiceschanged', look);
      clearTimeout(timer);
      resolve(engine.getVoices());
    };
    const look = () => {
      if (engine.getVoices().length > 0) finish();
    };
    const timer = setTimeout(finish, VOICES_WAIT_MS);
    engine.addEventListener('voiceschanged', look);
  });
}

function utterance(
  options: SpeakOptions,
  voices: readonly SpeechSynthesisVoice[],
): SpeechSynthesisUtterance {
  const speech = new SpeechSynthesisUtterance(options.text ?? '');
  speech.lang = options.lang || 'en-AU';
  speech.rate = options.rate ?? 1;
  speech.pitch = options.pitch ?? 1;
  speech.volume = options.volume ?? 1;
  const voice = options.voice === undefined ? undefined : voices[options.voice];
  if (voice) speech.voice = voice;
  return speech;
}

function speakOnce(engine: SpeechSynthesis, speech: SpeechSynthesisUtterance): Promise<void> {
  engine.cancel();
  return new Promise((resolve) => {
    engine.speak(speech);
    const finish = () => {
      clearInterval(keepAlive);
      resolve();
    };
    speech.addEventListener('end', finish);
    speech.addEventListener('error', finish);
    // Browsers stop a long text after some 15 seconds unless it is paused and resumed meanwhile.
    const keepAlive = setInterval(() => {
      if (!engine.speaking) return finish();
      engine.pause();
      engine.resume();
    }, KEEP_ALIVE_MS);
  });
}
