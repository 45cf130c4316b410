/** Sends invoices to the business's accounting service, which keeps them as drafts. */
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { amend, find } from '#data/records';
import { maySave } from '#data/roles';
import { sendOnce } from '#data/single-sends';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { callXero, isLinked, NO_ANSWER, noteLink, updateXeroUI } from './accounting-link';
import { viewDoc } from '#features/documents/doc-viewer';

interface PushReply {
  ok?: boolean;
  xeroInvoiceId?: string;
  xeroNumber?: string;
  error?: string;
  /** Why the service turned the invoice down. */
  detail?: string;
}

/** What is said of a failure to the person who pressed the button. */
const TOLD: Record<string, string> = {
  not_connected: 'Connect Xero in Settings first',
  auth_refresh_failed: 'Xero session expired — reconnect in Settings',
  missing_invoice: 'This invoice is missing a customer name',
  cut_off: 'No answer from Xero — send the invoice again: it won’t be there twice',
};

/** The same to somebody who can't open these settings. */
const TOLD_OTHERS: typeof TOLD = {
  ...TOLD,
  not_connected: 'Xero isn’t connected — ask the owner or office',
  auth_refresh_failed: 'Xero session expired — ask the owner or office to reconnect it',
};

/** What is kept with an invoice that was to go by itself. */
const NOTED: Record<string, string> = {
  not_connected: 'Xero isn’t connected',
  auth_refresh_failed: 'Xero sign-in expired',
  missing_invoice: 'the invoice has no customer name',
  unauthorized: 'you were signed out',
  network: 'no connection to Xero',
  cut_off: NO_ANSWER,
};

/** Invoices on their way: the service makes a new draft of each that arrives. */
const leaving = new Set<string>();
/** The kinds of failures that have been announced since the start. */
const _xeroWarned = new Set<string>();

export async function sendInvoiceToXero(docId: string): Promise<void> {
  const invoice = find('docs', docId);
  if (!invoice || leaving.has(docId)) return;
  if (invoice.type !== 'invoice') {
    toast('Only invoices can be sent to Xero');
    return;
  }
  const question = 'This invoice was already sent to Xero. Send again as a NEW draft?';
  if (invoice.xeroInvoiceId && !(await ask(question))) return;
  toast('Sending to Xero…');
  const reply = await push(invoice);
  if (!reply.ok) {
    toast(
      _xeroFail(reply, maySave('settings') ? TOLD : TOLD_OTHERS) ??
        'Couldn’t send to Xero — try again',
    );
    return;
  }
  notePushed(docId, reply);
  toast(`Sent to Xero ✓ draft ${reply.xeroNumber || invoice.number}`);
  void updateXeroUI();
  viewDoc(docId);
}

/** Sends an invoice that has just been e-mailed; the e-mail waits for nothing here. */
export async function autoSendXeroOnIssue(invoice: Doc): Promise<void> {
  const { id, type, xeroInvoiceId } = invoice;
  if (type !== 'invoice' || BIZ.autoXero === false || xeroInvoiceId || leaving.has(id)) return;
  const reply = await push(invoice);
  if (reply.ok) {
    notePushed(id, reply);
    toast('Also sent to Xero ✓');
  } else if (hasLink(reply)) {
    _xeroNoteFail(id, reply);
  }
  void updateXeroUI();
}

/** Most businesses never link the service: their invoices don't fail to reach it. */
function hasLink({ error }: PushReply): boolean {
  // Only what came from the service itself tells.
  const isItsWord = !['network', 'cut_off', 'unauthorized'].includes(error ?? '');
  if (isItsWord) noteLink(error !== 'not_connected');
  return isLinked();
}

async function push(invoice: Doc): Promise<PushReply> {
  const { id, number, date, dueDate, customerName, siteAddress, gst, description, items } = invoice;
  const sent = { number, date, dueDate, customerName, siteAddress, gst, description, items };
  // The fields of a line may come back from the backend in another order.
  const lines = items?.map(({ desc, qty, price, unit }) => [desc, qty, price, unit]);
  // Sent again by somebody who knows of the first draft, it's to be another one.
  const { xeroSyncedAt } = invoice;
  const says = ['accounting', id, ...Object.values({ ...sent, items: lines }), xeroSyncedAt];
  leaving.add(id);
  try {
    const answer = await sendOnce(
      says,
      (sendId, signal) =>
        callXero('push', {
          method: 'POST',
          body: JSON.stringify({ id: sendId, invoice: sent }),
          signal,
        }),
      id,
    );
    if (answer === 'No connection') return { error: 'network' };
    if (answer === 'Cut off') return { error: 'cut_off' };
    const reply = answer.reply as PushReply;
    return { ...reply, ok: answer.ok && reply.ok === true };
  } finally {
    leaving.delete(id);
  }
}

function _xeroFail({ error, detail }: PushReply, reasons: typeof TOLD): string | undefined {
  if (error !== 'xero_rejected') return reasons[error ?? ''];
  return `Xero rejected it: ${detail?.slice(0, 90) || 'check the invoice'}`;
}

function notePushed(docId: string, { xeroInvoiceId, xeroNumber }: PushReply): void {
  noteLink(true);
  amend('docs', docId, {
    xeroInvoiceId: xeroInvoiceId || 'sent',
    xeroNumber: xeroNumber || find('docs', docId)?.number,
    xeroSyncedAt: new Date().toISOString(),
    xeroError: undefined,
    xeroErrorAt: undefined,
  });
}

/** The failure stays with the invoice and in the settings; it's announced once for each kind. */
function _xeroNoteFail(docId: string, reply: PushReply): void {
  const xeroError = _xeroFail(reply, NOTED) ?? 'Xero didn’t accept it';
  const xeroErrorAt = new Date().toISOString();
  amend('docs', docId, { xeroError, xeroErrorAt });
  const kind = reply.error ?? 'unknown';
  if (_xeroWarned.has(kind)) return;
  _xeroWarned.add(kind);
  toast(kind === 'cut_off' ? TOLD.cut_off! : `Not sent to Xero — ${xeroError}`);
}
