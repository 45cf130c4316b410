import { html } from 'lit-html';
import { addBackStep } from './back-steps';
import { calmMotion } from './motion';
import { paint, type Paintable } from './paint';

interface TypeAheadOptions<T> {
  /** Suggested are those whose label holds what is typed. */
  items?: () => readonly T[];
  /** In place of `items`: what to suggest for a text in small letters. */
  find?: (typed: string) => readonly T[];
  label?: (item: T) => string;
  row?: (item: T) => Paintable;
  onPick?: (item: T) => void;
}

/** The lists by their fields. */
const bound = new WeakMap<Element, { close: () => boolean }>();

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
  const suggestions = new Suggestions(input, drop, options);
  bound.set(input, suggestions);
  suggestions.listen();
}

/** Hides the list on show, which belongs to the field with the cursor; false when there is none. */
export function closeSuggestions(): boolean {
  return bound.get(document.activeElement!)?.close() ?? false;
}

class Suggestions<T> {
  private found: readonly T[] = [];
  private marked = -1;

  constructor(
    private readonly input: HTMLInputElement,
    private readonly drop: HTMLElement,
    private readonly options: TypeAheadOptions<T>,
  ) {}

  listen(): void {
    const { input, drop } = this;
    drop.setAttribute('role', 'listbox');
    input.setAttribute('role', 'combobox');
    input.setAttribute('aria-controls', drop.id);
    input.setAttribute('aria-expanded', 'false');
    input.autocomplete = 'off';
    input.addEventListener('input', () => this.draw());
    input.addEventListener('keydown', (event) => this.onKey(event));
    input.addEventListener('focus', () => {
      this.draw();
      // The on-screen keyboard has come up by then and would cover the list.
      const behavior = calmMotion() ? 'auto' : 'smooth';
      setTimeout(() => input.scrollIntoView({ block: 'center', behavior }), 250);
    });
    // A press on a row still lands.
    input.addEventListener('blur', () => {
      setTimeout(() => document.activeElement === input || this.show(false), 150);
    });
  }

  /** True when it was open. */
  close(): boolean {
    const wasOpen = this.drop.classList.contains('show');
    this.show(false);
    return wasOpen;
  }

  private draw(): void {
    const { options, input, drop } = this;
    const typed = input.value.trim().toLowerCase();
    this.found =
      options.find?.(typed) ??
      options.items?.().filter((item) => this.labelOf(item).toLowerCase().includes(typed)) ??
      [];
    this.marked = -1;
    this.paintRows();
    this.show(this.found.length > 0);
    drop.scrollTop = 0;
  }

  private paintRows(): void {
    const row = this.options.row ?? ((item: T) => this.labelOf(item));
    const rows = this.found.map(
      (item, index) =>
        html`<div
          class="aci ${index === this.marked ? 'marked' : ''}"
          role="option"
          aria-selected=${index === this.marked}
          data-aci=${index}
          @pointerdown=${keepFocus}
          @click=${(event: Event) => {
            keepFocus(event);
            this.pick(item);
          }}
        >
          ${row(item)}
        </div>`,
    );
    paint(this.drop, rows);
  }

  private show(on: boolean): void {
    this.drop.classList.toggle('show', on);
    this.input.setAttribute('aria-expanded', String(on));
    if (on) addBackStep();
  }

  private pick(item: T): void {
    this.input.value = this.labelOf(item);
    this.show(false);
    this.options.onPick?.(item);
  }

  private labelOf(item: T): string {
    return (this.options.label ?? String)(item);
  }

  private onKey(event: KeyboardEvent): void {
    const { found, drop } = this;
    if (!drop.classList.contains('show')) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const chosen = found[this.marked];
    if (step) {
      const next = this.marked < 0 && step < 0 ? -1 : this.marked + step;
      this.marked = (next + found.length) % found.length;
      this.paintRows();
      drop.querySelector('.marked')?.scrollIntoView({ block: 'nearest' });
    } else if (event.key === 'Enter' && chosen !== undefined) this.pick(chosen);
    else if (event.key === 'Escape') this.show(false);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }
}
