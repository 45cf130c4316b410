import { guarded } from '#core/guard';
import { logEventOn } from '#data/change-log';
import { find, putWhole } from '#data/records';
import { _who } from '#data/session';
import { endBilledJob } from './job-billing';

/** Notes that a draft has gone out. Sent again, a document keeps the stamps of its first time. */
export function autoMarkSent(docId: string): void {
  const doc = find('docs', docId);
  if (!doc || (doc.status || 'draft') !== 'draft') return;
  const stamps = { status: 'sent', sentAt: new Date().toISOString(), sentBy: _who() } as const;
  const sent = logEventOn({ ...doc, ...stamps }, 'sent');
  putWhole('docs', sent);
  guarded('job of a sent invoice', () => endBilledJob(sent.jobId));
}
