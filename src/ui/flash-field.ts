import { calmMotion } from './motion';

/** Takes the user to the field that a refused action needs. */
export function flashField(elementId: string): void {
  const focused = document.activeElement;
  // A screen that opens along with the message has slid in by then.
  setTimeout(() => {
    const field = document.getElementById(elementId);
    if (!field) return;
    field.scrollIntoView({ block: 'center', behavior: calmMotion() ? 'auto' : 'smooth' });
    if (!movedOn(focused)) field.focus({ preventScroll: true });
    field.classList.add('field-flash');
    setTimeout(() => field.classList.remove('field-flash'), 1600);
  }, 350);
}

/** Whether the user is typing somewhere else by now: taking the focus would scatter the words. */
function movedOn(from: Element | null): boolean {
  const now = document.activeElement;
  return now !== from && !!now?.matches('input, select, textarea');
}
