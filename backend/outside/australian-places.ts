import { parseObject } from '#core/text';
import { AUSTRALIAN_TOWNS } from './australian-towns';

export interface Coordinates {
  lat: number;
  lng: number;
}

/** An address as it was understood. */
interface Place extends Coordinates {
  street: string;
  suburb: string;
  state: string;
  postcode: string;
  /** The address names another state or postcode, or a street without a number. */
  partial: boolean;
}

type Town = Omit<Place, 'street' | 'partial'>;

const STATES: Record<string, string> = {
  QLD: 'Queensland',
  NSW: 'New South Wales',
  ACT: 'Australian Capital Territory',
  VIC: 'Victoria',
  TAS: 'Tasmania',
  SA: 'South Australia',
  WA: 'Western Australia',
  NT: 'Northern Territory',
};

const STREET =
  '(?:street|st|road|rd|avenue|ave|drive|dr|terrace|tce|parade|pde|highway|hwy|court|ct|place|pl|lane|way)';

/** In characters. Everybody else would have to wait while an endless one is read. */
const LONGEST_ADDRESS = 300;

/**
 * The places that an address may mean, the likeliest first; none when it names no known town. Of
 * towns that share a name the one nearest to `near` comes first.
 */
export function findPlaces(text: string, near?: Coordinates): Place[] {
  const address = text.slice(0, LONGEST_ADDRESS);
  // A number at the start belongs to the street.
  const postcode = /\D(\d{4})\b\D*$/.exec(address)?.[1];
  const states = Object.keys(STATES).filter((state) =>
    new RegExp(`\\b(?:${state}|${STATES[state]})\\b`, 'i').test(address),
  );
  const found = AUSTRALIAN_TOWNS.flatMap(([state, townPostcode, suburb, lat, lng]) => {
    // "12 Brisbane Street" isn't in Brisbane.
    const named = new RegExp(`\\b${suburb}\\b(?!\\s+${STREET}\\b)`, 'i').exec(address);
    if (!named) return [];
    const agrees =
      (!postcode || postcode === townPostcode) && (states.length === 0 || states.includes(state));
    const town = { suburb, state, postcode: townPostcode, lat, lng };
    return [{ town, agrees, start: named.index, end: named.index + suburb.length }];
  });
  return found
    .filter(({ start, end }) => !found.some((other) => isWithin(start, end, other)))
    .sort(
      (a, b) =>
        Number(b.agrees) - Number(a.agrees) ||
        a.start - b.start ||
        (near ? distanceKm(near, a.town) - distanceKm(near, b.town) : 0),
    )
    .map(({ town, agrees, start }) => placeIn(town, address.slice(0, start), agrees));
}

/** "South Brisbane" isn't "Brisbane". */
function isWithin(start: number, end: number, other: { start: number; end: number }): boolean {
  return other.start <= start && other.end >= end && other.end - other.start > end - start;
}

/** Streets lie around their town's centre, each always at the same spot. */
function placeIn(town: Town, before: string, agrees: boolean): Place {
  const street = before.replace(/[\s,]+$/, '').trim();
  const name = street
    .toLowerCase()
    .replace(new RegExp(`\\b${STREET}\\b`, 'g'), '')
    .replace(/[^a-z]+/g, '');
  const number = Number(/\d+(?=\D*$)/.exec(street)?.[0] ?? 0);
  let hash = 7;
  for (const letter of name) hash = (hash * 31 + letter.charCodeAt(0)) % 10_007;
  const along = (number % 500) * 0.000_01;
  return {
    ...town,
    street,
    lat: round(town.lat + (name ? ((hash % 97) - 48) * 0.000_2 : 0) + along),
    lng: round(town.lng + (name ? ((hash % 89) - 44) * 0.000_2 : 0)),
    partial: !agrees || (street !== '' && number === 0),
  };
}

function round(degrees: number): number {
  return Math.round(degrees * 1e6) / 1e6;
}

export function formattedAddress({ street, suburb, state, postcode }: Place): string {
  return `${street ? `${street}, ` : ''}${suburb} ${state} ${postcode}, Australia`;
}

export function stateName({ state }: Place): string {
  return STATES[state]!;
}

/** An id that names a place for good: it holds what leads back to it. */
export function placeId({ lat, lng }: Coordinates): string {
  return `place_${Buffer.from(JSON.stringify({ lat, lng })).toString('base64url')}`;
}

export function placeOfId(id: string): Coordinates | undefined {
  const encoded = /^place_([\w-]+)$/.exec(id)?.[1] ?? '';
  return asCoordinates(parseObject(Buffer.from(encoded, 'base64url').toString()));
}

/** The coordinates that an object holds, if it holds any. */
export function asCoordinates(given: Record<string, unknown> | null): Coordinates | undefined {
  const { lat, lng } = given ?? {};
  return typeof lat === 'number' && typeof lng === 'number' ? { lat, lng } : undefined;
}

/** As the crow flies. */
export function distanceKm(a: Coordinates, b: Coordinates): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const half = (from: number, to: number) => Math.sin(radians(to - from) / 2) ** 2;
  const across = Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * half(a.lng, b.lng);
  return 2 * 6371 * Math.asin(Math.sqrt(half(a.lat, b.lat) + across));
}
