import { expect, test, vi } from 'vitest';
import { byMaking } from '#core/records';
import type { Doc } from '#core/types';
import { forgetLists } from './held-lists';
import { indexed } from './indexed';
import { hold, lists } from './lists';
import { setDemoMode } from './mode';
import { change, put, receive, remove, restore } from './records';

let seed = 11;
const random = (below: number) => (seed = (seed * 16_807) % 2_147_483_647) % below;

function doc(): Doc {
  return {
    id: `d${random(80)}`,
    type: 'quote',
    jobId: ['', 'j1', 'j2', 'j3'][random(4)]!,
    // What arrives may be a number.
    number: (random(2) ? String(random(9)) : random(9)) as string,
    photos: Array.from({ length: random(3) }, (_, at) => ({
      id: `p${at + random(2)}`,
      url: '',
      label: 'before',
    })),
  };
}

const docs = (count: number) => [
  ...new Map(Array.from({ length: count }, doc).map((one) => [one.id, one])).values(),
];

const STEPS: readonly (() => void)[] = [
  () => put('docs', ...docs(3)),
  () => put('docs', doc()),
  () => change('docs', doc().id, { jobId: doc().jobId! }),
  () => change('docs', doc().id, { number: doc().number! }),
  () => remove('docs', doc().id, doc().id),
  // It comes back at the end of the list.
  () => {
    const again = lists.docs[0];
    if (again) remove('docs', again.id);
    if (again) put('docs', again);
  },
  () => receive('docs', ...docs(2).map((one) => ({ ...one, _u: Date.now() + random(9) }))),
  () => restore('docs', ...docs(random(30) ? 2 : 70)),
  () => random(20) || hold('docs', docs(60)),
  () => random(20) || forgetLists('vlm_'),
  () => random(10) || setDemoMode(random(2) === 0),
];

const KEYS: readonly ((doc: Doc) => string | string[] | undefined)[] = [
  ({ jobId }) => jobId || undefined,
  ({ number }) => number,
  ({ photos = [] }) => [...new Set(photos.map(({ id }) => id!))],
];
const byNumber = (a: Doc, b: Doc) => Number(a.number) - Number(b.number);

test('whatever happens to a list, its indexes are what they would be if they were made anew', () => {
  const indexes = KEYS.flatMap((keysOf) =>
    [undefined, byNumber].map((order) => {
      // Each has a function of its own.
      const found = indexed('docs', (one) => keysOf(one), order);
      const anew = () => {
        const all = lists.docs.toSorted((a, b) => order?.(a, b) || byMaking(a, b));
        const keys = new Set(all.flatMap((one) => keysOf(one) ?? []));
        const having = (key: string) => all.filter((one) => [keysOf(one)].flat().includes(key));
        return new Map(Array.from(keys, (key) => [key, having(key)]));
      };
      return { found, anew };
    }),
  );
  for (let round = 0; round < 5000; round++) {
    STEPS[random(STEPS.length)]!();
    // Some are asked after many changes only.
    for (const { found, anew } of indexes) if (!random(3)) expect(found()).toEqual(anew());
  }
});

test('what somebody holds of an index stays as it was, and only what has changed is read again', () => {
  hold('docs', [
    { ...doc(), id: 'a', jobId: 'j' },
    { ...doc(), id: 'b', jobId: 'j' },
    { ...doc(), id: 'c', jobId: 'k' },
  ]);
  const read = vi.fn(({ jobId }: Doc) => jobId!);
  const byJob = indexed('docs', read);
  const [held, other] = [byJob().get('j')!, byJob().get('k')];
  expect(read).toHaveBeenCalledTimes(3);
  for (const { id } of held) change('docs', id, { jobId: 'l' });
  expect(held.map(({ id }) => id)).toEqual(['a', 'b']);
  expect(byJob().get('l')).toEqual(lists.docs.slice(0, 2));
  expect(byJob().get('k')).toBe(other);
  // Each of the two as it was and as it is.
  expect(read).toHaveBeenCalledTimes(3 + 4);
});
