/** One movement, or one press, marks a job or a planned trip done. */
import { fmtShort, todayStr } from '#core/days';
import { kmDayOf } from '#core/drive-days';
import { guarded } from '#core/guard';
import { isClosed } from '#core/job-statuses';
import type { Job, SeriesFrequency, Trip } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { find } from '#data/records';
import { isEmployeeDevice } from '#data/roles';
import { empSetState } from '#crew-phone/phone-job-state';
import { checkAutoInvoice } from '#features/documents/auto-invoice';
import { askAgain } from '#features/documents/job-billing';
import { unclearWork } from '#features/documents/unclear-work';
import { editJob } from '#features/jobs/job-form';
import { isDeletedOn, nextSeriesDate } from '#features/jobs/job-series';
import { setJobStatus } from '#features/jobs/job-status';
import { railSyncStatuses } from '#features/rail/manager-reports';
import { realizeTrip } from '#features/travel/planned-trips';
import { editKm, newKmForJob } from '#features/travel/trip-form';
import { autoLogKmHomeIfDayFinished } from '#features/travel/trip-home';
import { autoKmForJob } from '#features/travel/trip-logging';
import { isJobKmTicked, kmLogged, lacksKm } from '#features/travel/trips';
import { toast, toastAction } from '#ui/message-bar';
import { renderWeek } from './schedule';

const INVOICE_DELAY_MS = 500;

/** How the message calls the next visit; other frequencies have no word. */
const FREQUENCY_WORDS: Partial<Record<SeriesFrequency, string>> = {
  monthly: 'monthly ',
  weekday: 'weekday ',
  7: 'weekly ',
  14: 'fortnightly ',
};

/** `offersInvoice` is false where a voice dialogue offers it itself. */
export function swipeDone(id: string, offersInvoice = true): void {
  if (isEmployeeDevice()) {
    guarded('crew job done', () => empSetState(id, 'done'));
    return;
  }
  const trip = find('kms', id);
  if (trip?.scheduled) {
    swipeTripDone(trip);
    return;
  }
  const job = find('jobs', id);
  if (!job || isClosed(job)) {
    renderWeek();
    if (job) toast(`Already ${job.status}`);
    return;
  }
  const done = setJobStatus(job, 'done');
  askAgain(job, done);
  guarded('status to the property manager', railSyncStatuses);
  if (offersInvoice) {
    setTimeout(() => guarded('invoice offer', () => checkAutoInvoice(done)), INVOICE_DELAY_MS);
  }
  tellDone(done);
}

function swipeTripDone({ id, status }: Trip): void {
  if (status !== 'done') {
    void realizeTrip(id);
    return;
  }
  // The row that was swiped away comes back.
  renderWeek();
  toast('Already done');
}

/** Says what became of a job, given as it was before its series went on, and offers the next step. */
function tellDone(job: Job): void {
  const next = nextVisit(job);
  const kmDay = kmDayOf(job) || todayStr();
  // A crew member's work is no drive of the owner's vehicle, but the day may wait for it.
  const isOwn = kmLogged() && !job.assignedTo;
  if (!isOwn) autoLogKmHomeIfDayFinished(kmDay);
  if (isOwn && job.address) {
    void logDrive(job, kmDay, next);
  } else if (!accountOf(job).pieces.length && !unclearWork(job).length) {
    const message = `Job done ✓${next || ' — nothing to invoice'}`;
    toastAction(message, 'Add price?', () => editJob(job.id));
  } else if (isOwn) {
    toastAction(`Job done ✓${next}`, 'Add KM?', () => newKmForJob(job, kmDay));
  } else {
    toast(`Job done ✓${next}`);
  }
}

async function logDrive(job: Job, day: string, next: string): Promise<void> {
  if (isJobKmTicked(job, day)) {
    toast(`Job done ✓ (KM already logged)${next}`);
    autoLogKmHomeIfDayFinished(day);
    return;
  }
  const trip = await autoKmForJob(job, day);
  if (!trip) {
    toastAction(`Job done ✓${next}`, 'Add KM?', () => newKmForJob(job, day));
    return;
  }
  const km = lacksKm(trip) ? '— km follow with the signal' : `${trip.km} km logged`;
  toastAction(`Job done ✓ ${km}${next}`, 'Edit KM', () => editKm(trip.id));
  autoLogKmHomeIfDayFinished(day);
}

function nextVisit({ date, seriesId, seriesFreq, seriesAdvanced }: Job): string {
  if (!date || !seriesId || !seriesFreq || seriesAdvanced) return '';
  const next = nextSeriesDate(date, seriesFreq, 1);
  if (isDeletedOn(seriesId, next)) return '';
  return ` — next ${FREQUENCY_WORDS[seriesFreq] ?? ''}visit ${fmtShort(next)}`;
}
