/** The backend's route function: road distances, and where an address is. */
import { messageOf } from '#core/guard';
import { toNumber } from '#core/numbers';
import { isObject } from '#core/text';
import type { Coordinates } from '#core/types';
import { efFetch } from '#data/backend-client';

export interface GeocodeHit extends Coordinates {
  placeId: string;
  formattedAddress: string;
  suburb: string;
  postcode: string;
  state: string;
  country: string;
  partialMatch: boolean;
  locationType: string;
}

/** Where to look first. */
export interface Bias extends Coordinates {
  radiusKm?: number;
}

const USUAL_RADIUS_KM = 200;
/** Whoever waits for an address holds up all others. */
const GIVE_UP_MS = 30_000;

/** The codes that say that there is no such place or no road to it; all others say nothing of it. */
export const NO_SUCH_PLACE = [
  'ZERO_RESULTS',
  'NOT_FOUND',
  'INVALID_ARGUMENT',
  'INVALID_LOCATION',
  'ROUTE_NOT_FOUND',
];

const NOT_SET_UP = [
  'PERMISSION_DENIED',
  'UNAUTHENTICATED',
  'NOT_CONFIGURED',
  'GOOGLE_API_DISABLED',
  'GOOGLE_BILLING_DISABLED',
  'GOOGLE_PERMISSION_DENIED',
];
const BUSY = ['RESOURCE_EXHAUSTED', 'RATE_LIMITED', 'HTTP_429'];
const DOUBTFUL_PLACE = [
  'ZERO_RESULTS',
  'NOT_FOUND',
  'INVALID_ARGUMENT',
  'INVALID_LOCATION',
  'INVALID_LOCATIONS',
  'ADDRESS_NOT_VERIFIED',
  'ADDRESS_UNCERTAIN',
];

/** What to tell somebody whose trip is kept until its distance can be had. */
export function googleRouteErrorMessage(code?: string): string {
  const promise = code === 'HOME_NOT_SET' ? '' : ' — your trip has been kept for retry';
  return `${routeTrouble(code)}${promise}.`;
}

/** Why there is no distance, for where nothing has been kept yet; without a full stop. */
export function routeTrouble(code = 'ROUTE_FAILED'): string {
  if (NOT_SET_UP.includes(code) || code.startsWith('GOOGLE_KEY_')) {
    return 'Google routing needs configuration';
  }
  if (BUSY.includes(code)) return 'Google routing is busy';
  if (DOUBTFUL_PLACE.includes(code)) return 'That saved location needs checking';
  if (code === 'HOME_NOT_SET') return 'Set your home address before calculating the first trip';
  return 'Road distance is temporarily unavailable';
}

/** Whether no answer came at all: without signal a failure is the browser's words instead of a code. */
export function lacksSignal(failure = ''): boolean {
  return !/^[A-Z\d_]+$/.test(failure);
}

/** Asks the route function for something; a failure's message is its code. */
export async function askRouteService(
  request: object,
  wanted: 'legs' | 'placeId',
): Promise<Record<string, unknown>> {
  const response = await efFetch('google-route', request, AbortSignal.timeout(GIVE_UP_MS));
  const body: unknown = await response.json().catch(() => null);
  const answer = isObject(body) ? body : {};
  if (response.ok && answer[wanted]) return answer;
  throw new Error(text(answer.code) || `HTTP_${response.status}`);
}

/** Finds an address; a failure's message is its code. */
export async function googleGeocodeAddress(
  address: string,
  bias?: Bias | null,
): Promise<GeocodeHit> {
  const wanted = address.trim();
  if (!wanted) throw new Error('INVALID_ADDRESS');
  const request = { action: 'geocode', address: wanted, ...biasOf(bias) };
  const answer = await askRouteService(request, 'placeId');
  return {
    placeId: text(answer.placeId),
    formattedAddress: text(answer.formattedAddress) || wanted,
    lat: toNumber(answer.lat),
    lng: toNumber(answer.lng),
    suburb: text(answer.suburb),
    postcode: text(answer.postcode),
    state: text(answer.state),
    country: text(answer.country),
    partialMatch: answer.partialMatch === true,
    locationType: text(answer.locationType),
  };
}

function biasOf(bias: Bias | null | undefined): object {
  if (!bias || !Number.isFinite(bias.lat) || !Number.isFinite(bias.lng)) return {};
  const radiusKm = Math.min(500, Math.max(10, bias.radiusKm || USUAL_RADIUS_KM));
  return { biasLat: bias.lat, biasLng: bias.lng, radiusKm };
}

/** The code of whatever went wrong. */
export function codeOf(failure: unknown, otherwise: string): string {
  return messageOf(failure, otherwise);
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
