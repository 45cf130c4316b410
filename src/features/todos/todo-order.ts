/** Which to-dos are due when, and in which order they're listed. */
import { todayStr } from '#core/days';
import { byText } from '#core/text';
import type { Todo } from '#core/types';
import { lists } from '#data/lists';
import { weekdayAndDate } from '#features/schedule/timeline-days';

export type TodoFilter = 'all' | 'over' | 'today' | 'nodate' | 'done';

export interface TodoGroups {
  over: Todo[];
  today: Todo[];
  upcoming: Todo[];
  nodate: Todo[];
  done: Todo[];
}

/** After every day. */
const UNDATED = '9999';

/** Dated ones first, by day; those of one day in the order in which they were made. */
function sortedOpenTodos(): Todo[] {
  return lists.todos
    .filter(({ done }) => !done)
    .sort(
      (one, other) =>
        byText(one.date || UNDATED, other.date || UNDATED) || (one.ts ?? 0) - (other.ts ?? 0),
    );
}

export function todoGroups(today = todayStr()): TodoGroups {
  const open = sortedOpenTodos();
  const latest = ({ doneAt, ts }: Todo) => doneAt ?? ts ?? 0;
  return {
    over: open.filter((todo) => isOverdue(todo, today)),
    today: open.filter(({ date }) => date === today),
    upcoming: open.filter(({ date }) => date && date > today),
    nodate: open.filter(({ date }) => !date),
    done: lists.todos.filter(({ done }) => done).sort((one, other) => latest(other) - latest(one)),
  };
}

export function isOverdue({ done, date }: Todo, today = todayStr()): boolean {
  return !done && !!date && date < today;
}

export function overdueTodoCount(): number {
  const today = todayStr();
  return lists.todos.filter((todo) => isOverdue(todo, today)).length;
}

/** 'Today', or 'Tue 23/6'; '' without a day. */
export function todoDateLabel(day: string | undefined): string {
  if (!day) return '';
  if (day === todayStr()) return 'Today';
  return weekdayAndDate(day);
}
