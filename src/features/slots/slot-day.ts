/** One day of the slot picker: what is booked, and the free time between. */
import type { Coordinates } from '#core/types';
import { todayStr } from '#core/days';
import { geoTravelLabel } from '#features/places/travel-estimate';
import { html, nothing, type Paintable, type TemplateResult } from '#ui/paint';
import { slotFreeMins, slotGaps } from './slot-gaps';
import { slotHoursForDay, slotIsWorkDay } from './slot-hours';
import { type SlotItem, takenOnDate, type Who } from './slot-items';
import { _slotDayName, _slotHHMM, _slotLen, _slotMins, _slotT, type Span } from './slot-times';
import { type SlotTravel, slotStarts, slotTravel } from './slot-travel';

/** What the days are judged for. */
export interface DaySearch {
  durMins: number;
  target: Coordinates | null;
  /**
   * Without a home or a target the drives can't be worked out; the day is judged all the same.
   */
  home: Coordinates | null;
  /**
   * The record that is being moved, so that its present booking doesn't stand in its own way.
   */
  excludeId?: string | null;
  who: Who;
  /** The slot that the form holds by now. */
  curDate: string;
  /**
   * A text that _slotMins can't read marks no gap as booked.
   */
  curTime: string;
}

/**
 * What slotDay works out and closedDay or openDay draws. There is a band for each gap, also for
 * one that is too short: its starts are then empty. A day off can have bands and fit as well.
 */
interface SlotDay {
  date: string;
  items: readonly SlotItem[];
  bands: readonly { gap: Span; travel: SlotTravel; starts: readonly number[] }[];
  fits: boolean;
  isOff: boolean;
}

/**
 * Times are handed over as text, dates as in SlotDay. pickOwn gets the date alone: the typed time
 * is still in the input slot-own-<date>, and the receiver has to read it there.
 */
export interface DayActions {
  pick: (date: string, time: string) => void;
  pickOwn: (date: string) => void;
  open: (date: string) => void;
}

/**
 * Works in one direction: bookings give gaps, a gap with its neighbours gives the drives, and gap,
 * drives and length give the possible starts. Nothing is drawn or stored.
 */
export function slotDay(date: string, search: DaySearch): SlotDay {
  const { durMins, target, home, excludeId, who } = search;
  const items = takenOnDate(date, excludeId, who);
  const bands = slotGaps(date, items).map((gap) => {
    const travel = slotTravel(gap, items, target, home);
    return { gap, travel, starts: slotStarts(gap, travel, durMins) };
  });
  return {
    date,
    items,
    bands,
    fits: bands.some(({ starts }) => starts.length > 0),
    isOff: !slotIsWorkDay(date),
  };
}

/**
 * The folded form of a day. Neither this nor openDay chooses between the two; the caller does, and
 * an opened day off carries a badge instead.
 */
export function closedDay({ date }: SlotDay, { open }: DayActions): TemplateResult {
  return html`<button type="button" class="slot-off" data-date=${date} @click=${() => open(date)}>
    <b>${_slotDayName(date)}</b> day off · tap to open
  </button>`;
}

export function openDay(day: SlotDay, search: DaySearch, actions: DayActions): TemplateResult {
  const { date, items, bands, isOff } = day;
  // Compared with undefined, because midnight is minute 0 and would fail a plain truth test.
  const timed = items.filter((item) => item.start !== undefined);
  // Bookings and gaps become one timeline by their starting minute: a gap from 420, a booking at
  // 540 and a gap from 600 stand in that order. Bookings without a time have no place in it and
  // follow below.
  const rows = [
    ...timed.map((item) => ({ at: item.start!, row: itemRow(item) })),
    ...bands.map((band) => ({ at: band.gap.s, row: gapBand(date, band, search, actions) })),
  ].toSorted((one, other) => one.at - other.at);
  return html`<section class="slot-day" data-date=${date}>
    <header>
      <h2>${_slotDayName(date)}</h2>
      ${isOff ? html`<span class="badge">day off</span>` : nothing} ${dayStatus(day)}
    </header>
    ${ownTime(day, actions)} ${rows.map(({ row }) => row)}
    ${items.filter((item) => item.start === undefined).map(itemRow)}
    ${bands.length ? nothing : html`<p class="soft">${whyNothing(day)}</p>`}
  </section>`;
}

/**
 * Green when a start was found, orange when there are gaps but none fits, grey without gaps. The
 * free time is summed over the gaps themselves, before any driving, so a day can show hours free
 * and still be orange.
 */
function dayStatus({ date, items, bands, fits }: SlotDay): TemplateResult {
  const free = `${_slotLen(slotFreeMins(bands.map(({ gap }) => gap)))} free`;
  if (fits) return html`<span class="slot-status green">${free}</span>`;
  if (bands.length) return html`<span class="slot-status orange">${free} · no gap fits</span>`;
  // If nothing blocks today and there is still no gap, the hours have run out.
  const isOver = date === todayStr() && !items.some((item) => item.blocking);
  return html`<span class="slot-status grey">${isOver ? 'Day’s done' : 'Fully booked'}</span>`;
}

/**
 * Asked by openDay only for a day without bands. Here any item counts, blocking or not, unlike in
 * dayStatus.
 */
function whyNothing({ date, items }: SlotDay): string {
  if (items.length) return 'No openings this day';
  return date === todayStr()
    ? 'Knock-off time — nothing left to book today'
    : 'No hours in this day';
}

/** For a time that no band offers. */
function ownTime({ date, bands }: SlotDay, { pickOwn }: DayActions): TemplateResult {
  // Proposes the start of the first gap, even one that is too short, and otherwise the hour at
  // which the day begins. The assertion relies on that hour being a readable time.
  const start = bands[0]?.gap.s ?? _slotMins(slotHoursForDay(date).start)!;
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    // The same press would answer the question that may come up.
    event.preventDefault();
    pickOwn(date);
  };
  return html`<div class="slot-own">
    <input
      type="time"
      id="slot-own-${date}"
      aria-label="Start on ${_slotDayName(date)}"
      value=${_slotHHMM(start)}
      @keydown=${onKey}
    />
    <button type="button" class="btn small quiet" @click=${() => pickOwn(date)}>
      Use this time
    </button>
  </div>`;
}

/**
 * Looked up by the kind of item: a new kind needs a hue here, or its class would read "undefined".
 */
const ITEM_HUES = { job: 'grey', visit: 'gold', trip: 'blue' } as const;

/**
 * A missing end counts as 0, which is not after the start, so just the start is shown. The note of
 * an item without a time takes the place of the time; with a time it gets a line of its own.
 */
function itemRow({ kind, start, end = 0, name, sub, note }: SlotItem): TemplateResult {
  const isTimed = start !== undefined;
  const until = isTimed && end > start ? ` – ${_slotT(end)}` : '';
  return html`<div class="slot-item edge ${ITEM_HUES[kind]} ${isTimed ? '' : 'soft'}">
    <span class="slot-time">${isTimed ? _slotT(start) + until : note || 'no time'}</span>
    <b>${name}</b>
    ${sub ? html`<span class="slot-sub">${sub}</span>` : nothing}
    ${isTimed && note ? html`<span class="slot-sub">${note}</span>` : nothing}
  </div>`;
}

function gapBand(
  date: string,
  { gap, travel, starts }: SlotDay['bands'][number],
  { durMins, curDate, curTime }: DaySearch,
  { pick }: DayActions,
): TemplateResult {
  const span = `${_slotT(gap.s)} – ${_slotT(gap.e)}`;
  const booked = date === curDate ? _slotMins(curTime) : undefined;
  // The end is excluded: a booking at 600 belongs to the gap that starts at 600, not to the one
  // that ends there.
  const isBooked = booked !== undefined && gap.s <= booked && booked < gap.e;
  // Taken from the travel, so it can be shorter than the span shown beside it.
  const usable = _slotLen(travel.usable);
  // Returns the click handler for a start. Calling pick directly in the template would choose a
  // time while drawing.
  const pickAt = (start: number) => () => pick(date, _slotHHMM(start));
  // Undefined when the length doesn't fit. Otherwise the span itself picks this start, and the
  // chips appear from two starts on, with this one among them.
  const [first] = starts;
  return html`<div class="slot-gap ${first === undefined ? '' : 'fits'}">
    ${isBooked ? html`<span class="slot-now">● Currently booked ${_slotT(booked)}</span>` : nothing}
    <span class="slot-span">
      ${
        first === undefined
          ? html`<span class="slot-time">${span}</span>
              <span>${usable} only — too short for ${_slotLen(durMins)}</span>`
          : html`<button type="button" class="cover slot-time" @click=${pickAt(first)}>
                ${span}
              </button>
              <span class="slot-free">${usable} free</span>`
      }
    </span>
    ${drives(travel)}
    ${
      starts.length > 1
        ? html`<div class="slot-starts">
            ${starts.map(
              (start) =>
                html`<button type="button" class="chip" @click=${pickAt(start)}>
                  ${_slotT(start)}
                </button>`,
            )}
          </div>`
        : nothing
    }
  </div>`;
}

/**
 * A leg that couldn't be estimated is left out, while one of 0 minutes stays, since the test is
 * against undefined. Without any leg the line is omitted.
 */
function drives({ inMins, outMins, homeMins, before, after }: SlotTravel): Paintable {
  const parts = [
    inMins !== undefined && `${geoTravelLabel(inMins)} from ${before?.name}`,
    homeMins !== undefined && `${geoTravelLabel(homeMins)} from home`,
    outMins !== undefined && `${geoTravelLabel(outMins)} on to ${after?.name}`,
  ].filter(Boolean);
  return parts.length ? html`<span class="slot-drive">${parts.join(' · ')}</span>` : nothing;
}
