import { setSession } from '#data/session';
import { LEAF } from '#ui/icons';
import { html, paint } from '#ui/paint';

/** One line in place of the whole page, with the one way on: to load it again. */
function showPageNote(text: string, button: string): void {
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
      <button type="button" class="btn gold" @click=${() => location.reload()}>${button}</button>`,
  );
  place.querySelector('button')?.focus();
}

export function showStartFailure(failure: unknown): void {
  console.error('[START]', failure);
  showPageNote('Kestravon couldn’t start. Your data is still on this device.', 'Try again');
}

/** Another page writes the storage now: this one must not send what it still remembers. */
export function showTakenOver(): void {
  setSession(null);
  showPageNote('Kestravon is open in another window.', 'Use it here');
}
