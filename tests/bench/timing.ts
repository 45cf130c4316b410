/** Milliseconds until the device holds a change, and how long the page answered nobody else. */
export type Kept = [stored: number, still: number];

/** How long the page stands still for what is drawn. */
export async function drawing(work: () => void): Promise<number> {
  const [, still] = await timed(() => {
    work();
    document.body.getBoundingClientRect();
  });
  return still;
}

/** Until the work is done, and the longest time in it that nothing else could run. */
export async function timed(work: () => unknown): Promise<Kept> {
  const begin = performance.now();
  let last = begin;
  let still = 0;
  let isOver = false;
  const watch = async () => {
    for (;;) {
      await nextTask();
      still = Math.max(still, performance.now() - last);
      last = performance.now();
      if (isOver) return;
    }
  };
  const watched = watch();
  await work();
  const time = performance.now() - begin;
  isOver = true;
  await watched;
  return [time, still];
}

function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener('message', () => resolve());
    port1.start();
    port2.postMessage(null);
  });
}
