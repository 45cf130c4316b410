import { html } from 'lit-html';
import { calmMotion } from './motion';
import { paint, type Paintable } from './paint';

export interface TypeAheadOptions<T> {
  /** Suggested are those whose label holds what is typed. */
  items?: () => readonly T[];
  /** In place of `items`: what to suggest for a text in small letters. */
  find?: (typed: string) => readonly T[];
  label?: (item: T) => string;
  row?: (item: T) => Paintable;
  onPick?: (item: T) => void;
}

const bound = new WeakSet<HTMLElement>();

/** A press on a row leaves the cursor in the field, also where a label lies around both. */
function keepFocus(event: Event): void {
  event.preventDefault();
}

/**
 * Suggests values under a text field. The drop-down stands right after the field:
 * `<label class="field">… <input id="x" /><div class="acd" id="x-ac"></div></label>`.
 */
export function setupAutocomplete<T>(
  inputId: string,
  dropId: string,
  options: TypeAheadOptions<T>,
): void {
  const input = document.getElementById(inputId) as HTMLInputElement | null;
  const drop = document.getElementById(dropId);
  if (!input || !drop || bound.has(input)) return;
  bound.add(input);

  const label = options.label ?? String;
  const row = options.row ?? label;
  let found: readonly T[] = [];
  let marked = -1;

  const hide = () => {
    drop.classList.remove('show');
    input.setAttribute('aria-expanded', 'false');
  };
  const pick = (item: T) => {
    input.value = label(item);
    hide();
    options.onPick?.(item);
  };
  const rows = () =>
    found.map(
      (item, index) =>
        html`<div
          class="aci ${index === marked ? 'marked' : ''}"
          role="option"
          aria-selected=${index === marked}
          data-aci=${index}
          @pointerdown=${keepFocus}
          @click=${(event: Event) => {
            keepFocus(event);
            pick(item);
          }}
        >
          ${row(item)}
        </div>`,
    );
  const draw = () => {
    const typed = input.value.trim().toLowerCase();
    found =
      options.find?.(typed) ??
      options.items?.().filter((item) => label(item).toLowerCase().includes(typed)) ??
      [];
    marked = -1;
    paint(drop, rows());
    drop.classList.toggle('show', found.length > 0);
    input.setAttribute('aria-expanded', String(found.length > 0));
    drop.scrollTop = 0;
  };
  const onKey = (event: KeyboardEvent) => {
    if (!drop.classList.contains('show')) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      marked = marked < 0 && step < 0 ? found.length - 1 : marked + step;
      marked = (marked + found.length) % found.length;
      paint(drop, rows());
      drop.querySelector('.marked')?.scrollIntoView({ block: 'nearest' });
    } else if (event.key === 'Enter' && found[marked] !== undefined) {
      pick(found[marked] as T);
    } else if (event.key === 'Escape') {
      hide();
    } else return;
    event.preventDefault();
    event.stopPropagation();
  };

  drop.setAttribute('role', 'listbox');
  input.setAttribute('role', 'combobox');
  input.setAttribute('aria-controls', dropId);
  input.setAttribute('aria-expanded', 'false');
  input.autocomplete = 'off';
  input.addEventListener('input', draw);
  input.addEventListener('keydown', onKey);
  input.addEventListener('focus', () => {
    draw();
    // The on-screen keyboard has come up by then and would cover the list.
    const behavior = calmMotion() ? 'auto' : 'smooth';
    setTimeout(() => input.scrollIntoView({ block: 'center', behavior }), 250);
  });
  // A press on a row still lands.
  input.addEventListener('blur', () => {
    setTimeout(() => document.activeElement === input || hide(), 150);
  });
}
