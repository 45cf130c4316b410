/** What this device reminds of, worked out whole from the records as they stand. */
import { addDays, DAY_MS, fmtTime, isScheduledVisit, localDayStr } from '#core/days';
import { dueDay } from '#core/document-figures';
import { dotted, streetOf } from '#core/text';
import type { NotifyPreferences } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { maySee } from '#data/roles';
import { quotesNeedingAttention, unpaidInvoices } from '#features/schedule/work-lists';
import type { ScheduledReminder } from '#platform/local-notifications';
import {
  LEAD_MINUTES,
  nHash,
  NOTIF_CH_ALERTS,
  NOTIF_CH_NUDGES,
  notifCfg,
  phoneLook,
} from '#services/reminder-service';
import { lookahead, tripHome, wrapUp } from './day-reminders';
import { isAhead, momentOf, type Reminder } from './reminder-parts';

/**
 * `jobLeadMin` is left out because it holds a number of minutes; the other keys are compared with
 * `false` in `buildReminders`.
 */
type Switch = Exclude<keyof NotifyPreferences, 'jobLeadMin'>;

const MINUTE_MS = 60_000;
const FOLLOW_UP_DAYS = 3;

/** Each source with the switch that turns it off: a To-Do asks for its reminder by having a time. */
const SOURCES: readonly [Switch, (today: string, lead: number) => Reminder[]][] = [
  ['jobReminder', jobs],
  ['jobReminder', visits],
  ['kmHome', tripHome],
  ['quoteFollowup', quoteFollowUps],
  ['invoiceOverdue', overdueInvoices],
  ['on', todos],
  ['lookahead', lookahead],
  ['dailySummary', wrapUp],
];

/** All reminders that are still to come. */
export function buildReminders(now = new Date()): ScheduledReminder[] {
  const preferences = notifCfg();
  // The main switch comes first, so the To-Do source, which is listed under `on`, has passed its
  // own test once this line is behind.
  if (!preferences.on) return [];
  const today = localDayStr(now);
  // A lead of 30 gives 30 × 60,000 = 1,800,000 ms. Zero counts as not set and takes
  // `LEAD_MINUTES`, as a missing value does.
  const lead = (preferences.jobLeadMin || LEAD_MINUTES) * MINUTE_MS;
  // Only an explicit `false` turns a source off; a preference that was never stored counts as on.
  // The sources may return moments that have passed, as the filter on `at` drops them here, along
  // with invalid dates, whose comparison fails.
  return SOURCES.filter(([name]) => preferences[name] !== false)
    .flatMap(([, remindersOf]) => remindersOf(today, lead))
    .filter(({ at }) => at > now)
    .map(asScheduled);
}

function asScheduled({ key, at, title, body, extra }: Reminder): ScheduledReminder {
  const isAlert = ['job', 'visit', 'todo'].includes(extra.kind);
  return {
    id: nHash(key),
    title,
    body,
    schedule: { at, allowWhileIdle: true },
    extra: { ...extra },
    ...phoneLook(isAlert ? NOTIF_CH_ALERTS : NOTIF_CH_NUDGES),
  };
}

/**
 * A job at 09:00 with a lead of 30 minutes is announced at 08:30. Worked out at 08:45, that moment
 * is behind and `buildReminders` drops it, although the job is still ahead.
 */
function jobs(today: string, lead: number): Reminder[] {
  return lists.jobs
    .filter((job) => isAhead(job, today))
    .map((job) => {
      const { id, date, time, address } = job;
      return {
        key: `job${id}`,
        at: new Date(momentOf(date, time).getTime() - lead),
        title: 'Upcoming job',
        body: dotted(fmtTime(time), customerOf(job) || 'Job', streetOf(address)),
        extra: { kind: 'job', id },
      };
    });
}

/**
 * `_today` only holds the first place, so that `lead` arrives as the second argument from the
 * shared call.
 */
function visits(_today: string, lead: number): Reminder[] {
  return lists.docs.filter(isScheduledVisit).map((doc) => {
    const { id, visitDate, visitTime, siteAddress } = doc;
    return {
      key: `visit${id}`,
      at: new Date(momentOf(visitDate, visitTime).getTime() - lead),
      title: 'Site visit',
      body: dotted(fmtTime(visitTime), customerOf(doc) || 'Quote visit', streetOf(siteAddress)),
      extra: { kind: 'visit', id },
    };
  });
}

/**
 * A quote with `sentAt` keeps its time of day: the follow-up counts from that very moment. Without
 * it only the day is known, so a quote dated 2 March is followed up on 5 March at 09:00.
 */
function quoteFollowUps(): Reminder[] {
  return quotesNeedingAttention().map((quote) => {
    const { id, number, sentAt, date } = quote;
    return {
      key: `qf${id}`,
      at: sentAt
        ? new Date(Date.parse(sentAt) + FOLLOW_UP_DAYS * DAY_MS)
        : momentOf(addDays(date ?? '', FOLLOW_UP_DAYS), '09:00'),
      title: 'Quote follow-up',
      body: `${number || 'Quote'} to ${customerOf(quote) || 'client'} — no response yet. Worth a follow-up?`,
      extra: { kind: 'doc', id },
    };
  });
}

/**
 * An invoice due on 10 March is announced on 11 March at 09:00. Once that has passed, its moment
 * lies in the past and it yields no further reminder.
 */
function overdueInvoices(): Reminder[] {
  return unpaidInvoices().map((invoice) => {
    const { id, number } = invoice;
    return {
      key: `inv${id}`,
      at: momentOf(addDays(dueDay(invoice), 1), '09:00'),
      title: 'Invoice overdue',
      body: `${number || 'Invoice'} for ${customerOf(invoice) || 'client'} is overdue and unpaid.`,
      extra: { kind: 'doc', id },
    };
  });
}

/**
 * No lead is taken off: a To-Do comes at its own time. Without the role's permission the list
 * isn't read at all.
 */
function todos(): Reminder[] {
  if (!maySee('todos')) return [];
  return lists.todos
    .filter(({ done }) => !done)
    .map(({ id, date, time, text = '', jobId = '' }) => ({
      key: `todo${id}`,
      at: momentOf(date, time),
      title: 'Reminder',
      body: text,
      extra: { kind: 'todo', id, jobId },
    }));
}
