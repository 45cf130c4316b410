/** As far as a hand moves between the two presses of a double click, in pixels. */
const SAME_PLACE = 12;

/**
 * The second half of a double click belongs to what the first half pressed. When that has opened
 * another screen or brought another button to the same place, it must not press there: it would
 * send, pay or approve something that nobody has seen yet.
 */
export function guardDoubleClicks(): void {
  let last = { pressed: null as Element | null, x: 0, y: 0 };
  document.addEventListener(
    'click',
    (event) => {
      const target = event.target as HTMLInputElement;
      // A press on a label presses its control, too.
      const pressed = target.closest('button, a, label') ?? target.labels?.[0] ?? target;
      const { clientX: x, clientY: y, detail } = event;
      const isSamePlace = Math.hypot(x - last.x, y - last.y) <= SAME_PLACE;
      if (detail > 1 && isSamePlace && pressed !== last.pressed) {
        event.preventDefault();
        event.stopPropagation();
      } else if (detail) {
        last = { pressed, x, y };
      }
    },
    { capture: true },
  );
}
