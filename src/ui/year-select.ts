/** The select that chooses the financial year of a screen. */
import { fyLabel, getFY } from '#core/financial-years';
import { todayStr } from '#core/days';
import { control, html, paint, repeat } from './paint';

/**
 * Offers these years and answers the one that is chosen: the choice stays while it's offered, and
 * the screen starts with the current year.
 */
export function chosenYear(selectId: string, years: readonly number[]): number {
  const select = control(selectId);
  const before = Number.parseInt(select.value, 10) || getFY(todayStr());
  const chosen = years.includes(before) ? before : years[0];
  paint(
    select,
    html`${repeat(
      years,
      (year) => year,
      (year) => html`<option value=${year}>${fyLabel(year)}</option>`,
    )}`,
  );
  select.value = String(chosen);
  return chosen;
}
