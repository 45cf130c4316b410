import { spaced } from '#core/text';
import type { Doc, Job } from '#core/types';
import type { SlotOffer } from '#features/voice/voice-pending';
import { voice } from '#features/voice/voice-session';
import type { SlotProposal } from '#features/slots/slot-finder';
import { isDoc } from './voice-doc-checks';
import { _voiceSpokenDate, _voiceSpokenTime } from './voice-times';

/** What is said of a slot that was found, and the step to the next one. */

/** A drive that still counts as being in the area. */
const NEAR_MINS = 15;

/** The slot that the pending record holds. */
export function currentSlot(): SlotProposal | undefined {
  const offer = voice._voiceSlotCtx;
  return offer?.list[offer.idx];
}

/** The record at another time; a series starts on the day of its first visit. */
export function movedTo<Booked extends Job | Doc>(record: Booked, { date, time }: SlotProposal) {
  if (isDoc(record)) return { ...record, visitDate: date, visitTime: time };
  return { ...record, date, time, ...(record.seriesId && { seriesStart: date }) };
}

/** Moves the pending record to the next slot, and after the last one back to the first. */
export function _voiceSlotNext(): SlotProposal | null {
  const { _voiceSlotCtx: offer, _voicePendingJob: record } = voice;
  if (!offer?.list.length || !record) return null;
  const idx = (offer.idx + 1) % offer.list.length;
  const slot = offer.list[idx]!;
  // What was taken, or full, was about the first one.
  voice._voiceSlotCtx = { ...offer, idx, clashName: '', widened: false };
  voice._voicePendingJob = movedTo(record, slot);
  return slot;
}

/** Why it's this slot: said after the record; '' when there is nothing to say. */
export function _voiceSlotPhrase(): string {
  const offer = voice._voiceSlotCtx;
  const slot = currentSlot();
  return offer && slot ? spaced(reason(offer), drive(slot)) : '';
}

function reason({ clashName, wantedTime, widened, wantedDayName }: SlotOffer): string {
  if (clashName) {
    const time = _voiceSpokenTime(wantedTime);
    return `Heads up — ${time} is already taken by ${clashName}, so I found the next opening.`;
  }
  if (!widened || !wantedDayName) return '';
  return `${wantedDayName}’s full for that long, so I looked further out.`;
}

function drive({ beforeName, inMins, homeMins }: SlotProposal): string {
  if (beforeName && inMins !== undefined) {
    return inMins <= NEAR_MINS
      ? `Straight after ${beforeName} — you’re already down that way.`
      : `That’s ${_voiceSlotSpokenLen(inMins)} on from ${beforeName}.`;
  }
  if (homeMins === undefined) return '';
  return `First up that day — about ${_voiceSlotSpokenLen(homeMins)} from home.`;
}

/** All that is said of another slot; '' when there is none. */
export function _voiceSlotShortText(): string {
  const offer = voice._voiceSlotCtx;
  const slot = currentSlot();
  if (!offer || !slot) return '';
  const day = _voiceSpokenDate(slot.date) || slot.date;
  const isFirstAgain = offer.idx === 0 && offer.list.length > 1;
  return spaced(
    `How about ${day} at ${_voiceSpokenTime(slot.time)}.`,
    shortDrive(slot),
    isFirstAgain && 'That’s back to the first one.',
  );
}

function shortDrive({ beforeName, inMins, homeMins }: SlotProposal): string {
  if (beforeName && inMins !== undefined) {
    return inMins <= NEAR_MINS
      ? `Straight after ${beforeName}.`
      : `${_voiceSlotSpokenLen(inMins)} on from ${beforeName}.`;
  }
  return homeMins === undefined ? '' : `First up — ${_voiceSlotSpokenLen(homeMins)} from home.`;
}

/** 95 as "an hour and 35 minutes". */
export function _voiceSlotSpokenLen(minutes: number | undefined): string {
  if (minutes === undefined) return '';
  const whole = Math.round(minutes);
  if (whole < 60) return `${whole} minutes`;
  const hours = Math.floor(whole / 60);
  const rest = whole % 60;
  return `${hours === 1 ? 'an hour' : `${hours} hours`}${rest ? ` and ${rest} minutes` : ''}`;
}
