import { isFinished } from '#core/job-statuses';
import type { Doc } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { wholeInvoiceOf } from '#features/documents/invoice-from-job';
import { _voiceShowResult } from '#features/voice/voice-panel';
import { sameTake, voice } from '#features/voice/voice-session';
import { html, nothing, type TemplateResult } from '#ui/paint';
import { totalOf } from './voice-confirm-card';
import { _voiceConfirmStart } from './voice-confirmation';
import { _voiceJobDesc } from './voice-labels';
import { hasWorkToBill } from './voice-unclear-work';

/**
 * An invoice of work that was spoken may be for a finished job that still waits for one, and the
 * customer would be billed twice. Only a person can tell: it's asked, and without an answer the job
 * keeps waiting.
 */

interface WaitingJob {
  /** "Gutter clean — for Mary Walsh — Fri 25 Dec 2026" */
  readonly text: string;
  readonly spoken: string;
  /** All that it has to bill. */
  readonly invoice: Doc;
}

export function waitingJobs(doc: Doc): WaitingJob[] {
  const customer = customerOf(doc);
  if (doc.type !== 'invoice' || doc.jobId || !customer) return [];
  return lists.jobs
    .filter((job) => isFinished(job) && customerOf(job) === customer && hasWorkToBill(job))
    .flatMap((job) => {
      const invoice = wholeInvoiceOf(job);
      return invoice ? { text: _voiceJobDesc(job), spoken: _voiceJobDesc(job, true), invoice } : [];
    });
}

export function ownerQuestions(doc: Doc): TemplateResult[] {
  const isOn = sameTake();
  const choose = ({ jobId, pieces }: Doc) => {
    if (!isOn()) return;
    voice._voicePendingJob = { ...doc, jobId, pieces };
    // With new buttons: the second half of a double click must not save it.
    _voiceShowResult(nothing);
    _voiceConfirmStart();
  };
  return waitingJobs(doc).map(
    ({ text, invoice }) =>
      html`<div class="notice gold">
        <p>Not invoiced yet: ${text}, <b>${totalOf(invoice)}</b></p>
        <button type="button" class="btn small" @click=${() => choose(invoice)}>
          This invoice is for it
        </button>
      </div>`,
  );
}

/** '' when no job waits. */
export function spokenOwners(doc: Doc): string {
  const jobs = waitingJobs(doc).map(({ spoken }) => spoken);
  return jobs.length
    ? `Not invoiced yet: ${jobs.join(', and ')}. If this is for it, tap that on the card.`
    : '';
}
