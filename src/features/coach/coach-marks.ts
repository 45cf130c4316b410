/**
 * Short hints that appear once, when somebody first meets a feature: a card over the dimmed page, or
 * a ring around one element with a bubble beside it. Which were dismissed: `./coach-progress`.
 */
import { BIZ } from '#data/business';
import { _isDemoMode } from '#data/mode';
import { addBackStep } from '#ui/back-steps';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { _screenStack, getTopModal } from '#ui/screens';
import {
  _coachProgressQueuePush,
  _coachProgressReady,
  _coachSeenObject,
  coachSeenSave,
} from './coach-progress';

interface CoachOptions {
  /** The label of the button. */
  button?: string;
  /** Runs once the hint has been dismissed. */
  after?: () => void;
}

interface AnchorOptions {
  after?: () => void;
  /** The ring spans the whole screen, however wide the element is. */
  fullWidth?: boolean;
}

const PLACE_DELAY_MS = 90;
const RING_PX = 6;
const EDGE_PX = 10;
const APART_PX = 12;

const LAYERS = ['coach-overlay', 'coach-anchor'];

/** The hint on show; nothing is noted before somebody dismisses it. */
let shown: { id: string; after?: () => void } | null = null;
let focusBefore: Element | null = null;

export function coachLayers(): TemplateResult {
  const inside = (event: Event) => event.stopPropagation();
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') coachDismiss();
    // Its button is all that can be reached while a hint lies over the page, which stands still.
    if (/^(Tab|Arrow|Page|Home|End)/.test(event.key)) event.preventDefault();
  };
  const stay = (event: Event) => event.preventDefault();
  return html`<div
      id="coach-overlay"
      class="overlay"
      hidden
      @click=${coachDismiss}
      @keydown=${onKey}
      @wheel=${stay}
    >
      <div
        class="coach-card"
        role="dialog"
        aria-modal="true"
        aria-labelledby="coach-text"
        @click=${inside}
      >
        <p id="coach-text"></p>
        <button type="button" class="btn gold wide" id="coach-btn" @click=${coachDismiss}></button>
      </div>
    </div>
    <div
      id="coach-anchor"
      class="overlay"
      hidden
      @click=${coachDismiss}
      @keydown=${onKey}
      @wheel=${stay}
    >
      <div id="coach-anchor-ring"></div>
      <div
        id="coach-anchor-bubble"
        class="coach-card"
        role="dialog"
        aria-modal="true"
        aria-labelledby="coach-anchor-text"
        @click=${inside}
      >
        <p id="coach-anchor-text"></p>
        <button type="button" class="btn gold wide" @click=${coachDismiss}>Got it</button>
      </div>
    </div>`;
}

export function coachWasSeen(id: string): boolean {
  return !!BIZ.coachSeen?.[id];
}

export function markCoachSeen(id: string): void {
  if (_isDemoMode || coachWasSeen(id)) return;
  BIZ.coachSeen = { ..._coachSeenObject(BIZ.coachSeen), [id]: 1 };
  coachSeenSave(BIZ.coachSeen);
  _coachProgressQueuePush();
}

/** Types that take no typing. */
const PRESSED = ['button', 'checkbox', 'file', 'radio', 'range', 'submit'];

/** Somebody's text would go nowhere, and their keyboard would cover the hint. */
function isTyping(): boolean {
  const field = document.activeElement;
  if (field instanceof HTMLInputElement) return !PRESSED.includes(field.type);
  return field instanceof HTMLTextAreaElement || field instanceof HTMLSelectElement;
}

/**
 * Whether something lies over the page that a hint must not cover or point through: another hint, a
 * question or dialog, or the slot picker, which opens on top of the screen that a hint was meant for.
 */
function _coachBusy(): boolean {
  return (
    shown !== null ||
    _screenStack.includes('m-slotpick') ||
    getTopModal() !== null ||
    document.querySelector('dialog[open]') !== null
  );
}

function mayShow(id: string): boolean {
  return !_isDemoMode && _coachProgressReady() && !coachWasSeen(id) && !_coachBusy() && !isTyping();
}

/** A card in the middle of the window; true when it's on show. */
export function coachShow(id: string, text: string, { button, after }: CoachOptions = {}): boolean {
  if (!mayShow(id)) return false;
  paint('coach-text', text);
  paint('coach-btn', button ?? 'Got it');
  open('coach-overlay', { id, after });
  return true;
}

export function coachMark(id: string, text: string): boolean {
  return coachShow(id, text);
}

/** Explains an action before its first time; the action follows in any case. */
export function coachIntercept(id: string, text: string, action: () => void): void {
  if (!coachShow(id, text, { button: 'Continue', after: action })) action();
}

/** Points at the first element that matches; true when it does. */
export function coachAnchor(
  id: string,
  selector: string,
  text: string,
  { after, fullWidth = false }: AnchorOptions = {},
): boolean {
  const target = document.querySelector<HTMLElement>(selector);
  if (!mayShow(id) || !target || !isInSight(target)) return false;
  target.scrollIntoView({ block: 'center', behavior: 'instant' });
  paint('coach-anchor-text', text);
  open('coach-anchor', { id, after });
  element('coach-anchor').classList.remove('placed');
  // Screens still slide in, and what is above the element may still be drawn.
  setTimeout(() => {
    if (shown?.id !== id) return;
    if (isInSight(target)) reveal(id, target, fullWidth);
    else coachDismiss();
  }, PLACE_DELAY_MS);
  return true;
}

/** A screen that has opened on top makes everything beneath it inert. */
function isInSight(target: HTMLElement): boolean {
  const { width, height } = target.getBoundingClientRect();
  const surface = target.closest<HTMLElement>('main, .fs-screen');
  return (width > 0 || height > 0) && !surface?.inert;
}

function reveal(id: string, target: HTMLElement, fullWidth: boolean): void {
  const follow = () => {
    if (shown?.id !== id) return;
    // The page may still scroll, and what arrives from the backend pushes the element down.
    if (isInSight(target)) place(target, fullWidth);
    requestAnimationFrame(follow);
  };
  follow();
  element('coach-anchor').classList.add('placed');
  element('coach-anchor-bubble').querySelector('button')?.focus({ preventScroll: true });
}

function place(target: HTMLElement, fullWidth: boolean): void {
  const layer = element('coach-anchor');
  const at = target.getBoundingClientRect();
  // On a desktop a screen is a drawer beside the page, and it may still slide in.
  const screen = target.closest<HTMLElement>('.fs-screen');
  const ahead = screen ? screen.getBoundingClientRect().left - screen.offsetLeft : 0;
  const start = at.left - ahead;
  const [screenStart, screenWidth] = screen
    ? [screen.offsetLeft, screen.offsetWidth]
    : [0, layer.clientWidth];

  const ring = element('coach-anchor-ring').style;
  ring.top = `${at.top - RING_PX}px`;
  ring.height = `${at.height + 2 * RING_PX}px`;
  ring.left = `${fullWidth ? screenStart + EDGE_PX : start - RING_PX}px`;
  ring.width = `${fullWidth ? screenWidth - 2 * EDGE_PX : at.width + 2 * RING_PX}px`;

  const bubble = element('coach-anchor-bubble');
  const { offsetWidth: width, offsetHeight: height } = bubble;
  const left = Math.max(EDGE_PX, Math.min(start, layer.clientWidth - width - EDGE_PX));
  bubble.style.left = `${left}px`;
  bubble.style.top = `${bubbleTop(at, height)}px`;
}

/** Below the element, else above it, else in the middle; in the window wherever the element goes. */
function bubbleTop({ top, bottom }: DOMRect, height: number): number {
  const last = innerHeight - EDGE_PX - height;
  const below = bottom + APART_PX;
  if (below <= last) return Math.max(EDGE_PX, below);
  const above = top - APART_PX - height;
  return above >= EDGE_PX ? Math.min(above, last) : Math.max(EDGE_PX, (innerHeight - height) / 2);
}

function open(layer: string, hint: NonNullable<typeof shown>): void {
  shown = hint;
  focusBefore = document.activeElement;
  element(layer).hidden = false;
  addBackStep();
  element(layer).querySelector('button')?.focus({ preventScroll: true });
}

/** Takes the hint away, notes it as seen and does what it was in the way of; false when there is none. */
export function coachDismiss(): boolean {
  const hint = shown;
  if (!hint) return false;
  coachHide();
  markCoachSeen(hint.id);
  if (hint.after) setTimeout(hint.after);
  return true;
}

/** Takes the hint away without noting it: the session that it was for has ended. */
export function coachHide(): void {
  shown = null;
  for (const layer of LAYERS) element(layer).hidden = true;
  if (focusBefore instanceof HTMLElement) focusBefore.focus({ preventScroll: true });
  focusBefore = null;
}
