import { DAY_MS, isDay, localDayStr } from '#core/days';
import { arrivedAt, eventTime, type RailEvent } from '#core/rail-events';
import type { ChangeLogEntry, CrewMember, StoredRecord } from '#core/types';
import { amend, find, type ListName, type RecordOf, seed } from '#data/records';
import { supRestricted } from '#data/session';
import { isOpenable } from '#features/expenses/receipt-viewing';
import type { RailLink } from '#features/rail/rail-connections';
import { crewById, crewLabel, currentSlot } from './crew-roster';

/**
 * What a crew member's phone reported. Every device of the business takes in every event by itself, and
 * may do so twice or days later: whatever is written follows from the event alone, so that all of them
 * make the same records.
 */
export interface CrewReport {
  readonly type: string;
  /** Nobody has checked it: each field may be missing or anything at all. */
  readonly payload: Readonly<Record<string, unknown>>;
  /** The slot of the connection that delivered it, whatever the event says; '' when it has none. */
  readonly crewId: string;
  readonly connectionId: string;
  readonly name: string;
  /** When it happened, by the phone's clock, and when the rail took it, in milliseconds. */
  readonly at: number;
  readonly arrived: number;
}

export function reportOf(event: RailEvent, link: RailLink): CrewReport {
  // The last news of a former phone may come after the new one has joined.
  const crewId = currentSlot(link.employeeId);
  return {
    type: event.type,
    payload: event.payload ?? {},
    crewId,
    connectionId: link.connection_id,
    name: crewLabel(crewId),
    at: eventTime(event),
    arrived: arrivedAt(event),
  };
}

/** The phone is alive, and perhaps says how the member is getting on. */
export function _railCrewSeen(
  { crewId, arrived }: CrewReport,
  patch: Partial<CrewMember> = {},
): void {
  if (!crewId) return;
  // The device that linked the phone may not have sent the member's record yet.
  if (!crewById(crewId) && !supRestricted()) {
    seed('crew', { id: crewId, joinedAt: arrived }, arrived);
  }
  amend('crew', crewId, { lastSeen: arrived, ...patch }, arrived);
}

/**
 * Adds what a report says to a record. False when that is known, or somebody has changed it since. It
 * counts as no later than the record's last change: another device may have deleted the record.
 */
export function report<Name extends ListName>(
  { arrived }: CrewReport,
  list: Name,
  id: string,
  fields: Partial<RecordOf<Name>>,
): boolean {
  const before: StoredRecord | undefined = find(list, id);
  return amend(list, id, fields, Math.min(arrived, (before?._u ?? 0) + 1)) !== before;
}

/**
 * The same for an entry of one of its lists, which counts as a day old: another device may add it later, and
 * what somebody with a slow clock has made of it since must stand.
 */
export function reportEntry<Name extends ListName>(
  event: CrewReport,
  list: Name,
  id: string,
  fields: Partial<RecordOf<Name>>,
): boolean {
  return report({ ...event, arrived: event.arrived - DAY_MS }, list, id, fields);
}

/**
 * Whether an entry of a record's list is there, or has been and was removed: clocks differ, so the times
 * alone don't tell that a removal came after the report.
 */
export function isKnown(
  record: StoredRecord,
  list: 'lineItems' | 'photos' | 'msgs',
  id: string,
): boolean {
  const entries = (record as { [Name in typeof list]?: readonly { id?: string }[] })[list] ?? [];
  return entries.some((entry) => entry.id === id) || `${list}/${id}` in (record._when ?? {});
}

/** Adds a record that a report tells of. False where it's known, or has been deleted since. */
export function reportNew<Name extends ListName>(
  { arrived }: CrewReport,
  list: Name,
  record: RecordOf<Name>,
): boolean {
  if (find(list, record.id)) return false;
  seed(list, record, arrived);
  return find(list, record.id) !== undefined;
}

/** The record's history with what the crew member did. */
export function logged(
  { name, arrived }: CrewReport,
  log: readonly ChangeLogEntry[] = [],
  entry: Pick<ChangeLogEntry, 'a' | 'f'>,
): readonly ChangeLogEntry[] {
  return [...log, { t: arrived, by: '', w: name, ...entry }];
}

/** The texts, numbers and days of a payload, as far as they are any. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

export function numberOf(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}

export function dayOf(value: unknown, at: number): string {
  const day = textOf(value);
  return isDay(day) && !Number.isNaN(Date.parse(day)) ? day : localDayStr(new Date(at));
}

/** An image that a phone has uploaded; '' for an address that must not be loaded. */
export function imageOf(value: unknown): string {
  const address = textOf(value);
  return isOpenable(address) ? address : '';
}
