/** Jobs of days before today: the timeline doesn't draw them. */
import { addDays, fmtTime, todayStr } from '#core/days';
import { billedStatus } from '#core/job-account';
import { isClosed } from '#core/job-statuses';
import { streetOf } from '#core/text';
import type { Job } from '#core/types';
import { indexed } from '#data/indexed';
import { accountOf } from '#data/job-accounts';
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
import { doneJobsByDay } from './work-lists';

const SCREEN = 'm-pastjobs';

const openJobsByDay = indexed('jobs', (job) =>
  isClosed(job) || job.seriesHidden || isOpenEnded(job) ? undefined : endDay(job),
);

/** Completed jobs of the last two weeks, newest first. */
export function pastCompletedJobs(today: string): readonly Job[] {
  const days = Array.from({ length: TL_BACK }, (_, at) => addDays(today, -1 - at));
  return days.flatMap((day) => doneJobsByDay().get(day) ?? []);
}

/** Jobs of any earlier day that nobody has marked done, oldest first. */
export function unfinishedPastJobs(today: string): readonly Job[] {
  const days = [...openJobsByDay().keys()].filter((day) => day && day < today).sort();
  return days
    .flatMap((day) => openJobsByDay().get(day)!)
    .filter((job) => billedStatus(job, accountOf(job)) !== 'paid');
}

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
