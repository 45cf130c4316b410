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

/** A line about the form in front, which would be wrong once that is saved or left. */
export function formToast(message: string): void {
  toast(message);
  const form = document.querySelector('.fs-screen.open:not([inert])');
  const end = () => element('toast').textContent === message && hide();
  form?.addEventListener('surface-closed', end, { once: true });
}

/**
 * The message bar with one action button, for 6 seconds. One that `stays` goes when it's pressed or
 * another message comes.
 */
export function toastAction(
  message: string,
  label: string,
  action: () => void,
  { stays = false } = {},
): void {
  const press = (event: Event) => {
    event.stopPropagation();
    hide();
    action();
  };
  display(
    message,
    html`<button type="button" @click=${press}>${label}</button>`,
    stays ? null : 6000,
  );
}

function display(
  message: string,
  button: TemplateResult | typeof nothing,
  time: number | null,
): void {
  paint('toast', html`<span>${message}</span>${button}`);
  element('toast').classList.add('show');
  placeMessageBar();
  clearTimeout(toastT);
  if (time) toastT = setTimeout(hide, time);
}

const APART_PX = 12;

/** Above the buttons at the foot of the screen in front: a message mostly speaks of one of them. */
export function placeMessageBar(): void {
  const bar = document.querySelector<HTMLElement>('#toast.show');
  if (!bar) return;
  bar.style.bottom = '';
  const foot = document.querySelector(
    ':is(.fs-screen, .mo).open:not([inert]) :is(.fs-foot, .mo-foot)',
  );
  const { left, right, top, bottom } = bar.getBoundingClientRect();
  // A screen that has just opened still slides in: what counts is where its buttons come to rest.
  const surface = foot?.closest<HTMLElement>('.fs-screen, .mo');
  const ahead = surface ? surface.getBoundingClientRect().left - surface.offsetLeft : 0;
  const covers = [...(foot?.querySelectorAll('button') ?? [])].some((button) => {
    const place = button.getBoundingClientRect();
    return (
      place.width > 0 &&
      place.left - ahead < right &&
      place.right - ahead > left &&
      place.top < bottom &&
      place.bottom > top
    );
  });
  if (covers && foot) {
    bar.style.bottom = `${innerHeight - foot.getBoundingClientRect().top + APART_PX}px`;
  }
}

export function isMessageShown(): boolean {
  return element('toast').classList.contains('show');
}

function hide(): void {
  clearTimeout(toastT);
  element('toast').classList.remove('show');
}
