import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PasswordGuesses } from './password-guesses';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('one caller has ten tries in ten minutes, and all together a hundred', () => {
  const guesses = new PasswordGuesses();
  const tries = (caller: string, count: number) =>
    Array.from({ length: count }, () => guesses.mayTry('ann', caller)).filter(Boolean).length;
  expect(tries('thief', 12)).toBe(10);
  expect(guesses.mayTry('bob', 'thief')).toBe(true);
  expect(tries('ann’s phone', 3)).toBe(3);
  guesses.pardon('ann', 'ann’s phone');
  expect(tries('ann’s phone', 12)).toBe(8);
  const others = Array.from({ length: 12 }, (_, at) => tries(`thief ${at}`, 10));
  expect(others.reduce((sum, count) => sum + count)).toBe(80);

  guesses.forget('ann');
  expect(tries('thief', 12)).toBe(10);
  vi.advanceTimersByTime(600_000);
  expect(tries('thief', 12)).toBe(10);
});

test('made-up accounts push out the oldest tries, and no more are kept', () => {
  const guesses = new PasswordGuesses();
  for (let at = 0; at < 10; at++) guesses.mayTry('ann', 'thief');
  expect(guesses.mayTry('ann', 'thief')).toBe(false);
  for (let at = 0; at < 10_000; at++) guesses.mayTry(`made up ${at}`, 'thief');
  expect(guesses.mayTry('ann', 'thief')).toBe(true);
});
