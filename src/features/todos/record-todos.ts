/** The to-dos of a job or a site visit, as a checklist on its screen. */
import type { Todo } from '#core/types';
import { lists } from '#data/lists';
import { maySee } from '#data/roles';
import { html, nothing, paint, type Paintable, repeat } from '#ui/paint';
import { iconButton } from '#ui/parts';
import { openTodoForm } from './todo-form';
import { todoTick } from './todo-list';

export function renderJobTodos(jobId: string): void {
  paint('jobd-todos', checklist(jobId, 'No to-dos for this job yet'));
}

export function renderVisitTodos(docId: string): void {
  paint('visitd-todos', checklist(docId, 'No to-dos for this visit yet'));
}

function checklist(recordId: string, noneYet: string): Paintable {
  if (!maySee('todos')) return nothing;
  const todos = lists.todos
    .filter(({ jobId }) => jobId === recordId)
    .sort(
      (one, other) => Number(!!one.done) - Number(!!other.done) || (one.ts ?? 0) - (other.ts ?? 0),
    );
  return html`<div class="section-head">
      <h2>To-Do</h2>
      ${iconButton('plus', 'Add to-do', () => openTodoForm(null, recordId))}
    </div>
    ${
      todos.length
        ? html`<ul class="checklist">
            ${repeat(todos, ({ id }) => id, checklistRow)}
          </ul>`
        : html`<p class="soft">${noneYet}</p>`
    }`;
}

function checklistRow(todo: Todo): Paintable {
  return html`<li>
    ${todoTick(todo)}
    <button
      type="button"
      class="todo-text ${todo.done ? 'done' : ''}"
      @click=${() => openTodoForm(todo.id)}
    >
      ${todo.text}
    </button>
  </li>`;
}
