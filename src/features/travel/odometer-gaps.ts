/**
 * What a new reading ends: all days since the last one. The km that it shows beyond their trips are missing from
 * the logbook, and with them every private weekend.
 */
import { addDays, todayStr } from '#core/days';
import { fyPeriod, getFY } from '#core/financial-years';
import { counted } from '#core/text';
import { toast } from '#ui/message-bar';
import { drivenTrips } from './day-drives';
import { reconcileDayOdo, unexplainedKm, WORTH_ASKING_KM } from './odometer-days';
import {
  follows,
  type MorningReading,
  morningReadings,
  odometerAround,
  odoReading,
  setOdoReading,
} from './odometer-readings';
import { lacksKm } from './trips';

/** Km that no trip explains between a reading and the next one, which shows `end`; below 0, the trips have more. */
export interface Gap extends MorningReading {
  readonly end: number;
  readonly km: number;
}

/** The latest reading from before today; today's own may be what is put right. */
export function lastReading(vehicleId: string): MorningReading | undefined {
  const today = todayStr();
  return morningReadings(vehicleId).findLast(({ date }) => date < today);
}

/**
 * Somebody says that a reading is right which doesn't follow from the last one: then that was mistyped. Where it
 * doesn't follow from the one before either, it's another car by now, and all of them stay.
 */
export function forgetLastReading(vehicleId: string, km: number): void {
  const last = lastReading(vehicleId);
  const before = morningReadings(vehicleId).findLast(({ date }) => date < (last?.date ?? ''));
  if (!last || (before && !follows(before, { date: todayStr(), start: km }))) return;
  setOdoReading(vehicleId, last.date, null, null);
  reconcileDayOdo(last.date, vehicleId);
}

/**
 * Notes what the odometer shows this morning: it ends all days since it was last read. Answers the km that are
 * missing from the logbook, the earliest first.
 */
export function noteReading(vehicleId: string, km: number): Gap[] {
  const today = todayStr();
  setOdoReading(vehicleId, today, km, null);
  const gaps = openGaps(vehicleId);
  const yesterday = addDays(today, -1);
  reconcileDayOdo(yesterday, vehicleId);
  reconcileDayOdo(today, vehicleId);
  if (!odoReading(vehicleId, yesterday)?.start) sayHowYesterdayIsKnown(yesterday, vehicleId);
  return gaps;
}

/** Somebody has said whether the missing km were private: no reading asks about them again. */
export function settleGaps(vehicleId: string): Gap[] {
  const gaps = openGaps(vehicleId);
  for (const { date, start, end } of gaps) setOdoReading(vehicleId, date, start, end);
  return gaps;
}

/** What is missing from this tax year's logbook and was never answered for. */
function openGaps(vehicleId: string): Gap[] {
  const today = todayStr();
  // A trip of late June may get its distance only in July.
  const { start: firstDay } = fyPeriod(getFY(addDays(today, -31)));
  const readings = morningReadings(vehicleId).filter(({ date }) => date <= today);
  const days = readings.slice(0, -1).flatMap((reading, at) => {
    const next = readings[at + 1]!;
    const isOver = reading.end === next.start || next.date < firstDay;
    return isOver || !follows(reading, next) ? [] : endDays(vehicleId, reading, next.start);
  });
  // A reading that is mistyped, or given after the first drive, takes from one day what it gives to the other.
  const evensOut = ({ start, end, km }: Gap) =>
    days.some(
      (day) => (day.end === start || day.start === end) && Math.abs(day.km + km) < WORTH_ASKING_KM,
    );
  return days.filter((day) => day.km > 0 && !evensOut(day));
}

/** Ends the days from a reading to the next one, unless the odometer shows other km than their trips. */
function endDays(vehicleId: string, last: MorningReading, end: number): Gap[] {
  const { date, start } = last;
  reconcileDayOdo(date, vehicleId);
  const trips = drivenTrips(date, vehicleId);
  const reading = odometerAround(date, vehicleId)[date];
  // Somebody may know the distance that is still missing by the next reading.
  if (!reading?.end || trips.some(lacksKm)) return [];
  const km = Math.round(unexplainedKm(trips, reading));
  if (Math.abs(km) >= WORTH_ASKING_KM) return [{ ...last, end, km }];
  setOdoReading(vehicleId, date, start, end);
  return [];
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
