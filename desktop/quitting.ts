/** Set once a real quit has begun: from then on the window may close for good. */
export let isQuitting = false;

export function setQuitting(on: boolean): void {
  isQuitting = on;
}
