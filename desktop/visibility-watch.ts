/** Shows whether the page keeps its timers' rate and counts as visible while its window is away. */

const TICK_MS = 1000;
const THROTTLED_MS = 1600;
const SUMMARY_MS = 15_000;

/** Reports that the page is up and, when `debug` is on, how its timers and its visibility fare. */
export function watchVisibility(tell: (line: string) => void, debug: boolean): void {
  document.addEventListener('DOMContentLoaded', () => {
    tell(`shell up. visibility=${document.visibilityState}${debug ? '  (vis-debug ON)' : ''}`);
  });
  if (debug) watchTimers(tell);
}

function watchTimers(tell: (line: string) => void): void {
  const start = Date.now();
  let lastTick = start;
  let ticks = 0;
  let worstGap = 0;

  setInterval(() => {
    const now = Date.now();
    const gap = now - lastTick;
    lastTick = now;
    ticks++;
    if (gap <= THROTTLED_MS || gap <= worstGap) return;
    worstGap = gap;
    tell(
      `⚠ timer throttled: expected ~1000ms, got ${gap}ms  (visibility=${document.visibilityState})`,
    );
  }, TICK_MS);

  document.addEventListener('visibilitychange', () => {
    const seconds = Math.round((Date.now() - start) / 1000);
    tell(
      `visibilityState -> ${document.visibilityState}  (hidden=${document.hidden})  t+${seconds}s`,
    );
  });

  setInterval(() => {
    const elapsed = Date.now() - start;
    const visible = document.visibilityState === 'visible';
    tell(
      `t+${(elapsed / 60_000).toFixed(1)}min  visibility=${document.visibilityState}` +
        `  ticks=${ticks}/${Math.round(elapsed / 1000)}  worstGap=${worstGap || '-'}ms` +
        `  railWouldPoll=${visible}`,
    );
  }, SUMMARY_MS);
}
