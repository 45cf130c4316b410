import { addDays, MO } from './days';

/** A week runs from Monday to Sunday and is known by its Monday. */

export function weekKey(day: string): string {
  const weekday = new Date(`${day}T00:00:00`).getDay();
  return addDays(day, -((weekday + 6) % 7));
}

/** '2025-09-29' as '29 Sep - 5 Oct' */
export function weekLbl(monday: string): string {
  return [monday, addDays(monday, 6)]
    .map((day) => `${Number(day.slice(8))} ${MO[Number(day.slice(5, 7)) - 1]}`)
    .join(' - ');
}
