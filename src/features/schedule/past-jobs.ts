/** Jobs of days before today: the timeline doesn't draw them. */
import { addDays, fmtTime, todayStr } from '#core/days';
import { billedStatus } from '#core/job-account';
import { isClosed, isFinished } from '#core/job-statuses';
import { streetOf } from '#core/text';
import type { Job } from '#core/types';
import { derived } from '#data/derived';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { viewJob } from '#features/jobs/job-detail';
import { unfinished } from '#features/jobs/unfinished-jobs';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { statusDot } from '#ui/status-look';
import { endDay, isOpenEnded } from './job-look';
import { TL_BACK, weekdayAndDate } from './timeline-days';
import { tlOpen } from './timeline-rows';

const SCREEN = 'm-pastjobs';

/** Completed jobs of the last two weeks, newest first. */
export const pastCompletedJobs = derived(['jobs'], (today: string): readonly Job[] => {
  const oldest = addDays(today, -TL_BACK);
  return lists.jobs
    .filter(
      (job) =>
        isFinished(job) &&
        job.status !== 'finalised' &&
        !job.seriesHidden &&
        oldest <= endDay(job) &&
        endDay(job) < today,
    )
    .sort((a, b) => endDay(b).localeCompare(endDay(a)));
});

/** Jobs of any earlier day that nobody has marked done, oldest first. */
export const unfinishedPastJobs = derived(['jobs', 'docs'], (today: string): readonly Job[] => {
  const isPaid = (job: Job) => billedStatus(job, accountOf(job)) === 'paid';
  return openPastJobsBefore(today)
    .filter((job) => !isPaid(job))
    .sort((a, b) => endDay(a).localeCompare(endDay(b)));
});

const openPastJobsBefore = derived(['jobs'], (today: string): readonly Job[] =>
  lists.jobs.filter(
    (job) =>
      !isClosed(job) &&
      !job.seriesHidden &&
      !isOpenEnded(job) &&
      endDay(job) &&
      endDay(job) < today,
  ),
);

/** Opens the unfinished jobs one after another: closing a job's detail brings the next. */
export function scrollToFirstUnfinished(): void {
  const [first, ...others] = unfinishedPastJobs(todayStr()).map((job) => job.id);
  if (!first) return;
  unfinished._unfinishedQueue = others;
  viewJob(first);
}

export function pastJobsScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: 'Past jobs · last 14 days',
    body: html`<div id="past-jobs"></div>`,
  });
}

export function openPastJobs(): void {
  renderPastJobs();
  openScreen(SCREEN);
}

export function renderPastJobs(): void {
  const jobs = pastCompletedJobs(todayStr());
  paint(
    'past-jobs',
    jobs.length
      ? html`${jobs.map(pastRow)}`
      : emptyState('clock', 'No completed jobs', 'Jobs you complete will appear here for 14 days.'),
  );
}

function pastRow(job: Job): TemplateResult {
  const { id, status, time, type, address } = job;
  const day = endDay(job);
  const invoiced = status === 'invoiced';
  const open = () => {
    closeScreen(SCREEN);
    tlOpen(id);
  };
  return html`<div class="tl-past">
    <div class="tl-in">
      <div class="tl-time">
        <b>${weekdayAndDate(day)}</b>
        <span>${fmtTime(time)}</span>
      </div>
      <div class="tl-text">
        <button type="button" class="cover tl-name" @click=${open}>
          ${customerOf(job) || '-'}
        </button>
        ${type ? html`<span class="tl-what">${type}</span>` : nothing}
        <span class="tl-where">${streetOf(address)}</span>
        <span class="tl-state">
          <i class="dot ${statusDot(status)}"></i>
          <span class="badge ${invoiced ? 'blue' : 'gold'}">${invoiced ? 'invoiced' : 'done'}</span>
        </span>
      </div>
    </div>
  </div>`;
}
