/** The search over a large business: functions of the bench page. */
import { wait } from '#core/waits';
import { hold, lists } from '#data/lists';
import { change } from '#data/records';
import { openSearch, renderSearch } from '#features/search/search-screen';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { drawing } from './timing';

const READ = ['jobs', 'docs', 'custs', 'exps'] as const;
const TYPED = ['t', 'th', 'tho', 'thompson ann', 'inv020', 'shower reseal', 'chermside', 'zzz'];

/** Parsing once what the search reads. */
export function searchFloor(): Promise<number> {
  const records = READ.map((name) => JSON.stringify(lists[name]));
  return drawing(() => records.forEach((text) => JSON.parse(text)));
}

/** The first search after a start: every record is new to it. */
export async function firstSearch(): Promise<number> {
  for (const name of READ) hold(name, structuredClone(lists[name]));
  openSearch();
  const time = await searching('thompson');
  closeScreen('m-search');
  return time;
}

/** One more letter, right after somebody has changed a record. */
export async function typeInSearch(round: number): Promise<number> {
  openSearch();
  const job = lists.jobs[round % lists.jobs.length];
  change('jobs', job?.id, { notes: `Changed in round ${round}` });
  // The repaint after it is no part of the search.
  await wait(0);
  const time = await searching(TYPED[round % TYPED.length]!);
  closeScreen('m-search');
  return time;
}

function searching(query: string): Promise<number> {
  control('search-q').value = query;
  return drawing(renderSearch);
}
