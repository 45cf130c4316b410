import { _saLoose } from './address-keys';
import type { Bias, GeocodeHit } from './route-service';
import { _saDistanceKm } from './straight-line';

/** From this on a geocoder's answer is taken for the place that was meant. */
export const SURE_ENOUGH = 0.62;

/** How well the geocoder's answer fits the address that it was asked for, from 0 to 1. */
export function _saConfidence(
  address: string,
  hit: Pick<GeocodeHit, 'formattedAddress'> & Partial<GeocodeHit>,
  bias: Bias | null,
): number {
  const asked = _saLoose(address);
  const found = _saLoose(hit.formattedAddress);
  const numbers = (text: string): string[] => text.match(/\b\d+[a-z]?\b/g) ?? [];
  const postcode = /\b\d{4}\b/.exec(asked)?.[0];
  const suburb = _saLoose(hit.suburb);
  const words = asked.split(' ').filter((word) => word.length > 3 && !/^\d/.test(word));

  const samePostcode = !!postcode && found.includes(postcode);
  const sameSuburb = !!suburb && asked.includes(suburb);
  const away = _saDistanceKm(bias, hit) ?? 0;

  let score = 0.45;
  if (numbers(asked).some((number) => numbers(found).includes(number))) score += 0.18;
  if (samePostcode) score += 0.22;
  if (sameSuburb) score += 0.15;
  if (words.length) {
    score += (words.filter((word) => found.includes(word)).length / words.length) * 0.2;
  }
  if (hit.locationType === 'ROOFTOP') score += 0.08;
  if (hit.partialMatch) score -= 0.18;
  // A street of that name in another state: nothing in the address says that it's meant.
  if (away > 200 && !postcode && !sameSuburb) score -= 0.4;
  if (away > 500 && !samePostcode && !sameSuburb) score -= 0.25;
  return Math.round(Math.min(1, Math.max(0, score)) * 100) / 100;
}
