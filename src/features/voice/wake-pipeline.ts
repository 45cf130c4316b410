import type { Model, ModelRuntime, Tensor } from '#platform/model-runtime';

/**
 * Says for each stretch of sound how likely the wake phrase has just ended in it: sound becomes a
 * spectrogram, that becomes embeddings of speech, and the newest of these are compared.
 */

/** 80 ms at 16 kHz. Only whole blocks are processed. */
export const BLOCK = 1280;
/** Older samples that each pass sees again, since its first frame reaches back. */
const LOOKBACK = 480;
const RAW_CAP = 4200;
const BACKLOG_CAP = 6 * BLOCK;
const BANDS = 32;
const MEL_CAP = 970;
const WINDOW = 76;
const HOP = 8;
const EMBEDDING = 96;
const FEATURE_CAP = 120;
const COMPARED = 16;

interface WakeModels {
  mel: Model;
  embedding: Model;
  phrase: Model;
}

export class WakePipeline {
  private pending: number[] = [];
  private raw: number[] = [];
  private mel: number[][] = Array.from({ length: WINDOW }, () => Array(BANDS).fill(1));
  private features: number[][] = [];

  constructor(
    private readonly runtime: ModelRuntime,
    private readonly models: WakeModels,
  ) {}

  add(samples: ArrayLike<number>): void {
    for (let at = 0; at < samples.length; at++) this.pending.push(samples[at]!);
  }

  /** After a stall only what was just said matters. */
  dropBacklog(): void {
    this.pending = this.pending.slice(-BACKLOG_CAP);
  }

  clearPending(): void {
    this.pending = [];
  }

  get hasBlock(): boolean {
    return this.pending.length >= BLOCK;
  }

  /** Takes every whole block that waits, and answers how likely it was the phrase; null too early. */
  async step(): Promise<number | null> {
    const blocks = Math.floor(this.pending.length / BLOCK);
    if (!blocks) return null;
    const size = blocks * BLOCK;
    this.raw = [...this.raw, ...this.pending.splice(0, size)].slice(-RAW_CAP);

    await this.addFrames(this.raw.slice(-(size + LOOKBACK)));
    for (const [start, end] of _owwWindowStarts(blocks, this.mel.length)) {
      const frames = this.mel.slice(start, end).flat();
      const embedding = await this.run(this.models.embedding, frames, [1, WINDOW, BANDS, 1]);
      this.features.push(Array.from(embedding.data));
    }
    this.features = this.features.slice(-FEATURE_CAP);
    if (this.features.length < COMPARED) return null;

    const newest = this.features.slice(-COMPARED).flat();
    const answer = await this.run(this.models.phrase, newest, [1, COMPARED, EMBEDDING]);
    const score = Number(answer.data[0]);
    return Number.isFinite(score) ? score : 0;
  }

  private async addFrames(samples: readonly number[]): Promise<void> {
    const { dims, data } = await this.run(this.models.mel, samples, [1, samples.length]);
    const frames = dims.at(-2) ?? 0;
    const values = Array.from({ length: frames * BANDS }, (_, at) => data[at]! / 10 + 2);
    for (let frame = 0; frame < frames; frame++) {
      this.mel.push(values.slice(frame * BANDS, (frame + 1) * BANDS));
    }
    this.mel = this.mel.slice(-MEL_CAP);
  }

  private async run(model: Model, values: readonly number[], dims: number[]): Promise<Tensor> {
    const input = new this.runtime.Tensor('float32', Float32Array.from(values), dims);
    const outputs = await model.run({ [model.inputNames[0]!]: input });
    return outputs[model.outputNames[0]!]!;
  }
}

/** One window of frames for each block, the last one ending at the newest frame. */
export function _owwWindowStarts(blocks: number, frames: number): [start: number, end: number][] {
  return Array.from({ length: blocks }, (_, at) => frames - HOP * (blocks - 1 - at))
    .filter((end) => end >= WINDOW)
    .map((end) => [end - WINDOW, end]);
}
