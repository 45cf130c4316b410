import { durToMins, fmtDate, fmtTime, todayStr } from '#core/days';
import { guarded } from '#core/guard';
import type { Doc, Job } from '#core/types';
import { settled } from '#core/waits';
import { geoResolve } from '#features/places/geocoding';
import {
  slotAutoFind,
  slotClashAt,
  type SlotProposal,
  type SlotSearch,
} from '#features/slots/slot-finder';
import type { SlotItem } from '#features/slots/slot-items';
import {
  _slotDayName,
  _slotLen,
  SLOT_DEFAULT_MINS,
  SLOT_HORIZON,
  SLOT_VISIT_MINS,
} from '#features/slots/slot-times';
import type { VoiceFields } from '#features/voice/voice-intent';
import type { SlotOffer } from '#features/voice/voice-pending';
import { sameTake, voice } from '#features/voice/voice-session';
import { isDoc } from './voice-doc-checks';
import { movedTo } from './voice-slot-words';
import { dayOf } from './voice-times';

/**
 * Finds the place in the diary of what was booked by voice. A free time is taken as it was said; a
 * taken one, or none, becomes the best opening, and the read-back says why.
 */

/** What of the time was said, and not filled in. */
interface SaidWhen {
  readonly dateSpoken: boolean;
  readonly timeSpoken: boolean;
}

interface SearchWindow {
  readonly from?: string;
  readonly to?: string;
  readonly part?: string;
}

interface Found {
  readonly list: readonly SlotProposal[];
  /** The day that was asked for had no room. */
  readonly widened: boolean;
}

/** Without coordinates the search goes on, only blind to the drive. */
const LOOKUP_LIMIT_MS = 4000;

/** The job at its time. Notes go to `checks`. */
export async function _voiceSlotPlace(
  job: Job,
  fields: VoiceFields,
  checks: string[],
  spoken: SaidWhen,
): Promise<Job> {
  const isOn = sameTake();
  voice._voiceSlotCtx = null;
  const durMins = lengthOf(job);
  const isFree = fields.autoSlot === true || !spoken.timeSpoken;
  const clash = isFree ? undefined : holderOf(job);
  if (!isFree && !clash) return job;

  await _voiceSlotResolveAddr(job.address);
  if (!isOn()) return job;
  const window = _voiceSlotWindow(fields, spoken.dateSpoken ? job.date : undefined);
  const found = search({ durMins, address: job.address }, window);
  const taken = clash && { name: clash.name, time: job.time };
  voice._voiceSlotCtx = offerOf('job', found, taken, spoken.dateSpoken ? job.date : '');
  const [best] = found.list;
  if (!best) {
    checks.push(
      `no ${_slotLen(durMins)} opening in the next ${SLOT_HORIZON} days — booked as heard, worth a look`,
    );
    return job;
  }
  if (clash) {
    checks.push(`${fmtTime(job.time)} was taken by ${clash.name} — moved to the next opening`);
  } else if (!spoken.dateSpoken) {
    checks.push('no day heard — slotted into the first good opening');
  }
  return movedTo(job, best);
}

/** The document with its site visit at its time, where one was asked for. */
export async function _voiceSlotPlaceVisit(
  doc: Doc,
  fields: VoiceFields,
  checks: string[],
): Promise<Doc> {
  const isOn = sameTake();
  voice._voiceSlotCtx = null;
  const { visitDate, visitTime, siteAddress: address } = doc;
  const durMins = lengthOf(doc);
  const isFree = fields.visitAutoSlot === true || Boolean(visitDate && !visitTime);
  if (!isFree && !(visitDate && visitTime)) return doc;
  const clash = isFree ? undefined : holderOf(doc);
  if (!isFree && !clash) return doc;

  await _voiceSlotResolveAddr(address);
  if (!isOn()) return doc;
  const window = visitDate ? { from: visitDate, to: visitDate } : {};
  const found = search({ durMins, address }, window);
  const taken = clash && { name: clash.name, time: visitTime };
  voice._voiceSlotCtx = offerOf('visit', found, taken, visitDate);
  const [best] = found.list;
  if (!best) {
    if (visitDate) checks.push('no opening found for the site visit — time left as heard');
    return doc;
  }
  const after = best.beforeName && ` — after ${best.beforeName}`;
  checks.push(`site visit slotted ${fmtDate(best.date)} at ${fmtTime(best.time)}${after}`);
  return movedTo(doc, best);
}

/** Where to look: on the day that was said, else from and to the days of the request. */
export function _voiceSlotWindow(fields: VoiceFields, spokenDay?: string): SearchWindow {
  const part = fields.partOfDay ?? '';
  const window = { part: ['morning', 'afternoon'].includes(part) ? part : undefined };
  if (spokenDay) return { ...window, from: spokenDay, to: spokenDay };
  const today = todayStr();
  const start = dayOf(fields.windowStart) ?? today;
  const from = start < today ? today : start;
  const to = dayOf(fields.windowEnd);
  return { ...window, from, to: to && to >= from ? to : undefined };
}

/** Has an address placed, so that the search can tell the drive to it. */
async function _voiceSlotResolveAddr(address: string | undefined): Promise<void> {
  if (!address) return;
  const lookup = new Promise((resolve) => geoResolve(address, resolve));
  await settled(lookup, LOOKUP_LIMIT_MS);
}

/** Whose booking a new one, or its site visit, would lie on top of. */
export function holderOf(record: Job | Doc): SlotItem | undefined {
  const [day, time] = isDoc(record)
    ? [record.visitDate, record.visitTime]
    : [record.date, record.time];
  const length = lengthOf(record);
  return guarded('clash', () => slotClashAt(day ?? '', time ?? '', length, record.id));
}

function lengthOf(record: Job | Doc): number {
  return isDoc(record)
    ? durToMins(record.visitDuration) || SLOT_VISIT_MINS
    : durToMins(record.duration) || SLOT_DEFAULT_MINS;
}

/** A single day without room widens the search to those after it. */
function search(what: SlotSearch, window: SearchWindow): Found {
  const find = ({ from, to }: SearchWindow) => {
    const days = { fromDate: from, toDate: to, partOfDay: window.part };
    return guarded('slot search', () => slotAutoFind({ ...what, ...days }))?.proposals ?? [];
  };
  const list = find(window);
  if (list.length || !window.from || window.from !== window.to) return { list, widened: false };
  return { list: find({ from: window.from }), widened: true };
}

/** Also when nothing was found: the record then stands where it was wanted, taken or not. */
function offerOf(
  kind: SlotOffer['kind'],
  { list, widened }: Found,
  taken: { name: string; time?: string } | undefined,
  wantedDay: string | undefined,
): SlotOffer {
  return {
    kind,
    list,
    idx: 0,
    clashName: taken?.name ?? '',
    wantedTime: taken?.time ?? '',
    widened,
    wantedDayName: widened && wantedDay ? _slotDayName(wantedDay) : '',
  };
}
