import { messageOf } from '#core/guard';
import { wait } from '#core/waits';
import { _ortEnsure } from '#platform/browser-adapter';
import {
  type Model,
  type ModelOptions,
  type ModelRuntime,
  modelRuntime,
} from '#platform/model-runtime';
import { WakePipeline } from './wake-pipeline';
import { wakeWord } from './wake-word';

/** Hears the wake phrase in the page, on phones that can't listen for it by themselves. */

const _WAKE_THRESHOLD = 0.5;
/** Phones' microphones are quiet across a room. */
const _WAKE_INPUT_GAIN = 2.8;
const FULL_SCALE = 32_767;
const REFRACTORY_MS = 3000;
const PRIME_SAMPLES = 64_000;

const MEL_MODEL = 'melspectrogram.onnx';
const EMBEDDING_MODEL = 'embedding_model.onnx';
const PHRASE_MODEL = 'hey_kestravon.onnx';
const ASSETS = [
  'ort-wasm-simd.wasm',
  'ort-wasm.wasm',
  MEL_MODEL,
  EMBEDDING_MODEL,
  PHRASE_MODEL,
] as const;
const TRY_AGAIN = /no available backend|backend not|not initialized/i;

let pipeline: WakePipeline | null = null;
let loading: Promise<boolean> | null = null;
let _owwBusy = false;
let _wakeRefractoryUntil = 0;

/** Loads the engine once, however many ask; false says why in `_wakeSetupErr`. Never fails. */
export function _wakeEnsureEngine(): Promise<boolean> {
  if (pipeline) return Promise.resolve(true);
  loading ??= load().finally(() => (loading = null));
  return loading;
}

async function load(): Promise<boolean> {
  try {
    await _ortEnsure();
    const runtime = modelRuntime();
    if (!runtime) return fail('The wake word’s runtime is missing from the app’s assets');
    const base = _wakeAssetsBase();
    const report = await _wakePreflight(base);
    if (/HTTP4|HTTP5|GOT_HTML|ERR:/.test(report)) {
      return fail(`Wake assets problem @ ${base} — ${report}`);
    }
    Object.assign(runtime.env.wasm, { numThreads: 1, simd: true, proxy: false, wasmPaths: base });
    if (!(await _ortRegistryHealthy(runtime))) {
      return fail(
        'The wake word’s runtime has no backend after it started: the page’s policy must allow "wasm-unsafe-eval"',
      );
    }
    const loaded = new WakePipeline(runtime, {
      mel: await loadModel(runtime, base, MEL_MODEL),
      embedding: await loadModel(runtime, base, EMBEDDING_MODEL),
      phrase: await loadModel(runtime, base, PHRASE_MODEL),
    });
    // Faint noise fills its memory, so that the first words aren't compared with nothing.
    loaded.add(Float32Array.from({ length: PRIME_SAMPLES }, () => Math.random() * 2000 - 1000));
    await loaded.step();
    pipeline = loaded;
    wakeWord._wakeSetupErr = '';
    return true;
  } catch (failure) {
    return fail(`Wake engine init failed — ${messageOf(failure).slice(0, 140)}`);
  }
}

function fail(reason: string): false {
  wakeWord._wakeSetupErr = reason;
  return false;
}

function _wakeAssetsBase(): string {
  const page = document.baseURI || location.href;
  return `${page.slice(0, page.lastIndexOf('/') + 1)}assets/`;
}

/** Looks whether every file is there and is what it should be, so that a failure names the file. */
async function _wakePreflight(base: string): Promise<string> {
  const entries = [];
  for (const file of ASSETS) entries.push(`${file}=${await checkAsset(base + file)}`);
  return entries.join('  ');
}

async function checkAsset(address: string): Promise<string> {
  try {
    const response = await fetch(address);
    if (!response.ok) return `HTTP${response.status}`;
    const bytes = new Uint8Array(await response.arrayBuffer());
    if (bytes[0] === 0x3c) return 'GOT_HTML(missing?)';
    const type = response.headers.get('Content-Type')?.split(';')[0] || '?';
    return `ok[${type},${response.headers.get('Content-Length') ?? '?'}]`;
  } catch (failure) {
    return `ERR:${messageOf(failure).slice(0, 40)}`;
  }
}

/** Nothing can be read from a single byte; what matters is who says so. */
async function _ortRegistryHealthy(runtime: ModelRuntime): Promise<boolean> {
  try {
    await runtime.InferenceSession.create(new Uint8Array([0]));
    return true;
  } catch (failure) {
    return !/no available backend/i.test(messageOf(failure));
  }
}

async function loadModel(runtime: ModelRuntime, base: string, file: string): Promise<Model> {
  const options: ModelOptions[] = [
    { graphOptimizationLevel: 'all' },
    { executionProviders: ['wasm'], graphOptimizationLevel: 'all' },
    { executionProviders: ['cpu'], graphOptimizationLevel: 'all' },
  ];
  let last: unknown;
  for (const option of options) {
    for (const pause of [200, 400]) {
      try {
        return await runtime.InferenceSession.create(base + file, option);
      } catch (failure) {
        last = failure;
        if (!TRY_AGAIN.test(messageOf(failure))) break;
        await wait(pause);
      }
    }
  }
  const { versions, wasm } = runtime.env;
  console.warn('[WAKE]', file, last, versions, wasm, base);
  throw new Error(`${file}: ${messageOf(last).slice(0, 140)}`);
}

/** Takes in sound of the wake capture, and answers by `onPhrase` when the phrase was in it. */
export function _wakeFeed(samples: Float32Array, onPhrase: () => void): void {
  pipeline?.add(
    samples.map((sample) => {
      const scaled = (Number.isFinite(sample) ? sample : 0) * FULL_SCALE * _WAKE_INPUT_GAIN;
      return Math.max(-32_768, Math.min(FULL_SCALE, scaled));
    }),
  );
  void _owwPump(onPhrase);
}

async function _owwPump(onPhrase: () => void): Promise<void> {
  if (_owwBusy || !pipeline?.hasBlock) return;
  _owwBusy = true;
  do {
    pipeline.dropBacklog();
    try {
      const score = await pipeline.step();
      if (score !== null && score >= _WAKE_THRESHOLD) fire(score, onPhrase);
    } catch {
      // One run has failed: the next sound is heard all the same.
    }
  } while (wakeWord._wakeActive && pipeline.hasBlock);
  _owwBusy = false;
}

function fire(score: number, onPhrase: () => void): void {
  const now = Date.now();
  if (!wakeWord._wakeActive || !wakeWord._wakeEnabled) return;
  if (now <= _wakeRefractoryUntil || now <= wakeWord._wakeWarmUntil) return;
  console.log(`[WAKE] TRIGGER score=${score.toFixed(3)}`);
  _wakeRefractoryUntil = now + REFRACTORY_MS;
  onPhrase();
}

/** The capture has closed: what still waited is from before. */
export function forgetSound(): void {
  pipeline?.clearPending();
}
