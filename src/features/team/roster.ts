/** The other logins in the owner's business, as this device last heard of them. */
import { isObject } from '#core/text';
import { isSupervisorDevice } from '#data/session';
import { readText, writeText } from '#data/storage';
import { dk } from '#data/store';

export interface TeamMember {
  /** The member's user id; while the invitation waits, that of the invitation. */
  readonly member_uid: string;
  readonly email?: string;
  readonly display_name?: string;
  readonly role?: 'office' | 'supervisor';
  /** 'live' has access, 'pending' hasn't accepted yet. */
  readonly status?: 'live' | 'pending';
}

/** It goes with the business's data: one business's names never appear on another's records. */
const ROSTER_KEY = 'vlm_people_roster';

/** Null as long as this device has never heard. */
export function storedRoster(): TeamMember[] | null {
  try {
    const stored: unknown = JSON.parse(readText(dk(ROSTER_KEY)) ?? '');
    return Array.isArray(stored) ? (stored.filter(isObject) as unknown as TeamMember[]) : null;
  } catch {
    return null;
  }
}

export function _peopleRosterSave(roster: readonly TeamMember[]): void {
  writeText(dk(ROSTER_KEY), JSON.stringify(roster));
}

/** Access to the business stays with its owner: office members have all but this. */
export function peopleCanManage(): boolean {
  return !isSupervisorDevice();
}
