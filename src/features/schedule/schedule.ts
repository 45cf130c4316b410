import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { renderCrewExpBanner } from '#features/crew/crew-expense-banner';
import { renderCrewTodayBar } from '#features/crew/crew-today';
import { scheduleNotifSync } from '#features/notices/reminder-sync';
import { railRenderBanner } from '#features/rail/work-order-banner';
import { renderTodoBadge } from '#features/todos/todo-list';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { dateButton } from '#ui/parts';
import { renderFirstSteps } from './first-steps';
import { pastJobsScreen } from './past-jobs';
import { shortDay } from './timeline-days';
import { timelineList } from './timeline-list';
import { jumpToDate, scrollToToday } from './timeline-scroll';
import { renderNeedsInvoicing, renderQuotePending, workSections } from './work-cards';

const SCROLL_DELAY_MS = 60;

export const timeline = {
  /** The next drawing resets the scroll position, */
  _tlScrollPending: true,
  /** to today rather than to the top. */
  _tlUserJump: false,
};

/** The fixed part of the Schedule tab. */
export function scheduleTab(): TemplateResult {
  return html`
    <div class="section-head">
      <h1>Schedule</h1>
      ${dateButton({
        id: 'tl-chooser',
        name: 'Jump to a date',
        face: html`<span id="tl-date"></span>`,
        look: 'small',
        pick: jumpToDate,
      })}
    </div>
    <div id="rail-banner"></div>
    <div id="crew-exp-banner"></div>
    <div id="crew-today-bar"></div>
    <div id="first-steps"></div>
    ${workSections()}
    <div id="tl-list"></div>
  `;
}

export function scheduleScreens(): TemplateResult {
  return pastJobsScreen();
}

/** The tab opens at its top, or at today when somebody asked for that. */
export function openWeek(): void {
  element('tl-list').classList.remove('tl-whole');
  timeline._tlScrollPending = true;
  renderWeek();
}

/** Paints the whole tab from the record lists. */
export function renderWeek(): void {
  const today = todayStr();
  paint('tl-date', `${shortDay(today)} ▾`);
  guarded('crew bar', renderCrewTodayBar);
  guarded('crew expenses', renderCrewExpBanner);
  guarded('first steps', renderFirstSteps);
  paint('tl-list', timelineList(today));
  renderNeedsInvoicing();
  guarded('quotes to send', renderQuotePending);
  scheduleNotifSync();
  guarded('work orders', railRenderBanner);
  guarded('to-do badge', renderTodoBadge);
  placeView();
}

/** Other repaints leave the view where the user has it. */
function placeView(): void {
  if (!timeline._tlScrollPending) return;
  timeline._tlScrollPending = false;
  if (timeline._tlUserJump) setTimeout(scrollToToday, SCROLL_DELAY_MS);
  else window.scrollTo(0, 0);
  timeline._tlUserJump = false;
}
