import { addDays, MO, weekdayOf } from './days';

/** A week runs from Monday to Sunday and is known by its Monday. */

export function weekKey(day: string): string {
  return addDays(day, -((weekdayOf(day) + 6) % 7));
}

/** '2025-09-29' as '29 Sep - 5 Oct' */
export function weekLbl(monday: string): string {
  return [monday, addDays(monday, 6)]
    .map((day) => `${Number(day.slice(8))} ${MO[Number(day.slice(5, 7)) - 1]}`)
    .join(' - ');
}
