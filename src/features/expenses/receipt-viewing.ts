/** Opens the receipt of an expense: where it's hosted, or on the device while it waits there. */
import { find } from '#data/records';
import { _pqGet, type PhotoQueueItem } from '#features/photos/photo-database';
import { viewPhoto } from '#features/photos/photo-viewer';
import { SETTINGS } from '#platform/build-settings';
import { openExternalUrl } from '#platform/outside-links';
import { openOnPhone } from '#platform/phone-files';
import { openWindow } from '#services/pdf-file';
import { toast } from '#ui/message-bar';

export function openReceipt(expenseId: string): void {
  const expense = find('exps', expenseId);
  // The demo has nowhere to upload receipts to.
  if (expense?.receiptUrl?.startsWith('data:image/')) {
    viewPhoto(expenseId, { src: expense.receiptUrl });
  } else if (expense?.receiptUrl) openUploaded(expense.receiptUrl);
  else if (expense?.receiptPending) void _viewLocalReceipt(expense.receiptPending);
}

export function openUploaded(address: string): void {
  if (isOpenable(address)) openExternalUrl(address);
  else toast('This receipt has no address that can be opened');
}

/** Addresses also come from crew phones and imports, and some would run as code. */
export function isOpenable(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, host } = new URL(address);
  const isHosted = host === SETTINGS.IMAGE_DELIVERY_HOST;
  return protocol === 'https:' || (protocol === 'http:' && isHosted);
}

export async function _viewLocalReceipt(queueId: string): Promise<void> {
  const item = await _pqGet(queueId).catch(() => null);
  if (!item?.dataUrl) toast('Receipt is still uploading');
  else if (isPdf(item)) await openLocalPdf(item.dataUrl);
  else viewPhoto(queueId, { src: item.dataUrl });
}

function isPdf({ mime, dataUrl }: PhotoQueueItem): boolean {
  return mime === 'application/pdf' || dataUrl.startsWith('data:application/pdf');
}

async function openLocalPdf(dataUrl: string): Promise<void> {
  const base64 = dataUrl.slice(dataUrl.indexOf(',') + 1);
  const title = 'Receipt';
  const file = { name: 'receipt.pdf', title, dialogTitle: title, base64: () => base64 };
  try {
    if (await openOnPhone(file)) return;
    // Browsers refuse to open data addresses.
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
    openWindow(new Blob([bytes], { type: 'application/pdf' }));
  } catch {
    toast('PDF saved — opens once uploaded');
  }
}
