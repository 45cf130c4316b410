/** Back closes one thing at a time: what lies on top goes first. */
import { isEmployeeDevice } from '#data/roles';
import { coachDismiss } from '#features/coach/coach-marks';
import { closePreviews } from '#features/demo/demo-previews';
import { closePhotoOverlay } from '#features/photos/photo-viewer';
import { IS_WEB_APP, plugin } from '#platform/browser-adapter';
import type { PhoneApp } from '#platform/phone-plugins';
import { answerNo } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { _screenStack, closeSurface, frontSurface } from '#ui/screens';

const LEAVE_WITHIN_MS = 2000;

export function installBackNavigation(): void {
  window.addEventListener('popstate', onHistoryBack);
  const phone = IS_WEB_APP ? undefined : plugin('App');
  phone?.addListener('backButton', () => onPhoneBack(phone));
}

/**
 * Every screen adds a history entry when it opens; screens closed by hand leave theirs, and what
 * lies over a screen has none. The page stands on its first entry exactly while no screen is open.
 */
function onHistoryBack(event: PopStateEvent): void {
  closeOnTop();
  const depth = Number(event.state?.depth ?? 0);
  const screen = _screenStack.at(-1);
  if (!screen && depth) history.go(-depth);
  if (screen && !depth) history.pushState({ screen, depth: 1 }, '');
}

/** True when something was open and has been closed. */
function closeOnTop(): boolean {
  if (answerNo()) return true;
  if (closePhotoOverlay() || closePreviews()) return true;
  if (coachDismiss()) return true;
  const front = frontSurface();
  if (front) closeSurface(front);
  return front !== undefined;
}

let lastPress = -Infinity;

function onPhoneBack(phone: PhoneApp): void {
  if (closeOnTop()) return;
  // The role decides which tab is home: a crew phone never draws the owner's Schedule.
  const home = document.querySelector<HTMLElement>(
    isEmployeeDevice() ? '.nb[data-e="today"]' : '.nb[data-s="week"]',
  );
  if (home && !home.classList.contains('active')) {
    home.click();
  } else if (performance.now() - lastPress < LEAVE_WITHIN_MS) {
    phone.exitApp();
  } else {
    lastPress = performance.now();
    toast('Press back again to exit');
  }
}
