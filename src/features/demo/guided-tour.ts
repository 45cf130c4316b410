/**
 * A card that walks somebody through the demo. It takes a place of its own at the foot or the top of
 * the window, and everything else makes room: whatever it speaks of can be seen and tapped.
 */
import { closeSurfaces, resetFilters } from '#features/account/device-data';
import { canSwipe } from '#features/schedule/swipe-gesture';
import { openSettings } from '#features/settings/settings-menu';
import { focusOngoingCard } from '#features/schedule/timeline-scroll';
import { ask } from '#ui/dialogs';
import { ICO } from '#ui/icons';
import { element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { exitDemoToSignup } from './demo-mode';
import { bringOngoingBack } from './demo-records';
import { later } from './demo-steps';
import { bringIntoView, partAbout } from './demo-view';
import { hideSwipeHint, showSwipeHint } from './swipe-hint';
import { _tourSteps, type TourStep } from './tour-steps';

const CARD = 'demo-tour';
const APART_PX = 12;
const FOCUS_DELAY_MS = 300;
const GESTURE_DELAY_MS = 500;

let _tourStep = 0;
/** Counts the steps drawn: what one of them still waits for isn't for the next. */
let drawn = 0;

export function tourCard(): TemplateResult {
  return html`<section id=${CARD} aria-label="Guided tour" hidden></section>`;
}

export function startTour(): void {
  _tourStep = 0;
  element(CARD).hidden = false;
  window.addEventListener('resize', makeRoom);
  renderTourStep();
}

export function endTour(): void {
  drawn++;
  element(CARD).hidden = true;
  window.removeEventListener('resize', makeRoom);
  hideSwipeHint();
  makeRoom();
}

function renderTourStep(): void {
  const step = _tourSteps[_tourStep]!;
  const current = ++drawn;
  const soon = (delayMs: number, call: () => void) =>
    later(delayMs, () => {
      if (current === drawn) call();
    });
  openTab(step);
  hideSwipeHint();
  // At the foot it would lie over what the end of the settings menu offers.
  const isAbove = [_tourSteps[_tourStep - 1], step].some((one) => one?.action === 'settings');
  element(CARD).classList.toggle('above', isAbove);
  paint(CARD, card(step));
  makeRoom();
  if (step.about) bringIntoView(...step.about);
  if (step.focus === 'ongoing') {
    bringOngoingBack();
    soon(FOCUS_DELAY_MS, focusOngoingCard);
  }
  if (step.gesture === 'swipe' && canSwipe()) soon(GESTURE_DELAY_MS, showSwipeHint);
}

function card({ title, desc, mouseDesc, btn, action }: TourStep): TemplateResult {
  const isLast = action === 'end' || _tourStep === _tourSteps.length - 1;
  return html`<header>
      <h2>${title}</h2>
      <button
        type="button"
        class="btn icon quiet"
        aria-label="Leave the demo"
        @click=${() => void tourExit()}
      >
        ${ICO.close}
      </button>
    </header>
    <p aria-live="polite">${canSwipe() ? desc : (mouseDesc ?? desc)}</p>
    ${btn ? html`<button type="button" class="btn wide" @click=${btn.run}>${btn.label}</button>` : nothing}
    <footer>
      <div class="tour-dots" role="img" aria-label="Step ${_tourStep + 1} of ${_tourSteps.length}">
        ${_tourSteps.map((_step, at) => html`<i class=${at === _tourStep ? 'now' : ''}></i>`)}
      </div>
      <button type="button" class="btn quiet small" ?hidden=${_tourStep === 0} @click=${tourPrev}>
        ← Back
      </button>
      <button type="button" class="btn gold small" @click=${tourNext}>
        ${isLast ? '✓ Done' : 'Next →'}
      </button>
    </footer>`;
}

function openTab({ nav }: TourStep): void {
  if (!nav) return;
  // What the step speaks of may not be among what somebody has chosen to see.
  resetFilters();
  document.querySelector<HTMLElement>(`.nb[data-s="${nav}"]`)?.click();
}

/** The page and its screens end where the card begins. */
function makeRoom(): void {
  const cardElement = element(CARD);
  const { bottom, height } = cardElement.getBoundingClientRect();
  const isAbove = cardElement.classList.contains('above');
  const { classList, style } = document.documentElement;
  classList.toggle('touring', !cardElement.hidden);
  style.setProperty('--tour-above', `${isAbove ? bottom + APART_PX : 0}px`);
  style.setProperty(
    '--tour-below',
    isAbove ? '0px' : `calc(var(--tour-foot) + ${height + APART_PX}px)`,
  );
}

function tourNext(): void {
  const step = _tourSteps[_tourStep]!;
  openTab(step);
  if (step.action === 'end') {
    exitDemoToSignup(true);
    return;
  }
  if (step.action === 'settings') openSettings();
  if (_tourStep === _tourSteps.length - 1) {
    endTour();
    return;
  }
  const { nav, about } = _tourSteps[++_tourStep]!;
  // What somebody has opened meanwhile would lie over it, unless it speaks of that.
  const isOpen = about && partAbout(...about)?.closest('.fs-screen.open');
  if ((nav || about) && !isOpen) closeSurfaces();
  renderTourStep();
}

function tourPrev(): void {
  if (_tourStep === 0) return;
  _tourStep--;
  renderTourStep();
}

async function tourExit(): Promise<void> {
  const question = "Leave the demo? You'll need to create an account to use Kestravon.";
  if (await ask(question, { yes: 'Leave' })) exitDemoToSignup(false);
}
