/**
 * Only the newest window of the app writes the device's storage, and the one before it gives way. While
 * that one holds half-typed text, which would be lost, the new one waits for the person to say so.
 */
import { guarded } from '#core/guard';
import { wait } from '#core/waits';
import { setSession } from '#data/session';
import { _voiceStopEverything } from '#features/voice/voice-teardown';
import { closeDialogs } from '#ui/dialogs';
import { typedTexts } from '#ui/typed-fields';
import { askToUseHere, removePageNote } from './page-notes';

/** The lock that a window holds for as long as somebody has text in a form there. */
const HALF_TYPED = 'kestravon-half-typed';
/** So long a page that has just been left or loaded anew may still seem to hold it. */
const LEAVING_MS = 300;
/** No event tells that the app has emptied a field, such as that of a message that has gone. */
const LOOK_AGAIN_MS = 2000;

/** Ends when this window may open the storage. */
export async function waitForOtherWindow(): Promise<void> {
  if (!(await isHalfTyped())) return;
  await wait(LEAVING_MS);
  if (!(await isHalfTyped())) return;
  await untilWanted();
  removePageNote();
}

/** Another window writes the storage now: this one must not send what it still remembers. */
export async function showTakenOver(): Promise<void> {
  setSession(null);
  closeDialogs();
  // It would go on taking answers, and store nothing of them. Before the frame is there it fails.
  guarded('voice of an older window', _voiceStopEverything);
  await untilWanted();
  location.reload();
}

/** Ends when the person has said so, whatever is half typed elsewhere: nobody is asked twice. */
async function untilWanted(): Promise<void> {
  await askToUseHere();
  await navigator.locks?.request(HALF_TYPED, { steal: true }, () => {});
}

async function isHalfTyped(): Promise<boolean> {
  // Browsers have locks only for pages that came over a secure connection.
  const locks = await navigator.locks?.query();
  return !!locks?.held?.some(({ name }) => name === HALF_TYPED);
}

/** Where text waits to be saved or sent: the Inbox has a letter on its tab. */
const FORMS = '.fs-screen, .mo, #s-inbox';
let letGo: (() => void) | null = null;

export function guardHalfTyped(): void {
  if (!navigator.locks) return;
  document.addEventListener('input', followText);
  document.addEventListener('surface-closed', followText, { capture: true });
}

function followText(): void {
  const holdsText = typedTexts(FORMS).some(({ type }) => type !== 'search');
  if (holdsText === (letGo !== null)) return;
  letGo?.();
  letGo = null;
  if (!holdsText) return;
  const looking = setInterval(followText, LOOK_AGAIN_MS);
  const end = new Promise<void>((resolve) => (letGo = resolve));
  void end.then(() => clearInterval(looking));
  // It fails when the next window takes the lock away.
  navigator.locks.request(HALF_TYPED, () => end).catch(() => {});
}
