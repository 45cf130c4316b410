/** The trips of the KM log, newest first. */
import { fmtDate } from '#core/days';
import { ATO_RATE } from '#core/kilometre-rate';
import { dollars } from '#core/money';
import type { Trip } from '#core/types';
import { paintCards } from '#ui/long-list';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { emptyState } from '#ui/parts';
import { byDayDriven } from './day-drives';
import { editKm } from './trip-form';
import { countedKm, lacksKm, wayOf } from './trips';
import { _kmVehId, _multiVehicle, vehLabelForId } from './vehicles';

/** Paints the list into `km-list`. Booked trips live on the Schedule. */
export function renderKmList(trips: readonly Trip[]): void {
  // `toReversed` turns round the days, not the trips within them: each day's group keeps the order
  // that `byDayDriven` gave it.
  const driven = byDayDriven(trips).toReversed().flat();
  if (driven.length) paintCards('km-list', driven, tripCard);
  else paint('km-list', emptyState('car', 'No trips yet', 'Tap KM on a job, or + Trip.'));
}

function tripCard(trip: Trip): TemplateResult {
  const { id, date, purpose, isReturn, tripType } = trip;
  const needsKm = lacksKm(trip);
  const isWork = tripType !== 'personal';
  // A missing distance outranks the trip type, so a personal trip without its distance is orange,
  // not grey. The badge below follows the same order.
  const hue = needsKm ? 'orange' : isWork ? 'blue' : 'grey';
  // This is also worked out for a trip that lacks its distance, but then it isn't shown: the card
  // has a dash and no amount. Personal trips show their distance without an amount.
  const km = countedKm(trip);
  return html`<button type="button" class="card edge trip ${hue}" @click=${() => editKm(id)}>
    <span class="card-title">${wayOf(trip)}</span>
    <span class="card-side">
      ${needsKm ? '—' : `${km.toFixed(1)}km`}
      ${
        isWork && !needsKm
          ? html`<span class="trip-worth">${dollars(km * ATO_RATE)}</span>`
          : nothing
      }
    </span>
    ${purpose ? html`<span class="card-line">${purpose}</span>` : nothing}
    <span class="card-tags">
      <span>${fmtDate(date)}</span>
      ${_multiVehicle() ? html`<span>${vehLabelForId(_kmVehId(trip))}</span>` : nothing}
      <span class="badge ${hue}">${needsKm ? 'Needs km' : isWork ? 'Work' : 'Personal'}</span>
      ${isReturn ? html`<span class="badge">Return</span>` : nothing} ${lastTag(trip)}
    </span>
  </button>`;
}

/**
 * The first case that fits wins: a missing distance hides the odometer altogether, and a start
 * reading that is absent or 0 counts as not recorded, even if there is an end reading. With 45230
 * and 45278 the tag reads "Odo: 45230 → 45278"; without the second it stops after the first.
 */
function lastTag(trip: Trip): TemplateResult {
  const { odoStart, odoEnd, odoWarn } = trip;
  if (lacksKm(trip)) return html`<span>Tap to add the distance</span>`;
  if (!odoStart) return html`<span class="trip-unread">Odo: not recorded</span>`;
  const reading = `Odo: ${odoStart}${odoEnd ? ` → ${odoEnd}` : ''}`;
  return html`<span class=${odoWarn ? 'trip-unread' : ''}>${reading}</span>`;
}
