/*
 * Moves an existing job to another day or time in three steps: work out the new place, find the
 * job, and put the move to the user as a question. The change itself sits in a write callback that
 * is handed to the gate along with that question. The callback carries the job's id and the day
 * and time that were read out, and looks the record up afresh, since it may have been closed or
 * deleted while the question stood.
 */
import { fmtDate, fmtTime } from '#core/days';
import { guarded } from '#core/guard';
import { isClosed } from '#core/job-statuses';
import type { Job } from '#core/types';
import { customerOf } from '#data/names';
import { change, find } from '#data/records';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { viewJob } from '#features/jobs/job-detail';
import { movedRange } from '#features/jobs/job-record';
import type { VoiceFields } from '#features/voice/voice-intent';
import { html } from '#ui/paint';
import { proposeChange } from './voice-action-gate';
import { _voiceJobDesc } from './voice-labels';
import { endTake, giveUp, leaveVoice, outcomeCard } from './voice-outcome';
import { _voiceDisambiguate } from './voice-pick-list';
import { showGone } from './voice-refusals';
import { _voiceResolveTargetJob } from './voice-stops';
import { _voiceDayResolve, _voiceSpokenDate, _voiceTimeNorm, nextWeekday } from './voice-times';

/** Where a job goes; what is null stays as it is. */
interface NewPlace {
  day: string | null;
  time: string | null;
}

/**
 * A day that was said must be readable; a time is required only when no day was said. Friday
 * without a time passes as Friday and null, and 10:00 without a day passes as null and 10:00.
 */
export function _voiceReschedule(fields: VoiceFields, transcript: string): void | Promise<void> {
  const { newDate, newTime, keywords } = fields;
  const place = {
    day: _voiceDayResolve(newDate) ?? nextWeekday(newDate),
    time: _voiceTimeNorm(newTime),
  };
  // Where the day can't be told, "next Friday at ten" must not become today at ten.
  if (newDate ? !place.day : !place.time) {
    return giveUp(
      {
        outcome: 'resched-nowhen',
        status: 'Move it to when?',
        spoken: 'Say it again with the day or the time.',
      },
      transcript,
      'I did not catch the new day or time. Your words are saved below.',
    );
  }
  // This intent keeps the words about the job in keywords, but the lookup is handed them as
  // jobKeywords.
  const found = _voiceResolveTargetJob(
    { ...fields, jobKeywords: keywords ?? fields.jobKeywords },
    transcript,
    false,
  );
  if ('job' in found) return _voiceConfirmReschedule(found.job, place);
  if ('cands' in found) {
    // The place is already fixed here, so whichever job is picked still goes through the same
    // question.
    return _voiceDisambiguate(found.cands, fields, _voiceJobDesc, (job) =>
      _voiceConfirmReschedule(job, place),
    );
  }
  giveUp(
    { outcome: 'resched-nomatch', status: 'No job to move', spoken: found.err },
    transcript,
    `${found.err} Your words are saved below.`,
  );
}

function _voiceConfirmReschedule(job: Job, place: NewPlace): Promise<void> {
  // The job fills in what wasn't said: Thursday at 14:00 moved to Friday becomes Friday at 14:00,
  // and moved to 15:00 it stays on Thursday.
  const day = place.day ?? job.date ?? '';
  const time = place.time ?? job.time;
  const customer = customerOf(job);
  const what = job.type || 'job';
  const from = `${_voiceSpokenDate(job.date)}${at(job.time)}`;
  return proposeChange({
    title: 'Move this job',
    lines: [
      html`<b>${customer || 'the job'}</b> · ${what}`,
      html`<span class="soft">From ${fmtDate(job.date)}${at(job.time)}</span>`,
      html`<b>To ${fmtDate(day)}${at(time)}</b>`,
      Boolean(job.seriesId) &&
        html`<span class="voice-warning">
          This is a repeating job — only this one moves, the rest of the series stays put.
        </span>`,
    ],
    button: 'Move it',
    status: 'Move it?',
    waiting: 'The move',
    question: [
      `Moving the ${customer && `${customer} `}${what}${from && ` from ${from}`}`,
      ` to ${_voiceSpokenDate(day)}${at(time)}. `,
      job.seriesId ? 'Only this one moves, the rest of the series stays. ' : '',
      'Say yes to confirm.',
    ].join(''),
    // What was read back, whoever has moved the job since.
    write: () => _voiceApplyReschedule(job.id, day, time),
  });
}

function _voiceApplyReschedule(jobId: string, date: string, time: string | undefined): void {
  const stored = find('jobs', jobId);
  if (stored && isClosed(stored)) {
    showGone(`That job is already ${stored.status}`);
    return;
  }
  // A missing record skips the change and ends in the same refusal as a change that returns
  // nothing. Without a time the key is left out, so the update doesn't mention it. The keys from
  // movedRange are spread last and win over the ones before.
  const job =
    stored &&
    change('jobs', jobId, {
      date,
      ...(time && { time }),
      ...movedRange({ ...stored, date }, stored),
    });
  if (!job) {
    showGone('That job has been deleted');
    return;
  }
  // Comes after the change and its check, so a refused move never reaches the crew sync.
  guarded('job to its crew member', () => crewSyncJobById(jobId));
  endTake(
    {
      outcome: 'resched-done',
      did: `resched:${jobId}`,
      status: 'Moved',
      spoken: `Moved to ${_voiceSpokenDate(date)}${at(job.time)}.`,
    },
    outcomeCard(
      'Job moved',
      [`${customerOf(job) || 'the job'} · ${job.type || 'job'}`, `${fmtDate(date)}${at(job.time)}`],
      [{ label: 'Open job', press: () => leaveVoice(() => viewJob(jobId)) }],
    ),
  );
}

/**
 * The space in front is part of the result, so that callers can append it directly to a date and a
 * job without a time adds nothing.
 */
function at(time: string | undefined): string {
  return time ? ` at ${fmtTime(time)}` : '';
}
