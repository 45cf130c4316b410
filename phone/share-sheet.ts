/*
 * Plays a phone's file storage, file viewer and share sheet with object URLs, tabs and a dialog.
 * `writeFile` notes in `written` which path each object URL stands for; the share sheet reads that
 * map to show and save a file by its path instead of its blob address. An address that isn't in
 * the map is shown as it is.
 */
import { lined } from '#core/text';
import type { FileStore, FileViewer, ShareSheet } from '#platform/phone-plugins';

/** Where a phone's other apps would take over, the browser offers what it has: copy, open and save. */

const written = new Map<string, string>();

export const fileStore: FileStore = {
  async writeFile({ path, data }) {
    // Fetching a data address leaves the decoding of the base64 to the browser.
    const response = await fetch(`data:application/octet-stream;base64,${data}`);
    const type = path.endsWith('.pdf') ? 'application/pdf' : '';
    const uri = URL.createObjectURL(new Blob([await response.arrayBuffer()], { type }));
    written.set(uri, path);
    return { uri };
  },
};

export const fileViewer: FileViewer = {
  async open({ url }) {
    window.open(url, '_blank');
  },
};

export const shareSheet: ShareSheet = {
  share({ url, files = [], text, title, dialogTitle }) {
    const sheet = document.createElement('dialog');
    sheet.className = 'ask';
    const heading = document.createElement('p');
    heading.textContent = [dialogTitle || title, text, written.get(url) ?? url]
      .filter(Boolean)
      .join('\n\n');
    const buttons = document.createElement('div');
    buttons.className = 'ask-buttons';
    sheet.append(heading, buttons);
    const offer = (label: string, act: () => void) => {
      const button = document.createElement('button');
      button.type = 'button';
      button.className = 'btn';
      button.textContent = label;
      // `close(label)` makes the label the dialog's `returnValue`, from which the close listener
      // tells the choices apart.
      button.addEventListener('click', () => {
        act();
        sheet.close(label);
      });
      buttons.append(button);
    };
    offer('Cancel', () => {});
    if (files.length) offer('Save', () => save(files));
    else {
      const words = lined(text, url);
      offer('Copy', () => void navigator.clipboard.writeText(words));
    }
    document.body.append(sheet);
    sheet.showModal();
    // Escape closes the dialog with no return value, so it rejects just as Cancel does.
    return new Promise((resolve, reject) => {
      sheet.addEventListener('close', () => {
        sheet.remove();
        // What phones answer to somebody who closes the sheet.
        if (sheet.returnValue && sheet.returnValue !== 'Cancel') resolve({});
        else reject(new Error('Share canceled'));
      });
    });
  },
};

function save(files: readonly string[]): void {
  for (const file of files) {
    const link = document.createElement('a');
    link.href = file;
    link.download = written.get(file) ?? 'file';
    link.click();
  }
}
