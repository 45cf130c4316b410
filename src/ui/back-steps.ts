/** The entries of the page's history: the browser's Back takes them before it leaves the page. */

/** Whatever Back closes. */
const OPEN = 'dialog[open], .fs-screen.open, .mo.open, .overlay:not([hidden])';

/** How many entries the page stands beyond its first. */
let steps = 0;

/**
 * Whatever has opened over the page calls this: each has an entry from the start. Browsers skip those
 * that a page adds without a press since the last Back, so it's too late for one when Back comes. What
 * is closed by hand leaves its entry to what opens next.
 */
export function addBackStep(): void {
  if (document.querySelectorAll(OPEN).length <= steps) return;
  steps += 1;
  history.pushState({ steps }, '');
}

/** `closeOnTop` answers whether anything was open. */
export function followBack(closeOnTop: () => boolean): void {
  // A page that is loaded again keeps its entries.
  steps = stepsHere();
  addEventListener('popstate', () => {
    const before = steps;
    steps = stepsHere();
    if (steps >= before) return;
    // Two quick presses may arrive as one.
    const closed = Array.from({ length: before - steps }, closeOnTop);
    // What these entries were for has been closed by hand: Back goes where it would have gone without them.
    if (!closed.includes(true)) history.go(steps ? -steps : -1);
  });
}

function stepsHere(): number {
  return Number(history.state?.steps ?? 0);
}
