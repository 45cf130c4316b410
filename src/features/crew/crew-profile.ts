/*
 * Looks up the member, their connection and their vehicle afresh on each call and queues nothing
 * for a member without a connection known here.
 */
import { guarded } from '#core/guard';
import { _settingsFlat } from '#data/settings-store';
import { railConnById } from '#features/rail/rail-connections';
import { railPush } from '#features/rail/rail-push';
import { vehById, vehLabel } from '#features/travel/vehicles';
import { crewById } from './crew-roster';

/** Tells a member's phone their name, whom they work for and what they drive. */
export function crewPushProfile(crewId: string): void {
  const member = crewById(crewId);
  const link = railConnById(member?.connectionId);
  if (!member || !link) return;
  const { name = '', vehicleId = '', _u = Date.now() } = member;
  const vehicle = vehById(vehicleId);
  const profile = {
    name,
    boss: String(_settingsFlat().name ?? ''),
    vehicleId,
    vehicleName: vehicle ? vehLabel(vehicle) : '',
  };
  // Pushes with the same `_u` share an id, such as prof_owner/3_5; a record without `_u` takes the
  // current time.
  guarded('crew profile', () => railPush('crew.profile', profile, `prof_${crewId}_${_u}`, link));
}
