/*
 * Turns a finger's pull from the top of the page into one round of sending what waits and then
 * fetching, with an indicator meanwhile and a message at the end. The touch listeners share the
 * height where the touch began; null means that this touch can't refresh.
 */
import { guarded } from '#core/guard';
import { wait } from '#core/waits';
import { dataOwner } from '#data/session';
import { resendSilent } from '#data/patient-request';
import { pullOnce } from '#data/sync';
import { flushOutbox } from '#data/uploads';
import { flushPendingApprovals } from '#features/documents/customer-links';
import { toast } from '#ui/message-bar';
import { element } from '#ui/paint';
import { poll } from './background';

const PULL_PX = 140;
const PAUSE_MS = 5000;
const UPLOAD_MS = 600;
const SHOWN_MS = 1600;
/** A dead line isn't always told from a slow one: after this it counts as none. */
const GIVE_UP_MS = 15_000;

let _lastRefresh = 0;

/** A finger that pulls the page down from its top; a mouse has the regular pull of every 30 s. */
export function installPullToRefresh(): void {
  let startedAt: number | null = null;
  document.addEventListener(
    'touchstart',
    (event) => {
      const armed = dataOwner() !== null && window.scrollY <= 0 && !isCovered();
      startedAt = armed ? (event.touches[0]?.clientY ?? null) : null;
    },
    { passive: true },
  );
  document.addEventListener(
    'touchmove',
    (event) => {
      const y = event.touches[0]?.clientY ?? 0;
      // A touch that began at 100 has to get beyond 240; 240 itself isn't enough.
      if (startedAt === null || y - startedAt <= PULL_PX || window.scrollY > 0) return;
      // Further moves of the same touch would start it again.
      startedAt = null;
      void doPullRefresh();
    },
    { passive: true },
  );
  document.addEventListener('touchend', () => (startedAt = null));
}

function isCovered(): boolean {
  return document.querySelector('.mo.open, .fs-screen.open') !== null;
}

async function doPullRefresh(): Promise<void> {
  // Counted from the start of the last refresh, not from its end.
  if (Date.now() - _lastRefresh < PAUSE_MS) return;
  _lastRefresh = Date.now();
  const indicator = element('ptr').classList;
  indicator.add('show');
  navigator.vibrate?.(10);

  // Runs beside the work: after a sync of 900 ms in all, the indicator still stays until 1600.
  const shownLongEnough = wait(SHOWN_MS);
  resendSilent();
  void flushOutbox();
  guarded('approval links', flushPendingApprovals);
  await wait(UPLOAD_MS);
  poll();
  // Losing the race doesn't stop the pull, which may still finish after the message.
  const upToDate = await Promise.race([pullOnce(), wait(GIVE_UP_MS)]);
  await shownLongEnough;
  indicator.remove('show');
  toast(upToDate ? 'Up to date ✓' : 'No connection — showing what’s on this device');
}
