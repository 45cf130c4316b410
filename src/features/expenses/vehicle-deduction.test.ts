/*
 * Checks both claim methods, and the choice between them, on small made-up years.
 */
import { expect, test } from 'vitest';
import type { Expense, Trip } from '#core/types';
import { vehicleDeduction } from './vehicle-deduction';

const SERVICE: Expense = { id: 'e', category: 'Vehicle Maintenance', amount: '8000', gst: '10' };
const TIMBER: Expense = { id: 'f', category: 'Materials & Supplies', amount: '500' };

// In the second row 3000 of 4000 km is 75 per cent, and that share of 8000 is 6000; timber doesn't
// count. Without driving both give 0, and a tie goes to cents per km.
test.each([
  // By the kilometre no more than 5,000 can be claimed.
  [6200, 0, [], { workUse: 100, centsPerKm: 4400, logbook: 0, bestMethod: 'Cents per km' }],
  [
    3000,
    1000,
    [SERVICE, TIMBER],
    { workUse: 75, logbook: 6000, bestMethod: 'Logbook', best: 6000 },
  ],
  [0, 0, [SERVICE], { workUse: 0, logbook: 0, best: 0, bestMethod: 'Cents per km' }],
])('%i km for work and %i others', (work, personal, expenses, figures) => {
  const trips: Trip[] = [
    { id: '1', totalKm: work },
    { id: '2', totalKm: personal, tripType: 'personal' },
  ];
  expect(vehicleDeduction(expenses, trips)).toMatchObject(figures);
});
