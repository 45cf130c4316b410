/** The owner's to-dos on their own screen, behind the alarm clock of the top bar. */
import { fmtTime } from '#core/days';
import { dotted } from '#core/text';
import type { Todo } from '#core/types';
import { lists } from '#data/lists';
import { change, find } from '#data/records';
import { maySee, supervisorFeatureDenied } from '#data/roles';
import { paintCards } from '#ui/long-list';
import { element, html, live, nothing, paint, repeat, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { openScreen } from '#ui/screens';
import { openTodoForm, todoFormScreen } from './todo-form';
import { openTodoJob, todoLinkName } from './todo-link';
import {
  isOverdue,
  overdueTodoCount,
  todoDateLabel,
  type TodoFilter,
  todoGroups,
  type TodoGroups,
} from './todo-order';

const FILTERS: readonly [filter: TodoFilter, label: string][] = [
  ['all', 'All'],
  ['over', 'Overdue'],
  ['today', 'Today'],
  ['nodate', 'No date'],
  ['done', 'Done'],
];

const HEADINGS: readonly [group: Exclude<keyof TodoGroups, 'done'>, heading: string][] = [
  ['over', 'Overdue'],
  ['today', 'Today'],
  ['upcoming', 'Upcoming'],
  ['nodate', 'No date'],
];

let todoFilter: TodoFilter = 'all';

export function todoScreens(): TemplateResult {
  return html`${screen({
    id: 'm-todos',
    title: 'To-Do',
    body: html`
      <div class="chips" id="todo-filters"></div>
      <div id="todo-groups"></div>
      <div id="todo-done"></div>
    `,
    footer: html`<button type="button" class="btn gold" @click=${() => openTodoForm()}>
      + ADD TO-DO
    </button>`,
  })}
  ${todoFormScreen()}`;
}

/** The count of overdue to-dos on the top bar's button. */
export function renderTodoBadge(): void {
  const count = overdueTodoCount();
  const button = element('tb-todos');
  button.hidden = !maySee('todos');
  button.classList.toggle('overdue', count > 0);
  const badge = element('todo-badge');
  badge.hidden = count === 0;
  badge.textContent = String(count || '');
}

export function openTodos(): void {
  if (supervisorFeatureDenied('To-Dos')) return;
  renderTodos();
  openScreen('m-todos');
}

function setTodoFilter(filter: TodoFilter): void {
  todoFilter = filter;
  renderTodos();
}

/** For the next business. */
export function resetTodoFilter(): void {
  todoFilter = 'all';
}

export function renderTodos(): void {
  const groups = todoGroups();
  const open = lists.todos.filter(({ done }) => !done).length;
  const counts = { ...groups, all: { length: open } };
  paint(
    'todo-filters',
    html`${FILTERS.map(([filter, label]) => {
      const isActive = filter === todoFilter;
      return html`<button
        type="button"
        class="chip ${isActive ? 'active' : ''}"
        aria-pressed=${isActive}
        @click=${() => setTodoFilter(filter)}
      >
        ${label} ${counts[filter].length || nothing}
      </button>`;
    })}`,
  );
  paint('todo-groups', todoFilter === 'done' ? doneHead(groups.done) : openGroups(groups, open));
  // Years of finished ones are drawn as the user scrolls down to them.
  paintCards('todo-done', todoFilter === 'done' ? groups.done : [], todoRow);
}

function doneHead(done: readonly Todo[]): TemplateResult {
  return done.length
    ? html`<div class="section-head"><h2>Done</h2></div>`
    : emptyState('check', 'Nothing ticked off yet.');
}

function openGroups(groups: TodoGroups, open: number): TemplateResult {
  const shown = HEADINGS.filter(
    ([group]) => groups[group].length && (todoFilter === 'all' || todoFilter === group),
  );
  const withNote = todoFilter === 'nodate' || (todoFilter === 'all' && groups.nodate.length > 0);
  if (!shown.length && !withNote) {
    return emptyState('alarm', open ? 'Nothing in this filter.' : 'No to-dos yet.');
  }
  return html`${shown.map(
    ([group, heading]) =>
      html`<section>
        <div class="section-head">
          <h2 class=${group === 'over' ? 'todo-over' : ''}>${heading}</h2>
        </div>
        <div class="cards">${repeat(groups[group], ({ id }) => id, todoRow)}</div>
      </section>`,
  )}
  ${withNote ? noReminderNote() : nothing}`;
}

function noReminderNote(): TemplateResult {
  return html`<div class="notice todo-note">
    <b>No reminder set</b>
    <p>Items with no date never buzz. They live here until you tick them.</p>
  </div>`;
}

function todoRow(todo: Todo): TemplateResult {
  const { id, text, date, time, jobId, done } = todo;
  const link = todoLinkName(jobId);
  const when = dotted(todoDateLabel(date), date && fmtTime(time));
  const marks = html`
    ${when ? html`<span class="badge ${isOverdue(todo) ? 'orange' : ''}">${when}</span>` : nothing}
    ${date && !time && !done ? html`<span class="soft">no reminder</span>` : nothing}
    ${
      link
        ? html`<button type="button" class="link" @click=${() => openTodoJob(jobId!)}>
            ↗ ${link}
          </button>`
        : nothing
    }
  `;
  return html`<div class="card todo">
    ${todoTick(todo)}
    <div>
      ${when || link ? html`<p class="todo-marks">${marks}</p>` : nothing}
      <button
        type="button"
        class="cover todo-text ${done ? 'done' : ''}"
        @click=${() => openTodoForm(id)}
      >
        ${text}
      </button>
    </div>
  </div>`;
}

export function todoTick({ id, text, done }: Todo): TemplateResult {
  return html`<label class="todo-tick">
    <input
      type="checkbox"
      aria-label=${text ?? ''}
      .checked=${live(!!done)}
      @change=${() => toggleTodo(id)}
    />
  </label>`;
}

export function toggleTodo(id: string): void {
  const done = !find('todos', id)?.done;
  change('todos', id, { done, doneAt: done ? Date.now() : null });
}
