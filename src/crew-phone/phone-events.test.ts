/*
 * Feeds events to empApplyEvent and reads back what the phone then holds: jobs, messages, profile,
 * addresses and the notices shown to the member. The age of an event, counted back from a frozen
 * clock, decides whether it is told as news or only changes the data. Results pile up in storage
 * and in the shared freshNews object, so both are reset before each test, and within a test the
 * order of the events matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { removeKey, storedKeys } from '#data/storage';
import { empApplyEvent, freshNews } from './phone-events';
import { empUnread } from './phone-news';
import {
  _empSave,
  changeJob,
  EMP_K,
  empAddrs,
  empJobById,
  empJobs,
  empMe,
  empMsgs,
  empNotifs,
} from './phone-store';

const NOW = Date.parse('2026-02-04T08:00:00+10:00');
const DAY = 24 * 3_600_000;

const fence = {
  id: 'fence',
  type: 'Mend the fence',
  address: '12 High St, Bardon QLD 4065',
  date: '2026-02-04',
  time: '09:00',
  notes: 'Key is under the mat',
};

/** An event that the rail took so many days ago. */
function hear(type: string, payload: object, daysAgo = 0): boolean {
  // Freshness goes by this time and not by one inside the payload, so a test can age an event
  // without touching what it says.
  const created_at = new Date(NOW - daysAgo * DAY).toISOString();
  return empApplyEvent({ type, payload: payload as Record<string, unknown>, created_at });
}

function rows(): string[] {
  return empNotifs().map(({ text, sub }) => `${text}: ${sub}`);
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  for (const key of storedKeys()) removeKey(key);
  // The flags are reset inside the same object, because the code under test holds on to that one
  // and writes to it.
  Object.assign(freshNews, { work: false, message: false });
});

test('a job arrives without what is no business of the crew', () => {
  hear('job.assigned', { job: { ...fence, price: 300, customerId: 'c1', lineItems: [{}] } });
  // Price, customer and line items are dropped as they aren't among the fields for crews. The job
  // also has a saidOn that is undefined, which toEqual overlooks.
  expect(empJobs()).toEqual([{ ...fence, photos: [], empState: '', statusAt: 0 }]);
  expect(rows()).toEqual(['New job: 12 High St — Wed 4 Feb 2026 9:00am']);
});

test('the newest copy counts whole, and only what matters on site is told', () => {
  hear('job.assigned', { job: fence });
  // Neither field is one that changesOf compares, so the copy is stored and no second notice
  // appears.
  hear('job.updated', { job: { ...fence, status: 'confirmed', lat: -27.4 } });
  expect(rows()).toHaveLength(1);

  // The notes are left out, not emptied: a copy counts whole, so a missing field has to vanish
  // from the phone too.
  const { notes: _cleared, ...moved } = {
    ...fence,
    date: '2026-02-05',
    address: '3 Hill Rd, Bardon',
  };
  hear('job.updated', { job: moved });
  expect(empJobById('fence')).not.toHaveProperty('notes');
  expect(rows().at(-1)).toBe(
    'Job changed: 3 Hill Rd — now Thu 5 Feb 2026 9:00am, now at 3 Hill Rd, notes updated',
  );

  expect(hear('job.removed', { jobId: 'fence' })).toBe(true);
  // The job is already gone, so nothing changes and no second notice is written.
  expect(hear('job.removed', { jobId: 'fence' })).toBe(false);
  expect(rows().at(-1)).toBe('Taken off a job: 3 Hill Rd — Thu 5 Feb 2026 9:00am');
  expect(empJobs()).toEqual([]);
});

test('what the member has finished opens again only when it is sent anew', () => {
  hear('job.assigned', { job: fence });
  changeJob('fence', () => ({ empState: 'done' }));
  hear('job.updated', { job: fence });
  expect(empJobById('fence')!.empState).toBe('done');
  // Assigning a finished job again clears its state and is told as a new job, which is why two
  // such rows are expected below.
  hear('job.assigned', { job: fence });
  expect(empJobById('fence')!.empState).toBe('');

  // The owner bills it: that is no news for whoever has done it.
  changeJob('fence', () => ({ empState: 'done' }));
  hear('job.removed', { jobId: 'fence' });
  expect(rows().map((row) => row.split(':')[0])).toEqual(['New job', 'New job']);
});

test('a photo that was taken here stays until the owner has it', () => {
  hear('job.assigned', { job: fence });
  const taken = {
    id: 'p1',
    label: 'after',
    url: 'https://images.example/1',
    _crewLocal: true,
  } as const;
  // The mark _crewLocal is what keeps a photo alive when a copy from the owner lacks it.
  changeJob('fence', () => ({ photos: [taken] }));
  const theirs = { url: 'https://images.example/0', label: 'before' };
  hear('job.updated', { job: { ...fence, photos: [theirs] } });
  expect(empJobById('fence')!.photos).toEqual([theirs, taken]);
  // The echo has no id, so it is matched by its url. The phone's own entry then gives way, and the
  // photo isn't listed twice.
  const echoed = { url: taken.url, label: 'after' };
  hear('job.updated', { job: { ...fence, photos: [theirs, echoed] } });
  expect(empJobById('fence')!.photos).toEqual([theirs, echoed]);
});

test('old news changes the phone without a word', () => {
  hear('job.assigned', { job: fence }, 8);
  hear('message.sent', { id: 'm1', text: 'Old', at: NOW - 8 * DAY }, 8);
  expect([empJobs().length, empMsgs().length]).toEqual([1, 1]);
  expect([rows().length, empUnread(), freshNews]).toEqual([0, 0, { work: false, message: false }]);

  // Exactly seven days still counts as fresh, since the limit is included; the eight days above
  // are past it.
  hear('message.sent', { id: 'm2', text: 'New', at: NOW }, 7);
  // A message is known by its id, so hearing it twice neither adds a copy nor raises the unread
  // count.
  expect(hear('message.sent', { id: 'm2', text: 'New', at: NOW })).toBe(false);
  expect([empMsgs().length, empUnread(), freshNews.message]).toEqual([2, 1, true]);
});

test('a name stays, a vehicle can be taken away, and the address book is replaced', () => {
  hear('crew.profile', { name: 'Kim', boss: 'Reed & Sons', vehicleId: 'v1', vehicleName: 'Ute' });
  // Empty strings leave name and boss alone but overwrite the vehicle.
  hear('crew.profile', { name: '', boss: '', vehicleId: '', vehicleName: '' });
  expect(empMe()).toMatchObject({
    name: 'Kim',
    boss: 'Reed & Sons',
    vehicleId: '',
    vehicleName: '',
  });

  _empSave(EMP_K.addrs, [{ label: 'Old', address: 'Gone', lat: 1, lng: 1 }]);
  const depot = { label: 'Depot', address: '1 Dock Rd', lat: '-27.5', lng: 153 };
  // A latitude sent as text is turned into a number. The entry with a null latitude is dropped,
  // for half a place is none, and so is the entry that isn't an object.
  hear('addrbook.set', { addrs: [depot, { address: 'Nowhere', lat: null, lng: 153 }, null] });
  expect(empAddrs()).toEqual([{ ...depot, lat: -27.5 }]);
  // Without a list the event is refused, and the stored book isn't replaced by an empty one.
  expect(hear('addrbook.set', {})).toBe(false);
  expect(hear('something.new', { addrs: [] })).toBe(false);
});
