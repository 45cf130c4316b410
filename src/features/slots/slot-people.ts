/** Whose diaries the slot picker can open. */
import type { Coordinates } from '#core/types';
import { HOME_COORDS } from '#data/business';
import { find } from '#data/records';
import { crewLabel, crewList } from '#features/crew/crew-roster';
import type { Who } from './slot-items';

export interface SlotPerson {
  /** A crew member's; '' for the owner. */
  readonly id: string;
  readonly name: string;
}

/** The owner first, then the crew; only the owner while there is no crew. */
export function slotPeople(): SlotPerson[] {
  return [{ id: '', name: 'Me' }, ...crewList().map(({ id }) => ({ id, name: crewLabel(id) }))];
}

/** Whose diary counts for a job: while there is no crew, every job is the owner's. */
export function diaryOf(assignee: string): Who {
  return slotPeople().length > 1 ? assignee : undefined;
}

/** Where a person's day starts; the business's home for the owner and for everybody's diary. */
export function homeOf(who: Who): Coordinates | null {
  return who ? crewHomeCoords(who) : HOME_COORDS;
}

/** Also of a member who has left: jobs may still be theirs. */
function crewHomeCoords(crewId: string): Coordinates | null {
  const { homeLat: lat, homeLng: lng } = find('crew', crewId) ?? {};
  return lat == null || lng == null ? null : { lat, lng };
}
