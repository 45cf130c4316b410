/**
 * Runs a call that may be missing or fail without letting its failure stop the caller:
 * start-up, a save and a repaint go on whatever one feature does.
 */
export function guarded<T>(what: string, call: () => T): T | undefined {
  try {
    const result = call();
    if (result instanceof Promise) {
      result.catch((failure: unknown) => console.warn(`[GUARDED] ${what}`, failure));
    }
    return result;
  } catch (failure) {
    console.warn(`[GUARDED] ${what}`, failure);
    return undefined;
  }
}
