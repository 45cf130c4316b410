/*
 * Feeds reports from a crew member's phone through `railApplyCrewEvent` and checks the records,
 * notices and sends that come of them. `report` builds an event with two times: `at`, when it
 * happened by the phone's clock, and `created_at`, when it reached the rail. Many tests turn on
 * which of these, or the time of the owner's own change, is the later one. The clock is faked and
 * the main lists are filled afresh before each test, so the tests set further times and records
 * from there.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { change, find, put, remove } from '#data/records';
import { setSession } from '#data/session';
import { railPush } from '#features/rail/rail-push';
import type { RailLink } from '#features/rail/rail-connections';
import { desktopNotify } from '#services/notifications';
import { toast } from '#ui/message-bar';
import { crewCatchUp, shortForm } from './crew-catch-up';
import { railApplyCrewEvent } from './crew-events';
import { crewJobPayload } from './crew-payload';
import { inOrder } from './crew-thread';

vi.mock('#services/notifications', () => ({ desktopNotify: vi.fn() }));
// Answers 1, a place in the log, so that sends count as landed.
vi.mock('#features/rail/rail-push', () => ({ railPush: vi.fn(async () => 1) }));

const KIM = 'owner/1';
const link = { connection_id: 'c1', employeeId: KIM, kind: 'employee' } as RailLink;
/** Yesterday at 4 pm on the phone; the rail heard of it this morning at 8. */
const AT = Date.parse('2026-02-03T16:00:00+10:00');
const ARRIVED = Date.parse('2026-02-04T08:00:00+10:00');
const NOW = Date.parse('2026-02-04T09:00:00+10:00');
const HOUR = 3_600_000;

/**
 * Last changed at 7 am on the phone's day, nine hours before the reports say that things happened.
 */
const deck: Job = {
  id: 'j1',
  type: 'Deck',
  status: 'confirmed',
  assignedTo: KIM,
  _u: AT - 9 * HOUR,
};

/**
 * A payload may bring its own `at`, which replaces the usual one. The id is the type alone, so two
 * reports of one type carry the same id. The answer tells whether the report was taken up: a
 * repeated one gives false.
 */
function report(
  type: string,
  payload: object = {},
  from: Partial<RailLink> = {},
  arrived = ARRIVED,
): boolean {
  const created_at = new Date(arrived).toISOString();
  return railApplyCrewEvent(
    { type, payload: { at: AT, ...payload } as Record<string, unknown>, created_at, id: type },
    { ...link, ...from },
  );
}

beforeEach(() => {
  // At 9 am, an hour after the reports arrived: a change that a test makes without setting the
  // clock is later than they are.
  vi.useFakeTimers({ now: NOW });
  vi.mocked(desktopNotify).mockClear();
  vi.mocked(railPush).mockClear();
  setSession({ access_token: 't', user: { id: 'owner' } });
  hold('jobs', [deck, { ...deck, id: 'other', assignedTo: 'owner/2' }]);
  hold('crew', [{ id: KIM, name: 'Kim', connectionId: 'c1', vehicleId: 'ute', _u: 1 }]);
  for (const name of ['exps', 'kms', 'timeEntries', 'vehicles', 'odo'] as const) hold(name, []);
});

/**
 * From 3 to 4 pm on the phone. A stop that comes without its start has to work the start out: 4 pm
 * less the hour in `ms`.
 */
const start = new Date(AT - HOUR).toISOString();
const end = new Date(AT).toISOString();

// Several payloads are odd on purpose and come out tidied: a quantity of 0 becomes 1, the label
// `roof` becomes `general`, an amount of 12.5 is kept as 12.50, a return trip of 12 km counts 24,
// and the date `soon` gives way to the day of `at`.
describe('each event makes its record once, on the day on which it happened', () => {
  test.each([
    ['job.done', { jobId: 'j1' }, () => find('jobs', 'j1'), { status: 'done', doneAt: end }],
    [
      'line.added',
      { jobId: 'j1', desc: 'Extra sheet', qty: 0 },
      () => find('jobs', 'j1')!.lineItems![0],
      { desc: 'Extra sheet', qty: '1', price: 0, _by: KIM, _crew: `crew:${AT}:Extra sheet` },
    ],
    [
      'photo.added',
      // The job went to somebody else before the phone had signal.
      { jobId: 'other', photo: { id: 'p', url: 'https://img.example/p.jpg', label: 'roof' } },
      () => find('jobs', 'other')!.photos![0],
      { id: 'p', label: 'general', _by: KIM },
    ],
    [
      'expense.added',
      { jobId: 'j1', what: 'Screws', where: 'Harbour Hardware', amount: 12.5, gst: 'none' },
      () => lists.exps[0],
      {
        id: `e_crew_${AT}`,
        date: '2026-02-03',
        amount: '12.50',
        gst: '0',
        note: 'Screws — Harbour Hardware (added by Kim)',
        billedTo: { kind: 'job', id: 'j1', markupPct: 0, at: '2026-02-03' },
        _crewNew: true,
      },
    ],
    [
      'trip.added',
      { km: 12, isReturn: true, date: 'soon' },
      () => lists.kms[0],
      { date: '2026-02-03', totalKm: 24, vehicleId: 'ute', crewId: KIM, tripType: 'work' },
    ],
    ['odometer.read', { km: 81200 }, () => lists.odo[0], { id: 'ute:2026-02-03', start: 81200 }],
    [
      'time.stopped',
      { sessionId: 's', jobId: 'j1', at: end, ms: HOUR },
      () => lists.timeEntries[0],
      { id: 's', jobId: 'j1', start, end, who: KIM },
    ],
    [
      'message.sent',
      { id: 'm', text: ' On my way ' },
      () => find('crew', KIM)!.msgs![0],
      { id: 'm', text: 'On my way', mine: false, at: AT, unread: true },
    ],
  ] as const)('%s', (type, payload, made, expected) => {
    expect(report(type, payload)).toBe(true);
    expect(made()).toMatchObject(expected);
    // Kept as text, because a record that was changed in place would still equal itself.
    const before = JSON.stringify(made());
    expect(report(type, payload)).toBe(false);
    expect(JSON.stringify(made())).toBe(before);
    // When they were last seen is the time of arrival at the rail, not the earlier one on the
    // phone.
    expect(find('crew', KIM)!.lastSeen).toBe(ARRIVED);
  });
});

test('what somebody has changed or removed since stays so when the events come again', () => {
  const line = { jobId: 'j1', desc: 'Sheet', qty: 2 };
  const photo = { jobId: 'j1', photo: { id: 'p', url: 'https://img.example/p.jpg' } };
  const bill = { amount: 40 };
  const receipt = { url: 'https://img.example/r.jpg' };
  const message = { id: 'm', text: 'Hi' };
  const all = () => [
    report('job.done', { jobId: 'j1' }),
    report('line.added', line),
    report('photo.added', photo),
    report('expense.added', bill),
    report('expense.receipt', receipt),
    report('trip.added', { km: 3 }),
    report('message.sent', message),
  ];
  expect(all()).not.toContain(false);
  // Emptying the lists takes away the very entries by which a repeated report could be recognised,
  // so what was taken up must be known from something other than the line, photo or message
  // itself.
  change('jobs', 'j1', { status: 'confirmed', photos: [], lineItems: [] });
  change('exps', `e_crew_${AT}`, { receiptUrl: null, amount: '44.00' });
  change('crew', KIM, { msgs: [] });
  // The id is made from the report's `at`, so the same trip would come back under the same id.
  remove('kms', `k_crew_${AT}`);
  expect(all()).not.toContain(true);
  expect(find('jobs', 'j1')).toMatchObject({ status: 'confirmed', photos: [], lineItems: [] });
  expect(find('exps', `e_crew_${AT}`)).toMatchObject({ receiptUrl: null, amount: '44.00' });
  expect(lists.kms).toEqual([]);
});

test('a job that was finished again before this device heard of its opening goes back to the phone', () => {
  hold('railConnections', [{ id: 'c1', token: 't', kind: 'employee', employeeId: KIM }]);
  const sent = { connection: 'c1', seq: 5, as: shortForm(crewJobPayload(deck)), opened: 5 };
  hold('jobs', [{ ...deck, railSentAs: sent, status: 'done' }]);
  // False, as the job is done already. What the phone had read, 9, must be noted all the same:
  // it's past the opening at 5, so the phone counts as closed. Without that, the sweep would find
  // the copy that was told last unchanged and send nothing.
  expect(report('job.done', { jobId: 'j1', read: 9 })).toBe(false);
  change('jobs', 'j1', { status: 'confirmed' });
  crewCatchUp();
  expect(vi.mocked(railPush).mock.calls).toMatchObject([
    ['job.assigned', { job: { id: 'j1' } }, expect.anything(), expect.anything()],
  ]);
});

test('the last news of a former phone is the member’s, whatever their slot is by now', () => {
  const session = { sessionId: 's', jobId: 'j1' };
  report('time.started', { ...session, at: start });
  report('expense.added', { amount: 10 });
  // Kim has a new slot, and the old one lives on in `formerIds`. The reports below still come over
  // the connection of `owner/1`.
  hold('crew', [{ id: 'owner/5', name: 'Kim', formerIds: [KIM], _u: 1 }]);
  change('jobs', 'j1', { assignedTo: 'owner/5' });
  change('timeEntries', 's', { who: 'owner/5' });
  const photo = { id: 'p', url: 'https://img.example/p.jpg' };
  expect(report('photo.added', { jobId: 'j1', photo })).toBe(true);
  expect(report('expense.receipt', { url: photo.url })).toBe(true);
  expect(report('time.stopped', { ...session, at: end })).toBe(true);
  expect(report('message.sent', { text: 'Bye' })).toBe(true);
  // One member and no second one: the message mustn't bring the old slot back as a record of its
  // own.
  expect(lists.crew).toMatchObject([{ id: 'owner/5', msgs: [{ text: 'Bye' }] }]);
});

describe('what a member says of a job', () => {
  const MINUTE = 60_000;
  const done = { jobId: 'j1', read: 5 };

  test('is newer than what they had heard of, whatever the owner’s clock said', () => {
    vi.setSystemTime(ARRIVED + 10 * MINUTE);
    change('jobs', 'j1', { status: 'pending' });
    // The owner's change is stamped 8:10, later than both reports reach the rail. What counts is
    // `statusAt`, the status that the phone knew of: one millisecond short of the change and the
    // report loses, equal to it and the report wins, though it arrived at 8:01.
    const statusAt = Date.now();
    report('job.done', { ...done, statusAt: statusAt - 1 });
    expect(find('jobs', 'j1')).toMatchObject({ status: 'pending' });
    expect(find('jobs', 'j1')).not.toHaveProperty('doneAt');
    report('job.done', { ...done, statusAt }, {}, ARRIVED + MINUTE);
    expect(find('jobs', 'j1')).toMatchObject({ status: 'done', doneAt: end });
  });

  test('opens again what they had finished, with its last day, and nothing that was billed', () => {
    // A minute before the first report arrives, so that the owner's change is the older one.
    vi.setSystemTime(ARRIVED - MINUTE);
    change('jobs', 'j1', { status: 'pending', ongoing: true, date: '2026-02-01' });
    report('job.done', done);
    // The work was ongoing, so finishing it sets its last day, that of `at`. Opening it again
    // clears that day and brings back `pending`, the status from before, rather than a fixed one.
    expect(find('jobs', 'j1')).toMatchObject({ status: 'done', dateTo: '2026-02-03' });
    report('job.reopened', done, {}, ARRIVED + MINUTE);
    expect(find('jobs', 'j1')).toMatchObject({ status: 'pending', dateTo: null });
    // The one notice is for the finish. Once the report itself has opened the job again, nobody
    // has to act.
    expect(desktopNotify).toHaveBeenCalledTimes(1);

    report('job.done', done, {}, ARRIVED + 2 * MINUTE);
    // The log is read again where a page of it has failed.
    report('job.reopened', done, {}, ARRIVED + MINUTE);
    // The opening of 8:01 is older than the finish of 8:02, so reading it a second time mustn't
    // undo the finish.
    expect(find('jobs', 'j1')!.status).toBe('done');
    change('jobs', 'j1', { status: 'invoiced' });
    report('job.reopened', done, {}, ARRIVED + 3 * MINUTE);
    // Billed after it was finished, the job stays as it is. The owner gets a notice instead and
    // decides.
    expect(find('jobs', 'j1')!.status).toBe('invoiced');
    expect(vi.mocked(desktopNotify).mock.lastCall).toMatchObject([{ title: 'Job not finished' }]);
  });

  test.each([
    { when: 'before', at: ARRIVED, stays: false },
    { when: 'after', at: ARRIVED + 2 * MINUTE, stays: true },
  ])('that’s all, said $when they open it again, stays so: $stays', ({ at, stays }) => {
    const noted = { id: 'j1', amount: 4000, ongoing: true };
    // What is left once the deposit is taken off: 4000 less 1000 is 3000, with the answer to leave
    // it at that.
    const left = { id: 'j1+1000', of: 'j1', amount: 3000, answer: 'leave' } as const;
    const items = [{ id: 'j1', desc: 'Deposit', qty: 1, price: 1000 }];
    const invoice = { id: 'i', number: 'INV-001', type: 'invoice', jobId: 'j1', items } as const;
    hold('jobs', [{ ...deck, price: 4000 }]);
    report('job.done', done);
    hold('docs', [{ ...invoice, pieces: [noted], _u: AT }]);
    vi.setSystemTime(at);
    change('docs', 'i', { pieces: [noted, left] });
    report('job.reopened', done, {}, ARRIVED + MINUTE);
    // The reopening arrives at 8:01. An answer given at 8:00 was about work that seemed finished,
    // and goes; one given at 8:02 was given after the reopening, and stays.
    expect(find('docs', 'i')?.pieces).toEqual(stays ? [noted, left] : [noted]);
  });

  test('ends work that was billed before, and opens it again, whatever comes in meanwhile', () => {
    change('jobs', 'j1', { status: 'invoiced', date: '2026-02-04' });
    expect(report('job.done', done)).toBe(true);
    // Billed before it was finished, the job keeps its status, and `doneAt` alone shows that the
    // work has ended. The notice leaves out the part about invoicing.
    expect(find('jobs', 'j1')).toMatchObject({ status: 'invoiced', doneAt: end });
    expect(vi.mocked(desktopNotify).mock.lastCall).toMatchObject([{ body: 'Kim finished Deck' }]);
    change('jobs', 'j1', { status: 'paid' });
    report('job.reopened', done, {}, ARRIVED + MINUTE);
    // The payment is stamped 9:00, later than the report's 8:01, and still doesn't keep the job
    // closed: the opening clears `doneAt` and leaves the status alone.
    expect(find('jobs', 'j1')).toMatchObject({ status: 'paid', doneAt: '' });
    expect(toast).toHaveBeenLastCalledWith('Kim opened Deck again');
  });
});

test('an answer stands below what it answers, whatever the clocks say', () => {
  for (const [id, at] of [
    ['late', AT],
    ['early', AT - HOUR],
    ['next', AT + HOUR],
  ] as const) {
    report('message.sent', { id, text: id, at });
  }
  const thread = inOrder(find('crew', KIM)!.msgs);
  // The order is that of arrival. The second message says 3 pm and stands below the one of 4 pm,
  // and both keep the time that their phone gave.
  expect(thread.map(({ id, at }) => [id, at])).toEqual([
    ['late', AT],
    ['early', AT - HOUR],
    ['next', AT + HOUR],
  ]);
});

test('lines that older versions kept aside join the others, once', () => {
  const older = { desc: 'Nails', qty: '1', price: 0, _crew: 'crew:1:Nails' };
  // The first line is in both lists under the same `_crew` and must come out once. The second has
  // the same words but a key of its own, so it's a separate line and stays.
  const lines = [older, { ...older, _crew: 'crew:2:Nails' }];
  hold('jobs', [{ ...deck, lines, lineItems: [older] } as Job]);
  const line = { jobId: 'j1', desc: 'Sheet' };
  expect([report('line.added', line), report('line.added', line)]).toEqual([true, false]);
  const job = find('jobs', 'j1')!;
  expect(job).toMatchObject({ lines: [] });
  expect(job.lineItems!.map(({ desc }) => desc)).toEqual(['Nails', 'Nails', 'Sheet']);
});

test('a session ends by its own member’s stop alone, and its jobs’ series go on', () => {
  const session = { sessionId: 's', jobId: 'j1' };
  expect(report('time.started', { ...session, at: start })).toBe(true);
  expect(find('crew', KIM)).toMatchObject({ state: 'running', stateJob: 'j1', stateAt: AT - HOUR });
  // A stop from another member leaves the session running, so that Kim's own stop can still end
  // it.
  expect(report('time.stopped', { ...session, at: end }, { employeeId: 'owner/2' })).toBe(false);
  expect(report('time.stopped', { ...session, at: 'lunch' })).toBe(true);
  // An unreadable time is that of the rail.
  expect(lists.timeEntries).toMatchObject([{ start, end: new Date(ARRIVED).toISOString() }]);

  put('jobs', { ...deck, id: 'weekly', date: '2026-02-03', seriesId: 's1', seriesFreq: '7' });
  report('job.done', { jobId: 'weekly' });
  // Finishing a job of a series makes the next one, seven days on from February 3, under an id
  // taken from the finished job's.
  expect(find('jobs', 'weekly_n')).toMatchObject({ date: '2026-02-10', status: 'confirmed' });
});

// Malformed values, missing ids and unknown types must all be turned down without an error.
// `toString` is there because a plain lookup by type would find the function that objects inherit,
// and `Infinity * 0` gives NaN, which is a number by its type.
test.each([
  ['photo.added', { jobId: 'j1', photo: { url: 'javascript:alert(1)' } }],
  ['photo.added', { jobId: 'j1', photo: 'x' }],
  ['job.done', { jobId: 'gone' }],
  ['line.added', { jobId: 'j1', desc: { a: 1 } }],
  ['expense.added', { amount: 'free' }],
  ['expense.receipt', { url: 'http://elsewhere.example/r.jpg' }],
  ['trip.added', { km: -4 }],
  ['odometer.read', { km: Infinity * 0 }],
  ['time.started', { sessionId: 's' }],
  ['time.stopped', { sessionId: 's', jobId: 'j1', ms: 'long' }],
  ['vehicle.added', { year: '2019' }],
  ['message.sent', { text: '' }],
  ['toString', {}],
  ['push.token', { token: 't' }],
])('%s of %j changes nothing', (type, payload) => {
  // Compared as text, so that a change made within a record shows up too.
  const records = () => JSON.stringify([lists.jobs, lists.exps, lists.kms, lists.timeEntries]);
  const before = records();
  expect(report(type, payload)).toBe(false);
  expect(records()).toBe(before);
  expect(desktopNotify).not.toHaveBeenCalled();
});

test('the phone learns of the vehicle that it proposed, and the desktop tells what waits', () => {
  // The connection has to be there for the profile to find its way to Kim's phone.
  hold('railConnections', [{ id: 'c1', token: 't', kind: 'employee', employeeId: KIM }]);
  expect(report('vehicle.added', { nickname: 'Hilda', rego: '123 ABC' })).toBe(true);
  // The proposed vehicle takes the place of `ute` at once, under an id made from the member's own
  // without its slash.
  expect(find('crew', KIM)!.vehicleId).toBe('veh_crew_owner1');
  expect(vi.mocked(railPush).mock.calls[0]!.slice(0, 2)).toMatchObject([
    'crew.profile',
    { name: 'Kim', vehicleId: 'veh_crew_owner1', vehicleName: 'Hilda' },
  ]);
  expect(desktopNotify).not.toHaveBeenCalled();
  report('job.done', { jobId: 'j1' });
  report('expense.added', { amount: 12.5, what: 'Screws' });
  // This link belongs to no member, so its message gives no notice: the list below has exactly the
  // two others.
  report('message.sent', { text: 'Done' }, { employeeId: '' });
  expect(vi.mocked(desktopNotify).mock.calls).toMatchObject([
    [{ body: 'Kim finished Deck — ready to invoice', kind: 'job', open: 'j1' }],
    [{ body: 'Kim logged $12.50 — Screws', kind: 'schedule' }],
  ]);
});

test('a supervisor’s desktop tells of the crew’s messages, and not what it spends', () => {
  const app_metadata = {
    sup_owner: '11111111-1111-4111-8111-111111111111',
    sup_role: 'supervisor',
  };
  setSession({ access_token: 't', user: { id: 'sam', app_metadata } });
  // The common setup doesn't clear `toast`, and calls from earlier tests would spoil the check
  // that nothing was said.
  vi.mocked(toast).mockClear();
  report('expense.added', { amount: 12.5, what: 'Screws' });
  // The amount must not slip out by either way, the desktop's notice or the message bar.
  for (const told of [desktopNotify, toast]) expect(told).not.toHaveBeenCalled();
  report('message.sent', { id: 'm', text: 'Done' });
  expect(vi.mocked(desktopNotify).mock.calls).toMatchObject([[{ title: 'Message from Kim' }]]);
});
