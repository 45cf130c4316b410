import { expect, test } from 'vitest';
import {
  pick,
  randomChange,
  randomNumbers,
  randomRecord,
  type Version,
} from './random-versions-for-tests';
import {
  amendedVersion,
  changedVersion,
  draftOf,
  joined,
  lateVersion,
  wholeVersion,
} from './record-versions';

const stored = (record: Version): Version => JSON.parse(JSON.stringify(record));

/** Both versions as they come from one record by a change each, joined in either order. */
function bothChange(was: object, ours: object, theirs: object): [Version, Version] {
  const record = { id: 'a', _u: 100, ...was };
  const held = changedVersion(record, { ...record, ...ours }, 110)!;
  const other = changedVersion(record, { ...record, ...theirs }, 120)!;
  return [joined(held, other), joined(other, held)];
}

/** What the versions make together, whichever of them comes first. */
function joinedInAnyOrder(versions: readonly Version[]): Version {
  const orders = (rest: readonly Version[]): Version[][] =>
    rest.length
      ? rest.flatMap((first) =>
          orders(rest.filter((one) => one !== first)).map((all) => [first, ...all]),
        )
      : [[]];
  const [result, ...others] = orders(versions).map((order) => order.reduce((a, b) => joined(a, b)));
  for (const other of others) expect(other).toEqual(result);
  return result!;
}

const line = { id: 'l1', desc: 'Call-out', qty: 1, price: 30 };
const more = { id: 'l2', desc: 'More', qty: 1, price: 20 };
const photo = { id: 'p1', label: 'site' };
const card = { id: 'c1', amount: 30, date: '2026-02-03', method: 'stripe' };
const cash = { id: 'c2', amount: 10, date: '2026-02-02', method: 'cash' };
const withCard = { payments: [card], amountPaid: 30, status: 'paid', paidAt: '2026-02-03' };

test.each<[string, object, object, object, object]>([
  [
    'photos here, the price there',
    { price: 10 },
    { photos: [photo] },
    { price: 20 },
    { photos: [photo], price: 20 },
  ],
  [
    'another day and length here, another time there',
    { date: '2026-02-03', time: '09:00', duration: '1 hr' },
    { date: '2026-02-05', duration: '2 hr' },
    { time: '14:00' },
    { date: '2026-02-03', time: '14:00', duration: '2 hr' },
  ],
  ['the same field', { notes: '' }, { notes: 'ours' }, { notes: 'theirs' }, { notes: 'theirs' }],
  [
    'a line renamed here, repriced there',
    { items: [{ desc: 'Call-out', qty: 1, price: 30 }] },
    { items: [{ ...line, id: '1 30 Call-out', desc: 'Visit' }] },
    { items: [{ ...line, id: '1 30 Call-out', price: 40 }] },
    { items: [{ id: '1 30 Call-out', desc: 'Visit', qty: 1, price: 40 }] },
  ],
  [
    'a line each, with the same words',
    { items: [] },
    { items: [{ desc: 'Labour' }] },
    { items: [{ desc: 'Labour' }] },
    {
      items: expect.arrayContaining([
        { id: 'Labour 120', desc: 'Labour' },
        { id: 'Labour 110', desc: 'Labour' },
      ]),
    },
  ],
  [
    'a photo removed here, another uploaded there',
    { photos: [photo, { id: 'p2', pending: true }] },
    { photos: [{ id: 'p2', pending: true }] },
    { photos: [photo, { id: 'p2', url: 'x' }] },
    { photos: [{ id: 'p2', url: 'x' }] },
  ],
  [
    'a line removed here and changed later there',
    { items: [more, line] },
    { items: [more] },
    { items: [more, { ...line, price: 40 }] },
    { items: [more, { ...line, price: 40 }] },
  ],
  [
    'another order here, a line more there',
    { items: [line, more] },
    { items: [more, line] },
    { items: [line, more, { id: 'l3' }] },
    { items: [more, line, { id: 'l3' }] },
  ],
  [
    'a payment each, which cover it together',
    { status: 'sent', items: [{ ...line, price: 40 }] },
    { payments: [card], amountPaid: 30 },
    { payments: [cash], amountPaid: 10 },
    { payments: [cash, card], amountPaid: 40, status: 'paid', paidAt: '2026-02-03' },
  ],
  [
    'one more payment here, more work than was paid there',
    { status: 'paid', items: [{ ...line, price: 10 }], payments: [cash], amountPaid: 10 },
    { payments: [cash, card], amountPaid: 40 },
    { status: 'sent', items: [{ ...line, price: 10 }, more] },
    { status: 'paid', amountPaid: 40 },
  ],
  [
    'paid here, more work there',
    { status: 'sent', items: [line], payments: [], amountPaid: 0 },
    withCard,
    { items: [line, more] },
    { status: 'sent', items: [line, more], payments: [card], amountPaid: 30 },
  ],
  [
    'paid here, sent again there',
    { status: 'draft', items: [line] },
    withCard,
    { status: 'sent' },
    withCard,
  ],
  [
    'turned back with its payment here, notes there',
    { items: [line], ...withCard },
    { status: 'sent', payments: [], amountPaid: 0, paidAt: undefined },
    { notes: 'Gate' },
    { status: 'sent', payments: [], amountPaid: 0, notes: 'Gate', _unpaid: 110 },
  ],
])('of two people’s changes both stand: %s', (_, was, ours, theirs, result) => {
  for (const record of bothChange(was, ours, theirs)) {
    expect(stored(record)).toEqual(record);
    expect(record).toMatchObject({ ...result, _u: 120 });
  }
});

test('a change that changes nothing is none', () => {
  const record = { id: 'a', _u: 5, notes: 'x', items: [{ desc: 'Call-out', b: { c: 1, d: 2 } }] };
  const same = {
    notes: 'x',
    items: [{ b: { d: 2, c: 1 }, desc: 'Call-out' }],
    id: 'a',
    x: undefined,
  };
  expect(changedVersion<Version>(record, same, 9)).toBeNull();
  expect(changedVersion<Version>(record, draftOf(record), 9)).toBeNull();
});

test('of a job that an older version of the app moved, the latest change of its day or time counts', () => {
  const moved = (field: string, time: number, plan: object): Version => ({
    id: 'a',
    _u: time,
    _when: { '*': 100, [field]: time },
    ...plan,
  });
  const office = moved('date', 110, { date: '2026-02-05', time: '09:00', dateTo: '2026-02-06' });
  const phone = moved('time', 120, { date: '2026-02-03', time: '14:00' });
  for (const record of [joined(office, phone), joined(phone, office)]) {
    expect(record).toMatchObject({ date: '2026-02-03', time: '14:00' });
    expect(record).not.toHaveProperty('dateTo');
  }
});

test('an older version of the app changes everything at once, but removes no payment', () => {
  const record = changedVersion({ id: 'a', _u: 1 }, { id: 'a', notes: 'x', payments: [cash] }, 5)!;
  const older = { ...record, notes: 'y', payments: [], _u: 8 };
  const ours = changedVersion<Version>(record, { ...record, notes: 'z', name: 'Kim' }, 7)!;
  const result = joined<Version>(ours, older);
  expect(result).toMatchObject({ notes: 'y', payments: [cash], amountPaid: 10 });
  expect(result).not.toHaveProperty('name');
});

test('a restore takes back what was entered, not what a customer paid by card or is changed later', () => {
  const before = { id: 'a', _u: 1, status: 'sent', items: [line], payments: [], amountPaid: 0 };
  const inCash = { payments: [{ ...cash, amount: 30 }], amountPaid: 30, status: 'paid' };
  const byHand = changedVersion<Version>(before, { ...before, ...inCash }, 5)!;
  const restored = wholeVersion<Version>(before, 6);
  const open = { status: 'sent', payments: [], amountPaid: 0 };
  expect(joined(byHand, restored)).toMatchObject(open);
  expect(joined(restored, byHand)).toMatchObject(open);
  const again = changedVersion<Version>(
    byHand,
    { ...byHand, payments: [...inCash.payments, more] },
    9,
  )!;
  expect(joined(restored, again).payments).toEqual([more]);

  const onTheWeb = changedVersion<Version>(before, { ...before, ...withCard }, 5)!;
  expect(joined(onTheWeb, restored)).toMatchObject(withCard);
  const correction = { ...card, id: 'fix_1', amount: -30 };
  const corrected = { payments: [card, correction], amountPaid: 0, status: 'sent' };
  const typed = changedVersion<Version>(onTheWeb, { ...onTheWeb, ...corrected }, 5.5)!;
  expect(joined(typed, restored)).toMatchObject({
    payments: [card],
    amountPaid: 30,
    status: 'paid',
  });
  expect(joined(restored, onTheWeb)).toMatchObject(withCard);
});

test('what the app changes by itself never beats a person, whichever clock is ahead', () => {
  const pending = [{ id: 'p1', pending: true }];
  const uploaded = [{ id: 'p1', url: 'x' }];
  const record: Version = { id: 'a', _u: 5, status: 'sent', notes: '', photos: pending };
  // The device of the upload has changed something else at a time that no other clock has reached.
  const busy = changedVersion<Version>(record, { ...record, notes: 'busy' }, 900)!;
  const amended = amendedVersion<Version>(busy, { ...busy, photos: uploaded, status: 'approved' })!;
  const person = changedVersion<Version>(record, { ...record, photos: [], status: 'draft' }, 7)!;
  for (const result of [joined(amended, person), joined(person, amended)]) {
    expect(result).toMatchObject({ notes: 'busy', status: 'draft', photos: [] });
  }
  expect(joined(record, amended)).toMatchObject({ status: 'approved', photos: uploaded });
  expect(amendedVersion<Version>(busy, busy)).toBeNull();
});

test('what the app takes off a list stays off, unless somebody works on that meanwhile', () => {
  const line = { id: 'l1', desc: 'Tap', price: 20 };
  const record: Version = { id: 'a', _u: 5, items: [line] };
  const priced = (was: Version, price: number, time: number) =>
    changedVersion<Version>(was, { ...was, items: [{ ...line, price }] }, time)!;
  const before = priced(record, 30, 50);
  const amended = amendedVersion<Version>(before, { ...before, items: [] })!;
  expect(joined(before, amended).items).toEqual([]);
  expect(joined(priced(before, 40, 60), amended).items).toEqual([{ ...line, price: 40 }]);
});

test('what the app adds on one device to what two people start from stands on both', () => {
  const now = Date.UTC(2026, 1, 3);
  const times = { '*': 1, id: now };
  const record: Version = { id: 'a', _u: now, _when: times, photos: [{ id: 'p1', pending: true }] };
  const uploaded = amendedVersion(record, { ...record, photos: [{ id: 'p1', url: 'x' }] })!;
  const noted = changedVersion(uploaded, { ...uploaded, notes: 'Gate' }, now + 1000)!;
  const linked = amendedVersion(record, { ...record, payToken: 't' })!;
  for (const result of [joined(noted, linked), joined(linked, noted)]) {
    expect(result).toMatchObject({ notes: 'Gate', payToken: 't', photos: [{ url: 'x' }] });
  }
});

test('news that arrives late changes only what nobody has changed since', () => {
  const record: Version = { id: 'a', _u: 5, status: 'sent', notes: '' };
  const was = changedVersion<Version>(record, { ...record, status: 'draft' }, 50)!;
  const news = { ...was, status: 'approved', notes: 'By phone' };
  expect(lateVersion(was, news, 20)).toMatchObject({ status: 'draft', notes: 'By phone' });
  expect(lateVersion(was, { ...was, status: 'approved' }, 20)).toBeNull();
  expect(lateVersion(was, news, 70)).toMatchObject({ status: 'approved', _u: 70 });
});

test('whether an invoice is paid doesn’t depend on who hears of what first', () => {
  const sent: Version = {
    id: 'a',
    _u: 1,
    status: 'sent',
    items: [line],
    payments: [],
    amountPaid: 0,
  };
  const paid = changedVersion<Version>(sent, { ...sent, ...withCard }, 10)!;
  const open = { status: 'sent', payments: [], amountPaid: 0, paidAt: undefined };
  const versions = [
    paid,
    changedVersion<Version>(paid, { ...paid, ...open }, 20)!,
    changedVersion<Version>(sent, { ...sent, status: 'draft', notes: 'Gate' }, 30)!,
    changedVersion<Version>(sent, { ...sent, items: [line, more] }, 40)!,
    changedVersion<Version>(sent, { ...sent, payments: [cash], amountPaid: 10 }, 50)!,
    changedVersion<Version>(
      sent,
      {
        ...sent,
        payments: [{ ...cash, id: 'c3', amount: 25, date: '2026-02-01' }],
        amountPaid: 25,
      },
      60,
    )!,
  ];
  for (const chosen of [versions, versions.filter((_, at) => at !== 1), versions.slice(0, 3)]) {
    joinedInAnyOrder(chosen);
  }
});

const draft: Version = { id: 'a', _u: 1, type: 'invoice', status: 'draft', items: [line] };
const sentAt = (time: number, was = draft, clock = time) =>
  changedVersion<Version>(undefined, { ...was, status: 'sent', sentAt: `day ${clock}` }, time)!;
const priced = (price: number, time: number, was = draft) =>
  changedVersion<Version>(was, { ...was, items: [{ ...line, price }] }, time)!;
const sent = sentAt(10);
const corrected = priced(25, 40, sent);
const grown = { items: [line, more], gst: '10', notes: 'Gate', payments: [cash], amountPaid: 10 };

test.each<[string, readonly Version[], object]>([
  [
    'of what somebody changes without signal all but its price stands',
    [sent, changedVersion<Version>(draft, { ...draft, ...grown }, 30)!],
    { status: 'sent', items: [line], notes: 'Gate', payments: [cash], amountPaid: 10, _u: 30 },
  ],
  [
    'who knows of it corrects it, whatever others do later',
    [sent, corrected, priced(15, 50), changedVersion<Version>(draft, { ...draft, ...grown }, 60)!],
    { items: [{ ...line, price: 25 }], notes: 'Gate' },
  ],
  [
    'it’s sent a second time, by a clock that is behind',
    [sent, corrected, sentAt(30, priced(20, 20, sent), 2), priced(15, 50)],
    { items: [{ ...line, price: 20 }], sentAt: 'day 2' },
  ],
  [
    'a restore brings back the draft',
    [sent, corrected, wholeVersion(priced(15, 5), 50)],
    { status: 'draft', items: [{ ...line, price: 15 }] },
  ],
  [
    'paid on the spot, it hasn’t gone out',
    [changedVersion<Version>(draft, { ...draft, ...withCard }, 10)!, priced(40, 30)],
    { status: 'sent', items: [{ ...line, price: 40 }], amountPaid: 30 },
  ],
  [
    'an older version of the app changes everything at once',
    [sent, { ...draft, items: [more], _u: 30 }],
    { status: 'draft', items: [more] },
  ],
])('an invoice stands as its customer got it: %s', (_, versions, result) => {
  expect(joinedInAnyOrder(versions)).toMatchObject(result);
});

test('whoever gives a record another status has seen what it came from', () => {
  const sent: Version = { id: 'a', _u: 1, status: 'sent', items: [line] };
  const paid = changedVersion<Version>(sent, { ...sent, ...withCard }, 10)!;
  const grown = changedVersion<Version>(sent, { ...sent, items: [line, more] }, 20)!;
  const owing = joined(paid, grown);
  expect(owing.status).toBe('sent');
  const draft = changedVersion<Version>(owing, { ...owing, status: 'draft' }, 30)!;
  expect([joined(owing, draft).status, joined(draft, owing).status]).toEqual(['draft', 'draft']);

  const approved = changedVersion<Version>(sent, { ...sent, status: 'approved' }, 20)!;
  const both = joined(paid, approved);
  expect(both.status).toBe('paid');
  const open = changedVersion<Version>(both, { ...both, status: 'sent' }, 30)!;
  // An app that doesn't know `_set` passes it on.
  const byOlder = { ...open, _set: both._set };
  expect([joined(both, byOlder).status, joined(byOlder, both).status]).toEqual(['sent', 'sent']);
});

test.each([
  ['an invoice stays paid, whatever somebody sets who hadn’t heard', 'invoice', 'paid'],
  ['a job that is opened again later is open', 'Deck', 'confirmed'],
])('%s', (_, type, status) => {
  const was: Version = { id: 'a', _u: 5, type, status: 'invoiced' };
  const open = changedVersion<Version>(was, { ...was, status: 'confirmed' }, 20)!;
  const paid = { ...was, status: 'paid' };
  for (const version of [amendedVersion(was, paid)!, changedVersion(was, paid, 10)!]) {
    expect([joined(version, open).status, joined(open, version).status]).toEqual([status, status]);
  }
  const later = changedVersion(was, paid, 30)!;
  expect([joined(later, open).status, joined(open, later).status]).toEqual(['paid', 'paid']);
});

/** How many times 300 random histories are played. */
const SEEDS = Number(process.env.KESTRAVON_SEEDS ?? 8);

test.each(Array.from({ length: SEEDS }, (_, seed) => 20_261_223 + seed * 7919))(
  'devices agree in the end, whatever they change and in which order it arrives (%i)',
  (seed) => {
    const random = randomNumbers(seed);
    for (let history = 0; history < 300; history++) {
      let time = Date.UTC(2026, 1, 3);
      let cloud = randomRecord(random, `${history}`, time);
      const devices: [Version, Version, Version] = [cloud, cloud, cloud];
      const upload = (at: number) => (cloud = stored(joined(cloud, devices[at]!)));
      const pull = (at: number) => (devices[at] = stored(joined(devices[at]!, cloud)));
      for (let step = 0; step < 12; step++) {
        time += Math.floor(random() * 5000);
        const at = pick(random, [0, 1, 2]);
        const was = devices[at]!;
        const doing = random();
        if (doing < 0.5) {
          const now = Math.max(time + at * 7000, (was._u ?? 0) + 1);
          devices[at] = stored(randomChange(random, was, now));
        } else if (doing < 0.75) upload(at);
        else pull(at);
      }
      const [one, other] = devices;
      const both = joined(one, other);
      expect(joined(other, one)).toEqual(both);
      expect(joined(one, both)).toEqual(both);

      for (const exchange of [upload, pull, upload, pull]) [0, 1, 2].forEach(exchange);
      for (const device of devices) expect(device).toEqual(cloud);
    }
  },
);
