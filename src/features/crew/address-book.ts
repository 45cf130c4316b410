import type { OwnerToCrew } from '#core/rail-events';
import { crewOccurrenceId } from '#core/crew-job';
import { lists } from '#data/lists';
import { isEmployeeDevice, maySave } from '#data/roles';
import { readText, writeText } from '#data/storage';
import { railDropQueuedType } from '#features/rail/rail-outbox';
import { shortForm } from './crew-catch-up';
import { crewSendJob } from './crew-dispatch';
import { crewList, hasPhone } from './crew-roster';

/** The saved addresses that crew phones suggest for trips: a copy that follows the business's. */

type AddressBook = OwnerToCrew['addrbook.set']['addrs'];

const CREW_AB_MAX = 100;
const SENT_KEY = 'vlm_crew_ab_';

/** Sends the address book to the phones whose copy is out of date. */
export function crewSyncAddrBook(): void {
  // Whoever keeps the address book also hands it on.
  if (isEmployeeDevice() || !maySave('savedAddrs')) return;
  const members = crewList().filter(hasPhone);
  const addrs = members.length ? crewAddrBookPayload() : [];
  if (!addrs.length) return;
  const hash = shortForm(addrs);
  for (const { id, connectionId = '' } of members) {
    const key = SENT_KEY + connectionId;
    // An older copy that still waits would arrive after the one that the phone has.
    railDropQueuedType(connectionId, 'addrbook.set');
    if (readText(key) === hash) continue;
    void crewSendJob(id, 'addrbook.set', { addrs }, crewOccurrenceId('ab', hash, id)).then(
      (landed) => landed && writeText(key, hash),
    );
  }
}

/** The places used most, without anything that the business knows of them besides. */
export function crewAddrBookPayload(): AddressBook {
  return lists.savedAddrs
    .filter(({ address, lat, lng }) => address && lat != null && lng != null)
    .sort((one, other) => (other.uses ?? 0) - (one.uses ?? 0))
    .slice(0, CREW_AB_MAX)
    .map(({ label = '', address, lat, lng }) => ({ label, address, lat, lng }));
}
