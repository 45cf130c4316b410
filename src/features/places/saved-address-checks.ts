/** Weeds doubtful places out of the address book, little by little and unasked. */
import type { SavedAddress } from '#core/types';
import { wait } from '#core/waits';
import { lists } from '#data/lists';
import { amend, find } from '#data/records';
import { maySave } from '#data/roles';
import { _saLoose, _saNorm } from './address-keys';
import { codeOf, type GeocodeHit, googleGeocodeAddress, NO_SUCH_PLACE } from './route-service';
import { _saBias, _saVerifyRecord } from './saved-addresses';
import { _saDistanceKm } from './straight-line';

const CHECK_AGAIN_MS = 7 * 24 * 60 * 60 * 1000;
const BATCH = 8;
const START_DELAY_MS = 2500;
const PAUSE_MS = 150;
const NAMESAKES_APART_KM = 200;

let _saMigrationRunning = false;

/** Runs when the app opens and after every pull: the most useful places come first. */
export async function savedAddressMigrate(): Promise<void> {
  if (!maySave('savedAddrs')) return;
  _saQuarantineConflicts();
  if (_saMigrationRunning) return;
  const unchecked = lists.savedAddrs
    .filter(
      ({ address, verified, checkedAt = 0 }) =>
        address && !verified && Date.now() - checkedAt > CHECK_AGAIN_MS,
    )
    .toSorted(
      (one, other) =>
        Number(!!other.nick) - Number(!!one.nick) || (other.uses ?? 0) - (one.uses ?? 0),
    )
    .slice(0, BATCH);
  if (!unchecked.length) return;

  _saMigrationRunning = true;
  try {
    await wait(START_DELAY_MS);
    for (const { id } of unchecked) {
      if (!(await checkPlace(id))) return;
      await wait(PAUSE_MS);
    }
  } finally {
    _saMigrationRunning = false;
  }
}

/**
 * False when nothing could be learnt, as without a connection: that says nothing about the place,
 * and asking for the others would fail as well.
 */
async function checkPlace(id: string): Promise<boolean> {
  const address = find('savedAddrs', id)?.address?.trim();
  if (!address) return true;
  const bias = _saBias();
  let hit: GeocodeHit;
  try {
    hit = await googleGeocodeAddress(address, bias);
  } catch (failure) {
    if (!NO_SUCH_PLACE.includes(codeOf(failure, ''))) return false;
    amend('savedAddrs', id, {
      quarantined: true,
      quarantineReason: 'not_verified',
      checkedAt: Date.now(),
    });
    return true;
  }
  // The entry as it is by now: a pull may have brought another, or taken it away.
  const entry = amend('savedAddrs', id, { checkedAt: Date.now() });
  _saVerifyRecord(entry, address, hit, bias);
  return true;
}

/**
 * Of two places with the same street and number in different parts of the country, one is mostly a
 * geocoder's mistake: the weaker one no longer answers for its address. True when anything changed.
 */
export function _saQuarantineConflicts(): boolean {
  const before = lists.savedAddrs;
  for (const { id, key, address, aliases, verified, legacy } of before) {
    if (!verified && !legacy) {
      amend('savedAddrs', id, {
        legacy: true,
        key: key ?? _saNorm(address),
        aliases: aliases ?? [],
      });
    }
  }
  const earlier = new Map<string, SavedAddress[]>();
  for (const entry of lists.savedAddrs) {
    const street = streetPart(entry);
    const namesakes = earlier.get(street) ?? [];
    if (!street) continue;
    separate(namesakes, entry);
    earlier.set(street, [...namesakes, entry]);
  }
  return lists.savedAddrs !== before;
}

function separate(namesakes: readonly SavedAddress[], later: SavedAddress): void {
  for (const earlier of namesakes) {
    if ((_saDistanceKm(earlier, later) ?? 0) <= NAMESAKES_APART_KM) continue;
    const { id } = weakerOf(earlier, later);
    if (find('savedAddrs', id)?.quarantined) continue;
    amend('savedAddrs', id, { quarantined: true, quarantineReason: 'conflicting_location' });
  }
}

function weakerOf(earlier: SavedAddress, later: SavedAddress): SavedAddress {
  if (earlier.verified) return later;
  if (later.verified) return earlier;
  return (earlier.address ?? '').length < (later.address ?? '').length ? earlier : later;
}

/** The address without its town, as far as that can be told. */
function streetPart({ address }: SavedAddress): string {
  const loose = _saLoose(address);
  const street = /^.*?\b(?:st|rd|dr|ave|tce|pde|hwy|ct|pl)\b/.exec(loose)?.[0];
  return (street ?? loose.replace(/\b(?:qld|nsw|vic|tas|sa|wa|nt|act)\b.*/, '')).trim();
}
