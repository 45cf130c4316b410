/*
 * Turns a spoken request to invoice a day into one batch for confirmation. The day's billable jobs
 * are put on screen, then at most two questions follow: whether unfinished jobs are to be
 * included, and whether the invoices are to be sent. The answers only decide which job ids go to
 * `confirmBatch` and whether sending is asked for; nothing is stored on the way. Each question is
 * awaited, so `isOn` is tested after it, and a round that has ended goes no further.
 */
import { isFinished } from '#core/job-statuses';
import { counted } from '#core/text';
import type { Job } from '#core/types';
import type { VoiceFields } from '#features/voice/voice-intent';
import {
  _voiceSetStatus,
  _voiceShowResult,
  _voiceShowTranscript,
} from '#features/voice/voice-panel';
import type { BatchDraft } from '#features/voice/voice-pending';
import { _voiceCanHearAnswers } from '#features/voice/voice-recogniser';
import { _voiceRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { hearAnswer, SENDING, type Question, YES_NO } from './voice-answer';
import { _voiceJobsForDay, itemOfStop, pastDay, rowOf } from './voice-day-items';
import { confirmBatch, draftsOf } from './voice-invoice-batch';
import { badge, listRow, voiceList } from './voice-list';
import { giveUp } from './voice-outcome';
import { hasWorkToBill } from './voice-unclear-work';

/**
 * Drafts the invoices of a day's jobs, to be saved or sent together. Open work is only finished with
 * its invoice after a clear yes.
 */
export function _voiceInvoiceDay(
  { dayContext, sendIt }: VoiceFields,
  transcript: string,
): void | Promise<void> {
  const jobs = _voiceJobsForDay(pastDay(dayContext)).filter(isUnbilled);
  if (!jobs.length) {
    return giveUp(
      {
        outcome: 'invday-nomatch',
        status: 'Nothing to invoice',
        spoken: 'Nothing to invoice for that day — either already invoiced, or nothing billable.',
      },
      transcript,
      'No un-invoiced billable jobs found for that day (already-invoiced jobs don’t count). Your words are safe below.',
    );
  }
  const done = jobs.filter(isFinished);
  const open = jobs.filter((job) => !isFinished(job));
  _voiceShowTranscript(transcript);
  _voiceRenderDayJobList(jobs);
  return _voiceRound(async (isOn) => {
    voice._voiceState = 'confirming';
    // With only finished jobs the question is skipped, and `done` is all there is to invoice.
    const withOpen = open.length > 0 && (await askIncludeOpen(open.length, isOn));
    if (!isOn()) return;
    // Finished jobs come first, whatever their time: with a and b done and c open, a yes gives a,
    // b, c even if c was the earliest.
    const chosen = withOpen ? [...done, ...open] : done;
    // Reached when every job of the day is open and none was let in.
    if (!chosen.length) {
      giveUp(
        {
          outcome: 'invday-left-open',
          status: 'Nothing invoiced',
          spoken: 'No worries — left those open, nothing invoiced.',
        },
        transcript,
        'Left the open jobs alone — nothing to invoice. Your words are safe below.',
      );
      return;
    }
    // A request that already said to send skips the question. The drafts built here only serve to
    // count and word it; the batch itself is handed on as job ids.
    const sendReq = sendIt === true || (await askSend(draftsOf(chosen), isOn));
    if (!isOn()) return;
    const ids = chosen.map(({ id }) => id);
    await confirmBatch(ids, sendReq, isOn);
  });
}

/**
 * A pending quote is kept out even when it has work that could be billed.
 */
function isUnbilled(job: Job): boolean {
  return job.status !== 'quote-pending' && hasWorkToBill(job);
}

/** On screen before anything is asked. */
function _voiceRenderDayJobList(jobs: readonly Job[]): void {
  const count = jobs.length;
  _voiceShowResult(
    voiceList(
      `To invoice — ${counted(count, 'job')}`,
      jobs.map((job) =>
        listRow({
          ...rowOf(itemOfStop(job)),
          side: isFinished(job) ? badge('DONE', 'green') : badge('OPEN', 'orange'),
        }),
      ),
    ),
  );
}

async function askIncludeOpen(count: number, isOn: () => boolean): Promise<boolean> {
  _voiceSetStatus(`${count} not marked done yet`);
  const isOne = count === 1;
  const those = isOne
    ? 'One job isn’t marked done yet'
    : `You’ve got ${count} that aren’t marked done yet`;
  // Without a way to hear the answer no yes can come, so the open jobs are left out and the user
  // is told so instead of asked.
  if (!_voiceCanHearAnswers()) {
    await _voiceSpeak(`${those}, so I’ve left ${isOne ? 'it' : 'those'} out.`);
    return false;
  }
  return askAloud(
    `${those} — want me to mark ${isOne ? 'it done and invoice it' : 'those done and invoice them'} too?`,
    { name: 'incl-open', takes: YES_NO, again: 'Say yes to mark done what is open, or no.' },
    isOn,
  );
}

async function askSend(drafts: readonly BatchDraft[], isOn: () => boolean): Promise<boolean> {
  const count = drafts.length;
  // Counts the drafts that nothing holds back. With none there is no question, and with 2 of 3 it
  // becomes "That’s 3 drafted — send the 2 with an email on file now?".
  const sendable = drafts.filter(({ refusal }) => !refusal).length;
  if (!sendable) return false;
  _voiceSetStatus('Send them now?');
  const drafted = `That’s ${counted(count, 'invoice')} drafted`;
  if (!_voiceCanHearAnswers()) {
    await _voiceSpeak(`${drafted}. Tap send on the card when you’re ready.`);
    return false;
  }
  return askAloud(
    sendable === count
      ? `${drafted} — send ${count === 1 ? 'it' : 'them'} now?`
      : `That’s ${count} drafted — send the ${sendable} with an email on file now?`,
    { name: 'batch-send', takes: SENDING, again: 'Say yes to send, or no.' },
    isOn,
  );
}

/** Silence is a no, and so is what stays unclear. */
async function askAloud(
  text: string,
  question: Question<'yes' | 'no'>,
  isOn: () => boolean,
): Promise<boolean> {
  // The question is spoken to its end before listening starts, and a round that ended meanwhile
  // doesn't listen at all.
  await _voiceSpeak(text);
  return isOn() && (await hearAnswer(question, isOn)) === 'yes';
}
