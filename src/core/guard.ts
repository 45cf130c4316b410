/** What a call gives at once: of a promise nothing. */
type AtOnce<T> = Exclude<T, Promise<unknown>> | undefined;

/**
 * Runs a call that may be missing or fail without letting its failure stop the caller:
 * start-up, a save and a repaint go on whatever one feature does. Nobody can wait for its
 * promise: whoever must know how it ends awaits the call itself.
 */
export function guarded<T>(what: string, call: () => T): AtOnce<T> {
  try {
    const result = call();
    if (result instanceof Promise) {
      result.catch((failure: unknown) => console.warn(`[GUARDED] ${what}`, failure));
      return undefined;
    }
    return result as AtOnce<T>;
  } catch (failure) {
    console.warn(`[GUARDED] ${what}`, failure);
    return undefined;
  }
}

/** What a failure says, and something else where it says nothing. */
export function messageOf(failure: unknown, otherwise = String(failure)): string {
  return (failure instanceof Error && failure.message) || otherwise;
}
