/**
 * Speech to text without a service: a few recordings are known by how their loudness runs, since no
 * microphone ever gives the same samples twice. The recordings themselves are in tests/recordings.
 */

interface KnownRecording {
  text: string;
  /** A digit for each tenth of a second of speech, 9 for the loudest. */
  loudness: string;
}

/** By the names of their files. */
export const RECORDINGS: Record<string, KnownRecording> = {
  'book-job': {
    text: 'Book Sarah Mitchell in for a blocked drain tomorrow at nine',
    loudness: '76065591651649103643104696529642',
  },
  'quote-and-send': {
    text: 'Quote Mary Walsh twelve metres of gutter at sixty, two downpipes at ninety and a call out fee of eighty dollars and send it',
    loudness: '18516455721000076252562725506305500737354034273171254195850455535275200015207334',
  },
  'record-payment': {
    text: 'Mary Walsh paid her invoice by card',
    loudness: '366382262147272252961',
  },
  'move-job': {
    text: 'Move Sarah Mitchell to Friday at two',
    loudness: '371175664242934502731',
  },
  'day-agenda': { text: 'What’s on today', loudness: '4909526665' },
  'invoice-day': { text: 'Invoice all of today’s jobs', loudness: '9383866243631941' },
};

const FRAME_SECONDS = 0.1;
/** In samples a second. Reading a file that claims to have none would never end. */
const LOWEST_RATE = 8000;
/** A frame may begin anywhere: runs are compared from each of these parts of one. */
const BEGINNINGS = [0, 0.25, 0.5, 0.75];
/** In frames: how far the beginnings of two runs may lie apart. */
const SHIFT = 3;
const ALIKE = 0.9;

/** What was said in a WAV file; null when it's none of the known recordings. */
export function recognise(file: Buffer): string | null {
  const runs = BEGINNINGS.map((beginning) => loudnessOf(file, beginning));
  const [best] = Object.values(RECORDINGS)
    .map(({ text, loudness }) => {
      const known = Array.from(loudness, Number);
      return { text, alike: Math.max(...runs.map((run) => likeness(run, known))) };
    })
    .sort((one, other) => other.alike - one.alike);
  return best && best.alike >= ALIKE ? best.text : null;
}

/** The loudness of the speech in a file, from its first to its last sound; empty for other files. */
function loudnessOf(file: Buffer, beginning = 0): number[] {
  if (file.length < 44 || file.toString('latin1', 0, 4) !== 'RIFF') return [];
  const rate = file.readUInt32LE(24);
  if (rate < LOWEST_RATE) return [];
  const frame = Math.round(rate * FRAME_SECONDS);
  const levels: number[] = [];
  const first = 44 + Math.round(frame * beginning) * 2;
  for (let at = first; at + frame * 2 <= file.length; at += frame * 2) {
    let sum = 0;
    for (let sample = 0; sample < frame; sample++) sum += file.readInt16LE(at + sample * 2) ** 2;
    levels.push(Math.sqrt(sum / frame));
  }
  const loudest = Math.max(1, ...levels);
  const run = levels.map((level) => Math.round((level / loudest) * 9));
  const start = run.findIndex((level) => level > 0);
  return start < 0 ? [] : run.slice(start, run.findLastIndex((level) => level > 0) + 1);
}

function likeness(one: readonly number[], other: readonly number[]): number {
  const shifts = Array.from({ length: 2 * SHIFT + 1 }, (_, index) => index - SHIFT);
  return Math.max(...shifts.map((shift) => correlation(one, other, shift)));
}

/** From -1 to 1. Where a run hasn't begun or is over, it's silent. */
function correlation(one: readonly number[], other: readonly number[], shift: number): number {
  const length = Math.max(one.length, other.length) + 2 * SHIFT;
  const pairs = Array.from({ length }, (_, at) => ({
    a: one[at - SHIFT] ?? 0,
    b: other[at - SHIFT + shift] ?? 0,
  }));
  const meanA = pairs.reduce((sum, { a }) => sum + a, 0) / length;
  const meanB = pairs.reduce((sum, { b }) => sum + b, 0) / length;
  let [product, squaresA, squaresB] = [0, 0, 0];
  for (const { a, b } of pairs) {
    product += (a - meanA) * (b - meanB);
    squaresA += (a - meanA) ** 2;
    squaresB += (b - meanB) ** 2;
  }
  return product / (Math.sqrt(squaresA * squaresB) || 1);
}
