import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  pick,
  randomChange,
  randomNumbers,
  randomRecord,
  type Version,
} from '#core/random-versions-for-tests';
import { joined } from '#core/record-versions';
import { type Database, openDatabase } from '../database/database';

const PAIRS = 600;

let database: Database;

beforeAll(async () => {
  database = await openDatabase(null);
});

afterAll(() => database.close());

/** Two versions of one record, each changed up to four times since they were the same. */
function randomPairs(): [Version, Version][] {
  const random = randomNumbers(20_261_224);
  return Array.from({ length: PAIRS }, (_, at) => {
    let time = Date.UTC(2026, 1, 3);
    const record = randomRecord(random, `${at}`, time);
    const versions: [Version, Version] = [record, record];
    for (let change = Math.floor(random() * 9); change > 0; change--) {
      time += Math.floor(random() * 3) * 700;
      const side = pick(random, [0, 1] as const);
      versions[side] = randomChange(random, versions[side], time);
      if (random() < 0.1) versions[side] = joined(versions[1 - side]!, versions[side]);
    }
    return versions;
  });
}

test('the tables join two versions as the devices do', async () => {
  const text = JSON.stringify(randomPairs());
  // What holds for one list holds for all of them.
  const texts = [text, text.replaceAll('"items', '"pieces')];
  const pairs = texts.flatMap((pairs) => JSON.parse(pairs) as [Version, Version][]);
  const rows = await database.query<{ record: Version }>(
    `select private.joined(pair -> 0, pair -> 1) as record
     from jsonb_array_elements($1::jsonb) with ordinality as pairs (pair, place) order by place`,
    [JSON.stringify(pairs)],
  );
  for (const [at, [held, other]] of pairs.entries()) {
    expect(rows[at]!.record, JSON.stringify([held, other])).toEqual(joined(held, other));
  }
});
