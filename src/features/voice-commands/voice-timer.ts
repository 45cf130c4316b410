/*
 * Starts, stops and checks the job timer from a spoken request, and ends each take with a spoken
 * answer. All three commands pass through `opens` first, which shows the transcript and turns the
 * request down while job timers are off. Starting has to settle on a job, so it goes by way of
 * `_voiceChoose`; stopping and checking take the running session and ignore the fields. The timer
 * itself is kept by the job-timer module, and here its sessions are only put into words.
 */
import { jobOccursOnDay, todayStr } from '#core/days';
import { dotted, streetOf } from '#core/text';
import type { Job, TimeEntry } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { viewJob } from '#features/jobs/job-detail';
import {
  jobTimeMs,
  runningTimer,
  timerEnabled,
  timerSessionMs,
  timerStart,
  timerStop,
} from '#features/timer/job-timer';
import { fmtDur } from '#features/timer/timer-texts';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceShowTranscript } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';
import { _suburbFromAddress } from './address-suburb';
import { _voiceJobDesc } from './voice-labels';
import { type CardButton, endTake, giveUp, leaveVoice, outcomeCard } from './voice-outcome';
import { _voiceChoose } from './voice-pick-list';
import { _voiceResolveJobs } from './voice-records';

/** A job's total is worth saying when earlier sessions make that much of it. */
const EARLIER_MS = 60_000;

/**
 * Only starting can end in `giveUp`, which keeps the transcript, because only here can the words
 * fail to match a job. `_voiceTimerDoStart` is handed over as the callback, so the timer starts
 * once a job has been settled on.
 */
export function _voiceTimerStart(fields: VoiceFields, transcript: string): void | Promise<void> {
  if (!opens(transcript)) return;
  const { customerName, jobKeywords, time, dayContext } = fields;
  let jobs = _voiceResolveJobs(fields);
  // With nothing named, today's jobs narrow the list only if there is exactly one. With five open
  // jobs and one of them today, that one goes on alone; with two today, or none, all five stay on
  // offer.
  if (!(customerName || jobKeywords || time || dayContext)) {
    const today = jobs.filter((job) => jobOccursOnDay(job, todayStr()));
    if (today.length === 1) jobs = today;
  }
  if (jobs.length) return _voiceChoose(jobs, fields, _voiceJobDesc, _voiceTimerDoStart);
  giveUp(
    { outcome: 'timer-nomatch', status: 'No open job found' },
    transcript,
    'Couldn’t find an open job to time. Your words are safe below.',
  );
}

function _voiceTimerDoStart(job: Job): void {
  // Has to be read before `timerStart`: afterwards the running session would be the new one, and a
  // move from another job couldn't be told from a fresh start.
  const before = runningTimer();
  const isRunning = timerStart(job.id, true) !== undefined;
  const name = customerOf(job) || job.type || 'that job';
  if (!isRunning) {
    endTake({
      outcome: 'timer-failed',
      status: 'Timer not started',
      spoken: `I couldn’t start the timer on ${name}.`,
    });
    return;
  }
  // Naming the job that is already being timed doesn't count as a move, so nothing is said about
  // another one having stopped.
  const hasMoved = before && before.jobId !== job.id;
  const place = _suburbFromAddress(job.address) || streetOf(job.address);
  endTake(
    {
      outcome: 'timer-started',
      did: `timer:start:${job.id}`,
      status: 'Timer running',
      spoken: hasMoved
        ? `Timer moved to ${name}. The other one’s stopped.`
        : `Timer started on ${name}.`,
    },
    outcomeCard('Timer running', [dotted(name, place)], [openJob(job)]),
  );
}

/** Only one session runs at a time, so it's that one, whatever job was named. */
export function _voiceTimerStop(_fields: VoiceFields, transcript: string): void {
  if (!opens(transcript)) return;
  const session = timerStop(undefined, true);
  if (!session) {
    endTake({
      outcome: 'timer-none',
      did: 'timer:none',
      status: 'No timer running',
      spoken: 'You haven’t got a timer running.',
    });
    return;
  }
  // `total` is a string even when there is nothing to say, so `total && …` puts '' into the
  // templates below and the sentence drops out. The job may be gone, and then the card has no
  // button.
  const { job, name, length, total } = readSession(session);
  endTake(
    {
      outcome: 'timer-stopped',
      did: `timer:stop:${Math.round(timerSessionMs(session) / 60_000)}m`,
      status: 'Timer stopped',
      spoken: `Stopped. ${length} on ${name}.${total && ` That’s ${total} all up.`}`,
    },
    outcomeCard(
      `${length} logged`,
      [`${name}${total && ` · ${total} on this job all up`}`],
      job ? [openJob(job)] : [],
    ),
  );
}

export function _voiceTimerCheck(_fields: VoiceFields, transcript: string): void {
  if (!opens(transcript)) return;
  const session = runningTimer();
  if (!session) {
    endTake({
      outcome: 'timer-check-none',
      did: 'timer:none',
      status: 'No timer running',
      spoken: 'No timer running at the moment.',
    });
    return;
  }
  // The session is only read, so it goes on running. `job` is left out because this answer has no
  // card to open it from.
  const { name, length, total } = readSession(session);
  endTake({
    outcome: 'timer-checked',
    did: 'timer:check',
    status: 'Timer running',
    spoken: `${length} so far on ${name}.${total && ` ${total} on the job all up.`}`,
  });
}

/** False where job timers are off: that has been said then. */
function opens(transcript: string): boolean {
  // Set before the timer setting is looked at, so that the state is idle and the transcript is
  // shown even when the request is refused.
  voice._voiceState = 'idle';
  _voiceShowTranscript(transcript);
  return !_voiceTimerOff();
}

/**
 * Not a plain test: where timers are off it ends the take itself. A caller that gets false from
 * `opens` must therefore just return, or the take would be ended twice.
 */
function _voiceTimerOff(): boolean {
  if (timerEnabled()) return false;
  endTake({
    outcome: 'timer-disabled',
    did: 'timer:disabled',
    status: 'Job timer is off',
    spoken: 'The job timer is switched off. Turn it on in Settings and I’ll time your jobs.',
  });
  return true;
}

interface SessionWords {
  /** Missing when it has been deleted. */
  job: Job | undefined;
  /**
   * Falls back to 'that job' when the job is gone or no customer name is found, so a sentence can
   * use it as it is.
   */
  name: string;
  length: string;
  /** '' when the job has no other time worth naming. */
  total: string;
}

/**
 * The total is left '' unless it exceeds this session by more than a minute. A session of 10
 * minutes in a total of 10 minutes 40 seconds gives '', and in a total of 25 minutes the total is
 * named too.
 */
function readSession(session: TimeEntry): SessionWords {
  const job = find('jobs', session.jobId);
  const time = timerSessionMs(session);
  const total = jobTimeMs(session.jobId ?? '');
  return {
    job,
    name: (job && customerOf(job)) || 'that job',
    length: fmtDur(time),
    total: total > time + EARLIER_MS ? fmtDur(total) : '',
  };
}

function openJob({ id }: Job): CardButton {
  return { label: 'Open the job', press: () => leaveVoice(() => viewJob(id)) };
}
