/*
 * Checks what goes to the crew's phones when jobs change hands, are edited or finished, and when a
 * sweep compares the records with what was told. `railPush` is mocked, so a send leaves no note of
 * having landed: a test plays the landing by calling `noteTold` with a place in the log, and the
 * next sync or sweep decides by that note. `sent` takes the mock's calls out as it reads them, so
 * the order in which a test asks matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Job, SavedAddress } from '#core/types';
import { hold } from '#data/lists';
import { change, find } from '#data/records';
import { setSession } from '#data/session';
import { railPush } from '#features/rail/rail-push';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { crewAddrBookPayload, crewSyncAddrBook } from './address-book';
import { crewCatchUp, noteTold, shortForm } from './crew-catch-up';
import { crewDispatchAssign, crewSyncJobById, jobAssignTo } from './crew-dispatch';
import { crewJobPayload } from './crew-payload';

vi.mock('#features/rail/rail-push', () => ({ railPush: vi.fn() }));

const [KIM, LEE] = ['owner/1', 'owner/2'];
/**
 * Far enough ahead that the job is still to do by the real clock, even when it's billed.
 */
const date = '2999-12-31';
const job: Job = { id: 'j', type: 'Deck', status: 'confirmed', date, assignedTo: KIM, _u: 5 };

/** What was sent since the last look: type, whose phone, and the event's id up to its nonce. */
function sent(): string[] {
  // Taking the calls out lets the next look show only what came after this one. An id such as
  // `catchup_j_10` is cut to `catchup`.
  const calls = vi.mocked(railPush).mock.calls.splice(0);
  return calls.map(([type, , id, link]) => `${type} ${link!.connection_id} ${id!.split('_')[0]}`);
}

beforeEach(() => {
  // A place in the log, which counts as landed; `false` would be a send that failed.
  vi.mocked(railPush).mockReset().mockResolvedValue(7);
  vi.mocked(toast).mockClear();
  vi.mocked(ask).mockReset().mockResolvedValue(true);
  setSession({ access_token: 't', user: { id: 'owner' } });
  hold('jobs', [job]);
  hold('crew', [
    { id: KIM, name: 'Kim', connectionId: 'c1' },
    { id: LEE, name: 'Lee', connectionId: 'c2' },
    { id: 'owner/3', name: 'Max', connectionId: 'gone' },
    { id: 'owner/4', name: 'Ned', removedAt: 1 },
  ]);
  // Makes c1 for Kim and c2 for Lee. None is called `gone`, so Max is on the crew with a phone
  // that can't be reached.
  hold(
    'railConnections',
    [KIM, LEE].map((employeeId, at) => ({
      id: `c${at + 1}`,
      token: 't',
      kind: 'employee' as const,
      employeeId,
    })),
  );
});

test.each([
  ['kept', KIM, KIM, ['job.updated c1 jobupd']],
  ['kept and finished', KIM, KIM, ['job.removed c1 status-rm'], 'done'],
  ['kept and billed before its day', KIM, KIM, ['job.updated c1 jobupd'], 'invoiced'],
  ['the owner’s', '', '', []],
  ['given', '', KIM, ['job.assigned c1 assign']],
  ['taken back', KIM, '', ['job.unassigned c1 unassign']],
  ['passed on', KIM, LEE, ['job.unassigned c1 unassign', 'job.assigned c2 assign']],
  ['of somebody who has left', 'owner/4', KIM, ['job.assigned c1 assign']],
] as const)('a job that is %s', (_, before, after, events, status: Job['status'] = 'confirmed') => {
  // `railPush` is reached before the first wait, so the events can be read right after the call.
  // For Ned, who is off the crew, the taking back counts as done without a send or a warning.
  crewDispatchAssign(before, { ...job, assignedTo: after, status });
  expect(sent()).toEqual(events);
  expect(toast).not.toHaveBeenCalled();
});

test('a finished job that is opened again comes back to the phone as a new one', () => {
  change('jobs', 'j', { status: 'done' });
  crewSyncJobById('j');
  // From here the phone counts as closed for this job, so the next sync has to assign it: an
  // update isn't sure to open it there.
  noteTold('job.removed', { jobId: 'j' }, 1, 'c1');
  change('jobs', 'j', { status: 'confirmed' });
  crewSyncJobById('j');
  noteTold('job.assigned', { job }, 2, 'c1');
  change('jobs', 'j', { notes: 'Gate code 12' });
  crewSyncJobById('j');
  expect(sent()).toEqual([
    'job.removed c1 status-rm',
    'job.assigned c1 assign',
    'job.updated c1 jobupd',
  ]);
});

test('a job that reached a phone after it was finished there leaves it again', () => {
  const railSentAs = { connection: 'c1', seq: 10, as: 'x', opened: 10 };
  const told = { railSentAs, status: 'done' } as const;
  // The copy at place 10 opened the job. A phone that had read up to 5 finished an earlier copy,
  // so the job is open again and must be removed. One that had read up to 10 finished that very
  // copy, and nothing is sent.
  for (const read of [5, 10]) {
    hold('jobs', [{ ...job, ...told, railFinished: { connection: 'c1', read } }]);
    crewCatchUp();
  }
  expect(sent()).toEqual(['job.removed c1 catchup']);
});

test('devices that have different days don’t take turns at giving and taking a billed job', () => {
  const billed: Job = { ...job, date: '2026-06-01', status: 'invoiced' };
  hold('jobs', [billed]);
  const sweptOn = (day: string) => {
    vi.setSystemTime(`${day}T12:00:00`);
    crewCatchUp();
    return sent();
  };
  expect(sweptOn('2026-06-01')).toEqual(['job.assigned c1 catchup']);
  noteTold('job.assigned', { job: crewJobPayload(billed) }, 20, 'c1');
  // Open on the phone, the job is judged by the day before: on June 2 by June 1, its own day, so
  // it stays; on June 3 by June 2, so it goes.
  expect(sweptOn('2026-06-02')).toEqual([]);
  expect(sweptOn('2026-06-03')).toEqual(['job.removed c1 catchup']);
  noteTold('job.removed', { jobId: 'j' }, 21, 'c1');
  // Closed on the phone, it's judged by the day itself, and June 2 is past its day. A device that
  // is one day behind therefore doesn't hand it out again.
  expect(sweptOn('2026-06-02')).toEqual([]);
  // The set date would otherwise carry over into the tests that follow.
  vi.useRealTimers();
});

test('a job that a late change may have opened on the phone leaves it, or is handed over again', () => {
  const railSentAs = { connection: 'c1', seq: 3, as: 'x', opened: 3 };
  const railFinished = { connection: 'c1', read: 5 };
  hold('jobs', [{ ...job, status: 'done', railSentAs, railFinished }]);
  // Another device has taken the job off the phone, and this one, which didn't know, has put it back.
  noteTold('job.removed', { jobId: 'j' }, 8, 'c1');
  // An update keeps 3 as the place of the last opening, which the phone had read when it finished
  // at 5. But 9 is later than 5 and no removal, so the job may be open there.
  noteTold('job.updated', { job }, 9, 'c1');
  crewCatchUp();
  change('jobs', 'j', { status: 'confirmed' });
  crewSyncJobById('j');
  expect(sent()).toEqual(['job.removed c1 catchup', 'job.assigned c1 assign']);
});

test('a job that was taken off a phone goes back there once another device has given it to them', () => {
  hold('jobs', []);
  noteTold('job.unassigned', { jobId: 'j' }, 9, 'c1');
  const _u = Date.now();
  hold('jobs', [{ ...job, assignedTo: '', _u }]);
  crewCatchUp();
  // Given before it was taken, by a clock that is ahead.
  const railSentAs = { connection: 'c1', seq: 8, as: shortForm(crewJobPayload(job)), opened: 8 };
  // By the record, the phone has this very copy from place 8, and nothing would be sent. This
  // device's own note of the removal, at 9, is later and wins.
  hold('jobs', [{ ...job, railSentAs, _u }]);
  crewCatchUp();
  expect(sent()).toEqual(['job.assigned c1 catchup']);
});

test('billed work that an older version of the app takes off the phone comes back only once', () => {
  const billed: Job = { ...job, status: 'invoiced' };
  const takenOff = (seq: number) => {
    const railSentAs = { connection: 'c1', seq, as: 'closed' };
    hold('jobs', [{ ...billed, railSentAs }]);
    crewCatchUp();
    return sent();
  };
  expect(takenOff(30)).toEqual(['job.assigned c1 catchup']);
  noteTold('job.assigned', { job: crewJobPayload(billed) }, 31, 'c1');
  // The record says closed again, at 32, but this device told the same copy at 31, so it isn't
  // repeated.
  expect(takenOff(32)).toEqual([]);
});

test('only what has landed counts as sent, and a dead phone is told of once', async () => {
  await jobAssignTo('j', LEE);
  expect(toast).toHaveBeenLastCalledWith('Sent to Lee');
  change('jobs', 'j', { seriesId: 's' });
  await jobAssignTo('j', 'owner/3');
  await jobAssignTo('j', KIM);
  await jobAssignTo('j', 'owner/3');
  // Max is tried twice within fifteen seconds and warned about once. The text ends with Kim, so
  // the second try doesn't claim to have been sent either.
  expect(vi.mocked(toast).mock.calls.flat().join()).toMatch(
    /^Sent to Lee,Max’s.*NOCONN\],Sent to Kim$/,
  );
  expect(find('jobs', 'j')).toMatchObject({ assignedTo: 'owner/3', seriesAssignAll: true });
});

test('no money and nothing unlisted crosses to a phone', () => {
  hold('custs', [{ id: 'c', name: 'Ann' }]);
  const photos = [
    { id: 'p', label: 'before', url: 'u' } as const,
    { id: 'q', label: 'site' } as const,
  ];
  const full = { ...job, price: 900, custEmail: 'a@b.c', customerId: 'c', notes: null, photos };
  expect(crewJobPayload(full as unknown as Job)).toEqual({
    id: 'j',
    type: 'Deck',
    status: 'confirmed',
    date,
    assignedTo: KIM,
    customerName: 'Ann',
    photos: [{ url: 'u', label: 'before' }],
  });
});

test('the address book goes out when it has changed, the places used most first', async () => {
  // Noted copies are compared by this hash: if it came out differently, they would all look
  // outdated.
  expect(shortForm([])).toBe('2914');
  const place = (uses: number): SavedAddress => {
    return { id: `a${uses}`, address: `${uses} High St`, lat: 1, lng: 2, uses };
  };
  hold('savedAddrs', [
    { id: 'x', address: 'Nowhere' },
    ...Array.from({ length: 150 }, (_, at) => place(at)),
  ]);
  const book = crewAddrBookPayload();
  expect([book.length, book[0]]).toEqual([
    100,
    { label: '', address: '149 High St', lat: 1, lng: 2 },
  ]);
  vi.mocked(railPush).mockResolvedValueOnce(false);
  const rounds: string[][] = [];
  for (let round = 0; round < 3; round++) {
    crewSyncAddrBook();
    // Lets the mocked sends settle, so that the next round knows which phones have the book. Only
    // c1's first send fails, so only c1 gets it again.
    await new Promise(setImmediate);
    rounds.push(sent());
  }
  expect(rounds).toEqual([
    ['addrbook.set c1 ab', 'addrbook.set c2 ab'],
    ['addrbook.set c1 ab'],
    [],
  ]);
});
