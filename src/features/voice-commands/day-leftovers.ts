/*
 * Gathers what a day still waits for, from its jobs, visits, trips and vehicle readings, into one
 * Leftovers object. Jobs are sorted by their account for the billing lists, while jobs and visits
 * with an address feed the lists about kilometres. Nothing is written here. The odometer and timer
 * are asked about for today alone, so an earlier day can't bring them up.
 */
import { todayStr } from '#core/days';
import { needsInvoice, unsentInvoice } from '#core/job-account';
import { isFinished } from '#core/job-statuses';
import type { Job, TimeEntry, Trip } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { maySave } from '#data/roles';
import { isOpenEnded } from '#features/schedule/job-look';
import { runningTimer, timerEnabled } from '#features/timer/job-timer';
import { isHomeKmLogged } from '#features/travel/day-drives';
import { odoReading } from '#features/travel/odometer-readings';
import {
  countedKm,
  driveDayOf,
  isBooked,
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
  /** There may be more to bill than their invoices do. */
  partInvoiced: Job[];
  /** An invoice of theirs never went out. */
  notSent: Job[];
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
  // The three billing lists are all cut from this one. A job without invoices goes to notInvoiced;
  // one with an unsent invoice is kept out of partInvoiced, so it isn't named there as well.
  const toBill = jobs.filter((job) => needsInvoice(job, accountOf(job)));
  const isUnsent = (job: Job) => unsentInvoice(accountOf(job)) !== undefined;
  const isBegun = (job: Job) => accountOf(job).invoices.length > 0;
  const visits = visitsForDay(day);
  // Only whoever may log a trip can be reminded that it's still to do.
  const trips = maySave('kms') ? tripsOnDate(day) : [];
  // Without an address, or with kilometres not being logged, a stop counts as not driven to and
  // raises no reminder.
  const drivenTo = (stop: Job | VisitStop) => kmLogged() && Boolean(stop.address);
  // What was done early was driven to on another day.
  const stops = [...jobs.filter((job) => driveDayOf(job, day) === day), ...visits];
  // Decides whether a reading is worth asking for. Besides the trips and stops above, a trip that
  // isn't booked counts once its card is logged or it has more than 0 km.
  const hasDriven =
    trips.length > 0 ||
    stops.some(drivenTo) ||
    tripsOfDay(day).some((trip) => !isBooked(trip) && (trip.cardLogged || countedKm(trip) > 0));
  return {
    notDone: jobs.filter((job) => !isFinished(job) && !isOpenEnded(job)),
    notInvoiced: toBill.filter((job) => !isBegun(job)),
    partInvoiced: toBill.filter((job) => isBegun(job) && !isUnsent(job)),
    notSent: toBill.filter(isUnsent),
    visitsToPrice: visits,
    trips,
    jobsWithoutKm: jobs.filter((job) => drivenTo(job) && !isJobKmTicked(job, day)),
    visitsWithoutKm: visits.filter((visit) => drivenTo(visit) && !isVisitKmTicked(visit.id, day)),
    tripHome: stops.some(drivenTo) && !isHomeKmLogged(day),
    odometer: isToday && kmLogged() && hasDriven && !odoReading(_activeVehicleId(), day),
    timer: isToday && timerEnabled() ? runningTimer() : undefined,
  };
}
