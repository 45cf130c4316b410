import { unsentInvoice } from '#core/job-account';
import { dollars } from '#core/money';
import { dashed, listed, spaced } from '#core/text';
import type { Job } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { customerOf } from '#data/names';
import { gstNotice, gstHint } from '#features/documents/invoice-gst';
import { awaitsInvoice, mayBeBilled } from '#features/documents/invoice-from-job';
import { unclearNotices } from '#features/documents/unclear-questions';
import { invoiceHints, nothingToBill, unclearWork } from '#features/documents/unclear-work';
import { sameTake, voice } from '#features/voice/voice-session';
import { html, nothing, type Paintable } from '#ui/paint';
import { endTake, outcomeCard } from './voice-outcome';
import { _voiceSpokenMoney } from './voice-times';

/**
 * What belongs to a job and isn't on its invoice, because only a person can tell whether the
 * customer is charged. It's said, and shown with a button for each answer; silence decides nothing.
 */

/** Whether there is an invoice to make, or at least to ask about. */
export function hasWorkToBill(job: Job): boolean {
  return awaitsInvoice(job) || (mayBeBilled(job) && unclearWork(job).length > 0);
}

/** After each answer, `buildAnew` has to build the invoices and their card again. */
export function unclearQuestions(jobs: readonly Job[], buildAnew: () => void): Paintable {
  const isOn = sameTake();
  const unclear = jobs.flatMap((job) =>
    unclearWork(job).map((work) => ({
      ...work,
      text: (money: (amount: number) => string) => dashed(whose(job, jobs), work.text(money)),
    })),
  );
  const hints = jobs.flatMap((job) => invoiceHints(job, dollars));
  const taxed = jobs.filter(gstHint);
  if (!unclear.length && !hints.length && !taxed.length) return nothing;
  const take = (answer: () => void) => {
    if (!isOn()) return;
    answer();
    buildAnew();
  };
  return html`${unclearNotices(unclear, hints, take)}${taxed.map((job) => gstNotice(job, take))}`;
}

/** '' when all is clear, and on one invoice. */
export function spokenUnclear(jobs: readonly Job[]): string {
  const named = jobs.flatMap((job) =>
    unclearWork(job).map(({ text }) => listed(whose(job, jobs), text(_voiceSpokenMoney))),
  );
  const questions = `${named.join('. ')}. Tap an answer on the card.`;
  const hints = jobs.flatMap((job) => invoiceHints(job, _voiceSpokenMoney));
  const taxed = jobs.flatMap((job) => gstHint(job) || []);
  return spaced(named.length > 0 && questions, ...hints, ...taxed.map((text) => `${text}.`));
}

/** Only one of several needs a name. */
function whose(job: Job, jobs: readonly Job[]): string {
  return jobs.length > 1 ? customerOf(job) : '';
}

/** For jobs of which nothing is certain: they have no invoice before somebody has answered. */
export function askWhatIsCharged(
  jobs: readonly Job[],
  buildAnew: () => void,
  lead: string[] = [],
): void {
  // What was on offer before has been billed by somebody else.
  Object.assign(voice, { _voiceBatch: null, _voiceMarkDoneInv: null });
  const questions = unclearQuestions(jobs, buildAnew);
  const hasQuestions = questions !== nothing;
  const accounts = jobs.map(accountOf);
  const isBegun = accounts.some(({ invoices }) => invoices.length > 0);
  const question = isBegun ? 'There may be more to bill' : 'No invoice yet';
  const title = hasQuestions ? question : nothingToBill(jobs);
  const unsent = hasQuestions ? [] : accounts.flatMap((account) => unsentInvoice(account) ?? []);
  const next = unsent.map(({ number }) => `${number} isn’t sent yet.`);
  endTake(
    {
      outcome: hasQuestions ? 'invoice-unclear' : 'invoice-settled',
      status: title,
      spoken: spaced(...lead, `${title}.`, ...next, spokenUnclear(jobs)),
    },
    outcomeCard(title, [...lead, ...next], [], questions),
  );
}
