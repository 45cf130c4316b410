/**
 * Scrolls to the first part of the page that matches and holds the word, no further than it has to:
 * what the tour's card takes up counts as out of sight.
 */
export function bringIntoView(selector: string, word = ''): void {
  [...document.querySelectorAll(selector)]
    .find(({ textContent }) => textContent.includes(word))
    ?.scrollIntoView({ block: 'nearest', behavior: 'instant' });
}
