/*
 * Checks three functions that turn stored records into report rows: payees from expenses, journeys
 * from trips and summary lines from expenses. Each gets its records as arguments, so no lists,
 * clock or page have to be set up. The rows are compared whole, which fixes their order as well as
 * their figures.
 */
import { expect, test } from 'vitest';
import type { Expense, Trip } from '#core/types';
import { deductionLines } from './expense-summary';
import { payeesOf } from './subcontractor-report';
import { journeysOf } from './travel-logbook';

test('a subcontractor is one payee, however name and ABN were typed', () => {
  const paid = (paidTo: string, subTaxNo: string, amount: string, subAddr = ''): Expense => ({
    id: amount,
    category: 'Subcontractors',
    paidTo,
    subTaxNo,
    amount,
    subAddr,
  });
  // The first and third entries share a key once case, outer blanks and the spaces in the ABN are
  // gone, so 100 + 50.50 = 150.50. The first spelling is kept, and the address comes from the
  // later entry because the first had none. An amount that is no number counts as 0.
  const payees = payeesOf([
    paid('Jo Tran', '51 824 753 556', '100'),
    paid('Sam', '', '20'),
    paid('jo tran ', '51824753556', '50.50', '1 Bay St'),
    paid('Jo Tran', '11 111 111 111', 'abc'),
    paid('', '', '5'),
    { ...paid('Sam', '', '7'), category: 'Materials & Supplies' },
  ]);
  expect(payees).toEqual([
    { name: 'Jo Tran', abn: '51 824 753 556', address: '1 Bay St', total: 150.5 },
    { name: 'Sam', abn: '', address: '', total: 20 },
    { name: 'Jo Tran', abn: '11 111 111 111', address: '', total: 0 },
    { name: '(no name)', abn: '', address: '', total: 5 },
  ]);
});

test('the logbook shows a return trip as two journeys', () => {
  const trip: Trip = { id: 'k', from: 'Home', to: 'Shop', km: 18, totalKm: 36, isReturn: true };
  const rows = (fields: Partial<Trip>) =>
    journeysOf({ ...trip, ...fields }).map(({ from, odoStart, odoEnd, km }) =>
      [from, odoStart || '-', odoEnd || '-', km].join(' '),
    );
  // The odometer covers 36 km there and back, so the turning point is 45152 + 18 = 45170.
  expect(rows({ odoStart: 45152, odoEnd: 45188 })).toEqual([
    'Home 45152 45170 18',
    'Shop 45170 45188 18',
  ]);
  // With km at 0, each way is half of totalKm.
  expect(rows({ km: 0, odoStart: null })).toEqual(['Home - - 18', 'Shop - - 18']);
  // A single journey takes all 36 km, and a missing end reading is not worked out from the start.
  expect(rows({ isReturn: false, odoStart: 5 })).toEqual(['Home 5 - 36']);
});

test('the expense summary splits vehicle costs into their categories, and nothing else', () => {
  const spent = ['Fuel', 'Parking & Tolls', 'Fuel', 'Equipment Hire', 'Safety Equipment', 'Odd'];
  const expenses = spent.map((category, at): Expense => ({ id: `${at}`, category, amount: '10' }));
  // A category that isn't known, 'Odd', lands under Other.
  expect(deductionLines(expenses)).toEqual([
    { label: 'Other', count: 1, total: 10 },
    { label: 'Tools & Equipment', count: 2, total: 20 },
    { label: 'Vehicle – Fuel', count: 2, total: 20 },
    { label: 'Vehicle – Parking & Tolls', count: 1, total: 10 },
  ]);
});
