import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Todo } from '#core/types';
import { hold, lists } from '#data/lists';
import { toggleTodo } from './todo-list';
import { overdueTodoCount, todoDateLabel, todoGroups } from './todo-order';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-06-23T09:00') });
});

afterEach(() => {
  vi.useRealTimers();
});

function todo(id: string, fields: Partial<Todo> = {}): Todo {
  return { id, text: id, done: false, ts: 1, ...fields };
}

test('to-dos are grouped by when they are due, in the order in which they were made', () => {
  hold('todos', [
    todo('no day', { time: '08:00' }),
    todo('tomorrow', { date: '2026-06-24' }),
    todo('today, later made', { date: '2026-06-23', time: '07:00', ts: 3 }),
    todo('today', { date: '2026-06-23', time: '09:00', ts: 2 }),
    todo('late', { date: '2026-06-22' }),
    todo('ticked long ago', { done: true, date: '2026-06-01', doneAt: 5 }),
    todo('ticked last', { done: true, doneAt: 9 }),
  ]);
  const groups = Object.entries(todoGroups()).map(([group, todos]) => [
    group,
    (todos as Todo[]).map(({ id }) => id),
  ]);
  expect(Object.fromEntries(groups)).toEqual({
    over: ['late'],
    today: ['today', 'today, later made'],
    upcoming: ['tomorrow'],
    nodate: ['no day'],
    done: ['ticked last', 'ticked long ago'],
  });
  expect(overdueTodoCount()).toBe(1);
  expect(['2026-06-23', '2026-06-30', ''].map(todoDateLabel)).toEqual(['Today', 'Tue 30/6', '']);
});

test('ticking notes when, and unticking forgets it', () => {
  hold('todos', [todo('late', { date: '2026-06-22' })]);
  toggleTodo('late');
  expect(lists.todos).toMatchObject([{ done: true, doneAt: Date.now() }]);
  expect(overdueTodoCount()).toBe(0);
  toggleTodo('late');
  expect(lists.todos).toMatchObject([{ done: false, doneAt: null }]);
});
