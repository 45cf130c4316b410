/** The first part of the page that matches and holds the word. */
export function partAbout(selector: string, word = ''): Element | undefined {
  return [...document.querySelectorAll(selector)].find(({ textContent }) =>
    textContent.includes(word),
  );
}

/** Scrolls there, no further than it has to: what the tour's card takes up counts as out of sight. */
export function bringIntoView(selector: string, word?: string): void {
  partAbout(selector, word)?.scrollIntoView({ block: 'nearest', behavior: 'instant' });
}
