/*
 * Checks the day rules for jobs on a crew phone against a fixed today: which days a job lies on,
 * when it is late, how a list is sorted, what a job is called and which day its drive belongs to.
 * The first rules are handed today as an argument, while dayOfDrive asks the clock, so only the
 * last test needs fake timers. The mock of the rail connections stands at the end, but vitest
 * hoists it above the imports.
 */
import { describe, expect, test, vi } from 'vitest';
import { _empJobLabel, _empJobLate, _empJobOnDay, _empSortJobs, dayOfDrive } from './phone-days';
import type { PhoneJob } from './phone-store';

const TODAY = '2026-02-04';

function job(fields: Partial<PhoneJob>): PhoneJob {
  return { id: 'j', empState: '', ...fields };
}

describe('where a job stands from yesterday to the day after tomorrow, and whether it is overdue', () => {
  test.each<[string, Partial<PhoneJob>, number[], boolean]>([
    ['one day, yesterday', { date: '2026-02-03' }, [3], true],
    ['one day, tomorrow', { date: '2026-02-05' }, [5], false],
    [
      'day two of three',
      { date: '2026-02-03', dateTo: '2026-02-05', multiDay: true },
      [3, 4, 5],
      false,
    ],
    [
      'three days that ended',
      { date: '2026-02-01', dateTo: '2026-02-03', multiDay: true },
      [3],
      true,
    ],
    ['open-ended since last week', { date: '2026-01-28', ongoing: true }, [4], false],
    ['open-ended from tomorrow on', { date: '2026-02-05', ongoing: true }, [5], false],
    ['done', { date: '2026-02-03', empState: 'done' }, [], false],
    ['without a day', {}, [], true],
  ])('%s', (_, fields, days, isLate) => {
    // Seen from 4 February these are yesterday to the day after tomorrow. An open-ended job begun
    // on 28 January is found on the 4th alone, not on the days ahead.
    const found = [3, 4, 5, 6].filter((day) => _empJobOnDay(job(fields), `2026-02-0${day}`, TODAY));
    expect(found).toEqual(days);
    expect(_empJobLate(job(fields), TODAY)).toBe(isLate);
  });
});

test('jobs without a time follow those with one, and the street names a job', () => {
  const jobs = [
    job({ id: 'untimed', date: TODAY }),
    job({ id: 'tomorrow', date: '2026-02-05', time: '07:00' }),
    job({ id: 'early', date: TODAY, time: '07:30' }),
  ];
  // The date decides before the time: 07:00 tomorrow comes after a job of today that has no time.
  expect(_empSortJobs(jobs).map(({ id }) => id)).toEqual(['early', 'untimed', 'tomorrow']);

  const named = { address: '12 High St, Bardon', type: 'Fence', customerName: 'Kelby' };
  const { address: _street, ...noAddress } = named;
  expect(
    [named, noAddress, { customerName: 'Kelby' }, {}].map((fields) => _empJobLabel(job(fields))),
  ).toEqual(['12 High St', 'Fence', 'Kelby', 'Job']);
});

test('the drive to work over several days is logged on the day of the drive', () => {
  // Without an offset the time is read as local, so it is 4 February in whatever zone the test
  // runs.
  vi.useFakeTimers({ now: new Date(`${TODAY}T08:00`) });
  const threeDays = job({ date: '2026-02-03', dateTo: '2026-02-05', multiDay: true });
  expect([threeDays, job({ date: '2026-02-03' }), job({}), null].map(dayOfDrive)).toEqual([
    TODAY,
    '2026-02-03',
    TODAY,
    TODAY,
  ]);
  vi.useRealTimers();
});

vi.mock('#features/rail/rail-connections', () => ({ railConnsOf: () => [] }));
