/** What the page uses of the runtime that runs the wake word's models on phones. */

export interface ModelRuntime {
  Tensor: new (type: 'float32', data: Float32Array, dims: readonly number[]) => Tensor;
  InferenceSession: {
    create(model: string | Uint8Array, options?: ModelOptions): Promise<Model>;
  };
  env: {
    wasm: { numThreads?: number; simd?: boolean; proxy?: boolean; wasmPaths?: string };
    versions?: unknown;
  };
}

export interface ModelOptions {
  graphOptimizationLevel: 'all';
  executionProviders?: readonly string[];
}

export interface Tensor {
  readonly dims: readonly number[];
  readonly data: ArrayLike<number>;
}

export interface Model {
  readonly inputNames: readonly string[];
  readonly outputNames: readonly string[];
  run(inputs: Record<string, Tensor>): Promise<Record<string, Tensor>>;
}

export function modelRuntime(): ModelRuntime | undefined {
  return globalThis.ort as ModelRuntime | undefined;
}
