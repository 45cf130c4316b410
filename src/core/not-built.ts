const told = new Set<string>();

/**
 * Marks a function that others already call and nobody has written yet.
 * It never throws: the caller goes on with whatever the function returns after it.
 */
export function notBuilt(what: string): void {
  if (told.has(what)) return;
  told.add(what);
  console.debug(`[NOT BUILT] ${what}`);
}
