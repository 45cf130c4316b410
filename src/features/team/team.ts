import { notBuilt } from '#core/not-built';

export function peopleBootRoster(): void {
  notBuilt('peopleBootRoster');
}

export async function peopleCheckInvite(): Promise<boolean> {
  notBuilt('peopleCheckInvite');
  return false;
}
