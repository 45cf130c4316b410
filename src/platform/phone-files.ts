/** Files that the app makes, handed to a phone's other apps. Elsewhere a window or a download does it. */
import { plugin } from './browser-adapter';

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
  const viewer = plugin('FileViewer');
  if (viewer) await viewer.open({ url, title });
  // Closing the sheet without choosing an app fails as well.
  else
    await plugin('Share')
      ?.share({ url, title, dialogTitle })
      .catch(() => {});
  return true;
}

/** Offers a file and a text to a phone's other apps; false where there is no phone. */
export async function shareFromPhone(file: PhoneFile, text: string): Promise<boolean> {
  const url = plugin('Share') && (await writeOnPhone(file));
  if (!url) return false;
  await shareWritten(url, file, text);
  return true;
}

/** Offers a file that `writeOnPhone` has written. */
export async function shareWritten(
  url: string,
  { title, dialogTitle }: PhoneFile,
  text = '',
): Promise<void> {
  try {
    await plugin('Share')?.share({ url, files: [url], text, title, dialogTitle });
  } catch (failure) {
    // Whoever closes the sheet without choosing an app has seen it.
    if (!/cancel/i.test(String(failure))) throw failure;
  }
}

/** Puts a file where a phone's other apps may read it; answers its address, or '' without a phone. */
export async function writeOnPhone({ name, base64 }: PhoneFile): Promise<string> {
  const store = plugin('Filesystem');
  if (!store) return '';
  const file = { path: name, data: base64(), directory: 'CACHE', recursive: true } as const;
  return (await store.writeFile(file)).uri;
}
