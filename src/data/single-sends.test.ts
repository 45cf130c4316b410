/*
 * Sends requests through `sendOnce` to a backend whose outcomes are scripted try by try, and
 * checks which id each try carried. `press` turns the ids into letters, so a test can read off
 * where an id was kept and where a new one began. Letters start anew before each test, but
 * unanswered ids stay in the storage module's memory.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sendOnce } from './single-sends';

vi.mock('#core/waits', () => ({ wait: async () => {} }));

type Outcome = 'lost' | 'half' | number;

/** The ids under which something was sent, as a, b, c in the order of their first use. */
let ids: string[];
let names: Map<string, string>;
let paper: string;

beforeEach(() => {
  vi.useFakeTimers();
  ids = [];
  names = new Map();
  paper = '';
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/** Sends something; each try ends as given, and all later ones like the last. */
async function press(says: string, ...outcomes: Outcome[]): Promise<string> {
  const send = async (id: string) => {
    if (!names.has(id)) names.set(id, 'abcdef'[names.size]!);
    ids.push(names.get(id)!);
    const outcome = outcomes.length > 1 ? outcomes.shift()! : outcomes[0]!;
    if (outcome === 'lost') throw new TypeError('Failed to fetch');
    // The status is 200, but reading the cut JSON throws, so `sendOnce` counts it as no answer.
    return outcome === 'half' ? new Response('{"se') : Response.json({}, { status: outcome });
  };
  const answer = await sendOnce([says], send, paper);
  return typeof answer === 'string' ? answer : String(answer.status);
}

test('an id holds until an answer has come, for the same thing', async () => {
  expect(await press('bill', 'lost', 'half', 200)).toBe('200');
  expect(ids.splice(0)).toEqual(['a', 'a', 'a']);

  expect(await press('bill', 'lost')).toBe('Cut off');
  expect(new Set(ids.splice(0))).toEqual(new Set('b'));
  await press('another bill', 200);
  // Even a 502 is an answer: it comes under 'b' and frees that id, hence 'd' for the next.
  await press('bill', 502);
  await press('bill', 200);
  expect(ids.splice(0)).toEqual(['c', 'b', 'd']);

  await press('bill', 'lost');
  vi.advanceTimersByTime(25 * 3_600_000);
  await press('bill', 200);
  expect([...new Set(ids)]).toEqual(['e', 'f']);
});

test('a refusal says nothing of an earlier try where nobody has looked for that', async () => {
  expect(await press('first', 503)).toBe('503');
  // After the lost try a 503 settles nothing, so it goes on until the pauses are used up.
  expect(await press('second', 'lost', 503)).toBe('Cut off');
  expect(await press('second', 401, 200)).toBe('200');
});

test('without any connection it surely hasn’t left, unless an earlier try may have', async () => {
  await press('tried', 'lost');
  vi.stubGlobal('navigator', { onLine: false });
  expect(await press('new', 'lost')).toBe('No connection');
  expect(await press('tried', 'lost')).toBe('Cut off');
});

test('whoever sends a paper does so under its own id, until nobody can tell what has become of it', async () => {
  paper = 'invoice';
  await press('bill', 200);
  await press('bill', 504);
  // The 504 put a fresh id in the place of the paper's, so both tries carry 'b'; the 200 clears
  // it, and the next send is back at 'a'.
  await press('bill', 'lost', 200);
  await press('bill', 200);
  expect(ids).toEqual(['a', 'a', 'b', 'b', 'a']);
});
