/** Where a planned trip will start: where the day's chain has the vehicle by then. */
import { type Drive, HOME } from '#core/day-chain';
import { streetOf } from '#core/text';
import { HOME_ADDR } from '#data/business';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { control, html, paint } from '#ui/paint';
import { originOf } from './day-drives';
import { tripDraft } from './trip-draft';
import { _tripFormVehicleId } from './trip-vehicle';

/** Works the start of the trip in the form out again; does nothing while the form logs a trip. */
export function syncScheduledTripOrigin(): void {
  if (!tripDraft._kmScheduled) return;
  const [date, time] = [control('k-date').value, control('k-time').value];
  const id = tripDraft.editKmId ?? 'new';
  const { from, before } = originOf({
    id,
    date,
    time,
    scheduled: true,
    vehicleId: _tripFormVehicleId(),
  });
  const isKnown = date && time && before;
  control('k-from').value = isKnown ? from : HOME;
  if (isKnown) show(`After ${nameOf(before)}`, from);
  else if (date && time) show(HOME, HOME_ADDR || 'No earlier job or trip has an address');
  else show('Set automatically', 'Pick a slot and Kestravon will use the job before it');
}

function nameOf({ id, to }: Drive): string {
  const record = find('jobs', id) ?? find('docs', id);
  return (record ? customerOf(record) : streetOf(to)) || 'Previous stop';
}

function show(main: string, sub: string): void {
  paint('k-origin', html`<b>${main}</b><span class="hint">${sub}</span>`);
}
