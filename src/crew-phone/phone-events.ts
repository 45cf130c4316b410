import { EMP_JOB_FIELDS } from '#core/crew-job';
import { arrivedAt, eventTime, type RailEvent } from '#core/rail-events';
import { isObject, streetOf } from '#core/text';
import type { Coordinates } from '#core/types';
import { _empDate, _empJobLabel, _empTimeOf, _empWhenLine } from './phone-days';
import { _empNotifAdd } from './phone-news';
import { empScheduleNotifSync } from './phone-reminders';
import {
  _empSave,
  EMP_K,
  empJobById,
  empJobs,
  empMsgs,
  empSetMe,
  type PhoneJob,
  type PhonePhoto,
} from './phone-store';

/** What the owner sends, taken into what this phone knows. */

const FRESH_MS = 7 * 24 * 60 * 60 * 1000;
const MOST_ADDRESSES = 150;
const LABEL_LENGTH = 60;
const ADDRESS_LENGTH = 160;

type Payload = Readonly<Record<string, unknown>>;

/** What is done with each type; true when it changed something. Others are left to newer versions. */
const APPLIERS: Readonly<Record<string, (payload: Payload, event: RailEvent) => boolean>> = {
  'job.assigned': takeJob,
  'job.updated': takeJob,
  'job.unassigned': dropJob,
  'job.removed': dropJob,
  'message.sent': takeMessage,
  'crew.profile': takeProfile,
  'addrbook.set': takeAddresses,
};

/** What of the last sweep is worth a knock while the app isn't looked at. */
export const freshNews = { work: false, message: false };

export function empApplyEvent(event: RailEvent): boolean {
  if (!Object.hasOwn(APPLIERS, event.type)) return false;
  return APPLIERS[event.type]!(event.payload ?? {}, event);
}

/** A phone that joins again reads the whole log: what is old changes it without a word. */
function empEventFresh({ created_at }: RailEvent): boolean {
  return Date.now() - arrivedAt({ created_at }) <= FRESH_MS;
}

/**
 * The owner sends the whole copy of a job each time: what isn't in it has been cleared. Only the
 * fields that belong on a crew phone are kept, whatever arrives.
 */
function takeJob(payload: Payload, event: RailEvent): boolean {
  const sent = isObject(payload.job) ? payload.job : payload;
  const id = String(sent.id ?? '');
  if (!id) return false;
  const fields = EMP_JOB_FIELDS.filter((field) => sent[field] !== undefined);
  const copy = Object.fromEntries(fields.map((field) => [field, sent[field]]));
  const known = empJobById(id);
  const isOpened = event.type === 'job.assigned' && known?.empState === 'done';
  const job = {
    ...copy,
    id,
    photos: [...photosOf(copy.photos), ...ownPhotos(known, photosOf(copy.photos))],
    empState: isOpened ? '' : (known?.empState ?? ''),
    saidOn: known?.saidOn,
    statusAt: Math.max(Number(payload.statusAt) || 0, known?.statusAt ?? 0),
  } as PhoneJob;
  const jobs = empJobs();
  _empSave(EMP_K.jobs, known ? jobs.map((held) => (held.id === id ? job : held)) : [...jobs, job]);
  empScheduleNotifSync();
  if (empEventFresh(event)) tellJob(job, isOpened ? null : known);
  return true;
}

function photosOf(photos: unknown): readonly PhonePhoto[] {
  return Array.isArray(photos) ? photos.filter(isObject) : [];
}

/** A photo that is still on its way from this phone isn't among the owner's yet. */
function ownPhotos(known: PhoneJob | null, sent: readonly PhonePhoto[]): readonly PhonePhoto[] {
  const isSent = ({ id, url }: PhonePhoto) =>
    sent.some((photo) => (url && photo.url === url) || (id && photo.id === id));
  return (known?.photos ?? []).filter((photo) => photo._crewLocal && !isSent(photo));
}

function tellJob(job: PhoneJob, before: PhoneJob | null): void {
  const label = _empJobLabel(job);
  if (!before) {
    _empNotifAdd('new', 'New job', label + _empWhenLine(job), job.id);
  } else {
    const changes = changesOf(before, job);
    if (!changes.length) return;
    _empNotifAdd('change', 'Job changed', `${label} — ${changes.join(', ')}`, job.id);
  }
  freshNews.work = true;
}

function changesOf(before: PhoneJob, job: PhoneJob): string[] {
  const differs = (...fields: (keyof PhoneJob)[]) =>
    fields.some((field) => (before[field] || '') !== (job[field] || ''));
  const { date, time, address } = job;
  return [
    differs('date', 'time') && `now ${_empDate(date)}${time ? ` ${_empTimeOf(time)}` : ''}`,
    differs('address') && `now at ${streetOf(address)}`,
    differs('duration') && 'duration changed',
    differs('notes') && 'notes updated',
    differs('siteContact') && 'site contact updated',
  ].filter((change) => change !== false);
}

function dropJob(payload: Payload, event: RailEvent): boolean {
  const job = empJobById(String(payload.jobId ?? payload.id ?? ''));
  if (!job) return false;
  _empSave(
    EMP_K.jobs,
    empJobs().filter(({ id }) => id !== job.id),
  );
  empScheduleNotifSync();
  // What the member has finished themselves is no loss to tell of.
  if (empEventFresh(event) && job.empState !== 'done') {
    _empNotifAdd('removed', 'Taken off a job', _empJobLabel(job) + _empWhenLine(job));
  }
  return true;
}

function takeMessage(payload: Payload, event: RailEvent): boolean {
  const at = eventTime(event);
  const id = String(payload.id ?? `m_${at}`);
  const messages = empMsgs();
  if (!payload.text || messages.some((message) => message.id === id)) return false;
  const unread = empEventFresh(event);
  _empSave(EMP_K.msgs, [...messages, { id, text: String(payload.text), mine: false, at, unread }]);
  if (unread) freshNews.message = true;
  return true;
}

/** A name can't be taken away, a vehicle can. */
function takeProfile({ name, boss, vehicleId, vehicleName }: Payload): boolean {
  empSetMe({
    ...(name ? { name: String(name) } : {}),
    ...(boss ? { boss: String(boss) } : {}),
    vehicleId: String(vehicleId ?? ''),
    vehicleName: String(vehicleName ?? ''),
  });
  return true;
}

/** The owner's book is the truth: an address that was deleted there leaves the phone. */
function takeAddresses({ addrs }: Payload): boolean {
  if (!Array.isArray(addrs)) return false;
  const places = addrs.filter(isObject).flatMap(({ label, address, ...place }) => {
    const coordinates = coordinatesOf(place);
    if (!address || !coordinates) return [];
    return {
      label: String(label ?? '').slice(0, LABEL_LENGTH),
      address: String(address).slice(0, ADDRESS_LENGTH),
      ...coordinates,
    };
  });
  _empSave(EMP_K.addrs, places.slice(0, MOST_ADDRESSES));
  return true;
}

/** Null unless both are numbers: an unknown place must not count as one off the coast of Africa. */
export function coordinatesOf({ lat, lng }: { lat?: unknown; lng?: unknown }): Coordinates | null {
  const place = { lat: parseFloat(String(lat)), lng: parseFloat(String(lng)) };
  return Number.isFinite(place.lat) && Number.isFinite(place.lng) ? place : null;
}
