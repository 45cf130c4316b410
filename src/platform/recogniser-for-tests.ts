import type { Listener, SpeechRecogniser } from './phone-plugins';

/**
 * A phone's speech recogniser that hears what it's told. Like a real one it comes up late, and it
 * misses what is said while it doesn't listen.
 */
export interface ScriptedRecogniser extends SpeechRecogniser {
  hear(text: string): void;
  /** It stops without having been asked. */
  stopByItself(): void;
  readonly isRecording: boolean;
}

type Handlers = {
  partialResults: Set<(event: { matches: readonly string[] }) => void>;
  listeningState: Set<(event: { status: 'started' | 'stopped' }) => void>;
};

/** It stands on its own: journeys hand its text to the page. */
export function scriptedRecogniser(): ScriptedRecogniser {
  const comesUpMs = 300;
  const handlers: Handlers = { partialResults: new Set(), listeningState: new Set() };
  let recording = false;
  let starting: ReturnType<typeof setTimeout> | undefined;
  const turn = (on: boolean) => {
    clearTimeout(starting);
    if (recording === on) return;
    recording = on;
    const status = on ? 'started' : 'stopped';
    for (const handler of handlers.listeningState) handler({ status });
  };
  return {
    requestPermissions: async () => ({ speechRecognition: 'granted' }),
    async start() {
      clearTimeout(starting);
      starting = setTimeout(turn, comesUpMs, true);
    },
    stop: async () => turn(false),
    isListening: async () => ({ listening: recording }),
    addListener: async (event: keyof Handlers, listener: never): Promise<Listener> => {
      handlers[event].add(listener);
      return { remove: () => handlers[event].delete(listener) };
    },
    async removeAllListeners() {
      handlers.partialResults.clear();
      handlers.listeningState.clear();
    },
    hear(text) {
      if (recording) for (const handler of handlers.partialResults) handler({ matches: [text] });
    },
    stopByItself: () => turn(false),
    get isRecording() {
      return recording;
    },
  };
}
