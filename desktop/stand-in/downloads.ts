import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, parse } from 'node:path';
import { messageOf } from '#core/guard';
import type { Page } from 'playwright-core';

/** Driven from outside, Chromium throws downloads away when it ends: they are kept where people look. */
export function keepDownloads(page: Page): void {
  page.on('download', (download) => {
    download.saveAs(freePlace(download.suggestedFilename())).catch((failure: unknown) => {
      console.error(`The file could not be saved: ${messageOf(failure)}`);
    });
  });
}

/** Never over an older file: INV-012.pdf, then INV-012 (1).pdf. */
function freePlace(name: string): string {
  const folder = join(homedir(), 'Downloads');
  const { name: stem, ext } = parse(name);
  let place = join(folder, name);
  for (let copy = 1; existsSync(place); copy++) place = join(folder, `${stem} (${copy})${ext}`);
  return place;
}
