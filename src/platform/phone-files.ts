/** Files that the app makes, handed to a phone's other apps. Elsewhere a window or a download does it. */
import { plugin } from './browser-adapter';

interface FileStore {
  writeFile(file: {
    path: string;
    /** Base64 text. */
    data: string;
    directory: 'CACHE';
    recursive: true;
  }): Promise<{ uri: string }>;
}

interface FileViewer {
  open(file: { url: string; title: string }): Promise<void>;
}

interface ShareSheet {
  share(content: {
    url: string;
    files?: string[];
    text?: string;
    title: string;
    dialogTitle: string;
  }): Promise<unknown>;
}

export interface PhoneFile {
  name: string;
  /** The content as Base64 text; asked for on phones only. */
  base64: () => string;
  title: string;
  dialogTitle: string;
}

/** Shows a file on a phone; false where there is none. Fails when the file can't be written. */
export async function openOnPhone(file: PhoneFile): Promise<boolean> {
  const url = await writeOnPhone(file);
  if (!url) return false;
  const { title, dialogTitle } = file;
  const viewer = plugin<FileViewer>('FileViewer');
  if (viewer) await viewer.open({ url, title });
  // Closing the sheet without choosing an app fails as well.
  else
    await plugin<ShareSheet>('Share')
      ?.share({ url, title, dialogTitle })
      .catch(() => {});
  return true;
}

/** Offers a file and a text to a phone's other apps; false where there is no phone. */
export async function shareFromPhone(file: PhoneFile, text: string): Promise<boolean> {
  const sheet = plugin<ShareSheet>('Share');
  const url = sheet && (await writeOnPhone(file));
  if (!url) return false;
  const { title, dialogTitle } = file;
  try {
    await sheet.share({ url, files: [url], text, title, dialogTitle });
  } catch (failure) {
    // Whoever closes the sheet without choosing an app has seen it.
    if (!/cancel/i.test(String(failure))) throw failure;
  }
  return true;
}

/** Puts a file where a phone's other apps may read it; answers its address, or '' without a phone. */
async function writeOnPhone({ name, base64 }: PhoneFile): Promise<string> {
  const store = plugin<FileStore>('Filesystem');
  if (!store) return '';
  const file = { path: name, data: base64(), directory: 'CACHE', recursive: true } as const;
  return (await store.writeFile(file)).uri;
}
