/**
 * Tells speech from what else a microphone hears, block by block. Speech is louder than the
 * background, or swings where steady noise doesn't; a single gust or knock is neither. Once somebody
 * speaks, a radio behind them is none either: the take would never end.
 */

const CALIBRATION_MS = 700;
const MOTION_CALIBRATION_MS = 50;
const RING = 5;
const LOUD_OF_RING = 3;
/** Of the speaker's loudness: what is softer is somebody else. */
const LEAST_OF_SPEAKER = 1 / 3;
/** Where it lies among all that was heard of them: a shout to a mate doesn't count as their voice. */
const USUAL_LOUDNESS = 0.75;

export class SpeechLevels {
  heardSpeech = false;
  lastLoudAt = 0;
  loudBlocks = 0;
  blocks = 0;
  lastBlockAt: number;
  noiseFloor = 0;
  private readonly calibratedAt: number;
  private readonly quietLevels: number[] = [];
  private readonly motions: number[] = [];
  /** The last blocks: how loud, or 0 for what isn't speech. */
  private readonly ring: number[] = [];
  private readonly spoken: number[] = [];
  private loudness = 0;
  private motionFloor = 0;
  private level = 0;

  constructor(startedAt: number) {
    this.lastBlockAt = startedAt;
    this.calibratedAt = startedAt + CALIBRATION_MS;
  }

  get threshold(): number {
    return Math.max(2.2 * this.noiseFloor, 0.012);
  }

  /** Takes in a block's level; false while it only learns how loud the background is. */
  measure(level: number, now: number): boolean {
    if (now < this.calibratedAt) {
      this.quietLevels.push(level);
      return false;
    }
    this.noiseFloor ||= middle(this.quietLevels) ?? 0.005;
    this.lastBlockAt = now;
    this.blocks++;
    const motion = Math.abs(level - this.level);
    this.level = level;
    if (now < this.calibratedAt + MOTION_CALIBRATION_MS) this.motions.push(motion);
    else this.motionFloor ||= Math.max(middle(this.motions) ?? 0.001, 0.0005);

    // It falls fast and creeps up, so that speech doesn't count as the background.
    this.noiseFloor =
      level < this.noiseFloor
        ? 0.7 * this.noiseFloor + 0.3 * level
        : Math.min(1.002 * this.noiseFloor, level);

    const swings = this.motionFloor > 0 && motion > 4 * this.motionFloor && motion > 0.004;
    const isLoud = level > this.threshold || swings;
    if (isLoud) this.loudBlocks++;
    this.ring.push(isLoud && level >= this.loudness * LEAST_OF_SPEAKER ? level : 0);
    if (this.ring.length > RING) this.ring.shift();
    const sustained = inOrder(this.ring).at(-LOUD_OF_RING);
    if (sustained) {
      this.heardSpeech = true;
      this.lastLoudAt = now;
      this.spoken.push(sustained);
      this.loudness = inOrder(this.spoken)[Math.floor(this.spoken.length * USUAL_LOUDNESS)]!;
    }
    return true;
  }
}

function middle(levels: readonly number[]): number | undefined {
  return inOrder(levels)[levels.length >> 1];
}

function inOrder(levels: readonly number[]): number[] {
  return levels.toSorted((one, other) => one - other);
}

export function levelOf(samples: Float32Array): number {
  let sum = 0;
  for (const sample of samples) sum += sample * sample;
  return Math.sqrt(sum / samples.length);
}

/** Some platforms only run what is wired to the loudspeaker: at no volume, nothing is fed back. */
export function runSilently(context: AudioContext, stream: MediaStream, node: AudioNode): void {
  const silence = context.createGain();
  silence.gain.value = 0;
  context.createMediaStreamSource(stream).connect(node).connect(silence);
  silence.connect(context.destination);
}

/** Brings the blocks of a stream to a lower rate: each sample is the mean of those in its span. */
export class BlockAverager {
  /** Where the next sample begins, in samples of the block to come; zero or less. */
  private position = 0;

  /** How many samples make one. */
  constructor(private readonly step: number) {}

  average(block: Float32Array): Float32Array<ArrayBuffer> {
    const { step, position } = this;
    const count = Math.floor((block.length - position) / step);
    const means = new Float32Array(count);
    for (let index = 0; index < count; index++) {
      const from = Math.max(0, Math.floor(position + index * step));
      // A span that lay in the block before leaves nothing here: silence in its place would click.
      const to = Math.max(from + 1, Math.floor(position + (index + 1) * step));
      let sum = 0;
      for (let at = from; at < to; at++) sum += block[at]!;
      means[index] = sum / (to - from);
    }
    this.position = position + count * step - block.length;
    return means;
  }
}
