/*
 * Checks how a member's record, jobs, time sessions, trips and messages fare when their phone is
 * replaced, they are removed, two records of them are united, or they are deleted for good. The
 * record functions work on the in-memory lists, which are filled anew before each test, while
 * syncing, pushing to phones and revoking a connection are mocks whose answers steer the case.
 * Several tests build up state step by step, so the order of calls within them matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { hold, lists } from '#data/lists';
import { find, put } from '#data/records';
import { setSession } from '#data/session';
import { pullOnce } from '#data/sync';
import { railPush } from '#features/rail/rail-push';
import { railRevokeConn } from '#features/rail/rail-revoke';
import { openTimerEnd } from '#features/timer/timer-form';
import { SETTINGS } from '#platform/build-settings';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { openAddEmployee } from './crew-joining';
import {
  _crewRekey,
  adoptFromFormerSlots,
  crewPurge,
  crewRemove,
  crewReplacePhone,
  crewUnite,
} from './crew-leaving';
import { bringMessages } from './crew-thread';

vi.mock('#data/sync', () => ({ pullOnce: vi.fn() }));
vi.mock('#features/rail/rail-push', () => ({ railPush: vi.fn(async () => 1) }));
vi.mock('#features/rail/rail-revoke', () => ({ railRevokeConn: vi.fn() }));
vi.mock('./crew-joining', () => ({ openAddEmployee: vi.fn() }));
vi.mock('#features/timer/timer-form', () => ({ openTimerEnd: vi.fn() }));

const OWNER = '11111111-1111-4111-8111-111111111111';
const KIM = 'owner/1';

// `ask` is reset and answers yes again, while the other mocks just lose their calls, so `railPush`
// goes on resolving to 1. The purge setting outlives a test and has to be put back here.
beforeEach(() => {
  vi.mocked(ask).mockReset().mockResolvedValue(true);
  for (const mock of [toast, openAddEmployee, railPush]) vi.mocked(mock).mockClear();
  setSession({ access_token: 't', user: { id: OWNER } });
  SETTINGS.CREW_PURGE_UID = '';
  // Kim and connection c1 point at each other. The counts expected in the dialogs come from these
  // lists: two jobs of which one is open, one session and one trip.
  hold('crew', [{ id: KIM, name: 'Kim', connectionId: 'c1', joinedAt: 5 }]);
  hold('railConnections', [{ id: 'c1', token: 't', kind: 'employee', employeeId: KIM }]);
  hold('jobs', [
    { id: 'open', assignedTo: KIM, status: 'confirmed', railSentSeq: 4, railSentConn: 'c1' },
    { id: 'done', assignedTo: KIM, status: 'done' },
  ]);
  hold('timeEntries', [{ id: 's', who: KIM }]);
  hold('kms', [{ id: 'k', crewId: KIM }]);
});

test('nobody is taken off the crew before their phone is', async () => {
  // The connection is known but can't be revoked, so neither removing nor replacing may touch the
  // crew list.
  vi.mocked(railRevokeConn).mockResolvedValue(false);
  const before = lists.crew;
  await crewRemove(KIM);
  await crewReplacePhone(KIM);
  expect(lists.crew).toEqual(before);
  expect(openAddEmployee).not.toHaveBeenCalled();

  // Made on another device a moment ago, or gone already: only the records can tell.
  hold('railConnections', []);
  // With no connection in the list, the outcome hangs on the pull: false stops the replacement,
  // true lets it go on to the code screen with Kim's id.
  vi.mocked(pullOnce).mockResolvedValueOnce(false);
  await crewReplacePhone(KIM);
  expect(openAddEmployee).not.toHaveBeenCalled();
  vi.mocked(pullOnce).mockResolvedValueOnce(true);
  await crewReplacePhone(KIM);
  expect(openAddEmployee).toHaveBeenCalledWith(KIM);
  expect(find('crew', KIM)).toMatchObject({ connectionId: '' });
  // Replacing a phone leaves the member's time alone. The running session put in next, with a
  // start and no end, is what removal has to bring up.
  expect(openTimerEnd).not.toHaveBeenCalled();
  hold('timeEntries', [{ id: 's', who: KIM, start: '2026-02-03T08:00:00Z', end: null }]);
  // The record has no connection any more, so removal goes through although the revoke mock still
  // answers false.
  await crewRemove(KIM);
  expect(find('crew', KIM)!.removedAt).toBeGreaterThan(0);
  // The finished job isn't counted, hence 1 and not 2.
  expect(vi.mocked(ask).mock.lastCall![0]).toContain('1 open job will need somebody else');
  expect(openTimerEnd).toHaveBeenCalledExactlyOnceWith(lists.timeEntries[0]);
});

test('what was written to a former phone’s slot follows the member', () => {
  const message = (id: string) => ({ id, text: id, mine: true, at: 1, onWay: {} });
  hold('crew', [{ id: 'owner/2', formerIds: [KIM], connectionId: 'c2', msgs: [message('a')] }]);
  // Another device kept the member there, and deletes the record once it hears of the new phone.
  bringMessages({ id: KIM, msgs: [message('a'), message('b')] });
  // Kim's old slot turns up again with message c, after a and b were brought for it separately.
  put('crew', { id: KIM, msgs: [message('c')] });
  adoptFromFormerSlots();
  // Message a was in both places and comes out once. `toMatchObject` also compares the length of
  // an array, so this shows that the old slot's record is gone.
  expect(lists.crew).toMatchObject([{ id: 'owner/2', msgs: ['a', 'b', 'c'].map(message) }]);
});

test('all that is a member’s follows them to their new phone, also what comes later', () => {
  const message = { id: 'm', text: 'Hi', mine: false, at: 1 };
  // The new slot exists before the move and already has a message, which must survive next to the
  // name and joining time taken from the old one.
  put('crew', { id: 'owner/2', connectionId: 'c2', msgs: [message] });
  put('railConnections', { id: 'c2', token: 't', kind: 'employee', employeeId: 'owner/2' });
  expect(_crewRekey(KIM, 'owner/2')).toBe(true);
  // The second call finds nothing left to move and says so, which makes repeating it harmless.
  expect(_crewRekey(KIM, 'owner/2')).toBe(false);
  put('crew', { ...find('crew', 'owner/2')!, connectionId: 'c2' });
  adoptFromFormerSlots();
  // Another device gave them a job before it heard of the new phone.
  put('jobs', { id: 'late', assignedTo: KIM, status: 'confirmed' });
  adoptFromFormerSlots();
  expect(lists.crew).toMatchObject([{ id: 'owner/2', name: 'Kim', joinedAt: 5, msgs: [message] }]);
  // The late job moved as well, though it was written under the old id after the move.
  expect(new Set(lists.jobs.map(({ assignedTo }) => assignedTo))).toEqual(new Set(['owner/2']));
  expect([lists.timeEntries[0]!.who, lists.kms[0]!.crewId]).toEqual(['owner/2', 'owner/2']);
  // Just the type and payload of each push are compared, whatever other arguments it has.
  const sent = vi.mocked(railPush).mock.calls.map(([type, payload]) => [type, payload]);
  const news = (id: string) => expect.objectContaining({ job: expect.objectContaining({ id }) });
  expect(sent).toContainEqual(['job.assigned', news('late')]);
  // The finished job changes hands like the others but isn't sent to the new phone.
  expect(sent).not.toContainEqual([expect.anything(), news('done')]);
});

test('who came back as somebody new keeps the new phone and what was typed, and has the rest', async () => {
  // This message was on its way to the old phone, c1; uniting has to carry it over unchanged.
  const waiting = { id: 'm', text: 'Hi', mine: true, at: 1, onWay: { connection: 'c1', seq: 3 } };
  hold('crew', [
    { id: KIM, name: 'Kim', phone: '0400', vehicleId: 'ute', connectionId: 'c1', msgs: [waiting] },
    { id: 'owner/2', name: 'kim', phone: '', vehicleId: 'van', connectionId: 'c2', joinedAt: 9 },
  ]);
  const link = { id: 'c2', token: 't', kind: 'employee', employeeId: 'owner/2' } as const;
  put('railConnections', { ...link, linked_at: 9 });
  // As long as the old phone can't be let go, both records stay.
  vi.mocked(railRevokeConn).mockResolvedValueOnce(false);
  await crewUnite(KIM, 'owner/2');
  expect(lists.crew).toHaveLength(2);
  // Whichever of the two somebody has just saved.
  vi.mocked(railRevokeConn).mockResolvedValueOnce(true);
  // The arguments are swapped against the first call, yet owner/2 is kept and c1 is the connection
  // revoked.
  await crewUnite('owner/2', KIM);
  expect(railRevokeConn).toHaveBeenLastCalledWith('c1');
  // The new record's own name and van win over Kim and ute, while its empty phone number is filled
  // with 0400 from the old one.
  const kept = { name: 'kim', phone: '0400', vehicleId: 'van', connectionId: 'c2' };
  expect(lists.crew).toMatchObject([{ id: 'owner/2', ...kept, formerIds: [KIM], msgs: [waiting] }]);
  expect(new Set(lists.jobs.map(({ assignedTo }) => assignedTo))).toEqual(new Set(['owner/2']));
});

test('supervisors change nobody, and only the maintainer deletes a member for good', async () => {
  const app_metadata = { sup_owner: OWNER, sup_role: 'supervisor' };
  setSession({ access_token: 't', user: { id: 'sup', app_metadata } });
  await crewRemove(KIM);
  await crewReplacePhone(KIM);
  // One message for each of the two refused calls.
  expect(toast).toHaveBeenCalledTimes(2);
  expect(toast).toHaveBeenLastCalledWith('Crew changes are the business owner’s — ask them');

  setSession({ access_token: 't', user: { id: OWNER } });
  // Being the owner isn't enough: the id has to match the purge setting, and without that no
  // question is even asked.
  expect(await crewPurge(KIM)).toBe(false);
  expect(ask).not.toHaveBeenCalled();
  SETTINGS.CREW_PURGE_UID = OWNER;
  expect(await crewPurge(KIM)).toBe(true);
  // Sessions and trips are deleted with the member, but jobs are merely detached, the finished one
  // included, so both are still there below with nobody assigned.
  expect(vi.mocked(ask).mock.calls[0]![0]).toContain('1 time session, 1 trip.\nDetaches: 2 jobs');
  expect([lists.crew, lists.timeEntries, lists.kms]).toEqual([[], [], []]);
  expect(lists.jobs).toMatchObject([{ assignedTo: '' }, { assignedTo: '' }]);
});
