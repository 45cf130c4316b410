/** What the host remembers between two runs: small JSON files of the user-data folder. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { app } from 'electron';
import { parseObject } from '#core/text';

export function readState(file: string): Record<string, unknown> {
  try {
    return parseObject(readFileSync(placeOf(file), 'utf8')) ?? {};
  } catch {
    return {};
  }
}

/** Merges the patch into what is stored, so that what other code keeps there survives. */
export function writeState(file: string, patch: object): void {
  mkdirSync(dirname(placeOf(file)), { recursive: true });
  writeFileSync(placeOf(file), JSON.stringify({ ...readState(file), ...patch }, null, 2));
}

function placeOf(file: string): string {
  return join(app.getPath('userData'), file);
}
