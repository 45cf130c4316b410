/** The other logins in the owner's business, as this device last heard of them. */
import { isObject } from '#core/text';
import { _isDemoMode } from '#data/mode';
import { noteChange } from '#data/records';
import { dataOwner, isSupervisorDevice, SB_SESSION } from '#data/session';
import { readText, writeText } from '#data/storage';
import { dk } from '#data/store';
import { callMembers } from './members-service';

export interface TeamMember {
  /** The member's user id; while the invitation waits, that of the invitation. */
  readonly member_uid: string;
  readonly email?: string;
  readonly display_name?: string;
  readonly role?: 'office' | 'supervisor';
  /** 'live' has access, 'pending' hasn't accepted yet. */
  readonly status?: 'live' | 'pending';
}

export const rosterHooks = {
  /** The list has come, or couldn't be had. */
  answered: (hasCome: boolean): void => void hasCome,
};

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

function _peopleRosterSave(roster: readonly TeamMember[]): void {
  writeText(dk(ROSTER_KEY), JSON.stringify(roster));
}

/** Access to the business stays with its owner: office members have all but this. */
export function peopleCanManage(): boolean {
  return !isSupervisorDevice();
}

/** Names on the records are right from the start, also without signal; the fresh list follows. */
export function peopleBootRoster(): void {
  if (SB_SESSION && !_isDemoMode) void peopleRefresh();
}

/** Whom the list has been fetched for: those who have left stay without a name. */
const lookedUp = new Set<string>();
/** The list that is on its way, for all who turn out to be missing meanwhile. */
let lookingUp: Promise<boolean> | null = null;

/** Finds the name of a writer who isn't on the list: they may have joined since this device got it. */
export async function lookUpWriter(userId: string): Promise<void> {
  if (!SB_SESSION) return;
  if (lookedUp.has(userId)) {
    await lookingUp;
    return;
  }
  lookedUp.add(userId);
  lookingUp ??= peopleRefresh().finally(() => (lookingUp = null));
  if (!(await lookingUp)) lookedUp.delete(userId);
}

/** Fetches the list; true when it came. */
export async function peopleRefresh(): Promise<boolean> {
  // The answer to a team member would be about a business of their own.
  if (!peopleCanManage()) return false;
  const owner = dataOwner();
  const { roster } = (await callMembers({ action: 'roster' })) ?? {};
  if (dataOwner() !== owner) return false;
  const hasCome = Array.isArray(roster);
  if (hasCome) {
    _peopleRosterSave(roster as TeamMember[]);
    // Jobs and documents say who changed them.
    noteChange('jobs');
    noteChange('docs');
  }
  rosterHooks.answered(hasCome);
  return hasCome;
}
