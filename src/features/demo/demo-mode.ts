/**
 * The demo: the owner's app on a made-up business, for somebody without an account. Its records lie
 * apart from those of a real one, and nothing that happens in it reaches anybody.
 */
import { type ListName, hold, type Lists, lists } from '#data/lists';
import { _isDemoMode } from '#data/mode';
import { noteChange } from '#data/records';
import { setSetting } from '#data/settings-store';
import { writeText } from '#data/storage';
import { closeSurfaces, endDemo, startDemo } from '#features/account/device-data';
import {
  authToggleMode,
  hideLogin,
  isAuthBusy,
  offerDemo,
  showLogin,
} from '#features/account/sign-in-screen';
import { DEMO_DONE_KEY } from '#features/account/try-demo';
import { closePhotoOverlay } from '#features/photos/photo-viewer';
import { toast } from '#ui/message-bar';
import { element } from '#ui/paint';
import { show } from '#ui/tabs';
import { DEMO_BUSINESS } from './demo-business';
import { closeWaysOut, openWaysOut } from './demo-outside';
import { closePreviews } from './demo-previews';
import { demoRecords } from './demo-records';
import { dropSteps, later } from './demo-steps';
import { endTour, startTour } from './guided-tour';

const TOUR_DELAY_MS = 800;

/** Enters the demo. */
export function loadDemoMode(): void {
  // A login under way would open its business in the middle of the demo.
  if (_isDemoMode || isAuthBusy()) return;
  startDemo();
  closeWaysOut();
  hideLogin();
  showDemoParts(true);
  resetDemoData();
}

/** Builds the demo's business anew, whatever has become of it, and starts the tour. */
export function resetDemoData(): void {
  if (!_isDemoMode) return;
  dropSteps();
  endTour();
  const records: Partial<Lists> = demoRecords();
  for (const name of Object.keys(lists) as ListName[]) {
    hold(name, records[name] ?? []);
    noteChange(name);
  }
  setSetting(DEMO_BUSINESS);
  closeSurfaces();
  show('week');
  toast('Demo data loaded ✓');
  later(TOUR_DELAY_MS, startTour);
}

/** Ends the demo: whatever it has changed on the device or in memory is as it was before. */
export function leaveDemo(): void {
  dropSteps();
  endTour();
  closePreviews();
  closePhotoOverlay();
  endDemo();
  openWaysOut();
  showDemoParts(false);
  // The tab on show would keep the demo's records until somebody draws it again.
  for (const name of Object.keys(lists) as ListName[]) noteChange(name);
  show('week');
}

/** Leaves the demo for the sign-up page; somebody who has seen all of it isn't offered it again. */
export function exitDemoToSignup(consumed: boolean): void {
  leaveDemo();
  if (consumed) {
    writeText(DEMO_DONE_KEY, '1');
    offerDemo(false);
  }
  showLogin();
  authToggleMode('signup');
  window.scrollTo(0, 0);
}

function showDemoParts(on: boolean): void {
  for (const id of ['demo-banner', 'demo-reset-btn']) element(id).hidden = !on;
}
