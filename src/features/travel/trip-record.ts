/** What the trip form means: which fields of a trip it changes, and which places its texts name. */
import { toNumber } from '#core/numbers';
import { folded, streetOf } from '#core/text';
import type { Draft, Trip } from '#core/types';
import { isUnexplained, lacksKm } from './trips';

/** What the form holds; numbers as they were typed. */
export interface TripForm {
  readonly date: string;
  readonly from: string;
  readonly to: string;
  readonly purpose: string;
  readonly km: string;
  readonly odoStart: string;
  readonly odoEnd: string;
  readonly isReturn: boolean;
  readonly tripType: 'work' | 'personal';
  readonly vehicleId: string;
}

const PLAIN_FIELDS = [
  'date',
  'from',
  'to',
  'purpose',
  'isReturn',
  'tripType',
  'vehicleId',
] as const satisfies readonly (keyof TripForm & keyof Trip)[];

const TELLING = ['date', 'from', 'vehicleId'] as const;

/**
 * The fields that the form changes on a logged trip, as it is stored by now; null while the form
 * lacks something. Everything is new on a new trip.
 */
export function loggedFields(form: TripForm, shown: TripForm, trip?: Trip): Partial<Trip> | null {
  const isChanged = (field: keyof TripForm) => !trip || form[field] !== shown[field];
  const km = distance(form, shown, trip);
  // Between two jobs at one address there is none to type.
  const isKnown = km > 0 || (trip?.km === 0 && !lacksKm(trip));
  if (!form.date || !form.from || !form.to || !isKnown) return null;

  const fields: Partial<Draft<Trip>> = Object.fromEntries(
    PLAIN_FIELDS.filter(isChanged).map((field) => [field, form[field]]),
  );
  // Whoever says when or from where unexplained km were driven has made a trip of them: they don't follow the
  // odometer any more.
  if (trip && isUnexplained(trip) && TELLING.some(isChanged)) fields.kmMethod = undefined;
  // The whole address belongs to the text that it stood behind.
  if (form.from !== shown.from) Object.assign(fields, { fromFull: undefined, measured: undefined });
  if (form.to !== shown.to) fields.toFull = undefined;
  if (isChanged('odoStart')) {
    fields.odoStart = toNumber(form.odoStart) || null;
    fields.odoStartFound = undefined;
  }
  if (isChanged('odoEnd')) {
    fields.odoEnd = toNumber(form.odoEnd) || null;
    fields.odoEndFound = undefined;
  }
  if (isRead(form, shown, trip)) {
    Object.assign(fields, { odoStartFound: undefined, odoEndFound: undefined });
  }
  if (km !== trip?.km) {
    Object.assign(fields, {
      km,
      needsKm: undefined,
      kmFailure: undefined,
      kmMethod: undefined,
      kmCalculatedAt: undefined,
      measured: undefined,
    } satisfies Partial<Trip>);
  }
  if (km !== trip?.km || isChanged('isReturn')) fields.totalKm = form.isReturn ? km * 2 : km;
  return fields;
}

/**
 * One way, in km. An odometer that was read tells it; values that only stood in the form were worked
 * out from the distance, in whole km, and must not change it.
 */
function distance(form: TripForm, shown: TripForm, trip: Trip | undefined): number {
  if (isRead(form, shown, trip)) return form.isReturn ? kmRead(form) / 2 : kmRead(form);
  return trip && form.km === shown.km ? (trip.km ?? 0) : toNumber(form.km);
}

/** Whether the distance is what the odometer says: it tells the whole way, there and back. */
function isRead(form: TripForm, shown: TripForm, trip: Trip | undefined): boolean {
  if (!toNumber(form.odoStart) || kmRead(form) <= 0) return false;
  if (form.odoStart !== shown.odoStart || form.odoEnd !== shown.odoEnd) return true;
  const wasRead = trip?.odoStart && trip.odoEnd && !trip.odoStartFound && !trip.odoEndFound;
  return !!wasRead && form.isReturn !== shown.isReturn && form.km === shown.km;
}

function kmRead({ odoStart, odoEnd }: TripForm): number {
  return toNumber(odoEnd) - toNumber(odoStart);
}

/** A whole address, and the label that stands for it on trips. */
export interface KnownPlace {
  readonly label?: string;
  readonly address: string | null | undefined;
}

/**
 * The whole address that a text in the form stands for: half of one would be found in another town.
 * The first place with the label counts; a text that is none of them is what somebody typed.
 */
export function addressMeant(text: string, places: readonly KnownPlace[]): string {
  const place = places.find(
    ({ label, address }) => address && folded(label ?? streetOf(address)) === folded(text),
  );
  return place?.address ?? text.trim();
}
