/*
 * Turns the fields heard for a job into a complete pending job and hands it to the confirmation.
 * _voiceCreateJob fills gaps from the matched client, the transcript and the usual values, and
 * collects a remark for whatever deserves a second look. _voiceSlotPlace then settles the job's
 * place in the diary, and the result goes into the voice session before _voiceConfirmStart reads
 * it. The doubts helper serves the quotes and invoices made by voice as well.
 */
import { freshId } from '#core/records';
import type { Job, SeriesFrequency } from '#core/types';
import { SERIES_FREQUENCIES } from '#features/jobs/job-series';
import type { VoiceConfidence, VoiceFields } from '#features/voice/voice-intent';
import { _vlogSet } from '#features/voice/voice-log';
import { sameTake, voice } from '#features/voice/voice-session';
import { _voiceConfirmStart } from './voice-confirmation';
import { _voiceDurationLabel } from './voice-job-lengths';
import { _voiceLines } from './voice-lines';
import { _voiceMatchClient } from './voice-names';
import { _voiceSlotPlace } from './voice-slots';
import { dayOf, nextDayWith, timeOf } from './voice-times';

const USUAL_START = '08:00';
const USUAL_LENGTH = '1 hr';
const LONGEST_TYPE = 40;

/** How the notes call a field that may have been misheard. */
const _VOICE_FIELD_NICE: { readonly [Field in keyof VoiceFields]?: string } = {
  customerName: 'client name',
  address: 'address',
  jobType: 'job type',
  price: 'price',
  date: 'date',
  time: 'time',
  phone: 'phone',
  recurring: 'repeat frequency',
  notes: 'notes',
  description: 'description',
  lineItems: 'line items',
  duration: 'job length',
};

/** Makes a whole job of what was said, finds its place in the diary, and has it confirmed. */
export async function _voiceCreateJob(
  fields: VoiceFields,
  transcript: string,
  confidence: VoiceConfidence = {},
): Promise<void> {
  // Taken before the wait for a slot, so that a take which has been replaced meanwhile leaves the
  // pending fields alone.
  const isOn = sameTake();
  voice._voiceState = 'idle';
  const checks: string[] = [];
  const name = fields.customerName?.trim() ?? '';
  const customer = _voiceMatchClient(name);
  const dateSaid = dayOf(fields.date);
  const time = timeOf(fields.time);
  // Without a spoken day the time decides it. nextDayWith gets the time as heard, possibly
  // missing, and not the usual 08:00 that the job receives further down.
  const date = dateSaid ?? nextDayWith(time);
  // The transcript stands in for missing notes, and the type can in turn be cut from them: its
  // first 40 characters, or 'Voice job' if there are none. A missing or negative price becomes 0,
  // so -50 is stored as 0.
  const notes = fields.notes?.trim() || transcript;
  const type = fields.jobType?.trim() ?? '';
  if (!type) checks.push('job description was derived — worth a look');

  const heard: Job = {
    id: freshId('j_'),
    date,
    time: time ?? USUAL_START,
    ongoing: false,
    multiDay: false,
    dateTo: null,
    customerId: customer?.id ?? null,
    customerName: customer?.name ?? name,
    type: type || notes.slice(0, LONGEST_TYPE) || 'Voice job',
    address: fields.address?.trim() || customer?.address || '',
    siteContact: '',
    duration: _voiceDurationLabel(fields.duration) ?? USUAL_LENGTH,
    status: 'pending',
    notes,
    phone: fields.phone?.trim() || customer?.phone || '',
    price: Math.max(fields.price ?? 0, 0),
    sourceEmail: '',
    custEmail: customer?.email ?? '',
    lineItems: _voiceLines(fields.lineItems, checks, 'job'),
    photos: [],
    ...seriesOf(fields.recurring, date),
  };
  checks.push(...doubts(confidence));
  if (name && !customer) checks.push(`new client name "${name}" saved on the job`);

  // By now the job has a date and a time in either case, so these flags are the only way for
  // _voiceSlotPlace to tell spoken values from filled-in ones.
  const spoken = { dateSpoken: !!dateSaid, timeSpoken: !!time };
  const job = await _voiceSlotPlace(heard, fields, checks, spoken);
  if (!isOn()) return;
  voice._voicePendingKind = 'job';
  voice._voicePendingJob = job;
  voice._voicePendingChecks = checks;
  _vlogSet('checks', [...checks]);
  _voiceConfirmStart();
}

/** What the AI wasn't sure to have understood. */
export function doubts(confidence: VoiceConfidence): string[] {
  // A field without an entry in the table is passed over, however low its rating. With price 'low'
  // and date 'high' the result is the single remark “double-check the price”.
  return Object.entries(confidence).flatMap(([field, rating]) => {
    const name = _VOICE_FIELD_NICE[field as keyof VoiceFields];
    return name && rating === 'low' ? [`double-check the ${name}`] : [];
  });
}

function seriesOf(said: string | null | undefined, date: string): Partial<Job> {
  // Speech gives 'weekdays' where the series calls it 'weekday'. A frequency that isn't on offer
  // adds no series fields, so the job stays a single one.
  const frequency = said === 'weekdays' ? 'weekday' : said;
  const isOffered = SERIES_FREQUENCIES.some(([offered]) => offered === frequency);
  if (!isOffered) return {};
  return {
    seriesId: freshId('s_'),
    seriesFreq: frequency as SeriesFrequency,
    seriesStart: date,
    seriesHidden: false,
  };
}
