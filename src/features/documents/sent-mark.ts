import { guarded } from '#core/guard';
import { shownTotal } from '#core/money';
import { timesOf } from '#core/record-versions';
import type { Doc } from '#core/types';
import { logEventOn } from '#data/change-log';
import { change, find, putAnew } from '#data/records';
import { _who } from '#data/session';
import { endBilledJob } from './job-billing';

/** What somebody else may have made of it before they heard of the send, and the customer hasn't got. */
const KNOWN_BY = ['type', 'number'] as const;
const OWED_BY = [
  'customerId',
  'customerName',
  'custEmail',
  'custEmailTyped',
  'phone',
  'siteAddress',
  'date',
  'dueDate',
] as const;

/**
 * Notes that somebody sends a document: until it has gone out, the Schedule names it. A quote that was set
 * aside is one to send again.
 */
export function noteTry({ id, type, status = 'draft' }: Doc): void {
  const isToGo = status === 'draft' || (type === 'quote' && status === 'cancelled');
  if (isToGo) change('docs', id, { status: 'draft', sendTried: true });
}

/** Notes that a document has gone out. Sent again, it keeps the stamps of its first time. */
export function autoMarkSent(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) return;
  if ((doc.status || 'draft') !== 'draft') {
    change('docs', docId, { sentTotal: shownTotal(doc) });
    return;
  }
  const stamps = {
    status: 'sent',
    sentAt: new Date().toISOString(),
    sentBy: _who(),
    sentAsOf: timesOf(doc),
    sentTotal: shownTotal(doc),
    sendTried: false,
  } as const;
  const sent = logEventOn({ ...doc, ...stamps }, 'sent');
  const stands = doc.type === 'invoice' ? [...KNOWN_BY, ...OWED_BY] : KNOWN_BY;
  putAnew('docs', sent, stands);
  if (sent.type === 'invoice') guarded('job of a sent invoice', () => endBilledJob(sent.jobId));
}
