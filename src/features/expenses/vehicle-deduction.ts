/** What the year's driving is worth by both methods of the tax office. The expense tab and the reports ask here. */
import { expGroup } from '#core/expense-groups';
import { type ExpenseSums, expenseSums } from '#core/expense-figures';
import { ATO_RATE } from '#core/kilometre-rate';
import { toCents, toNumber } from '#core/numbers';
import type { Expense, Trip } from '#core/types';
import { countedKm } from '#features/travel/trips';

/** So many kilometres a year can be claimed by the kilometre. */
const MOST_KM = 5000;

export interface VehicleDeduction {
  workKm: number;
  personalKm: number;
  /** The share of work in all driving, in whole per cent. */
  workUse: number;
  /** What the vehicles cost: the sum and the expenses themselves. */
  costs: ExpenseSums;
  expenses: readonly Expense[];
  centsPerKm: number;
  logbook: number;
  bestMethod: 'Logbook' | 'Cents per km';
  best: number;
}

/** The expenses and trips are those of one financial year. */
export function vehicleDeduction(
  yearsExpenses: readonly Expense[],
  yearsTrips: readonly Trip[],
): VehicleDeduction {
  const [workKm, personalKm] = drivenKm(yearsTrips);
  const totalKm = workKm + personalKm;
  const workUse = totalKm > 0 ? Math.round((workKm / totalKm) * 100) : 0;
  const expenses = yearsExpenses.filter(({ category }) => expGroup(category) === 'Vehicle');
  const costs = expenseSums(expenses);
  const centsPerKm = toCents(Math.min(workKm, MOST_KM) * ATO_RATE);
  const logbook = toCents((costs.paid * workUse) / 100);
  return {
    workKm,
    personalKm,
    workUse,
    costs,
    expenses,
    centsPerKm,
    logbook,
    bestMethod: logbook > centsPerKm ? 'Logbook' : 'Cents per km',
    best: Math.max(logbook, centsPerKm),
  };
}

/** Work, then personal. */
function drivenKm(trips: readonly Trip[]): [number, number] {
  const km: [number, number] = [0, 0];
  for (const trip of trips) km[trip.tripType === 'personal' ? 1 : 0] += toNumber(countedKm(trip));
  return km;
}
