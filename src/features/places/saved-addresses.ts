/** The address book: every place that the app has located, shared by all devices. */
import { streetOf } from '#core/text';
import type { Coordinates, SavedAddress } from '#core/types';
import { HOME_COORDS } from '#data/business';
import { indexed } from '#data/indexed';
import { lists } from '#data/lists';
import { amend, find, putShared } from '#data/records';
import { maySave } from '#data/roles';
import { _saConfidence, SURE_ENOUGH } from './address-confidence';
import { _saKeys, _saLoose, _saNorm, savedAddressId } from './address-keys';
import type { Bias, GeocodeHit } from './route-service';

const byNickname = indexed('savedAddrs', ({ nick }) => (nick ? _saLoose(nick) : undefined));
const byAddress = indexed('savedAddrs', (entry) =>
  entry.quarantined ? undefined : _saAliases(entry),
);

/**
 * The one place that an address or a nickname means. Null when several could be meant: no place is
 * better than the wrong one.
 */
export function _saFind(text: string | undefined): SavedAddress | null {
  const keys = _saKeys(text);
  return theOne(byNickname(), keys) ?? theOne(byAddress(), keys);
}

function theOne(
  entries: ReturnType<typeof byAddress>,
  keys: readonly string[],
): SavedAddress | null {
  const meant = new Set(keys.flatMap((key) => entries.get(key) ?? []));
  return meant.size === 1 ? [...meant][0]! : null;
}

function _saAliases(entry: SavedAddress): readonly string[] {
  const { key, address, canonicalAddress, formattedAddress, aliases = [] } = entry;
  const texts = [key, address, canonicalAddress, formattedAddress, ...aliases];
  return [...new Set(texts.flatMap(_saKeys))];
}

/** Around home, where most places are. */
export function _saBias(): Bias | null {
  if (!HOME_COORDS || !Number.isFinite(HOME_COORDS.lat) || !Number.isFinite(HOME_COORDS.lng)) {
    return null;
  }
  return { ...HOME_COORDS, radiusKm: 200 };
}

/**
 * Keeps the place of an address in the address book, or refreshes it there, and answers its entry.
 * A place that is known in other words gets no second entry: of two that match, neither would answer.
 */
export function _saStore(
  address: string,
  place: Coordinates | GeocodeHit,
): SavedAddress | undefined {
  const key = _saNorm(address);
  const { lat, lng } = place;
  if (!key.trim() || lat == null || lng == null || !maySave('savedAddrs')) return undefined;
  const lastUsed = Date.now();
  const known = lists.savedAddrs.find((entry) => entry.key === key) ?? _saFind(address);
  const id = known?.id ?? savedAddressId(key);
  if (known) {
    const latest = known.key === key ? address : known.address;
    amend('savedAddrs', id, { address: latest, lat, lng, uses: (known.uses ?? 0) + 1, lastUsed });
  } else {
    const label = streetOf(address) || address;
    const entry = { id, key, label, address, lat, lng, uses: 1, lastUsed, aliases: [address] };
    // Somebody else may just have given this place a nickname.
    putShared('savedAddrs', entry, entry);
  }
  if ('placeId' in place && place.placeId) {
    _saVerifyRecord(find('savedAddrs', id), address, place, _saBias());
  }
  return find('savedAddrs', id);
}

/**
 * Weighs what the geocoder answered for an entry: it becomes verified, or doubtful, and then no
 * longer answers for its address. True when it's verified.
 */
export function _saVerifyRecord(
  entry: SavedAddress | undefined,
  asked: string,
  hit: GeocodeHit | null,
  bias: Bias | null,
): boolean {
  if (!entry || !hit?.placeId) return false;
  const confidence = _saConfidence(asked, hit, bias);
  const now = Date.now();
  if (confidence < SURE_ENOUGH) {
    weighed(entry.id, {
      quarantined: true,
      quarantineReason: 'low_confidence',
      confidence,
      checkedAt: now,
    });
    return false;
  }
  const address = (entry.address || asked).trim();
  const canonicalAddress = hit.formattedAddress || address;
  weighed(entry.id, {
    key: _saNorm(address),
    address,
    canonicalAddress,
    formattedAddress: canonicalAddress,
    googlePlaceId: hit.placeId,
    placeId: hit.placeId,
    lat: hit.lat,
    lng: hit.lng,
    suburb: hit.suburb,
    postcode: hit.postcode,
    state: hit.state,
    country: hit.country || 'Australia',
    source: 'google',
    verified: true,
    verifiedAt: now,
    confidence,
    quarantined: false,
    quarantineReason: undefined,
    aliases: [...new Set([...(entry.aliases ?? []), address, canonicalAddress])],
  });
  return true;
}

function weighed(id: string, fields: Partial<SavedAddress>): void {
  if (maySave('savedAddrs')) amend('savedAddrs', id, fields);
}
