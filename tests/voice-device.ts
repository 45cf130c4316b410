import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { scriptedRecogniser } from '#platform/recogniser-for-tests';
import type { RunningApp } from './running-app';

/** A browser's microphone that plays what somebody says: the recordings beside this file. */
export interface SpokenMicrophone {
  /** For `startApp`: the browser is told at its start. */
  flags: string[];
  /** Taps the mic, or another screen's, and says a recording, by the name of its file. */
  say(page: Page, recording: string, button?: string): Promise<void>;
  /** The same with a radio on, which goes on after the last word. */
  sayOverRadio(page: Page, recording: string): Promise<void>;
  /** Taps it and speaks on and on: what must happen during a take has all the time it needs. */
  talk(page: Page, button?: string): Promise<void>;
  remove(): void;
}

const WAV_HEADER_BYTES = 44;
/** Of nine seconds each; a take ends by itself after two minutes. */
const REPEATS = 14;

/** Somebody who never pauses. */
function endlessSpeech(): Buffer {
  const once = readFileSync(recordingFile('quote-and-send'));
  const [header, speech] = [
    once.subarray(0, WAV_HEADER_BYTES),
    once.subarray(WAV_HEADER_BYTES),
  ] as const;
  const length = speech.length * REPEATS;
  header.writeUInt32LE(WAV_HEADER_BYTES - 8 + length, 4);
  header.writeUInt32LE(length, WAV_HEADER_BYTES - 4);
  return Buffer.concat([header, ...Array.from({ length: REPEATS }, () => speech)]);
}

const RADIO_LOUDNESS = 0.2;

/** Somebody who says a recording, and others who talk behind them all the time. */
function speechOverRadio(recording: string): Buffer {
  const radio = endlessSpeech();
  const speech = readFileSync(recordingFile(recording));
  for (let at = WAV_HEADER_BYTES; at + 2 <= radio.length; at += 2) {
    const said = at + 2 <= speech.length ? speech.readInt16LE(at) : 0;
    const mixed = said + radio.readInt16LE(at) * RADIO_LOUDNESS;
    radio.writeInt16LE(Math.max(-32_768, Math.min(32_767, Math.round(mixed))), at);
  }
  return radio;
}

function recordingFile(name: string): string {
  return fileURLToPath(new URL(`recordings/${name}.wav`, import.meta.url));
}

export function spokenMicrophone(): SpokenMicrophone {
  const folder = mkdtempSync(join(tmpdir(), 'kestravon-voice-'));
  const file = join(folder, 'said.wav');
  return {
    flags: [
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      // Played once: what is repeated has no closing silence.
      `--use-file-for-fake-audio-capture=${file}%noloop`,
    ],
    async say(page, recording, button = '#voice-mic-btn') {
      // Every capture reads the file anew, from its beginning.
      copyFileSync(recordingFile(recording), file);
      await page.click(button);
    },
    async sayOverRadio(page, recording) {
      writeFileSync(file, speechOverRadio(recording));
      await page.click('#voice-mic-btn');
    },
    async talk(page, button = '#voice-mic-btn') {
      writeFileSync(file, endlessSpeech());
      await page.click(button);
    },
    remove: () => rmSync(folder, { recursive: true, force: true }),
  };
}

/** Opens the voice screen. Hints that lie over it are closed as they come. */
export async function openVoice(page: Page): Promise<void> {
  const hint = page.locator('.coach-card button:visible');
  await page.addLocatorHandler(hint, () => hint.click());
  await page.click('#voice-dev-btn');
}

/** What the next take counts as, whichever recording is played. */
export async function handOverText({ backend }: RunningApp, text: string): Promise<void> {
  await fetch(`${backend.address}/voice`, {
    method: 'POST',
    body: new URLSearchParams({ text }),
    redirect: 'manual',
  });
}

/**
 * Says a text within two seconds: the take is ended as soon as something was heard, and counts as
 * the text. For stories that aren't about the microphone.
 */
export async function tell(
  app: RunningApp,
  mic: SpokenMicrophone,
  page: Page,
  text: string,
): Promise<void> {
  await handOverText(app, text);
  await mic.talk(page);
  await page.waitForSelector('#voice-status:has-text("heard you")');
  await page.click('#voice-mic-btn');
}

/** Gives the page a phone's recogniser, so that it asks for spoken answers. */
export async function giveRecogniser(page: Page): Promise<void> {
  await page.evaluate(`phoneBridge.Plugins.SpeechRecognition = (${scriptedRecogniser})()`);
}

/** Answers once the page listens, and waits until it has taken that. */
export function answer(page: Page, text: string): Promise<void> {
  return hear(page, text, 'await stops');
}

/** Something is said that isn’t for the app: it goes on listening. */
export function overhear(page: Page, text: string): Promise<void> {
  return hear(page, text);
}

async function hear(page: Page, text: string, then = ''): Promise<void> {
  const heard = `(async ({ SpeechRecognition }) => {
    if (!SpeechRecognition.isRecording) return false;
    const stops = new Promise((resolve) => {
      SpeechRecognition.addListener('listeningState', resolve);
    });
    SpeechRecognition.hear(${JSON.stringify(text)});
    ${then};
    return true;
  })(phoneBridge.Plugins)`;
  await expect.poll(() => page.evaluate(heard)).toBe(true);
}

export function isListening(page: Page): Promise<boolean> {
  return page.evaluate('phoneBridge.Plugins.SpeechRecognition.isRecording');
}
