/*
 * Checks that speech is told from background noise by its level, that its end is timed closely,
 * and that sound is brought down to 16 kHz without losing samples. Levels are fed in as plain
 * numbers, one for each block, on a clock that the tests count themselves.
 */
import { expect, test } from 'vitest';
import { randomNumbers } from '#core/random-versions-for-tests';
import { BlockAverager, SpeechLevels } from './speech-levels';

/**
 * About as long as 4096 samples last at 48 kHz: 4096 / 48,000 is 85.3 ms.
 */
const BLOCK_MS = 85;

/** Levels of one block after the other, from when the take begins. */
function heard(levels: readonly number[]): SpeechLevels {
  const speech = new SpeechLevels(0);
  // Each level is given the time at which its block ends, so the first one comes at 85 ms and not
  // at 0.
  for (const [index, level] of levels.entries()) speech.measure(level, (index + 1) * BLOCK_MS);
  return speech;
}

const quiet = (blocks: number, level = 0.002) => Array<number>(blocks).fill(level);

test('speech counts, whatever hums behind it', () => {
  const random = randomNumbers(5);
  // The hum is as loud as the speech in the first case below, about 0.1. No fixed threshold could
  // pass both: a level counts by how far it stands out from what is around it.
  const noise = (blocks: number) => Array.from({ length: blocks }, () => 0.1 + random() * 0.004);
  expect(heard([...quiet(12), 0.1, 0.02, 0.12, 0.09]).heardSpeech).toBe(true);
  expect(heard([...noise(12), 0.3, 0.12, 0.35, 0.3, 0.1]).heardSpeech).toBe(true);
  expect(heard(noise(200)).heardSpeech).toBe(false);
  // Gusts and knocks are over at once.
  expect(heard([...quiet(12), 0.4, ...quiet(6), 0.4, ...quiet(6)]).heardSpeech).toBe(false);
});

test('the end of speech is when the last of it was heard', () => {
  const speech = heard([...quiet(12), 0.1, 0.1, 0.1, ...quiet(30)]);
  // The last loud block is the 15th and ends at 1275 ms. Up to three blocks more are allowed, but
  // not the 30 quiet ones that follow.
  expect(speech.lastLoudAt).toBeGreaterThanOrEqual(15 * BLOCK_MS);
  expect(speech.lastLoudAt).toBeLessThanOrEqual(18 * BLOCK_MS);
});

test('a radio goes on after the speaker, and isn’t heard as them', () => {
  const random = randomNumbers(7);
  const voice = (blocks: number, loudest: number) =>
    Array.from({ length: blocks }, () => loudest * (0.4 + 0.6 * random()));
  // The radio alone, then the speaker over it. Speech ends after 48 blocks, at 4080 ms; if the
  // radio counted as speech, the end would come out near 9180 ms.
  const spoken = [...voice(18, 0.03), ...voice(30, 0.2)];
  const end = spoken.length * BLOCK_MS;
  const { lastLoudAt } = heard([...spoken, ...voice(60, 0.03)]);
  expect(Math.abs(lastLoudAt - end)).toBeLessThan(4 * BLOCK_MS);
  // Who has shouted to somebody else and goes on is still speaking.
  const dictated = [...quiet(12), ...voice(50, 0.04), ...voice(9, 0.3), ...voice(60, 0.04)];
  // The opposite case: the same voice before and after a shout. The quieter blocks after it must
  // still count, up to the last few of 131.
  const { lastLoudAt: last } = heard(dictated);
  expect(last).toBeGreaterThan((dictated.length - 4) * BLOCK_MS);
});

test.each([
  [48_000, 3],
  [44_100, 2.756],
  [16_000, 1],
])('blocks at %i Hz become 16 kHz without a gap', (rate, span) => {
  const averager = new BlockAverager(rate / 16_000);
  const length = 4096;
  // Every sample holds its own position in the whole sound, so a result shows where it was taken
  // from. One averager takes all the blocks, since 4096 / 3 leaves a remainder that has to be
  // carried into the next.
  const sound = Array.from({ length: 12 }, (_, block) =>
    averager.average(Float32Array.from({ length }, (_, at) => block * length + at)),
  ).flatMap((samples) => [...samples]);
  expect(Math.abs(sound.length - (12 * length * 16_000) / rate)).toBeLessThanOrEqual(1);
  for (const [index, sample] of sound.entries()) {
    expect(Math.abs(sample - (index * rate) / 16_000)).toBeLessThanOrEqual(span);
  }
});
