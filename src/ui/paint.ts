import { render, type TemplateResult } from 'lit-html';

export { html, nothing, svg } from 'lit-html';
export { repeat } from 'lit-html/directives/repeat.js';
export { classMap } from 'lit-html/directives/class-map.js';
export { ifDefined } from 'lit-html/directives/if-defined.js';
export { live } from 'lit-html/directives/live.js';
export type { TemplateResult } from 'lit-html';

export type Paintable =
  | TemplateResult
  | TemplateResult[]
  | string
  | typeof import('lit-html').nothing;

/** The element of the page with this id. The fixed parts stand from the start, so a miss is a fault. */
export function element<T extends HTMLElement = HTMLElement>(id: string): T {
  const found = document.getElementById(id);
  if (!found) throw new Error(`The page has no element "${id}"`);
  return found as T;
}

const BUTTON = ':is(button, [type=checkbox]):enabled:not([hidden], [hidden] *)';

const painted = new WeakSet<HTMLElement>();

/** Paints a template into an element of the page. Nobody else calls lit's render. */
export function paint(place: string | HTMLElement, content: Paintable): void {
  const target = typeof place === 'string' ? element(place) : place;
  if (!painted.has(target)) {
    // A fixed part may hold a first text (a screen's title), which render would leave standing.
    target.replaceChildren();
    painted.add(target);
  }
  const focused = document.activeElement;
  const way = wayTo(focused, target);
  render(content, target);
  // A pressed button may be gone by its own press, and Escape only reaches what holds the focus.
  const isGone = !focused?.isConnected || focused.closest('[hidden]') !== null;
  if (way.length && isGone) focusAt(way, target);
}

/** The places, each among its siblings, that lead from an element down to one within it. */
function wayTo(inner: Element | null, outer: Element): number[] {
  const parent = inner?.parentElement;
  if (!parent || !outer.contains(parent)) return [];
  return [...wayTo(parent, outer), [...parent.children].indexOf(inner)];
}

/** Gives the keyboard to the button or tick box that stands there now or nearby, else to the whole screen. */
function focusAt(way: readonly number[], outer: Element): void {
  // Where the last of a list is gone, the one before it is the nearest.
  const inner = ({ children }: Element, place: number) => children[place] ?? [...children].at(-1);
  let part = way.reduce((within, place) => inner(within, place) ?? within, outer);
  while (part !== outer && !part.matches(BUTTON) && !part.querySelector(BUTTON)) {
    part = part.parentElement!;
  }
  const button = part.closest<HTMLElement>(BUTTON) ?? part.querySelector<HTMLElement>(BUTTON);
  if (button) button.focus({ preventScroll: true });
  else focusSurface(outer.closest('.fs-screen, .mo'));
}

/** Gives a field the keyboard. The browser would scroll to it, too, while its screen still slides in. */
export function focusField(id: string): void {
  control(id).focus({ preventScroll: true });
}

/** Gives a screen or dialog the keyboard: it scrolls at once, and its first step leads to the first field. */
export function focusSurface(surface: Element | null | undefined): void {
  surface?.querySelector<HTMLElement>('.fs-body, .mo-box')?.focus({ preventScroll: true });
}

/** The control of a form by id: an input, a select or a text area. */
export function control(id: string): HTMLInputElement {
  return element<HTMLInputElement>(id);
}
