/** Which addresses may open inside the app, and which the operating system may be given. */
import { type BrowserWindow, type BrowserWindowConstructorOptions, shell } from 'electron';
import { messageOf } from '#core/guard';

/** Documents that the page holds in memory: its own PDFs, a receipt stored on the device. */
const INTERNAL_DOC = /^(blob|data):/i;

const SAFE_EXTERNAL = ['https:', 'http:', 'mailto:', 'tel:', 'sms:'];

/** What every page of the app runs under. */
export const ISOLATED = {
  contextIsolation: true,
  sandbox: true,
  nodeIntegration: false,
} as const;

const DOCUMENT_WINDOW: BrowserWindowConstructorOptions = {
  width: 900,
  height: 1100,
  title: 'Kestravon',
  autoHideMenuBar: true,
  // Without the viewer the window would download the document. It gets no bridge script.
  webPreferences: { ...ISOLATED, plugins: true, preload: undefined },
};

/** Hands an address to its default program; false when its scheme is refused. */
function openOutside(url: string): boolean {
  const scheme = URL.canParse(url) ? new URL(url).protocol : '';
  if (!SAFE_EXTERNAL.includes(scheme)) {
    console.log(`[MAIN] refused to hand the OS a "${scheme}" url`);
    return false;
  }
  shell.openExternal(url).catch((failure: unknown) => {
    console.log(`[MAIN] the OS could not open an address: ${messageOf(failure)}`);
  });
  return true;
}

/**
 * Holds for the app window and for every document window that opens from it. A window stays on what
 * it shows: only the app's may load its own page again.
 */
export function applyLinkPolicy(
  { webContents }: BrowserWindow,
  isOwnPage: (url: string) => boolean = () => false,
): void {
  webContents.setWindowOpenHandler(({ url }) => {
    if (INTERNAL_DOC.test(url)) {
      return { action: 'allow', overrideBrowserWindowOptions: DOCUMENT_WINDOW };
    }
    openOutside(url);
    return { action: 'deny' };
  });
  webContents.on('will-navigate', (event) => {
    if (isOwnPage(event.url)) return;
    event.preventDefault();
    openOutside(event.url);
  });
  webContents.on('did-create-window', (child, { url }) => {
    applyLinkPolicy(child);
    // The viewer would title the window with the document's made-up address.
    child.on('page-title-updated', (event) => event.preventDefault());
    // Chromium lets no page send a window to a "data:" address; the host may.
    if (/^data:/i.test(url)) void child.loadURL(url);
  });
}
