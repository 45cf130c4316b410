import { editedRecord, freshId } from '#core/records';
import type { Todo } from '#core/types';
import { lists } from '#data/lists';
import { find, put, remove } from '#data/records';
import {
  clearTodoSlot,
  openTodoSlotPicker,
  resetTodoWhen,
  syncTodoWhenBtn,
} from '#features/slots/todo-when';
import { flashField } from '#ui/flash-field';
import { fillTexts, readTexts } from '#ui/form-texts';
import { toast } from '#ui/message-bar';
import { element, focusField, html, paint, type TemplateResult } from '#ui/paint';
import { pickField, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { fillTodoJobDD, openTodoJobPicker, syncTodoJobBtn } from './todo-link';

/** The fields of a to-do and the controls that hold them. */
const FIELDS = { text: 't-text', date: 't-date', time: 't-time', jobId: 't-job' } as const;

/** The to-do that the form was opened on, and what its controls held then. */
let _todoEditId: string | null = null;
let openedWith: Partial<Record<keyof typeof FIELDS, string>> = {};

export function todoFormScreen(): TemplateResult {
  return screen({
    id: 'm-todo',
    title: 'New To-Do',
    actions: html`<button type="button" class="btn danger small" id="t-delete" @click=${delTodo}>
      Delete
    </button>`,
    body: html`
      <label class="field">
        <span class="label">What do you need to do?</span>
        <textarea id="t-text" placeholder="e.g. Pick up materials"></textarea>
      </label>
      ${pickField({ id: 't-when', label: 'When?', icon: 'cal', open: openTodoSlotPicker })}
      <div class="field-row">
        <label class="field">
          <span class="label">Date</span>
          <input id="t-date" type="date" @change=${syncTodoWhenBtn} />
        </label>
        <label class="field">
          <span class="label">Reminder time</span>
          <input id="t-time" type="time" @change=${syncTodoWhenBtn} />
        </label>
      </div>
      <button type="button" class="link todo-clear" @click=${clearTodoSlot}>clear</button>
      ${pickField({ id: 't-job', label: 'Link to job', icon: 'job', open: openTodoJobPicker })}
      <select id="t-job" hidden></select>
    `,
    footer: html`<button type="button" class="btn gold" @click=${saveTodo}>Save To-Do</button>`,
  });
}

/** Opens a to-do, or a new one: a job's checklist links it to that job. */
export function openTodoForm(todoId: string | null = null, presetLink = ''): void {
  const todo: Partial<Todo> = find('todos', todoId) ?? { jobId: presetLink };
  _todoEditId = todo.id ?? null;
  paint('m-todo-title', todo.id ? 'Edit To-Do' : 'New To-Do');
  element('t-delete').hidden = !todo.id;
  fillTodoJobDD(todo.jobId ?? '');
  fillTexts(FIELDS, todo);
  openedWith = readTexts(FIELDS);
  syncTodoJobBtn();
  resetTodoWhen();
  openScreen('m-todo');
  focusField(FIELDS.text);
}

function saveTodo(): void {
  const fields = readTexts(FIELDS);
  if (!fields.text) {
    toast('Type the to-do first');
    flashField(FIELDS.text);
    return;
  }
  const stored = find('todos', _todoEditId);
  if (_todoEditId && !stored) toast('This to-do has been deleted');
  else if (stored) put('todos', editedRecord(lists.todos, stored, openedWith, fields));
  else {
    put('todos', { id: freshId('td_'), ...fields, done: false, ts: Date.now() });
  }
  closeScreen('m-todo');
}

function delTodo(): void {
  if (_todoEditId) remove('todos', _todoEditId);
  closeScreen('m-todo');
}
