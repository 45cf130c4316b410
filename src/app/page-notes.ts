import { LEAF } from '#ui/icons';
import { html, paint } from '#ui/paint';

/** One line in place of the whole page, with the one way on: mostly to load it again. */
function showPageNote(text: string, button: string, press = () => location.reload()): void {
  let place = document.getElementById('page-note');
  if (!place) {
    place = document.createElement('div');
    place.id = 'page-note';
    document.body.append(place);
  }
  // What it covers would still take keys, and store nothing.
  document.getElementById('app')?.toggleAttribute('inert', true);
  paint(
    place,
    html`${LEAF}
      <p role="alert">${text}</p>
      <button type="button" class="btn gold" @click=${press}>${button}</button>`,
  );
  place.querySelector('button')?.focus();
}

export function showStartFailure(failure: unknown): void {
  console.error('[START]', failure);
  showPageNote('Kestravon couldn’t start. Your data is still on this device.', 'Try again');
}

/** Ends when the person wants this window rather than the other one. */
export function askToUseHere(): Promise<void> {
  return new Promise((resolve) => {
    showPageNote('Kestravon is open in another window.', 'Use it here', () => resolve());
  });
}

export function removePageNote(): void {
  document.getElementById('page-note')?.remove();
  document.getElementById('app')?.toggleAttribute('inert', false);
}
