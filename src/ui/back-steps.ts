/** The entries of the page's history: the browser's Back takes them before it leaves the page. */

/** Whatever Back closes. */
const OPEN = 'dialog[open], .fs-screen.open, .mo.open, .overlay:not([hidden]), .acd.show';

/** How many entries the page stands beyond its first. */
let steps = 0;
/** How many entries Back has left since the last press. */
let ahead = 0;

/**
 * Whatever has opened over the page calls this: each has an entry from the start. Browsers pass over the
 * place from which a page adds one without a press since the last Back, so it's too late for that when Back
 * comes, and what opens by itself then takes the entry that Back has left. What is closed by hand leaves its
 * entry to what opens next.
 */
export function addBackStep(): void {
  if (document.querySelectorAll(OPEN).length <= steps) return;
  steps += 1;
  if (ahead > 0) {
    ahead -= 1;
    history.forward();
  } else history.pushState({ steps }, '');
}

/** `closeOnTop` answers whether anything was open. */
export function followBack(closeOnTop: () => boolean): void {
  // The browser would scroll to where the page was when an entry was left, perhaps long ago.
  history.scrollRestoration = 'manual';
  // A page that is loaded again keeps its entries.
  steps = stepsHere();
  for (const press of ['pointerdown', 'keydown']) {
    addEventListener(press, () => (ahead = 0), { capture: true });
  }
  addEventListener('popstate', () => {
    const before = steps;
    steps = stepsHere();
    ahead += before - steps;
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
