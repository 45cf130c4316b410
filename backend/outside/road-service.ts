import { isObject } from '#core/text';
import type { OutsideService } from '../backend';
import { Refusal } from '../refusal';
import {
  asCoordinates,
  type Coordinates,
  distanceKm,
  findPlaces,
  formattedAddress,
  placeId,
  placeOfId,
} from './australian-places';

/**
 * Measures roads and finds addresses: through the service that the server's settings name, or else
 * from the Australian towns that this machine knows.
 */

/** Roads are this much longer than the straight line between their ends. */
const ROAD_FACTOR = 1.3;
const METRES_A_SECOND = 14;
/** More than anybody drives to in a day. */
const MOST_STOPS = 100;

/** An address that holds a code plays the service's refusal: "RATE_LIMITED, Bardon". */
const PLAYED_CODE = /\b[A-Z]+(?:_[A-Z]+)+\b/;

/** Passes a request on as it is. */
export async function askRouteService(service: OutsideService, body: object): Promise<Response> {
  try {
    const response = await fetch(service.address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'x-api-key': service.key },
      body: JSON.stringify(body),
    });
    return Response.json(await response.json(), { status: response.status });
  } catch (failure) {
    console.error('The route service gave no answer', failure);
    throw new Refusal(502, { code: 'SERVICE_UNREACHABLE' });
  }
}

/** The road from each location to the next, in their order. */
export function measureRoute(locations: unknown): object {
  if (!Array.isArray(locations) || locations.length < 2 || locations.length > MOST_STOPS) {
    refuse('INVALID_ARGUMENT');
  }
  const stops = locations.map(locate);
  const legs = stops.slice(1).map((stop, index) => {
    const distanceMeters = Math.round(distanceKm(stops[index]!, stop) * ROAD_FACTOR * 1000);
    return { distanceMeters, duration: `${Math.round(distanceMeters / METRES_A_SECOND)}s` };
  });
  return { legs };
}

function locate(location: unknown): Coordinates {
  if (!isObject(location)) refuse('INVALID_LOCATION');
  const address = String(location.address ?? '');
  playRefusal(address);
  const known = location.placeId ? placeOfId(String(location.placeId)) : asCoordinates(location);
  return known ?? findPlaces(address)[0] ?? refuse('NOT_FOUND');
}

/** The likeliest place of an address, near the point that the request gives. */
export function geocode({ address, biasLat, biasLng }: Record<string, unknown>): object {
  const text = String(address ?? '').trim();
  playRefusal(text);
  const near = asCoordinates({ lat: biasLat, lng: biasLng });
  const place = findPlaces(text, near)[0] ?? refuse('ZERO_RESULTS');
  const { suburb, postcode, state, lat, lng, partial } = place;
  return {
    placeId: placeId(place),
    formattedAddress: formattedAddress(place),
    lat,
    lng,
    suburb,
    postcode,
    state,
    country: 'Australia',
    partialMatch: partial,
    locationType: place.street ? 'ROOFTOP' : 'APPROXIMATE',
  };
}

function playRefusal(address: string): void {
  const code = PLAYED_CODE.exec(address)?.[0];
  if (code) refuse(code);
}

function refuse(code: string): never {
  throw new Refusal(400, { code });
}
