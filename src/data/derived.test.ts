import { expect, test, vi } from 'vitest';
import { derived } from './derived';
import { hold, lists } from './lists';
import { change } from './records';

test('what follows from lists is found again only when one of them or the question has changed', () => {
  hold('todos', [{ id: 'a', done: true }, { id: 'b' }]);
  const look = vi.fn((done: boolean) => lists.todos.filter((todo) => !!todo.done === done).length);
  const count = derived(['todos'], look);
  expect([count(true), count(true), count(false), count(false)]).toEqual([1, 1, 1, 1]);
  expect(look).toHaveBeenCalledTimes(2);
  hold('custs', []);
  change('todos', 'a', { done: false });
  expect([count(false), count(false)]).toEqual([2, 2]);
  expect(look).toHaveBeenCalledTimes(3);
});
