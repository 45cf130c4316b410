/** Where the demo takes place: a town that is on no map, at distances that its logbook has driven. */
import { streetOf } from '#core/text';
import type { Coordinates, SavedAddress } from '#core/types';
import { _saNorm, savedAddressId } from '#features/places/address-keys';
import { haversineKm } from '#features/places/straight-line';

/** Off the coast, where nobody lives. */
const HOME: Coordinates = { lat: -24.9, lng: 154.2 };
const KM_A_DEGREE = 111.19;
/** Roads are this much longer than the straight line between their ends. */
const ROAD_FACTOR = 1.3;
const METRES_A_SECOND = 14;

export const PLACES = {
  home: '14 Lorikeet Street, Wattle Cove QLD 4999',
  bathroom: '7 Bellbird Court, Banksia Rise QLD 4999',
  door: '3/22 Casuarina Parade, Wattle Cove QLD 4999',
  driveway: '41 Jacaranda Avenue, Wattle Cove QLD 4999',
  gutters: '9 Quandong Road, Heron Flat QLD 4999',
  fence: '118 Boronia Drive, Banksia Rise QLD 4999',
  marina: '5/2 Marina Walk, Wattle Cove QLD 4999',
  units: '60 Saltbush Street, Heron Flat QLD 4999',
  gutterGuard: '12 Spinifex Close, Wattle Cove QLD 4999',
  hardware: '1 Foundry Lane, Wattle Cove QLD 4999',
  beach: 'Banksia Rise QLD 4999',
} as const;

type Place = keyof typeof PLACES;

/** The road from home in km, and the direction in degrees. */
const WAYS: Record<Place, [km: number, direction: number]> = {
  home: [0, 0],
  bathroom: [18, 20],
  door: [4, 100],
  driveway: [8, 150],
  gutters: [22, 240],
  fence: [17, 35],
  marina: [3, 80],
  units: [20, 250],
  gutterGuard: [5, 170],
  hardware: [6, 200],
  beach: [15, 30],
};

export function demoPlace(place: Place): Coordinates {
  const [km, direction] = WAYS[place];
  const [degrees, angle] = [km / ROAD_FACTOR / KM_A_DEGREE, (direction * Math.PI) / 180];
  return {
    lat: HOME.lat + degrees * Math.cos(angle),
    lng: HOME.lng + (degrees * Math.sin(angle)) / Math.cos((HOME.lat * Math.PI) / 180),
  };
}

/** The address book: with it the slot picker and the logbook know every way. */
export function demoAddresses(): SavedAddress[] {
  return (Object.keys(PLACES) as Place[]).map((place) => {
    const address = PLACES[place];
    const key = _saNorm(address);
    return {
      id: savedAddressId(key),
      key,
      label: streetOf(address),
      address,
      ...demoPlace(place),
      uses: 1,
      verified: true,
      aliases: [address],
      ...(place === 'hardware' && { nick: 'Hardware store' }),
    };
  });
}

/** The roads between places that are known, as the route service answers; null when one isn't. */
export function demoRoute(locations: readonly Partial<Coordinates>[]): object | null {
  const isKnown = ({ lat, lng }: Partial<Coordinates>) => lat !== undefined && lng !== undefined;
  if (!locations.every(isKnown)) return null;
  const legs = locations.slice(1).map((to, at) => {
    const from = locations[at]!;
    const km = haversineKm(from.lat!, from.lng!, to.lat!, to.lng!) * ROAD_FACTOR;
    const distanceMeters = Math.round(km * 1000);
    return { distanceMeters, duration: `${Math.round(distanceMeters / METRES_A_SECOND)}s` };
  });
  return { legs };
}
