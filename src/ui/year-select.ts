/** The select that chooses the financial year of a screen. */
import { fyLabel, getFY } from '#core/financial-years';
import { todayStr } from '#core/days';
import { control, html, paint, repeat } from './paint';

/**
 * Offers these years and answers the one that is chosen: the choice stays while it's offered. Until
 * somebody chooses another it's the current year, also when a new one begins in an open window: what
 * is logged on 1 July would otherwise seem lost.
 */
export function chosenYear(selectId: string, years: readonly number[]): number {
  const select = control(selectId);
  const current = getFY(todayStr());
  const isChosen = select.value && select.value !== select.dataset.current;
  const wanted = isChosen ? Number(select.value) : current;
  const chosen = years.includes(wanted) ? wanted : (years[0] ?? current);
  select.dataset.current = String(current);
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
