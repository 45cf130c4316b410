import type { Doc } from '#core/types';
import { find } from '#data/records';
import { buildInvoiceFromJob } from '#features/documents/invoice-from-job';
import { otherInvoiceFor } from '#features/documents/job-billing';
import { _voiceShowResult } from '#features/voice/voice-panel';
import { toast } from '#ui/message-bar';
import { nothing } from '#ui/paint';
import { _voiceDocReadbackText } from './voice-read-back';

/**
 * Whether somebody has changed a job since its invoice was read out: nobody has agreed to what it
 * comes to by now. It says so, and the caller has to build and read the invoices anew.
 */
export function hasWorkChanged(invoices: readonly Doc[]): boolean {
  if (!invoices.some(isOutdated)) return false;
  toast('That work has just been changed — check it again');
  // With new buttons: the second half of a double click must not press them.
  _voiceShowResult(nothing);
  return true;
}

function isOutdated(invoice: Doc): boolean {
  const job = find('jobs', invoice.jobId);
  // What has been deleted, or billed by somebody else, is told otherwise.
  if (!job || otherInvoiceFor(invoice)) return false;
  const current = buildInvoiceFromJob(job);
  return !current || wordsOf(current) !== wordsOf(invoice);
}

/** Without the number, which is only given when it's stored. */
function wordsOf(invoice: Doc): string {
  return _voiceDocReadbackText({ ...invoice, number: '' });
}
