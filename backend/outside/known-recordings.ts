/**
 * Speech to text without a service: a few recordings are known by how their loudness runs, since no
 * microphone ever gives the same samples twice. The recordings themselves are in tests/recordings.
 */

interface KnownRecording {
  text: string;
  /** A digit for each fiftieth of a second that isn't silent, 9 for the loudest. */
  loudness: string;
}

/** By the names of their files. */
export const RECORDINGS: Record<string, KnownRecording> = {
  'book-job': {
    text: 'Book Sarah Mitchell in for a blocked drain tomorrow at nine',
    loudness:
      '33586411465443335421224873111245432542211352244211123587213445443332222222211353223973356433356321124677743323222221',
  },
  'quote-and-send': {
    text: 'Quote Mary Walsh twelve metres of gutter at sixty, two downpipes at ninety and a call out fee of eighty dollars and send it',
    loudness:
      '111234797543212246543323464112233687434322111111124587632222112236532365311137611148841254235632476322466542257743321137763222111367521146411224775322222136655325632221245211249974354333597663136642357621113554432136521112487311135442111135642222257653222222113653',
  },
  'record-payment': {
    text: 'Mary Walsh paid her invoice by card',
    loudness:
      '2226655333466311234796432211121124654332111245323587422211115864321124752111137887765542111',
  },
  'move-job': {
    text: 'Move Sarah Mitchell to Friday at two',
    loudness: '222367633211356654334541224984111454323532358984331124433346512455664322222',
  },
  'day-agenda': { text: 'What’s on today', loudness: '123678411269732221256311122356434433332' },
  'invoice-day': {
    text: 'Invoice all of today’s jobs',
    loudness: '598633321116874321489843443223751265211247554331111123688852111111',
  },
};

const FRAME_SECONDS = 0.02;
const LOUDEST = 9;
/** In samples a second. Reading a file that claims to have none would never end. */
const LOWEST_RATE = 8000;
/** Takes of the same words reach 0.9 and more, other words hardly 0.8. */
const ALIKE = 0.86;

/** What was said in a WAV file; null when it's none of the known recordings. */
export function recognise(file: Buffer): string | null {
  const heard = loudnessOf(file);
  const [best] = Object.values(RECORDINGS)
    .map(({ text, loudness }) => ({ text, alike: likeness(heard, Array.from(loudness, Number)) }))
    .sort((one, other) => other.alike - one.alike);
  return best && best.alike >= ALIKE ? best.text : null;
}

/**
 * How loud a file is from frame to frame; empty for other files. Silence is left out: a busy machine
 * puts some into the middle of words.
 */
function loudnessOf(file: Buffer): number[] {
  if (file.length < 44 || file.toString('latin1', 0, 4) !== 'RIFF') return [];
  const rate = file.readUInt32LE(24);
  if (rate < LOWEST_RATE) return [];
  const frame = Math.round(rate * FRAME_SECONDS);
  const levels: number[] = [];
  for (let at = 44; at + frame * 2 <= file.length; at += frame * 2) {
    let sum = 0;
    for (let sample = 0; sample < frame; sample++) sum += file.readInt16LE(at + sample * 2) ** 2;
    levels.push(Math.sqrt(sum / frame));
  }
  const loudest = levels.reduce((most, level) => Math.max(most, level), 1);
  return levels.map((level) => Math.round((level / loudest) * LOUDEST)).filter(Boolean);
}

/**
 * From 0 to 1: the share of the loudness that stays when one run is made the other with the least
 * change. A frame may get louder or quieter, come or go: two takes never begin at the same sample.
 */
function likeness(one: readonly number[], other: readonly number[]): number {
  // What it takes to make the frames of `one` so far each beginning of `other`.
  let changes = [0];
  for (const level of other) changes.push(changes.at(-1)! + level);
  const all = changes.at(-1)! + one.reduce((sum, level) => sum + level, 0);
  for (const level of one) {
    const next = [changes[0]! + level];
    for (const [at, wanted] of other.entries()) {
      const altered = changes[at]! + Math.abs(level - wanted);
      next.push(Math.min(altered, changes[at + 1]! + level, next[at]! + wanted));
    }
    changes = next;
  }
  return 1 - changes.at(-1)! / all;
}
