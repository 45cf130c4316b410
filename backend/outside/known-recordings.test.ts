import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { RECORDINGS, recognise } from './known-recordings';

const HEADER_BYTES = 44;
const SECOND_BYTES = 16_000;
/** One block of audio that came too late. */
const GAP = Buffer.alloc(1486);

/** A take on a busy machine: silence comes between the samples, twice a second. */
function withGaps(file: Buffer, firstSecond: number): Buffer {
  const parts = [file.subarray(0, HEADER_BYTES + firstSecond * SECOND_BYTES)];
  for (let at = parts[0]!.length; at < file.length; at += SECOND_BYTES / 2) {
    parts.push(GAP, file.subarray(at, at + SECOND_BYTES / 2));
  }
  return Buffer.concat(parts);
}

test.each(Object.entries(RECORDINGS))('%s is known with gaps in its words', (name, { text }) => {
  const file = readFileSync(new URL(`../../tests/recordings/${name}.wav`, import.meta.url));
  for (const firstSecond of [0.9, 1, 1.125, 1.25]) {
    expect(recognise(withGaps(file, firstSecond))).toBe(text);
  }
});
