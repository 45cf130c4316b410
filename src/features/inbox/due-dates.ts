import { addDays, fmtDate, isDay, localDayStr, MO, todayStr } from '#core/days';

/** Dates as people write them into work orders: the day stands before the month. */
const MONTH = `(?:${MO.join('|')})[a-z]*\\.?`;
const WRITTEN_DATE = new RegExp(
  [
    String.raw`\b(?<y1>\d{4})[-/](?<m1>\d{1,2})[-/](?<d1>\d{1,2})\b`,
    String.raw`(?<![\d/-])(?<d2>\d{1,2})[-/.](?<m2>\d{1,2})[-/.](?<y2>\d{4}|\d{2})(?![\d/-])`,
    String.raw`\b(?<d3>\d{1,2})(?:st|nd|rd|th)?[\s-]+(?:of\s+)?(?<m3>${MONTH})(?:,?[\s-]+(?<y3>\d{4}))?(?!\w)`,
    // "3/4" may be a part of something, but neither after these words nor alone.
    String.raw`(?:(?<=(?:day|\bby|\bbefore),?\s)|^(?=\S+$))(?<d5>\d{1,2})/(?<m5>\d{1,2})(?![\d/])`,
    String.raw`\b(?<m4>${MONTH})\s+(?<d4>\d{1,2})(?:st|nd|rd|th)?(?:,?\s+(?<y4>\d{4}))?(?!\w)`,
  ].join('|'),
  'i',
);

/** The date as it stands in a text; '' without one. */
export function writtenDate(text: string): string {
  return (WRITTEN_DATE.exec(text)?.[0] ?? '').replace(/\.$/, '');
}

/** A due date as it was written: browsers take "12 January" for a day in 2001. */
export function shownDue(text: string): string {
  return isDay(text) ? fmtDate(text) : text;
}

/** The calendar day that a due date names; '' for one that names none, such as 'ASAP'. */
export function parseScanDate(text: string): string {
  const found = WRITTEN_DATE.exec(text)?.groups;
  if (!found) return '';
  const part = (name: string) =>
    [1, 2, 3, 4, 5].map((form) => found[`${name}${form}`]).find(Boolean) ?? '';
  const month = monthOf(part('m'));
  const year = part('y');
  if (year) return calendarDay(year.length === 2 ? `20${year}` : year, month, part('d'));
  return nearestDay(month, part('d'));
}

function monthOf(text: string): string {
  const place = MO.findIndex((name) => text.toLowerCase().startsWith(name.toLowerCase()));
  return place < 0 ? text : String(place + 1);
}

/** Without a year it's the one around today: an order from December is due in January. */
function nearestDay(month: string, day: string): string {
  const today = todayStr();
  const year = Number(today.slice(0, 4));
  const from = addDays(today, -183);
  return (
    [year - 1, year, year + 1]
      .map((each) => calendarDay(String(each), month, day))
      .find((each) => each >= from) ?? ''
  );
}

function calendarDay(year: string, month: string, day: string): string {
  const text = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  // The 31st of February would be a day in March.
  return localDayStr(new Date(`${text}T00:00:00`)) === text ? text : '';
}
