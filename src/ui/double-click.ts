/** As far as a hand moves between the two presses of a double click, in pixels. */
const SAME_PLACE = 12;

/**
 * The second half of a double click belongs to what the first half pressed. When that has opened
 * another screen or brought another button to the same place, it must not press there: it would
 * send, pay or approve something that nobody has seen yet. Nor may it put the cursor into a field:
 * on a phone the keyboard would cover what has just opened.
 */
export function guardDoubleClicks(): void {
  let last = { pressed: null as Element | null, x: 0, y: 0 };
  const isStray = (event: MouseEvent) =>
    event.detail > 1 &&
    Math.hypot(event.clientX - last.x, event.clientY - last.y) <= SAME_PLACE &&
    pressedBy(event) !== last.pressed;
  document.addEventListener(
    'mousedown',
    (event) => {
      if (isStray(event)) event.preventDefault();
    },
    { capture: true },
  );
  document.addEventListener(
    'click',
    (event) => {
      // Only the mouse finds a busy button closed, not the keyboard.
      if (isStray(event) || pressedBy(event).classList.contains('busy')) {
        event.preventDefault();
        event.stopPropagation();
      } else if (event.detail) {
        last = { pressed: pressedBy(event), x: event.clientX, y: event.clientY };
      }
    },
    { capture: true },
  );
  // A key that is held would press on, too, and the focus moves along with what opens.
  document.addEventListener(
    'keydown',
    (event) => {
      const target = event.target as Element;
      if (event.repeat && event.key === 'Enter' && target.closest('button, a')) {
        event.preventDefault();
      }
    },
    { capture: true },
  );
}

/** A press on a label presses its control, too. */
function pressedBy({ target }: MouseEvent): Element {
  const element = target as HTMLInputElement;
  return element.closest('button, a, label') ?? element.labels?.[0] ?? element;
}
