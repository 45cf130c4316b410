/** Moving along the timeline. */
import { toast } from '#ui/message-bar';
import { calmMotion } from '#ui/motion';
import { element } from '#ui/paint';
import { renderWeek, timeline } from './schedule';
import { tlDates } from './timeline-days';

/** How far below the top of the window something comes to rest. */
const TOP_PX = 130;
const TOUR_TOP_PX = 92;

export function scrollToToday(): void {
  moveTo(document.getElementById('tl-today') ?? datedRows()[0]);
}

/** The tile "Jobs today". */
export function goToday(): void {
  timeline._tlScrollPending = true;
  timeline._tlUserJump = true;
  renderWeek();
}

/** Shows the first job or trip on or after a day, else the last one before it. */
export function jumpToDate(day: string): void {
  if (!day) return;
  if (!tlDates().includes(day)) toast('Showing nearest date in range');
  const rows = datedRows();
  const row = rows.find((candidate) => (candidate.dataset.day ?? '') >= day) ?? rows.at(-1);
  if (row) moveTo(row);
  else scrollToToday();
}

/** The guided tour shows the demo's ongoing job. */
export function focusOngoingCard(): void {
  const row = datedRows().find((candidate) => candidate.dataset.id === 'dj0');
  if (row) moveTo(row, TOUR_TOP_PX);
  else scrollToToday();
}

function datedRows(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('#tl-list .tlr[data-day]')];
}

function moveTo(target: HTMLElement | undefined, below = TOP_PX): void {
  if (!target) return;
  // The heights of days that were out of sight are only guessed so far.
  element('tl-list').classList.add('tl-whole');
  const top = target.getBoundingClientRect().top + window.scrollY - below;
  window.scrollTo({ top, behavior: calmMotion() ? 'auto' : 'smooth' });
}
