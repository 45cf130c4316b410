import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  pick,
  randomChange,
  randomNumbers,
  randomRecord,
  type Version,
} from '#core/random-versions-for-tests';
import { docTotal, isSettled } from '#core/money';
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

test('a total that ends in half a cent is covered by the same sum as on the devices', async () => {
  const docs = Array.from({ length: 4000 }, (_, at) => {
    const doc = { items: [{ desc: '', qty: 1, price: (at + 1) / 200 }], gst: at % 3 ? '10' : '0' };
    // To the cent below.
    return { ...doc, amountPaid: Math.floor(docTotal(doc) * 100) / 100 };
  });
  const rows = await database.query<{ covered: boolean }>(
    `select private.is_covered(doc) as covered
     from jsonb_array_elements($1::jsonb) with ordinality as docs (doc, place) order by place`,
    [JSON.stringify(docs)],
  );
  expect(rows.map(({ covered }) => covered)).toEqual(
    docs.map((doc) => isSettled(doc.amountPaid, docTotal(doc))),
  );
});
