/** Steps of the demo that wait for their moment. None of them may act once the demo is over. */

const waiting = new Set<ReturnType<typeof setTimeout>>();

export function later(delayMs: number, step: () => void): void {
  const timer = setTimeout(() => {
    waiting.delete(timer);
    step();
  }, delayMs);
  waiting.add(timer);
}

export function dropSteps(): void {
  for (const timer of waiting) clearTimeout(timer);
  waiting.clear();
}
