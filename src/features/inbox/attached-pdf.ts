/** The PDF that came with an order. Polls leave it out: it can be megabytes. */
import { messageOf } from '#core/guard';
import type { ForwardedOrder } from '#core/work-order';
import { patientRequest } from '#data/patient-request';
import { dataOwner } from '#data/session';
import { SETTINGS } from '#platform/build-settings';
import { OutOfReach } from '#services/ai';
import { saveReceivedPdf } from '#services/pdf-file';
import { toast } from '#ui/message-bar';

/** Its content as Base64 text. */
export async function attachmentOf(rowId: string, owner: string): Promise<string> {
  const { ok, status, text } = await patientRequest(
    `${SETTINGS.SB_URL}/rest/v1/vlm_inbox?id=eq.${rowId}&user_id=eq.${owner}&select=attachment_b64`,
    { method: 'GET' },
  ).catch((failure: unknown) => {
    // A request that rejects has no status to judge, so it takes the error type that
    // saveAttachment looks for.
    throw new OutOfReach(messageOf(failure));
  });
  // A 503 counts as out of reach like a lost connection, while a 404 becomes a plain Error that
  // carries its status.
  if (!ok) throw new (status >= 500 ? OutOfReach : Error)(`attachment fetch ${status}`);
  const [row] = JSON.parse(text) as { attachment_b64?: string | null }[];
  // Whitespace goes first, since a leading line break would keep the anchored prefix pattern from
  // matching: ' data:application/pdf;base64,QUJD' ends as 'QUJD'. No row and a null column both
  // come out empty.
  const bytes = (row?.attachment_b64 ?? '').replace(/\s+/g, '').replace(/^data:[^,]*,/, '');
  if (!bytes) throw new Error('attachment bytes missing');
  return bytes;
}

/**
 * Failures to fetch and to save both end in a message, so callers can't tell from the promise
 * whether the PDF was saved.
 */
export async function saveAttachment({ rowId, pdfName }: ForwardedOrder): Promise<void> {
  try {
    await saveReceivedPdf(pdfName, await attachmentOf(rowId, dataOwner() ?? ''));
  } catch (failure) {
    const isOffline = failure instanceof OutOfReach;
    toast(
      isOffline
        ? 'No connection — the PDF isn’t on this device'
        : `PDF error: ${messageOf(failure)}`,
    );
  }
}
