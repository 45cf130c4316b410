import { localDayStr } from '#core/days';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { dashed } from '#core/text';
import type { Expense } from '#core/types';
import { find } from '#data/records';
import { maySee } from '#data/roles';
import { _odoId } from '#features/travel/odometer-readings';
import { toast } from '#ui/message-bar';
import { crewPushProfile } from './crew-profile';
import {
  _railCrewSeen,
  type CrewReport,
  dayOf,
  imageOf,
  logged,
  numberOf,
  report,
  reportNew,
  textOf,
} from './crew-report';
import { crewById, currentSlot } from './crew-roster';

/** What crew members report of money and driving. Ids follow from the event's time. */

export function addExpense(event: CrewReport): boolean {
  const { payload, crewId, name, at } = event;
  _railCrewSeen(event);
  const paid = toNumber(payload.amount);
  if (paid <= 0) return false;
  const amount = paid.toFixed(2);
  const category = textOf(payload.category) || 'Materials & Supplies';
  const where = textOf(payload.where);
  const note = dashed(textOf(payload.what), where);
  const job = find('jobs', textOf(payload.jobId));
  const expense: Expense = {
    id: `e_crew_${at}`,
    date: dayOf(payload.date, at),
    amount,
    category,
    // Receipt scans write the tax in many ways.
    gst: payload.gst == null || toNumber(payload.gst) > 0 ? '10' : '0',
    note: `${note} (added by ${name})`.trim(),
    receiptUrl: imageOf(payload.receiptUrl) || null,
    receiptPending: null,
    paidTo: where,
    _crewBy: crewId,
    _crewNew: true,
    // What the customer pays on top is for the business to set.
    ...(job && {
      billedTo: { kind: 'job', id: job.id, markupPct: 0, at: localDayStr(new Date(at)) },
    }),
    _log: logged(event, [], { a: 'expense', f: `${dollars(amount)} · ${category}` }),
  };
  const added = reportNew(event, 'exps', expense);
  if (added && maySee('exps')) toast(`${name} added a ${dollars(amount)} expense`);
  return added;
}

/** The receipt follows its expense, whose time it names, as soon as it's uploaded. */
export function addReceipt(event: CrewReport): boolean {
  const { payload, crewId } = event;
  _railCrewSeen(event);
  const at = numberOf(payload.at);
  const receiptUrl = imageOf(payload.url);
  const expense = at !== null && find('exps', `e_crew_${at}`);
  if (!expense || !receiptUrl || currentSlot(expense._crewBy ?? '') !== crewId) return false;
  // Without one it may have been taken off again.
  if (expense.receiptUrl || expense._when?.receiptUrl) return false;
  return report(event, 'exps', expense.id, { receiptUrl });
}

export function addTrip(event: CrewReport): boolean {
  const { payload, crewId, at } = event;
  _railCrewSeen(event);
  const km = toNumber(payload.km);
  if (km <= 0) return false;
  const isReturn = Boolean(payload.isReturn);
  return reportNew(event, 'kms', {
    id: `k_crew_${at}`,
    date: dayOf(payload.date, at),
    from: textOf(payload.from) || 'Start',
    to: textOf(payload.to),
    purpose: textOf(payload.purpose) || 'Work',
    km,
    isReturn,
    totalKm: toNumber(payload.totalKm) || (isReturn ? 2 * km : km),
    tripType: 'work',
    jobId: textOf(payload.jobId),
    vehicleId: vehicleOf(event),
    crewId,
    loggedAt: at,
  });
}

/** The member proposes the vehicle that they drive; the business's list stays its own. */
export function addVehicle(event: CrewReport): boolean {
  const { payload, crewId } = event;
  _railCrewSeen(event);
  const [nickname, year, make, model, rego] = ['nickname', 'year', 'make', 'model', 'rego'].map(
    (field) => textOf(payload[field]),
  );
  if (!nickname && !make && !rego) return false;
  const id = `veh_crew_${crewId.replace(/[^a-z0-9]/gi, '') || 'x'}`;
  if (!reportNew(event, 'vehicles', { id, nickname, year, make, model, rego })) return false;
  if (crewId && report(event, 'crew', crewId, { vehicleId: id })) crewPushProfile(crewId);
  return true;
}

export function readOdometer(event: CrewReport): boolean {
  const { payload, at } = event;
  _railCrewSeen(event);
  const start = toNumber(payload.km);
  const vid = vehicleOf(event);
  const date = localDayStr(new Date(at));
  if (start <= 0 || !vid) return false;
  return reportNew(event, 'odo', { id: _odoId(vid, date), vid, date, start });
}

/** The one that the event names, else the one that the member drives. */
function vehicleOf({ payload, crewId }: CrewReport): string {
  return textOf(payload.vehicleId) || crewById(crewId)?.vehicleId || '';
}
