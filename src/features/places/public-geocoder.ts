import type { Coordinates } from '#core/types';
import { SETTINGS } from '#platform/build-settings';

interface Candidate {
  lat?: string;
  lon?: string;
  display_name?: string;
}

/** Words of an address that never are its suburb. */
const _GEO_STOP = new Set(
  `unit shop lot st street ave avenue rd road dr drive ct court cres crescent pl place hwy highway
  tce terrace blvd boulevard ln lane esp esplanade cct circuit pde parade qld nsw vic tas act wa sa
  nt queensland australia the`.split(/\s+/),
);

const GIVE_UP_MS = 20_000;

/**
 * Looks an address up on the public geocoder; `display` is the name of the place that it found. Only
 * a place in the suburb that was typed counts.
 */
export async function geocodeAddress(
  address: string,
  done: (coords: Coordinates | null, place?: { display: string }) => void,
): Promise<void> {
  const found = await findCandidate(address);
  const [lat, lng] = [parseFloat(found?.lat ?? ''), parseFloat(found?.lon ?? '')];
  if (Number.isNaN(lat) || Number.isNaN(lng)) done(null);
  else done({ lat, lng }, { display: found?.display_name ?? '' });
}

async function findCandidate(address: string): Promise<Candidate | undefined> {
  if (!address.trim()) return undefined;
  try {
    const query = new URLSearchParams({
      format: 'json',
      limit: '5',
      countrycodes: 'au',
      q: address,
    });
    const response = await fetch(`${SETTINGS.GEOCODER_URL}/search?${query}`, {
      headers: { 'Accept-Language': 'en', 'User-Agent': 'VlmWorksApp' },
      signal: AbortSignal.timeout(GIVE_UP_MS),
    });
    const candidates = (await response.json()) as Candidate[];
    const suburb = _geoSuburbToken(address);
    return candidates.find(
      ({ display_name: name = '' }) => !suburb || name.toLowerCase().includes(suburb),
    );
  } catch {
    return undefined;
  }
}

/** The last word of an address that can be its suburb. */
function _geoSuburbToken(address: string): string | undefined {
  return address
    .toLowerCase()
    .replace(/[^a-z0-9\s]/g, ' ')
    .split(/\s+/)
    .findLast((word) => word.length >= 3 && /[a-z]/.test(word) && !_GEO_STOP.has(word));
}
