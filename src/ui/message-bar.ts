import { html, nothing, type TemplateResult } from 'lit-html';
import { element, paint } from './paint';

let toastT: ReturnType<typeof setTimeout> | undefined;

/** The fixed part of the bar, for the page's frame. */
export function messageBar(): TemplateResult {
  return html`<div id="toast" role="status" @click=${hide}></div>`;
}

/** One short line near the bottom of the window; a new one replaces it at once. */
export function toast(message: string): void {
  display(message, nothing, 2000);
}

/** The message bar with one action button, for 6 seconds. */
export function toastAction(message: string, label: string, action: () => void): void {
  const press = (event: Event) => {
    event.stopPropagation();
    hide();
    action();
  };
  display(message, html`<button type="button" @click=${press}>${label}</button>`, 6000);
}

function display(message: string, button: TemplateResult | typeof nothing, time: number): void {
  paint('toast', html`<span>${message}</span>${button}`);
  element('toast').classList.add('show');
  clearTimeout(toastT);
  toastT = setTimeout(hide, time);
}

function hide(): void {
  clearTimeout(toastT);
  element('toast').classList.remove('show');
}
