/** Full screens that stack over the tabs, and modal overlays. */
import { guarded } from '#core/guard';
import { addBackStep } from './back-steps';
import { placeMessageBar } from './message-bar';
import { focusSurface } from './paint';
import type { ModalId, ScreenId } from './screen-ids';

/** Calls that go up: filled in src/app. */
export const screenHooks = {
  /** False refuses to open a screen (the hook says why). */
  allowed: (id: ScreenId): boolean => id !== undefined,
  isCrewPhone: (): boolean => false,
};

/** Ids of the open screens, the top one last. */
export const _screenStack: ScreenId[] = [];

/** While true no bottom navigation comes back when the last screen closes. */
export let _navSuppressed = false;

export function suppressNavigation(on: boolean): void {
  _navSuppressed = on;
  restoreNavigation();
  // A session may end while a form is open: the sign-in page that hides it must be in reach.
  markPage();
}

/** Also after sign-in: a screen that was opened from the sign-in page has hidden it. */
function restoreNavigation(): void {
  const navigation = _navEl();
  if (navigation && !_screenStack.length && !_navSuppressed) navigation.hidden = false;
}

/** What had the focus before a screen or modal opened: it goes back there on close. */
const focusBefore = new Map<string, Element | null>();

export function openScreen(id: ScreenId): void {
  if (guarded('openScreen allowed', () => screenHooks.allowed(id)) === false) return;
  const screen = document.getElementById(id);
  if (!screen) return;
  const covered = frontSurface();

  const navigation = _navEl();
  if (navigation) navigation.hidden = true;

  takeFocus(id, screen);
  screen.style.display = 'flex';
  screen.getBoundingClientRect(); // Lays it out off the screen first, so that it slides in.
  screen.classList.add('open');
  addBackStep();
  screen.scrollTop = 0;
  const body = screen.querySelector<HTMLElement>('.fs-body');
  if (body) body.scrollTop = 0;

  // Above the last one, and not by their number: a screen beneath that may have closed.
  const last = document.getElementById(_screenStack.at(-1) ?? '')?.style.zIndex;
  const floor = Number(screen.dataset.zBase ?? 300);
  screen.style.zIndex = String(Math.max(floor, Number(last ?? 0)) + 1);
  _screenStack.push(id);
  markPage();
  focusSurface(screen);
  if (covered && covered !== screen) signal(covered, 'covered');
  signal(screen, 'opened');
}

export function closeScreen(id: ScreenId): void {
  const screen = document.getElementById(id);
  if (!screen) return;
  const wasOpen = _screenStack.includes(id);
  screen.style.display = '';
  screen.style.zIndex = '';
  screen.classList.remove('open', 'closing');

  const others = _screenStack.filter((open) => open !== id);
  _screenStack.splice(0, _screenStack.length, ...others);
  restoreNavigation();
  markPage();
  returnFocus(id, screen);
  if (wasOpen) signal(screen, 'closed');
}

export function openM(id: ModalId): void {
  const modal = document.getElementById(id);
  if (!modal) return;
  const covered = frontSurface();
  takeFocus(id, modal);
  modal.style.display = '';
  modal.hidden = false;
  modal.classList.add('open');
  addBackStep();
  markPage();
  focusSurface(modal);
  if (covered && covered !== modal) signal(covered, 'covered');
  signal(modal, 'opened');
}

export function closeM(id: ModalId): void {
  const modal = document.getElementById(id);
  if (!modal) return;
  const wasOpen = modal.classList.contains('open');
  modal.classList.remove('open');
  markPage();
  returnFocus(id, modal);
  if (wasOpen) signal(modal, 'closed');
}

/** Closes a screen or a dialog, as `frontSurface` and `getTopModal` give it. */
export function closeSurface({ id, classList }: HTMLElement): void {
  if (classList.contains('mo')) closeM(id as ModalId);
  else closeScreen(id as ScreenId);
}

/** `onOpened`, `onCovered` and `onClosed` of a surface's template listen to this. */
function signal(surface: HTMLElement, what: 'opened' | 'covered' | 'closed'): void {
  surface.dispatchEvent(new Event(`surface-${what}`));
}

/** The open modal that comes last in the page. */
export function getTopModal(): HTMLElement | null {
  return [...document.querySelectorAll<HTMLElement>('.mo.open')].at(-1) ?? null;
}

/** The open screen or modal that lies over all others, and that the sign-in page doesn’t hide. */
export function frontSurface(): HTMLElement | undefined {
  const layer = (surface: HTMLElement) => Number(getComputedStyle(surface).zIndex);
  return [...document.querySelectorAll<HTMLElement>('.fs-screen.open, .mo.open')]
    .filter((surface) => getComputedStyle(surface).visibility !== 'hidden')
    .toSorted((one, other) => layer(one) - layer(other))
    .at(-1);
}

/** The bottom navigation in play: the owner's or the crew phone's. */
export function _navEl(): HTMLElement | null {
  const onCrewPhone = guarded('isCrewPhone', () => screenHooks.isCrewPhone());
  return document.getElementById(onCrewPhone ? 'emp-nav' : 'nav-bar');
}

const BENEATH = '#demo-banner, #top-bar, main, #nav-bar, #emp-nav, .fs-screen, .mo';

/**
 * What lies behind stays put and out of reach of the keyboard while anything lies over it. The page
 * is dimmed behind drawers.
 */
function markPage(): void {
  const { documentElement: root, body } = document;
  const underScreen = _screenStack.length > 0;
  const underModal = getTopModal() !== null;
  const isCovered = underScreen || underModal;
  const becomesCovered = isCovered && !root.matches('.has-screen, .has-modal');
  // Read after a change, it would lay out the whole page a little wider: that takes long beneath a full tab, and
  // where texts then take fewer lines, the browser scrolls after them.
  const room = becomesCovered ? Math.max(0, innerWidth - root.offsetWidth) : 0;
  const front = frontSurface();
  for (const part of document.querySelectorAll<HTMLElement>(BENEATH)) {
    const isBeneath = front !== undefined && part !== front;
    if (part.inert !== isBeneath) part.inert = isBeneath;
  }
  root.classList.toggle('has-screen', underScreen);
  root.classList.toggle('has-modal', underModal);
  // The page keeps its width while its scrollbar, or the room for one, is away.
  if (becomesCovered) body.style.paddingRight = `${room}px`;
  else if (!isCovered) body.style.paddingRight = '';
  placeMessageBar();
}

function takeFocus(id: string, surface: HTMLElement): void {
  // Opened again while open: the first opener still counts.
  if (!surface.classList.contains('open')) focusBefore.set(id, document.activeElement);
}

function returnFocus(id: string, surface: HTMLElement): void {
  const before = focusBefore.get(id);
  focusBefore.delete(id);
  // Somebody may have moved the focus on already.
  const now = document.activeElement;
  if (now && now !== document.body && !surface.contains(now)) return;
  // What lies beneath may have been drawn again meanwhile, without the button that led here.
  if (before?.isConnected === false) focusSurface(frontSurface());
  else if (before instanceof HTMLElement) before.focus({ preventScroll: true });
}
