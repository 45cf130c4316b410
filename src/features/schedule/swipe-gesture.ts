/**
 * A finger that moves a row of the Schedule to the right marks its record done. A row is an element
 * with class tlr and the record's id; its card, class tl-in, slides over what says "✓ Done".
 */

const SCROLLS_PX = 12;
const SWIPES_PX = 14;
const FURTHEST_PX = 200;
const DONE_PX = 110;
const MOVED_PX = 5;
const SLIDE_MS = 180;

interface Drag {
  card: HTMLElement;
  pointer: number;
  x: number;
  y: number;
  offset: number;
  horizontal: boolean;
}

export const swipe = {
  /** When one last moved a row: a tap within 400 ms of it is the finger lifting. */
  _tlSwipedAt: 0,
};

let drag: Drag | null = null;

/** A mouse can't swipe: where there is one, each row has a circle to tick. */
export function canSwipe(): boolean {
  return !matchMedia('(hover: hover)').matches;
}

/**
 * The card's `touch-action` leaves only up and down to the browser, which takes the pointer back
 * with `pointercancel` when it scrolls: no listener here can hold the scrolling up.
 */
export function installSwipeToDone(swipeDone: (id: string) => void): void {
  document.addEventListener('pointerdown', start);
  document.addEventListener('pointermove', move);
  document.addEventListener('pointerup', (event) => end(event, swipeDone));
  document.addEventListener('pointercancel', drop);
}

function start(event: PointerEvent): void {
  if (event.pointerType !== 'touch' || !event.isPrimary) return;
  const target = event.target as Element;
  const card = target.closest<HTMLElement>('.tlr .tl-in');
  if (!card || target.closest('.tl-ico, .tl-km')) return;
  drag = {
    card,
    pointer: event.pointerId,
    x: event.clientX,
    y: event.clientY,
    offset: 0,
    horizontal: false,
  };
  card.style.transition = 'none';
}

function move(event: PointerEvent): void {
  if (event.pointerId !== drag?.pointer) return;
  const right = event.clientX - drag.x;
  const across = Math.abs(right);
  const down = Math.abs(event.clientY - drag.y);
  if (!drag.horizontal) {
    if (down > SCROLLS_PX && down > across) drop();
    else if (right > SWIPES_PX && across > down) drag.horizontal = true;
  }
  if (!drag?.horizontal) return;
  drag.offset = Math.min(Math.max(right, 0), FURTHEST_PX);
  drag.card.style.transform = `translateX(${drag.offset}px)`;
}

function end(event: PointerEvent, swipeDone: (id: string) => void): void {
  if (event.pointerId !== drag?.pointer) return;
  const { card, offset } = drag;
  drop();
  // Lifting the finger must not open the row as well.
  if (offset > MOVED_PX) swipe._tlSwipedAt = Date.now();
  const id = card.closest<HTMLElement>('.tlr')?.dataset.id;
  if (offset <= DONE_PX || !id) return;
  card.style.transform = 'translateX(110%)';
  setTimeout(() => {
    swipeDone(id);
    card.style.transform = ''; // The row may have stayed, done or not.
  }, SLIDE_MS);
}

/** The card goes back to its place, with its animation. */
function drop(): void {
  if (!drag) return;
  drag.card.style.transition = '';
  drag.card.style.transform = '';
  drag = null;
}
