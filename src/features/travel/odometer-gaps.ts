/**
 * What a new reading ends: all days since the last one. The km that it shows beyond their trips are missing from
 * the logbook, and with them every private weekend.
 */
import { addDays, daysBetween, todayStr } from '#core/days';
import { counted } from '#core/text';
import { lists } from '#data/lists';
import { toast } from '#ui/message-bar';
import { drivenTrips } from './day-drives';
import { FARTHEST_KM, reconcileDayOdo, unexplainedKm, WORTH_ASKING_KM } from './odometer-days';
import {
  type MorningReading,
  morningReadings,
  odometerAround,
  odoReading,
  setOdoReading,
} from './odometer-readings';
import { drivenBetween, lacksKm } from './trips';
import { _kmVehId, DEFAULT_VEHICLE_ID } from './vehicles';

/** Km that the odometer shows and no trip explains, on the day of the reading that they follow. */
export interface Gap {
  readonly date: string;
  readonly km: number;
}

/** The latest reading from before today; today's own may be what is put right. */
export function lastReading(vehicleId: string): MorningReading | undefined {
  const today = todayStr();
  return morningReadings(vehicleId).findLast(({ date }) => date < today);
}

/** Whether a vehicle can have gone from one reading to the other: else one of them is mistyped. */
export function isPlausible(last: MorningReading, km: number, date = todayStr()): boolean {
  return km >= last.start && km - last.start < FARTHEST_KM * daysBetween(last.date, date);
}

/**
 * Somebody says that a reading is right which doesn't follow from the last one: then that was mistyped. Where it
 * doesn't follow from the one before either, it's another car by now, and all of them stay.
 */
export function forgetLastReading(vehicleId: string, km: number): void {
  const last = lastReading(vehicleId);
  const before = morningReadings(vehicleId).findLast(({ date }) => date < (last?.date ?? ''));
  if (!last || (before && !isPlausible(before, km))) return;
  const { start: mistyped } = last;
  for (const { vid, date = '', start, end, startFound } of lists.odo) {
    if ((vid || DEFAULT_VEHICLE_ID) !== vehicleId) continue;
    if (start !== mistyped && end !== mistyped) continue;
    const isStartGone = start === mistyped || startFound;
    setOdoReading(vehicleId, date, isStartGone ? null : start, end === mistyped ? null : end);
    reconcileDayOdo(date, vehicleId);
  }
}

/**
 * Notes what the odometer shows this morning: it ends all days since it was last read. Answers the km that are
 * missing from the logbook, the earliest first.
 */
export function noteReading(vehicleId: string, km: number): Gap[] {
  const today = todayStr();
  const corrected = odoReading(vehicleId, today)?.start;
  setOdoReading(vehicleId, today, km, null);
  const readings = morningReadings(vehicleId).filter(({ date }) => date <= today);
  const gaps = readings.slice(0, -1).flatMap((reading, at) => {
    const next = readings[at + 1]!;
    const isOpen = next.date === today && (!reading.end || reading.end === corrected);
    return isOpen || reading.isUnsettled ? endDays(vehicleId, reading, next) : [];
  });
  const yesterday = addDays(today, -1);
  reconcileDayOdo(yesterday, vehicleId);
  reconcileDayOdo(today, vehicleId);
  if (!odoReading(vehicleId, yesterday)?.start) sayHowYesterdayIsKnown(yesterday, vehicleId);
  return gaps;
}

/** Ends the days from one reading to the next, and answers what their trips leave unexplained. */
function endDays(vehicleId: string, reading: MorningReading, next: MorningReading): Gap[] {
  const { date, start } = reading;
  if (!isPlausible(reading, next.start, next.date)) return [];
  const lastDay = addDays(next.date, -1);
  const isUnmeasured = () =>
    drivenBetween({ start: date, end: lastDay }).some(
      (trip) => _kmVehId(trip) === vehicleId && lacksKm(trip),
    );
  // The odometer tells the one distance that a day lacks, but not how many of a weekend's km were that drive.
  const end = date === lastDay || !isUnmeasured() ? next.start : null;
  setOdoReading(vehicleId, date, start, end);
  reconcileDayOdo(date, vehicleId);
  const isUnsettled = isUnmeasured();
  setOdoReading(vehicleId, date, start, end, isUnsettled);
  const left = unexplainedKm(
    drivenTrips(date, vehicleId),
    odometerAround(date, vehicleId)[date] ?? {},
  );
  const km = Math.round(left);
  return isUnsettled || km < WORTH_ASKING_KM ? [] : [{ date, km }];
}

function sayHowYesterdayIsKnown(yesterday: string, vehicleId: string): void {
  const unmeasured = drivenTrips(yesterday, vehicleId).filter(lacksKm).length;
  if (unmeasured) {
    toast(
      `Yesterday has ${counted(unmeasured, 'trip')} with no km — add the distance and the odometer will sort itself out.`,
    );
  } else if (odometerAround(yesterday, vehicleId)[yesterday]) {
    toast('Yesterday odometer estimated from trip data');
  }
}
