import { guarded } from '#core/guard';
import { SB_SESSION } from '#data/session';
import { leaveUnsettled, takenOver } from '#data/storage';
import { openDevice, readOthers } from '#features/account/device-data';
import { initAuth, showFirstPicture } from '#features/account/session-opening';
import { swipeDone } from '#features/schedule/swipe-done';
import { installSwipeToDone } from '#features/schedule/swipe-gesture';
import { _voiceBoot } from '#features/voice/voice-start';
import { webPlatformInit } from '#platform/browser-adapter';
import { desktopPlatformInit } from '#platform/desktop-adapter';
import { guardDoubleClicks } from '#ui/double-click';
import { installFieldChecks } from '#ui/field-checks';
import { followTyping } from '#ui/typed-fields';
import { installBackNavigation } from './back-navigation';
import { startBackgroundCycle } from './background';
import { mountFrame } from './frame';
import { fillHooks } from './hooks';
import { guardHalfTyped, waitForOtherWindow } from './other-windows';
import { showStartFailure } from './page-notes';
import { blockContextMenu, keepAmountsFromWheel, webAppEnhance } from './page-setup';
import { installPullToRefresh } from './pull-to-refresh';

/** An older window that hangs can keep the storage shut for as long as it's open. */
const STORAGE_LIMIT_MS = 20_000;

/** Everything that happens when the page has been read, in order. */
export async function start(): Promise<void> {
  try {
    webPlatformInit();
    desktopPlatformInit();
    fillHooks();

    await waitForOtherWindow();
    await Promise.race([openDevice(), giveUp()]);
    // It would renew the log-in behind the back of the window that works now, and end it for both.
    if (takenOver) return;
    followTyping();
    guardHalfTyped();
    addEventListener('pagehide', leaveUnsettled);
    // Phones end a page that nobody sees without another word.
    document.addEventListener('visibilitychange', leaveUnsettled);
    // Unsent changes exist nowhere else: the browser must not clear them when the disk runs low.
    guarded('lasting storage', () => navigator.storage?.persist());
    mountFrame();
    guarded('voice start', _voiceBoot);
    webAppEnhance();
    showFirstPicture();
    // It still covers the page, so that nobody presses anything before all records are there.
    document.getElementById('starting')?.classList.toggle('clear', SB_SESSION !== null);
    await readOthers();
    if (takenOver) return;

    startBackgroundCycle();
    installBackNavigation();
    guardDoubleClicks();
    installFieldChecks();
    installSwipeToDone(swipeDone);
    installPullToRefresh();
    blockContextMenu();
    keepAmountsFromWheel();

    await initAuth();
  } catch (failure) {
    showStartFailure(failure);
  } finally {
    document.getElementById('starting')?.remove();
  }
}

function giveUp(): Promise<never> {
  return new Promise((_resolve, reject) => {
    setTimeout(() => reject(new Error('The storage doesn’t open')), STORAGE_LIMIT_MS);
  });
}
