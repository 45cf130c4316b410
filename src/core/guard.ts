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

/** What a failure says, and something else where it says nothing. */
export function messageOf(failure: unknown, otherwise = String(failure)): string {
  return (failure instanceof Error && failure.message) || otherwise;
}
