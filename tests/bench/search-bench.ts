import { hold, lists } from '#data/lists';
import { change } from '#data/records';
import { openSearch, renderSearch, searchScreen } from '#features/search/search-screen';
import { control, paint } from '#ui/paint';

/**
 * The search over a large business, in milliseconds, once `prepareSearch` has run on its lists.
 * The first search stays near the floor, a letter far below it.
 */

const TYPED = ['t', 'th', 'tho', 'thompson ann', 'inv020', 'shower reseal', 'chermside', 'zzz'];

export function prepareSearch(): void {
  const page = document.createElement('main');
  document.body.replaceChildren(page);
  paint(page, searchScreen());
  openSearch();
}

/** Parsing once what the search reads. */
export function searchFloor(): number {
  const records = [lists.jobs, lists.docs, lists.custs, lists.exps].map((list) =>
    JSON.stringify(list),
  );
  const start = performance.now();
  for (const text of records) JSON.parse(text);
  return performance.now() - start;
}

/** The first search after a start: every record is new to it. */
export function firstSearch(): number {
  for (const name of ['jobs', 'docs', 'custs', 'exps'] as const) {
    hold(name, structuredClone(lists[name]));
  }
  return searching('thompson');
}

/** One more letter, right after somebody has changed a record. */
export function typeInSearch(round: number): number {
  const job = lists.jobs[round % lists.jobs.length];
  change('jobs', job?.id, { notes: `Changed in round ${round}` });
  return searching(TYPED[round % TYPED.length]!);
}

function searching(query: string): number {
  control('search-q').value = query;
  const start = performance.now();
  renderSearch();
  document.body.getBoundingClientRect();
  return performance.now() - start;
}
