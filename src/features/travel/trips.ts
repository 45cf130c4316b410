import { notBuilt } from '#core/not-built';
import type { Job, Trip } from '#core/types';

export function openNewTrip(): void {
  notBuilt('openNewTrip');
}

export function logKmFromVisit(docId: string): void {
  notBuilt('logKmFromVisit');
  void docId;
}

export function isVisitKmTicked(docId: string, date: string): boolean {
  notBuilt('isVisitKmTicked');
  void [docId, date];
  return false;
}

/** Whether this business logs kilometres: where it doesn't, no screen offers to. */
export function kmLogged(): boolean {
  notBuilt('kmLogged');
  return false;
}

/** The booked trips of a day, by time. */
export function tripsOnDate(date: string): Trip[] {
  notBuilt('tripsOnDate');
  void date;
  return [];
}

/** Asked for every job of every repaint of the Schedule. */
export function isJobKmTicked(jobId: string, date: string): boolean {
  notBuilt('isJobKmTicked');
  void [jobId, date];
  return false;
}

export function isHomeKmLogged(date: string): boolean {
  notBuilt('isHomeKmLogged');
  void date;
  return false;
}

export function logKmFromCard(jobId: string, date?: string): void {
  notBuilt('logKmFromCard');
  void [jobId, date];
}

export function logKmHome(date: string): void {
  notBuilt('logKmHome');
  void date;
}

export function autoLogKmHomeIfDayFinished(date: string): boolean {
  notBuilt('autoLogKmHomeIfDayFinished');
  void date;
  return false;
}

/** Logs the drive to a job that was just done; answers null when no distance can be had. */
export function autoKmForJob(job: Job, done: (trip: Trip | null) => void, date?: string): void {
  notBuilt('autoKmForJob');
  void [job, date];
  done(null);
}

/** Opens the log-trip form filled in for a job. */
export function newKmForJob(job: Job, date?: string): void {
  notBuilt('newKmForJob');
  void [job, date];
}

export function editKm(tripId: string): void {
  notBuilt('editKm');
  void tripId;
}

export function editScheduledTrip(tripId: string): void {
  notBuilt('editScheduledTrip');
  void tripId;
}

export function swipeTripDone(tripId: string): void {
  notBuilt('swipeTripDone');
  void tripId;
}

export function autoLogKmForJob(job: Job, done: (trip: Trip | null) => void): void {
  notBuilt('autoLogKmForJob');
  void [job, done];
}
