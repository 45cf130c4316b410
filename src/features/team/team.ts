import { notBuilt } from '#core/not-built';
import type { StoredRecord } from '#core/types';
import { nothing, type Paintable } from '#ui/paint';

export function peopleBootRoster(): void {
  notBuilt('peopleBootRoster');
}

export async function peopleCheckInvite(): Promise<boolean> {
  notBuilt('peopleCheckInvite');
  return false;
}

export function byName(userId: string | undefined): string {
  notBuilt('byName');
  void userId;
  return '';
}

/** Who changed a record last, and when: 'Changed by You · 9:05 am'. */
export function byLineHTML(record: StoredRecord, verb = 'Changed'): Paintable {
  notBuilt('byLineHTML');
  void [record, verb];
  return nothing;
}
