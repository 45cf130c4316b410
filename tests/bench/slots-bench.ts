/** The slot picker on a large business: functions of the bench page. */
import { addDays, todayStr } from '#core/days';
import type { CrewMember, SavedAddress } from '#core/types';
import { wait } from '#core/waits';
import { setHome } from '#data/business';
import { hold, lists } from '#data/lists';
import { change } from '#data/records';
import {
  closeSlotPicker,
  openSlotPicker,
  slotJump,
  slotSetCrew,
} from '#features/slots/slot-picker';
import { drawing } from './timing';

const HOME = { lat: -27.5, lng: 153 };
const SITE = '12 Ann St, Toowong QLD 4066';

/** Five people share the work, and every place is known, so that no drive is spared. */
export function prepareSlots(): void {
  setHome('Home', HOME);
  hold(
    'crew',
    Array.from({ length: 4 }, (_, place): CrewMember => ({
      id: `crew/${place + 1}`,
      name: `Crew ${place + 1}`,
    })),
  );
  hold(
    'jobs',
    lists.jobs.map((job, place) => ({
      ...job,
      assignedTo: lists.crew[(place % 5) - 1]?.id ?? '',
    })),
  );
  const addresses = [SITE, ...new Set(lists.custs.map(({ address = '' }) => address))];
  hold(
    'savedAddrs',
    addresses.map((address, place): SavedAddress => ({
      id: `sa_${place}`,
      key: address.toLowerCase().replaceAll(',', ' ').replace(/\s+/g, ' '),
      address,
      ...HOME,
    })),
  );
}

/** Reading once what the picker draws from. */
export function slotsFloor(): Promise<number> {
  const records = [lists.jobs, lists.docs, lists.kms].map((list) => JSON.stringify(list));
  return drawing(() => records.forEach((text) => JSON.parse(text)));
}

/** Opening it right after a change of the records. */
export async function openSlots(round: number): Promise<number> {
  closeSlotPicker();
  change('jobs', lists.jobs[round]?.id, { notes: `Changed in round ${round}` });
  // The repaint after it is no part of the opening.
  await wait(0);
  return drawing(() => openSlotPicker({ address: SITE, crew: true, durMins: 120 }));
}

/** One more step through the open picker: the next week, of the next person. */
export function stepSlots(round: number): Promise<number> {
  return drawing(() => {
    slotSetCrew(lists.crew[round % 4]?.id ?? '');
    slotJump(addDays(todayStr(), (round * 7) % 42));
  });
}
