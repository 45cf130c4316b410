/*
 * Brings jobs, site visits and planned trips into one form, AgendaItem, so that they can be
 * sorted, read out and listed together. _voiceAgendaItemsForDay collects a day's records and
 * converts them through itemOfStop and itemOfTrip; spokenItem and itemRow then turn an item into
 * words or a row. The resolvers at the top settle which day a question means.
 */
import { addDays, isDay, todayStr } from '#core/days';
import { dotted, spaced } from '#core/text';
import type { Job, JobStatus, Trip } from '#core/types';
import { jobsOn } from '#data/day-work';
import { customerOf } from '#data/names';
import { maySave } from '#data/roles';
import { viewVisit } from '#features/documents/visit-viewer';
import { viewJob } from '#features/jobs/job-detail';
import { byTime, visitQuotesOnDate } from '#features/schedule/timeline-days';
import { editScheduledTrip } from '#features/travel/trip-form';
import { tripsOnDate } from '#features/travel/trips';
import type { Paintable, TemplateResult } from '#ui/paint';
import { _suburbFromAddress } from './address-suburb';
import { type ListRow, listRow } from './voice-list';
import { leaveVoice } from './voice-outcome';
import { _voiceVisitScheduleTarget, inDayOrder, type VisitStop } from './voice-stops';
import { _voiceSpokenClock } from './voice-times';

/** What a day holds, as it's read out and listed. */
export interface AgendaItem {
  /**
   * Decides which viewer opens the record, since an id alone doesn't tell what it belongs to.
   */
  readonly _voiceAgendaKind: 'job' | 'visit' | 'trip';
  readonly id: string;
  readonly time: string;
  /** Whom it's for, or where a planned trip goes. */
  readonly customer: string;
  readonly type: string;
  readonly address: string;
  readonly status?: JobStatus;
}

/** 'YYYY-MM-DD' for the day of a question; today when none is named. */
export function _voiceResolveAgendaDay(word: string | null | undefined): string {
  if (word === 'tomorrow') return addDays(todayStr(), 1);
  // Whatever isn't a valid day falls back to today, 'yesterday' included; pastDay catches that
  // word before it gets here.
  return isDay(word) ? word : todayStr();
}

/** The same for a question that looks back. */
export function pastDay(word: string | null | undefined): string {
  return word === 'yesterday' ? addDays(todayStr(), -1) : _voiceResolveAgendaDay(word);
}

/** All that was booked, finished work included. */
export function _voiceJobsForDay(day: string): Job[] {
  // The filter makes a new array, so the sort leaves the one from jobsOn in its order.
  return jobsOn(day)
    .filter(({ status }) => status !== 'cancelled' && status !== 'finalised')
    .sort((a, b) => byTime(a.time, b.time));
}

export function visitsForDay(day: string): VisitStop[] {
  return visitQuotesOnDate(day).map(_voiceVisitScheduleTarget);
}

export function _voiceAgendaItemsForDay(day: string): AgendaItem[] {
  const stops = [..._voiceJobsForDay(day), ...visitsForDay(day)].map(itemOfStop);
  // Sorted after merging, because the three sources arrive one behind the other.
  return [...stops, ...tripsOnDate(day).map(itemOfTrip)].sort(inDayOrder);
}

export function itemOfStop(stop: Job | VisitStop): AgendaItem {
  // The marker property is what tells a visit from a job. Just a job passes on its status.
  const isVisit = '_voiceScheduleKind' in stop;
  return {
    _voiceAgendaKind: isVisit ? 'visit' : 'job',
    id: stop.id,
    time: stop.time ?? '',
    customer: customerOf(stop),
    type: stop.type ?? '',
    address: stop.address ?? '',
    ...(!isVisit && { status: stop.status }),
  };
}

/**
 * The short destination serves as title and the full one as address, and each stands in for the
 * other if it's missing.
 */
function itemOfTrip({ id, time = '', to, toFull, purpose }: Trip): AgendaItem {
  return {
    _voiceAgendaKind: 'trip',
    id,
    time,
    customer: to || toFull || 'Trip',
    type: purpose || 'Trip',
    address: toFull || to || '',
  };
}

/** "7 a.m. Mary Walsh Gutter clean in Oakdale" */
export function spokenItem(item: AgendaItem, withType = true): string {
  // A type is spoken after the customer, or in the customer's place when there is none, so it
  // isn't heard twice. With withType false, “7 a.m. Mary Walsh Gutter clean in Oakdale” becomes “7
  // a.m. Mary Walsh in Oakdale”.
  const { time, customer, type, address } = item;
  const suburb = _suburbFromAddress(address);
  const parts = [
    _voiceSpokenClock(time),
    customer || type || 'a job',
    customer && withType ? type : '',
    suburb && `in ${suburb}`,
  ];
  return spaced(...parts);
}

/** How a list shows it, apart from what stands at the right. */
export function rowOf({ customer, type, address }: AgendaItem): Pick<ListRow, 'title' | 'line'> {
  // The same rule as in spokenItem: once the type has become the title, the second line shows the
  // suburb alone.
  return {
    title: customer || type || 'Job',
    line: dotted(customer && type, _suburbFromAddress(address)),
  };
}

/** A row that opens the record. */
export function itemRow(item: AgendaItem, side: Paintable, time = ''): TemplateResult {
  // A trip opens in its edit form, so its row can be pressed only by someone who may save 'kms'.
  // Jobs and visits can be opened regardless.
  const opens = item._voiceAgendaKind !== 'trip' || maySave('kms');
  const row: ListRow = { ...rowOf(item), time, side };
  return listRow(opens ? { ...row, open: () => voiceAgendaOpen(item) } : row);
}

function voiceAgendaOpen({ id, _voiceAgendaKind: kind }: AgendaItem): void {
  // The viewer runs inside leaveVoice, which takes it as a callback.
  const open = { job: viewJob, visit: viewVisit, trip: editScheduledTrip }[kind];
  leaveVoice(() => open(id));
}
