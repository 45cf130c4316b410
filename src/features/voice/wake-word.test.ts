import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WakePlugin } from '#platform/phone-plugins';
import type { Model, ModelRuntime } from '#platform/model-runtime';
import { nextTake, voice } from './voice-session';
import { _wakeArm, _wakeDisarm } from './wake-loop';
import { _owwWindowStarts, BLOCK, WakePipeline } from './wake-pipeline';
import { _wakeNativeOnTrigger } from './wake-plugin';
import { startSpokenTake } from './wake-trigger';
import { wakeHooks, wakeWord } from './wake-word';

vi.mock('./voice-panel', () => ({
  _voiceSetStatus: vi.fn(),
  _voiceMicVisual: vi.fn(),
  enableMic: vi.fn(),
  _voiceResetUI: vi.fn(),
  clearPanel: vi.fn(),
}));
const opened = vi.hoisted(() => vi.fn());
vi.mock('./voice-screen', () => ({ openVoice: opened }));
const started = vi.hoisted(() => vi.fn());
vi.mock('./voice-capture', () => ({
  _voiceStartWhisper: started,
  _WV_RATE: 16_000,
  takeRecording: vi.fn(),
}));

wakeHooks.heard = startSpokenTake;

let running: boolean;
const page = { hidden: false, getElementById: () => null, addEventListener: vi.fn() };

beforeEach(() => {
  vi.useFakeTimers();
  running = false;
  const plugin: Partial<WakePlugin> = {
    start: async () => ({ running: (running = true) }),
    stop: async () => (running = false),
  };
  vi.stubGlobal('phoneBridge', { getPlatform: () => 'ios', Plugins: { QarnWake: plugin } });
  vi.stubGlobal('document', page);
  vi.stubGlobal('addEventListener', vi.fn());
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  Object.assign(wakeWord, { _wakeEnabled: true, _wakeHandoff: false, _wakeNativeRunning: false });
  Object.assign(page, { hidden: false });
  voice._voiceState = 'idle';
  opened.mockClear();
  started.mockClear();
  _wakeArm();
});

afterEach(() => {
  _wakeDisarm();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

test('it listens only while the app is idle in the foreground', async () => {
  await pass(900);
  expect(running).toBe(true);
  voice._voiceState = 'listening';
  await pass(900);
  expect(running).toBe(false);
  voice._voiceState = 'idle';
  await pass(900);
  expect(running).toBe(true);
  page.hidden = true;
  await pass(800);
  expect(running).toBe(true);
  await pass(2000);
  expect(running).toBe(false);
});

test.each([
  ['listening', 120_000, 135_000],
  ['processing', 44_000, 48_000],
  ['confirming', 119_000, 123_000],
] as const)('a session that is stuck %s is freed, and no sooner', async (state, spared, freed) => {
  voice._voiceState = state;
  await pass(spared);
  expect(voice._voiceState).toBe(state);
  await pass(freed - spared);
  expect(voice._voiceState).toBe('idle');
});

test('each step of a take has its own time, and a round that speaks has no end', async () => {
  voice._voiceState = 'processing';
  await pass(40_000);
  voice._voiceTranscript = 'what’s on today';
  await pass(40_000);
  expect(voice._voiceState).toBe('processing');
  voice._voiceState = 'confirming';
  voice._voiceConfirmBusy = true;
  await pass(300_000);
  expect(voice._voiceState).toBe('confirming');
  voice._voiceConfirmBusy = false;
});

test('the phrase starts a take after its sound, unless something else has come first', async () => {
  void _wakeNativeOnTrigger(400);
  expect(opened).toHaveBeenCalledOnce();
  await pass(540);
  expect(started).not.toHaveBeenCalled();
  await pass(20);
  expect(started).toHaveBeenCalledOnce();

  void _wakeNativeOnTrigger(400);
  nextTake();
  await pass(2000);
  voice._voiceState = 'confirming';
  void _wakeNativeOnTrigger(400);
  await pass(2000);
  expect(started).toHaveBeenCalledOnce();
});

test('sound becomes one score for each stretch of it', async () => {
  const runs: number[][] = [];
  const model = (dims: number[]): Model => ({
    inputNames: ['in'],
    outputNames: ['out'],
    async run(inputs) {
      runs.push([...inputs['in']!.dims]);
      return { out: { dims, data: new Float32Array(dims.reduce((a, b) => a * b)).fill(0.5) } };
    },
  });
  class Tensor {
    constructor(
      _type: string,
      readonly data: Float32Array,
      readonly dims: readonly number[],
    ) {}
  }
  const pipeline = new WakePipeline({ Tensor } as unknown as ModelRuntime, {
    mel: model([1, 1, 8, 32]),
    embedding: model([1, 1, 1, 96]),
    phrase: model([1, 1]),
  });
  expect(await pipeline.step()).toBeNull();
  pipeline.add(new Float32Array(9000));
  pipeline.dropBacklog();
  expect(await pipeline.step()).toBeNull();
  expect(runs).toEqual([
    [1, 4200],
    [1, 76, 32, 1],
    [1, 76, 32, 1],
  ]);
  const scores = [];
  for (let block = 0; block < 14; block++) {
    pipeline.add(new Float32Array(BLOCK));
    scores.push(await pipeline.step());
  }
  expect(scores).toEqual([...Array<null>(13).fill(null), 0.5]);
  expect(runs.at(-1)).toEqual([1, 16, 96]);
  expect(pipeline.hasBlock).toBe(false);
  expect(_owwWindowStarts(2, 100)).toEqual([
    [16, 92],
    [24, 100],
  ]);
});
