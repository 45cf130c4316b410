import { expect, test } from 'vitest';
import { _kmDriveOrder, type Day, dayChain } from './day-chain';
import type { Job, Trip } from './types';

const job: Job = { id: 'job', date: '2026-03-02', time: '08:00', address: '2 Bay St' };
const pickup: Trip = { id: 'pickup', time: '08:00', scheduled: true, to: 'Depot' };

function day(parts: Partial<Day>): Day {
  const isHome = (address: string) => address === 'Home';
  return { jobs: [], visits: [], trips: [], booked: [], driven: new Set(), isHome, ...parts };
}

test('stops come by time, at one time jobs before visits before trips, untimed ones last', () => {
  const visit = { type: 'quote', number: 'Q1', visitDate: '2026-03-02', siteAddress: '9 Dock Rd' };
  const drives = dayChain(
    day({
      jobs: [
        { ...job, id: 'untimed', time: '' },
        { ...job, id: 'odd', time: '09:00', address: 12 as never },
        { ...job, id: 'nowhere', address: ' ' },
        job,
      ],
      visits: [
        { ...visit, id: 'visit', visitTime: '08:00' } as never,
        { ...visit, id: 'sent', status: 'sent' } as never,
      ],
      booked: [pickup, { ...pickup, id: 'private', tripType: 'personal' }],
    }),
  );
  expect(drives.map(({ id }) => id)).toEqual(['job', 'visit', 'pickup', 'odd', 'untimed']);
  expect(drives.map(({ from }) => from)).toEqual(['Home', '2 Bay St', '9 Dock Rd', 'Depot', '12']);
});

test.each<[string, readonly string[], string[]]>([
  ['behind the drive that it follows', ['job'], ['job', 'typed', 'late']],
  ['at the start of the day', [], ['typed', 'job', 'late']],
  ['though the drive before it is gone', ['gone', 'job'], ['job', 'typed', 'late']],
  ['though each of two follows the other', ['circle', 'job'], ['job', 'typed', 'circle', 'late']],
])('a trip without a time keeps its place %s', (_where, after, expected) => {
  const drive: Trip = { id: 'k1', jobId: 'job', cardLogged: true, time: '08:00' };
  const circle = { id: 'circle', after: ['typed', 'job'] };
  const trips = _kmDriveOrder(
    day({
      trips: [
        { ...drive, id: 'k2', jobId: 'late', time: '15:00' },
        { id: 'typed', after },
        ...(after.includes('circle') ? [circle] : []),
        drive,
      ],
    }),
  );
  expect(trips.map(({ id, jobId }) => jobId ?? id)).toEqual(expected);
});
