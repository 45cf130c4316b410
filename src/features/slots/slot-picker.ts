/**
 * The screen on which every form picks a day and a time: the diary of the next weeks, with the free
 * time between the bookings to tap. It saves nothing; the form that opened it gets the slot.
 */
import { addDays, todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { geoResolve } from '#features/places/geocoding';
import { geoKnown } from '#features/places/travel-estimate';
import { ask } from '#ui/dialogs';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { calmMotion } from '#ui/motion';
import { control, element, html, nothing, paint, repeat, type TemplateResult } from '#ui/paint';
import { dateButton, emptyState, screen } from '#ui/parts';
import { _screenStack, closeScreen, openScreen } from '#ui/screens';
import { closedDay, type DayActions, type DaySearch, openDay, slotDay } from './slot-day';
import { slotIsWorkDay, workingWindow } from './slot-hours';
import { diaryOf, homeOf, slotPeople } from './slot-people';
import {
  _slotDurLabel,
  _slotLen,
  _slotMins,
  _slotT,
  lengthOr,
  SLOT_DURS,
  SLOT_HORIZON,
} from './slot-times';
import { crewTip, reasonFor, recommended } from './slot-tips';

export interface SlotPickerOptions {
  title?: string;
  /** One line on what is being booked. */
  what?: string;
  durMins?: number;
  /** Id of the record that is being moved: its own time counts as free. */
  excludeId?: string | null;
  /** The slot that the form holds by now. */
  date?: string;
  time?: string;
  /** Where the work is. */
  address?: string;
  /** Each is on unless it's false: choosing a length, */
  allowDuration?: boolean;
  /** asking before a time outside the working hours is taken, */
  respectWorkHours?: boolean;
  /** and recommending slots. */
  recs?: boolean;
  /** Whether the work can go to somebody of the crew, and to whom it goes by now. */
  crew?: boolean;
  crewId?: string;
  /** Gets the crew member's id, '' for the owner, where there was a choice. */
  onPick?: (date: string, time: string, durMins: number, crewId?: string) => void;
  onDuration?: (durMins: number, label: string) => void;
}

interface SlotContext extends Omit<DaySearch, 'home'> {
  options: SlotPickerOptions;
  fitsOnly: boolean;
  /** Days off that somebody has opened. */
  openDays: ReadonlySet<string>;
}

/** What the open picker books. */
let _slotCtx: SlotContext | null = null;

/** The screen has slid in, or the list is drawn, by then. */
const OPENED_MS = 80;
const DRAWN_MS = 40;
/** How far below the top of the list a day comes to rest. */
const MARGIN_PX = 8;

export function slotPickerScreen(): TemplateResult {
  return screen({
    id: 'm-slotpick',
    title: '',
    onClosed: () => (_slotCtx = null),
    actions: dateButton({
      id: 'slot-chooser',
      name: 'Jump to a date',
      face: ICO.cal,
      look: 'icon',
      preset: () => _slotCtx?.curDate ?? '',
      pick: slotJump,
    }),
    body: html`<div id="slot-bar"></div>
      <div id="slot-list"></div>`,
  });
}

export function openSlotPicker(options: SlotPickerOptions): void {
  const { crew, crewId = '', address = '' } = options;
  const context: SlotContext = {
    options,
    durMins: lengthOr(options.durMins),
    excludeId: options.excludeId,
    curDate: options.date ?? '',
    curTime: options.time ?? '',
    who: crew ? diaryOf(crewId) : undefined,
    target: geoKnown(address),
    fitsOnly: false,
    openDays: new Set(),
  };
  _slotCtx = context;
  // Fresh fields: a time that was typed for the last booking would be taken for a free one.
  paint('slot-list', nothing);
  renderSlotPicker();
  openScreen('m-slotpick');
  element('slot-list').scrollTop = 0;
  showChosenLength();
  if (address && !context.target) findTarget(address, context);
  // Today stands right below the best slots, which would be out of sight.
  if (context.curDate > todayStr()) {
    setTimeout(() => isOpen(context) && slotScrollTo(context.curDate), OPENED_MS);
  }
}

/** The lengths stand in one row, which a phone shows only a part of. */
function showChosenLength(): void {
  const chosen = element('slot-bar').querySelector<HTMLElement>('.slot-lengths > .active');
  const row = chosen?.parentElement;
  if (!row) return;
  const isInView = chosen.offsetLeft + chosen.offsetWidth <= row.clientWidth;
  row.scrollLeft = isInView ? 0 : chosen.offsetLeft - (row.clientWidth - chosen.offsetWidth) / 2;
}

/** Nobody waits for an address to be found: the drives appear once it is. */
function findTarget(address: string, context: SlotContext): void {
  geoResolve(address, (target) => {
    if (!target || !isOpen(context)) return;
    context.target = target;
    renderSlotPicker();
  });
}

function isOpen(context: SlotContext): boolean {
  return _slotCtx === context && _screenStack.includes('m-slotpick');
}

export function closeSlotPicker(): void {
  closeScreen('m-slotpick');
}

export function renderSlotPicker(): void {
  if (!_slotCtx) return;
  paint('m-slotpick-title', _slotCtx.options.title ?? 'Pick a slot');
  paint('slot-bar', slotBar(_slotCtx));
  paint('slot-list', slotList(_slotCtx));
}

/** Changes what the days are judged for, and draws them again. */
function update(changes: Partial<SlotContext>): void {
  Object.assign(_slotCtx ?? {}, changes);
  renderSlotPicker();
}

function slotBar(context: SlotContext): TemplateResult {
  const { options, who, durMins, fitsOnly } = context;
  const { what, allowDuration = true } = options;
  return html`
    ${what ? html`<p class="slot-what">${what}</p>` : nothing}
    ${who === undefined ? nothing : crewBlock(context, who)}
    ${
      allowDuration
        ? html`<div class="slot-chips slot-lengths" role="group" aria-label="How long?">
            <span class="label">How long?</span>
            ${SLOT_DURS.map(([minutes, label]) =>
              chip(label, minutes === durMins, () => slotSetDur(minutes)),
            )}
          </div>`
        : nothing
    }
    <div class="slot-chips">
      ${chip(`${fitsOnly ? '✓ ' : ''}Only days that fit`, fitsOnly, slotToggleFits)}
    </div>
  `;
}

function chip(label: string, active: boolean, press: () => void): TemplateResult {
  return html`<button
    type="button"
    class="chip ${active ? 'active' : ''}"
    aria-pressed=${active}
    @click=${press}
  >
    ${label}
  </button>`;
}

function crewBlock(context: SlotContext, chosen: string): TemplateResult {
  const people = slotPeople();
  const tip = crewTip(people, chosen, context);
  return html`
    ${
      tip
        ? html`<button
            type="button"
            class="slot-tip"
            @click=${() => slotPickCrewDay(tip.who, tip.date)}
          >
            ${ICO.users}<span>${tip.text}</span>${ICO.next}
          </button>`
        : nothing
    }
    <div class="slot-chips" role="group" aria-label="Whose day?">
      ${people.map(({ id, name }) => chip(name, id === chosen, () => slotSetCrew(id)))}
    </div>
  `;
}

function slotList(context: SlotContext): TemplateResult {
  const { fitsOnly, curDate, openDays, durMins, options, who } = context;
  const search: DaySearch = { ...context, home: homeOf(who) };
  const today = todayStr();
  const days = Array.from({ length: SLOT_HORIZON }, (_, ahead) =>
    slotDay(addDays(today, ahead), search),
  ).filter((day) => !fitsOnly || (day.fits && !(day.isOff && !day.items.length)));
  if (!days.length) {
    return emptyState(
      'cal',
      'No openings that long',
      `Nothing in the next ${SLOT_HORIZON} days has a ${_slotLen(durMins)} gap.`,
      html`<button type="button" class="btn" @click=${slotToggleFits}>Show every day</button>`,
    );
  }
  const isClosed = (date: string) => date !== curDate && !openDays.has(date);
  return html`
    ${options.recs === false ? nothing : recommendations(context)}
    ${repeat(
      days,
      ({ date }) => date,
      (day) =>
        day.isOff && !day.items.length && isClosed(day.date)
          ? closedDay(day, ACTIONS)
          : openDay(day, search, ACTIONS),
    )}
  `;
}

const ACTIONS: DayActions = { pick: slotPick, pickOwn: slotPickOwn, open: slotOpenDay };

function recommendations(context: SlotContext): TemplateResult | typeof nothing {
  const best = recommended(context);
  if (!best) return nothing;
  return html`<section class="slot-best">
    <h2>${best.heading}</h2>
    ${best.slots.map(
      (slot) =>
        html`<button type="button" @click=${() => slotPick(slot.date, slot.time)}>
          <b>${slot.dayName} · ${_slotT(slot.startMins)}</b>
          <span class="soft">${reasonFor(slot)}</span>
        </button>`,
    )}
  </section>`;
}

/** Gives a slot to the form that asked for one. */
async function slotPick(date: string, time: string): Promise<void> {
  const context = _slotCtx;
  if (!context) return;
  const { options, durMins, who } = context;
  if (options.respectWorkHours !== false && !isInHours(date, time, durMins)) {
    const isMeant = await ask('This is outside your normal working hours. Book it anyway?');
    if (!isMeant || _slotCtx !== context) return;
  }
  // Closed first, so that whatever the form opens next lands on the form.
  closeSlotPicker();
  const isSet = guarded('slot picked', () => {
    options.onPick?.(date, time, durMins, who);
    return true;
  });
  if (!isSet) toast('Could not set that slot');
}

function isInHours(date: string, time: string, durMins: number): boolean {
  const start = _slotMins(time);
  const { s, e } = workingWindow(date);
  return slotIsWorkDay(date) && start !== undefined && start >= s && start + durMins <= e;
}

function slotPickOwn(date: string): void {
  const input = control(`slot-own-${date}`);
  if (/^([01]\d|2[0-3]):[0-5]\d$/.test(input.value)) {
    void slotPick(date, input.value);
  } else {
    toast('Enter a time like 7:30');
    input.focus();
  }
}

function slotSetDur(minutes: number): void {
  const onDuration = _slotCtx?.options.onDuration;
  guarded('slot length', () => onDuration?.(minutes, _slotDurLabel(minutes)));
  update({ durMins: minutes });
}

export function slotSetCrew(crewId: string): void {
  update({ who: crewId });
}

/** Goes where the crew tip points. */
function slotPickCrewDay(crewId: string, date: string): void {
  update({ who: crewId, fitsOnly: false, openDays: withDay(date) });
  setTimeout(() => slotScrollTo(date), DRAWN_MS);
}

/** The list grows and shrinks by weeks: whoever was in the middle of it stays at that day. */
function slotToggleFits(): void {
  const list = element('slot-list');
  const top = shownDays().find((day) => day.offsetTop + day.offsetHeight > list.scrollTop);
  update({ fitsOnly: !_slotCtx?.fitsOnly });
  if (top && top.offsetTop < list.scrollTop) slotScrollTo(top.dataset.date!, false);
}

function slotOpenDay(date: string): void {
  update({ openDays: withDay(date) });
  slotScrollTo(date, false);
}

function withDay(date: string): Set<string> {
  return new Set([...(_slotCtx?.openDays ?? []), date]);
}

export function slotJump(date: string): void {
  if (!date) return;
  const today = todayStr();
  const last = addDays(today, SLOT_HORIZON - 1);
  const nearest = date < today ? today : date > last ? last : date;
  if (nearest !== date) toast('Showing the nearest date in range');
  update({ openDays: withDay(nearest), fitsOnly: false });
  slotScrollTo(nearest);
}

/** Brings a day to the top of the list, or the next one that is shown. */
function slotScrollTo(date: string, smooth = true): void {
  const day = shownDays().find((shown) => shown.dataset.date! >= date);
  if (!day) return;
  const behavior = smooth && !calmMotion() ? 'smooth' : 'auto';
  element('slot-list').scrollTo({ top: day.offsetTop - MARGIN_PX, behavior });
}

function shownDays(): HTMLElement[] {
  return [...element('slot-list').querySelectorAll<HTMLElement>('[data-date]')];
}
