import type { Trip } from '#core/types';
import type { TripForm } from './trip-record';

/** The trip form's state: what it was opened on, and in which of its two modes. */
export const tripDraft = {
  /** The trip that is open in the form; null for a new one. */
  editKmId: null as string | null,
  /** The form books a trip on the Schedule instead of logging one that has been driven. */
  _kmScheduled: false,
  /** The trip as it was when the form opened. */
  trip: null as Trip | null,
  /** The job that a new trip was driven to, so that it counts as the drive to it. */
  drive: null as Pick<Trip, 'jobId' | 'time' | 'toFull' | 'cardLogged'> | null,
  /** What the form held when it opened. */
  shown: null as TripForm | null,
  /** The same as fields of a planned trip: a save writes only what has been changed since. */
  planned: {} as Partial<Trip>,
};
