/** Back closes one thing at a time: what lies on top goes first. */
import { isEmployeeDevice } from '#data/roles';
import { coachDismiss } from '#features/coach/coach-marks';
import { closeQuickAdd } from '#features/quick-add/quick-add';
import { IS_WEB_APP, plugin } from '#platform/browser-adapter';
import type { PhoneApp } from '#platform/phone-plugins';
import { followBack } from '#ui/back-steps';
import { escapeDialog } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { closeSurface, frontSurface } from '#ui/screens';
import { closeSuggestions } from '#ui/type-ahead';

const LEAVE_WITHIN_MS = 2000;

export function installBackNavigation(): void {
  followBack(closeOnTop);
  const phone = IS_WEB_APP ? undefined : plugin('App');
  phone?.addListener('backButton', () => onPhoneBack(phone));
}

/** True when something was open and has been closed. */
function closeOnTop(): boolean {
  if (escapeDialog() || coachDismiss() || closeQuickAdd() || closeSuggestions()) return true;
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
