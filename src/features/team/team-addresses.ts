/** The logins of everybody in the business, as this device last heard of them. */
import { dataOwner } from '#data/session';
import { readText, writeText } from '#data/storage';
import { dk } from '#data/store';
import { callMembers } from './members-service';

const KEY = 'vlm_team_addresses';

export function teamAddresses(): string[] {
  return (readText(dk(KEY)) ?? '').split('\n');
}

/** Without an answer the device goes by the last one. */
export async function fetchTeamAddresses(): Promise<void> {
  const owner = dataOwner();
  const { addresses } = (await callMembers({ action: 'addresses' })) ?? {};
  if (Array.isArray(addresses) && dataOwner() === owner) writeText(dk(KEY), addresses.join('\n'));
}
