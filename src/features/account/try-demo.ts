import { forgetLists } from '#data/held-lists';
import { removeKey, storedKeys } from '#data/storage';
import { toast } from '#ui/message-bar';
import { offerDemo } from './sign-in-screen';

/** The way into the demo: hidden until somebody holds the logo of the sign-in screen. */

export const DEMO_DONE_KEY = 'quorvel_demo_done';

const HOLD_MS = 1200;
let holding: ReturnType<typeof setTimeout> | undefined;

export function pressLogo(): void {
  clearTimeout(holding);
  holding = setTimeout(restoreDemo, HOLD_MS);
}

export function releaseLogo(): void {
  clearTimeout(holding);
}

function restoreDemo(): void {
  removeKey(DEMO_DONE_KEY);
  removeDemoKeys();
  offerDemo(true);
  toast('Demo reset — Try Demo restored');
}

/** The demo keeps its records under twins of the keys of a real business. */
export function removeDemoKeys(): void {
  forgetLists('demo_');
  for (const key of storedKeys()) if (key.startsWith('demo_')) removeKey(key);
}
