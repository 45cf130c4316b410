/** A finger that shows how a job is swiped. */
import { html, paint } from '#ui/paint';

const HINT = 'swipe-hint';
const SIZE_PX = 46;
const INSET_PX = 26;
const NARROWEST_PX = 40;
const BAR_PX = 60;
const FOOT_PX = 120;
/** Where motion is switched off no animation ends. */
const LONGEST_MS = 4400;

export function showSwipeHint(): void {
  hideSwipeHint();
  const card = [...document.querySelectorAll('#tl-list .tlr .tl-in')].find(isInSight);
  if (!card) return;
  const { left, top, height } = card.getBoundingClientRect();
  const hint = document.createElement('div');
  hint.id = HINT;
  hint.ariaHidden = 'true';
  hint.style.left = `${left + INSET_PX}px`;
  hint.style.top = `${top + (height - SIZE_PX) / 2}px`;
  paint(hint, html`<i></i><span>👆</span>`);
  hint.addEventListener('animationend', () => hint.remove());
  setTimeout(() => hint.remove(), LONGEST_MS);
  document.body.append(hint);
}

export function hideSwipeHint(): void {
  document.getElementById(HINT)?.remove();
}

/** Neither under the top bar nor under the tour's own card. */
function isInSight(card: Element): boolean {
  const { width, top, bottom } = card.getBoundingClientRect();
  const tour = document.getElementById('demo-tour')?.getBoundingClientRect();
  const foot = Math.min(innerHeight - FOOT_PX, tour?.height ? tour.top : innerHeight);
  return width > NARROWEST_PX && top > BAR_PX && bottom < foot;
}
