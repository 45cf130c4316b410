import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import type { RunningApp } from './running-app';

/** A browser's microphone that plays what somebody says: the recordings beside this file. */
export interface SpokenMicrophone {
  /** For `startApp`: the browser is told at its start. */
  flags: string[];
  /** Taps the mic and says a recording, by the name of its file. */
  say(page: Page, recording: string): Promise<void>;
  remove(): void;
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
    async say(page, recording) {
      // Every capture reads the file anew, from its beginning.
      const said = new URL(`recordings/${recording}.wav`, import.meta.url);
      copyFileSync(fileURLToPath(said), file);
      await page.click('#voice-mic-btn');
    },
    remove: () => rmSync(folder, { recursive: true, force: true }),
  };
}

/** What the next take counts as, whichever recording is played. */
export async function handOverText({ backend }: RunningApp, text: string): Promise<void> {
  await fetch(`${backend.address}/voice`, {
    method: 'POST',
    body: new URLSearchParams({ text }),
    redirect: 'manual',
  });
}
