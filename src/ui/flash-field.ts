import { calmMotion } from './motion';

/** Takes the user to the field that a refused action needs. */
export function flashField(elementId: string): void {
  // A screen that opens along with the message has slid in by then.
  setTimeout(() => {
    const field = document.getElementById(elementId);
    if (!field) return;
    field.scrollIntoView({ block: 'center', behavior: calmMotion() ? 'auto' : 'smooth' });
    field.focus({ preventScroll: true });
    field.classList.add('field-flash');
    setTimeout(() => field.classList.remove('field-flash'), 1600);
  }, 350);
}
