/*
 * Plays the nightly round of judging, adding and pruning without a backend, and checks which
 * snapshots are left. Each night starts from what the last one kept, so a wrong verdict would
 * carry on into later nights.
 */
import { expect, test } from 'vitest';
import { shownSnapshots } from './backup-area';
import { _backupPruneIds, isSuspect, type SnapshotRow } from './cloud-snapshots';

const countsOf = (jobs: number) => ({ jobs, docs: 0, cust: 0, exp: 0 });

/** What is stored after a night on each of which the business had so many jobs, the latest first. */
function afterNights(totals: readonly number[]): SnapshotRow[] {
  let rows: SnapshotRow[] = [];
  for (const [night, jobs] of totals.entries()) {
    const counts = countsOf(jobs);
    // Judged before its own row is added, or it could be compared with itself.
    const suspect = isSuspect(counts, rows);
    const row = { id: `${night}`, taken_at: '', local_day: '', bytes: 0, counts, suspect };
    rows = [row, ...rows];
    const outdated = _backupPruneIds(rows);
    rows = rows.filter(({ id }) => !outdated.includes(id));
  }
  return rows;
}

const totalsOf = (rows: readonly SnapshotRow[]) => rows.map(({ counts }) => counts.jobs);

// In the last case 0 is below half of 210 and suspect. After 230 the third good one is 210, so 200
// goes, but 0 is newer and stays.
test.each([
  ['a new business is never suspect', [0, 0, 4], [4, 0, 0]],
  ['three good ones are kept', [100, 110, 120, 130, 140], [140, 130, 120]],
  ['a gradual loss is compared with the last good one', [200, 90, 40], [40, 90, 200]],
  ['a business that recovers moves on', [200, 210, 0, 220, 230], [230, 220, 0, 210]],
])('%s', (_, nights, kept) => {
  expect(totalsOf(afterNights(nights))).toEqual(kept);
});

test('an emptied business never pushes out its last good snapshots, and shows the latest of them', () => {
  const emptyNights = Array.from({ length: 60 }, () => 0);
  const rows = afterNights([180, 190, 200, ...emptyNights]);
  // The limit of 30 rows falls on the suspects alone: 27 empty nights and the three good ones.
  expect(rows).toHaveLength(30);
  expect(totalsOf(rows.slice(-3))).toEqual([200, 190, 180]);
  expect(totalsOf(shownSnapshots(rows))).toEqual([0, 0, 0, 200]);
});
