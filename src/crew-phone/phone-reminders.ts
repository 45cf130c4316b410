/** What a crew phone rings for: the next job, and news that came while nobody looked. */
import { fmtTime } from '#core/days';
import { isToDo } from '#core/job-statuses';
import { personalNotifyCfg } from '#data/personal-settings';
import { momentOf } from '#features/notices/reminder-parts';
import { syncNotifications } from '#features/notices/reminder-sync';
import type { ScheduledReminder } from '#platform/local-notifications';
import {
  ensureNotifPerms,
  LEAD_MINUTES,
  LN,
  nHash,
  NOTIF_CH_ALERTS,
  phoneLook,
  replaceReminders,
} from '#services/reminder-service';
import { _empJobLabel } from './phone-days';
import { empJobs, type PhoneJob } from './phone-store';

const SETTLED_MS = 500;
const NUDGE_MS = 800;

export interface Nudge {
  title: string;
  body: string;
  /** A newer one with the same tag takes its place. */
  tag: string;
}

let rebuildTimer: ReturnType<typeof setTimeout> | undefined;

/** Rebuilds the reminders once a burst of changes is over. */
export function empScheduleNotifSync(): void {
  clearTimeout(rebuildTimer);
  rebuildTimer = setTimeout(() => void syncNotifications(), SETTLED_MS);
}

/** Replaces the whole set, so that a job that was moved never rings at its old time. */
export function empSyncNotifications(): Promise<void> {
  return replaceReminders(dueReminders);
}

function dueReminders(): ScheduledReminder[] {
  const { on, jobReminder, jobLeadMin } = personalNotifyCfg();
  if (!on || !jobReminder) return [];
  const lead = (Math.trunc(Number(jobLeadMin)) || LEAD_MINUTES) * 60_000;
  return empJobs().flatMap((job) => {
    const at = new Date(momentOf(job.date, job.time).getTime() - lead);
    return isAhead(job) && at.getTime() > Date.now() ? reminderOf(job, at) : [];
  });
}

function isAhead(job: PhoneJob): boolean {
  return !!job.date && !!job.time && job.empState !== 'done' && isToDo(job);
}

function reminderOf(job: PhoneJob, at: Date): ScheduledReminder {
  return {
    id: nHash(`empjob${job.id}`),
    title: 'Upcoming job',
    body: `${fmtTime(job.time)} · ${_empJobLabel(job)}`,
    schedule: { at, allowWhileIdle: true },
    extra: { kind: 'empjob', id: job.id },
    ...phoneLook(NOTIF_CH_ALERTS),
  };
}

/** Knocks at the door of somebody who doesn't look at the app; what it's about is in there. */
export async function empNotify(nudges: readonly Nudge[]): Promise<void> {
  const service = LN();
  if (!nudges.length || !service || document.visibilityState === 'visible') return;
  if (!(await ensureNotifPerms())) return;
  // It takes away everything that waits to ring: the knocks must come after it.
  clearTimeout(rebuildTimer);
  await syncNotifications();
  const schedule = { at: new Date(Date.now() + NUDGE_MS), allowWhileIdle: true } as const;
  const knocks = nudges.map(({ title, body, tag }) => ({
    id: nHash(tag),
    title,
    body,
    schedule,
    extra: {},
    ...phoneLook(NOTIF_CH_ALERTS),
  }));
  await service.schedule(knocks).catch(() => {});
}
