import { todayStr } from '#core/days';
import { isFinished } from '#core/job-statuses';
import type { Job, TimeEntry, Trip } from '#core/types';
import { buildInvoiceFromJob, invoiceOfJob } from '#features/documents/invoice-from-job';
import { isOpenEnded } from '#features/schedule/job-look';
import { runningTimer, timerEnabled } from '#features/timer/job-timer';
import { odoReading } from '#features/travel/odometer-readings';
import {
  countedKm,
  isBooked,
  isHomeKmLogged,
  isJobKmTicked,
  isVisitKmTicked,
  kmLogged,
  tripsOfDay,
  tripsOnDate,
} from '#features/travel/trips';
import { _activeVehicleId } from '#features/travel/vehicles';
import { _voiceJobsForDay, visitsForDay } from './voice-day-items';
import type { VisitStop } from './voice-stops';

/** What a day still waits for. */
export interface Leftovers {
  notDone: Job[];
  notInvoiced: Job[];
  visitsToPrice: VisitStop[];
  trips: Trip[];
  jobsWithoutKm: Job[];
  visitsWithoutKm: VisitStop[];
  tripHome: boolean;
  odometer: boolean;
  timer: TimeEntry | undefined;
}

export function leftoversOf(day: string): Leftovers {
  const isToday = day === todayStr();
  const jobs = _voiceJobsForDay(day);
  const visits = visitsForDay(day);
  const trips = tripsOnDate(day);
  const drivenTo = (stop: Job | VisitStop) => kmLogged() && Boolean(stop.address);
  const hasDriven =
    trips.length > 0 ||
    jobs.some(drivenTo) ||
    tripsOfDay(day).some((trip) => !isBooked(trip) && (trip.cardLogged || countedKm(trip) > 0));
  return {
    notDone: jobs.filter((job) => !isFinished(job) && !isOpenEnded(job)),
    notInvoiced: jobs.filter(
      (job) => job.status === 'done' && !invoiceOfJob(job.id) && buildInvoiceFromJob(job),
    ),
    visitsToPrice: visits,
    trips,
    jobsWithoutKm: jobs.filter((job) => drivenTo(job) && !isJobKmTicked(job.id, day)),
    visitsWithoutKm: visits.filter((visit) => drivenTo(visit) && !isVisitKmTicked(visit.id, day)),
    tripHome: [...jobs, ...visits].some(drivenTo) && !isHomeKmLogged(day),
    odometer: isToday && kmLogged() && hasDriven && !odoReading(_activeVehicleId(), day),
    timer: isToday && timerEnabled() ? runningTimer() : undefined,
  };
}
