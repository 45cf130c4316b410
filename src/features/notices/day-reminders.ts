/** The reminders that belong to a day rather than to a record: each day has its own. */
import { addDays, fmtTime } from '#core/days';
import { hasGoneOut } from '#core/document-figures';
import { dollars } from '#core/money';
import { counted, streetOf } from '#core/text';
import type { Doc, Job } from '#core/types';
import { jobsOn } from '#data/day-work';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { attentionText, wrapupStats } from '#features/schedule/day-figures';
import { byTime, visitQuotesOnDate } from '#features/schedule/timeline-days';
import { vehiclesOut } from '#features/travel/day-drives';
import { isBooked, kmLogged, lacksKm, tripsOfDay } from '#features/travel/trips';
import { isAhead, momentOf, type Reminder } from './reminder-parts';

const LOOKAHEAD_TIME = '17:30';
const EVENING_TIME = '18:00';

/** Only where the day's drives are being logged, and the last of them ended elsewhere. */
export function tripHome(today: string): Reminder[] {
  if (!kmLogged() || !vehiclesOut(today).length) return [];
  return [
    {
      key: `kmhome${today}`,
      at: momentOf(today, EVENING_TIME),
      title: 'Log your trip home',
      body: 'Don’t forget to log today’s drive home for your ATO logbook.',
      extra: { kind: 'kmhome' },
    },
  ];
}

interface DayItem {
  time: string;
  what: string;
  where: string;
}

/** Tomorrow's first job. A day off stays silent. */
export function lookahead(today: string): Reminder[] {
  const tomorrow = addDays(today, 1);
  const items = [
    ...jobsOn(tomorrow, today)
      .filter((job) => isAhead(job, today))
      .map(jobItem),
    ...visitQuotesOnDate(tomorrow).map(visitItem),
  ];
  const [first] = items.toSorted((one, other) => byTime(one.time, other.time));
  if (!first) return [];
  const when = first.time && `${fmtTime(first.time)} — `;
  const where = first.where && `, ${first.where}`;
  const others = items.length > 1 ? ` (+${items.length - 1} more)` : '';
  return [
    {
      key: `lookahead${tomorrow}`,
      at: momentOf(today, LOOKAHEAD_TIME),
      title: 'Tomorrow’s first job',
      body: `First job tomorrow: ${when}${first.what}${where}${others}`,
      extra: { kind: 'lookahead' },
    },
  ];
}

function jobItem(job: Job): DayItem {
  const { time = '', type, address } = job;
  return { time, what: type || customerOf(job) || 'Job', where: streetOf(address) };
}

function visitItem(doc: Doc): DayItem {
  const { visitTime = '', siteAddress } = doc;
  const what = `Site visit — ${customerOf(doc) || 'quote'}`;
  return { time: visitTime, what, where: streetOf(siteAddress) };
}

/** The day in one line; nothing after a day on which nothing happened. */
export function wrapUp(today: string): Reminder[] {
  const { jobsDone, invoiced, km, quotesAttn } = wrapupStats(today);
  const doneToday = lists.jobs.filter(
    ({ status, date, dateTo }) => status === 'done' && (date === today || dateTo === today),
  );
  // One whose customer has an invoice may wait for a word about the rest.
  const notInvoiced = doneToday.filter((job) => !accountOf(job).invoices.some(hasGoneOut)).length;
  const trips = tripsOfDay(today);
  const withoutKm = trips.filter(lacksKm).length;
  const notLogged = trips.filter((trip) => isBooked(trip) && !trip.cardLogged).length;
  const happened = [
    notInvoiced && `${counted(notInvoiced, 'finished job')} not invoiced yet`,
    jobsDone && `${counted(jobsDone, 'job')} done`,
    invoiced && `${dollars(invoiced)} invoiced`,
    km && `${km}km logged`,
    withoutKm && `${counted(withoutKm, 'trip')} saved with no km — needs attention`,
    notLogged && `${counted(notLogged, 'planned trip')} never logged`,
  ].filter(Boolean);
  if (!happened.length) return [];
  const waiting = quotesAttn && attentionText(quotesAttn);
  return [
    {
      key: `dailysummary${today}`,
      at: momentOf(today, EVENING_TIME),
      title: 'Today’s wrap-up',
      body: [...happened, waiting].filter(Boolean).join('  ·  '),
      extra: { kind: 'dailysummary' },
    },
  ];
}
