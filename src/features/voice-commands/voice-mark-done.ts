/*
 * Finds the open jobs that a spoken request may mean and has one chosen, which then waits in the
 * voice session for confirmation. Nothing is marked as done here. Without a match the request is
 * given up, with its transcript passed along.
 */
import type { Job } from '#core/types';
import type { VoiceFields } from '#features/voice/voice-intent';
import { voice } from '#features/voice/voice-session';
import { _voiceConfirmStart } from './voice-confirmation';
import { _voiceJobDesc } from './voice-labels';
import { giveUp } from './voice-outcome';
import { _voiceChoose } from './voice-pick-list';
import { _voiceResolveJobs } from './voice-records';

export function _voiceMarkDone(fields: VoiceFields, transcript: string): void | Promise<void> {
  const jobs = _voiceResolveJobs(fields);
  if (jobs.length) return _voiceChoose(jobs, fields, _voiceJobDesc, _voiceConfirmDone);
  giveUp(
    { outcome: 'done-nomatch', status: 'No open job found' },
    transcript,
    'Couldn’t find an open job matching that. Your words are safe below.',
  );
}

function _voiceConfirmDone(job: Job): void {
  voice._voicePendingKind = 'jobdone';
  voice._voicePendingJob = job;
  // Emptied, so that no notes of an earlier request remain.
  voice._voicePendingChecks = [];
  _voiceConfirmStart();
}
