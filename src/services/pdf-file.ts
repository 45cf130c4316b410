/** Finished PDFs on their way to the person: to look at, or to keep. */
import { markup } from '#core/markup';
import { download } from '#platform/download';
import { isApplePhone } from '#platform/outside-links';
import { openOnPhone, type PhoneFile, shareFromPhone } from '#platform/phone-files';
import { toastAction } from '#ui/message-bar';
import type { jsPDF } from 'jspdf';

interface PdfFile {
  pdf: jsPDF;
  /** With its ending: 'INV-012.pdf'. */
  name: string;
  /** How a phone's viewer and share sheet call it. */
  title: string;
}

function base64Of(pdf: jsPDF): string {
  return pdf.output('datauristring').split(',')[1] ?? '';
}

export function phoneFileOf({ pdf, name, title }: PdfFile, dialogTitle: string): PhoneFile {
  return { name, title, dialogTitle, base64: () => base64Of(pdf) };
}

/** Shows a PDF: in a phone's own viewer, else in a window of its own. */
export async function openPdf(file: PdfFile): Promise<void> {
  if (await openOnPhone(phoneFileOf(file, 'View PDF'))) return;
  // Inside a page iPhones show only the first page of a PDF.
  if (isApplePhone()) openWindow(fileOf(file));
  else if (navigator.pdfViewerEnabled) openWindow(viewerPage(file));
  else download(fileOf(file));
}

/** Shows a document in a window of its own. */
export function openWindow(content: Blob): void {
  // The window reads it again when it's reloaded or saved, so the address is never given up.
  const address = URL.createObjectURL(content);
  const open = () => window.open(address);
  // A browser stops a window that opens too long after the press: then another press opens it.
  if (!open()) toastAction('Your PDF is ready', 'Open', open, { stays: true });
}

/** Saves a PDF as a download; a phone offers it to its other apps. */
export function savePdf(file: PdfFile): Promise<void> {
  return save(phoneFileOf(file, file.title), () => fileOf(file));
}

/** Saves a PDF that has come in. It is never shown here: nobody knows what is in it. */
export function saveReceivedPdf(receivedName: string, base64: string): Promise<void> {
  // The name comes from outside, too, and becomes a path on phones.
  const title = receivedName
    .replace(/\.pdf$/i, '')
    .replace(/[^\p{L}\p{N}_-]+/gu, ' ')
    .trim();
  const name = `${title || 'work-order'}.pdf`;
  const bytes = () => Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
  return save(
    { name, title: name, dialogTitle: name, base64: () => base64 },
    () => new File([bytes()], name, { type: 'application/pdf' }),
  );
}

async function save(onPhone: PhoneFile, file: () => File): Promise<void> {
  if (await shareFromPhone(onPhone, '').catch(() => false)) return;
  download(file());
}

function fileOf({ pdf, name }: PdfFile): File {
  return new File([pdf.output('blob')], name, { type: 'application/pdf' });
}

/**
 * The browser's viewer under a bar of ours. By itself it saves a PDF under its made-up address, so its
 * own bar is left out.
 */
function viewerPage(file: PdfFile): Blob {
  const { name } = file;
  const address = URL.createObjectURL(fileOf(file));
  const page = markup`<!doctype html>
<html lang="en-AU">
<meta charset="utf-8">
<title>${name}</title>
<style>
body { display: flex; flex-direction: column; height: 100vh; margin: 0; font: 600 16px Inter, system-ui, sans-serif; }
header { display: flex; align-items: center; justify-content: space-between; padding: 8px 16px; }
a { padding: 12px 20px; border-radius: 10px; background: #c9a84c; color: #1a1a1a; text-decoration: none; }
embed { flex: 1; width: 100%; min-height: 0; }
</style>
<header>${name}<a href="${address}" download="${name}">Save</a></header>
<embed src="${address}#toolbar=0" type="application/pdf">
</html>`;
  return new Blob([page.text], { type: 'text/html' });
}
