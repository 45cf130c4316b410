/** The log of the e-mails that went to customers, newest first. */
import { guarded } from '#core/guard';
import { freshId, newestFirst } from '#core/records';
import type { Doc, SentLogEntry } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { put, remove } from '#data/records';

const KEPT_ENTRIES = 500;

/** A document, or the stand-in for one that a plain message has, with the message's text. */
type SentRecord = Partial<Omit<Doc, 'type'>> & {
  type?: SentLogEntry['docType'];
  _emailBody?: string;
};

/** The newest e-mail of those that are meant. */
export function lastMail(isMeant: (entry: SentLogEntry) => boolean): SentLogEntry | undefined {
  return lists.sentLog.filter(isMeant).toSorted(newestFirst)[0];
}

/** Nobody answered in time: only the log tells that from a refusal. */
export function mayHaveArrived(isMeant: (entry: SentLogEntry) => boolean): boolean {
  return lastMail(isMeant)?.status === 'unsure';
}

/** Whether an entry is one of the e-mails that brought a document: messages are only about it. */
export function brought(docId: string): (entry: SentLogEntry) => boolean {
  return (entry) => entry.docId === docId && entry.docType !== 'message';
}

/** Never fails: what has been sent stays sent, whether or not the log could be written. */
export function logSentEmail(
  record: SentRecord,
  to: string,
  subject: string,
  status: SentLogEntry['status'] = 'sent',
): void {
  const now = new Date();
  const entry: SentLogEntry = {
    id: freshId('snt_'),
    docId: record.id ?? '',
    docNumber: record.number ?? '',
    docType: record.type ?? '',
    jobId: record.jobId ?? '',
    cust: customerOf(record),
    to,
    subject,
    status,
    at: now.toISOString(),
    body: record._emailBody ?? '',
  };
  guarded('sent log', () => {
    put('sentLog', entry);
    const oldest = lists.sentLog.toSorted(newestFirst).slice(KEPT_ENTRIES);
    const dropped = oldest.map(({ id }) => id);
    if (dropped.length) remove('sentLog', ...dropped);
  });
}
