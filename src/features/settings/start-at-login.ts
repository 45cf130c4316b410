/** The login item of this computer: held by the operating system, never part of the settings. */
import { IS_DESKTOP_APP } from '#platform/desktop-adapter';
import { toast } from '#ui/message-bar';
import { element, html, nothing, type Paintable } from '#ui/paint';

const BOX = 's-desk-autostart';
const STAYS = 's-desk-stays';

/** The block of the Reminders section; nothing outside the desktop shell. */
export function startAtLoginBlock(): Paintable {
  if (!IS_DESKTOP_APP) return nothing;
  return html`<div class="field">
    <label class="switch">
      <input type="checkbox" id=${BOX} @change=${changeStartAtLogin} />
      <span>Start Kestravon at login</span>
    </label>
    <span class="hint">
      Reminders and arrival alerts only work while Kestravon is running.
      <span id=${STAYS} hidden>
        Closing the window keeps it running in the menu bar — only Quit stops it.
      </span>
    </span>
  </div>`;
}

/** Shows what the operating system holds: the item may have been changed outside the app. */
export async function readStartAtLogin(): Promise<void> {
  const box = document.getElementById(BOX) as HTMLInputElement | null;
  const tray = window.kestravonDesktop?.tray;
  if (!box || !tray) return;
  try {
    box.checked = await tray.getAutoStart();
    element(STAYS).hidden = !(await tray.staysOpen());
  } catch (failure) {
    console.warn('[DESKTOP] start at login could not be read', failure);
  }
}

async function changeStartAtLogin(event: Event): Promise<void> {
  const box = event.target as HTMLInputElement;
  const tray = window.kestravonDesktop?.tray;
  if (!tray) return;
  const wanted = box.checked;
  try {
    box.checked = await tray.setAutoStart(wanted);
    if (box.checked === wanted) return;
    toast(
      wanted
        ? `Your ${machine()} refused to add Kestravon to login items`
        : 'Could not remove Kestravon from login items',
    );
  } catch (failure) {
    console.warn('[DESKTOP] start at login could not be changed', failure);
    toast('Could not change the start-at-login setting');
    await readStartAtLogin();
  }
}

function machine(): string {
  return window.kestravonDesktop?.platform === 'darwin' ? 'Mac' : 'computer';
}
