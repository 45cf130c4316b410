/*
 * Puts together the sentences that let somebody hear a new document or job before agreeing to it.
 * Each text is a row of parts, and a part whose condition fails is falsy and drops out when
 * `spaced` joins them. The reason for a slot comes last, from the shared voice session, and only
 * if its context is of the same kind as the record. Nothing is stored or changed here.
 */
import { docTotal, hasGst } from '#core/money';
import { toNumber } from '#core/numbers';
import { capitalised, spaced } from '#core/text';
import type { Doc, Job, LineItem } from '#core/types';
import { customerOf } from '#data/names';
import { voice } from '#features/voice/voice-session';
import { _VOICE_DUR_SPOKEN, _voiceDurWorthSaying } from './voice-job-lengths';
import { _voiceSlotPhrase } from './voice-slot-words';
import {
  _voiceSpokenDate,
  _voiceSpokenMoney,
  _voiceSpokenTime,
  spokenFrequency,
} from './voice-times';

/** What is read aloud before somebody confirms it: made afresh each time, and with every line. */

export function _voiceDocReadbackText(doc: Doc): string {
  const { type, number, siteAddress, items = [], visitDate, visitTime } = doc;
  // Used only within the sentence about the visit, so a time without a date stays unsaid.
  const visitAt = visitTime ? ` at ${_voiceSpokenTime(visitTime)}` : '';
  return spaced(
    `New ${type}${forCustomer(doc)}. ${number.replace('-', ' ')}.`,
    siteAddress && `At ${siteAddress}.`,
    ...items.map(spokenLine),
    `Total ${_voiceSpokenMoney(docTotal(doc))}${hasGst(doc) ? ' including GST' : ''}.`,
    visitDate && `Site visit ${_voiceSpokenDate(visitDate)}${visitAt}.`,
    visitDate && voice._voiceSlotCtx?.kind === 'visit' && _voiceSlotPhrase(),
  );
}

/**
 * Reads a job in the same way, but leaves out a price that isn't above zero and a duration that
 * isn't worth saying. A duration without spoken words of its own is read as it is stored.
 */
export function _voiceReadbackText(job: Job): string {
  const { type, date, time, duration, address, price, seriesFreq } = job;
  const day = _voiceSpokenDate(date);
  const at = time ? ` at ${_voiceSpokenTime(time)}` : '';
  return spaced(
    `New job${forCustomer(job)}. ${type}.`,
    day && `${capitalised(day)}${at}.`,
    _voiceDurWorthSaying(duration) && `Allowing ${_VOICE_DUR_SPOKEN[duration] ?? duration}.`,
    address && `At ${address}.`,
    toNumber(price) > 0 && `${spokenPrice(toNumber(price))}.`,
    seriesFreq && `Repeating every ${spokenFrequency(seriesFreq)}.`,
    voice._voiceSlotCtx?.kind === 'job' && _voiceSlotPhrase(),
  );
}

/** A line that doesn't say how many is for one. */
export function quantityOf({ qty }: LineItem): number {
  // A quantity of 0 counts as one too, since 0 is falsy.
  return toNumber(qty) || 1;
}

function spokenLine(line: LineItem): string {
  const gist = line._vl || line.desc.trim().split(/\s+/).slice(0, 3).join(' ');
  const quantity = quantityOf(line);
  const price = toNumber(line.price);
  // Being empty for a single piece, this also decides about “each” below: 12 at 60 becomes “, 12,
  // 60 dollars each”, one at 200 just “, 200 dollars”.
  const count = quantity === 1 ? '' : `, ${quantity}`;
  // Only exactly 0 means that the price is open. A negative price is a deduction and is read with
  // its minus.
  if (price === 0) return `${gist}${count} — price to fill in.`;
  return `${gist}${count}, ${_voiceSpokenMoney(price)}${count && ' each'}.`;
}

function spokenPrice(price: number): string {
  return `${Number.isInteger(price) ? price : price.toFixed(2)} dollars`;
}

/**
 * Brings its own leading space, so that without a name the sentence closes up to “New job.”
 */
function forCustomer(record: Job | Doc): string {
  const name = customerOf(record);
  return name && ` for ${name}`;
}
