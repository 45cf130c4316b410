/** The cards of the Income tab. */
import { _localDay, addDays, MO } from '#core/days';
import type { Period, Quarter } from '#core/financial-years';
import { fyPeriod } from '#core/financial-years';
import { _inPeriod, dollars, inDollars } from '#core/money';
import { counted } from '#core/text';
import { weekKey, weekLbl } from '#core/weeks';
import { acctMethod, invoicedInPeriod, receivedInPeriod } from '#data/accounting';
import { lists } from '#data/lists';
import { type Bar, barRows } from '#ui/figures';
import { ICO } from '#ui/icons';
import { html, type TemplateResult } from '#ui/paint';
import { quarterFigures, type TaxFigures, taxFigures } from './year-figures';

/** Whatever year is chosen, this card is about the week that holds today. */
export function weekCard(today: string): TemplateResult {
  // Both ends are day strings, and the same start and end serve all three rows, so money and jobs
  // cover the same seven days.
  const { start, end } = weekOf(weekKey(today));
  return html`<div class="section-head">
      <h2>${ICO.spark} This Week</h2>
      <span class="soft">${weekLbl(start)}</span>
    </div>
    <dl class="totals">
      ${row('Earned (paid)', dollars(receivedInPeriod(start, end)), 'green')}
      ${row('Invoiced', dollars(invoicedInPeriod(start, end)))}
      ${row('Jobs booked', String(jobDays(start).filter((day) => day <= end).length))}
    </dl>`;
}

/**
 * The year's figures come first, then one block for each quarter. Both go through taxFigures,
 * which has already rounded to whole cents, so sales - gst here gives exactly what a reader gets
 * by subtracting the rows shown.
 */
export function taxCard(fy: number, today: string): TemplateResult {
  const { sales, gst } = taxFigures(fyPeriod(fy));
  return html`<div class="section-head"><h2>${ICO.receipt} GST / BAS</h2></div>
    <dl class="totals">
      ${row('Gross Income (FY)', dollars(sales))}
      ${row('Income ex-GST', dollars(sales - gst), 'green')}
      ${row('GST Collected (1A)', dollars(gst), 'gold')}
    </dl>
    <h3 class="bas-title">Quarterly BAS</h3>
    <p class="soft">
      ${
        acctMethod() === 'accruals'
          ? 'Based on invoice issue date · Accruals basis'
          : 'Based on payments received · Cash basis'
      }
    </p>
    ${quarterFigures(fy).map((quarter) => quarterBlock(quarter, today))}`;
}

function quarterBlock(quarter: Quarter & TaxFigures, today: string): TemplateResult {
  const { label, months, end, sales, gst, credits, net } = quarter;
  const isCurrent = _inPeriod(today, quarter.start, end);
  // Days are compared as year-month-day text, which sorts like the calendar. A quarter that isn't
  // current is over once today lies after its last day; otherwise it is still to come.
  const state = isCurrent ? 'CURRENT' : today > end ? 'DONE' : 'UPCOMING';
  return html`<section class="quarter ${isCurrent ? 'current' : ''}">
    <h4>
      ${label} · ${months.join(' – ')}
      <span class="badge ${isCurrent ? 'gold' : ''}">${state}</span>
    </h4>
    <dl class="totals">
      ${row('Total Sales (G1)', dollars(sales))} ${row('GST Collected (1A)', dollars(gst), 'gold')}
      ${row('GST Credits (1B)', dollars(credits), 'green')}
      ${row('Net GST Payable', dollars(net), `net ${net > 0 ? 'red' : 'green'}`)}
    </dl>
  </section>`;
}

/** The money that came in month by month, whatever the accounting method. */
export function monthBars(fy: number, today: string): TemplateResult {
  // Place 0 is July of the year's first calendar year and place 6 is January of the next. For fy
  // 2025, place 8 gives year 2026, month 2 and so the key 2026-03; month counts from zero to fit
  // MO, hence the + 1 in the key.
  const months = Array.from({ length: 12 }, (_, place): Bar => {
    const year = place < 6 ? fy : fy + 1;
    const month = (place + 6) % 12;
    const key = `${year}-${String(month + 1).padStart(2, '0')}`;
    // Day 31 closes shorter months too. It is a bound in text order and not always a real date:
    // 2026-06-30 still sorts before 2026-06-31, and 2026-07-01 after it.
    const amount = receivedInPeriod(`${key}-01`, `${key}-31`);
    const hue = today.startsWith(key) ? 'gold' : 'green';
    return { label: `${MO[month]} ${year}`, amount, value: inDollars(amount), hue };
  });
  return barRows(months);
}

/** The weeks up to this one, the latest first, whatever year is chosen. */
export function weekBars(count: number, today: string): TemplateResult {
  const thisMonday = weekKey(today);
  // The jobs are read once for all bars. With a count of 4 this starts 28 days before this Monday,
  // while the oldest bar starts 21 days before it; the surplus week falls out when each bar
  // filters by its own days.
  const days = jobDays(addDays(thisMonday, -7 * count));
  // Here ago counts weeks backwards, so 0 is the current week. Being falsy, it alone gets the
  // '(this week)' label and the gold hue.
  const weeks = Array.from({ length: count }, (_, ago): Bar => {
    const week = weekOf(addDays(thisMonday, -7 * ago));
    const jobs = days.filter((day) => _inPeriod(day, week.start, week.end)).length;
    const amount = receivedInPeriod(week.start, week.end);
    return {
      label: `${weekLbl(week.start)}${ago ? '' : ' (this week)'} - ${counted(jobs, 'job')}`,
      amount,
      value: inDollars(amount),
      hue: ago ? 'blue' : 'gold',
    };
  });
  return barRows(weeks);
}

function weekOf(monday: string): Period {
  // The end is the Sunday itself, six days on and not seven, because users of a Period count its
  // last day in.
  return { start: monday, end: addDays(monday, 6) };
}

/** The days from there on, one for each job. */
function jobDays(start: string): string[] {
  // Two jobs on one day stay two entries, which is why callers can count jobs by counting days.
  // There is no upper limit here, so later jobs are included and callers must cut off the end
  // themselves.
  return lists.jobs.map(({ date }) => _localDay(date)).filter((day) => day >= start);
}

/**
 * The hue goes into the class attribute as it is, so it may hold several classes, as 'net red'
 * does for the net GST.
 */
function row(label: string, amount: string, hue = ''): TemplateResult {
  return html`<div>
    <dt>${label}</dt>
    <dd class=${hue}>${amount}</dd>
  </div>`;
}
