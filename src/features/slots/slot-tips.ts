/** What the slot picker recommends above the days. */
import { guarded } from '#core/guard';
import { type SlotProposal, type SlotSearch, slotAutoFind } from './slot-finder';
import type { SlotPerson } from './slot-people';
import { _slotT } from './slot-times';

const MOST_RECOMMENDED = 3;

interface Recommended {
  heading: string;
  slots: SlotProposal[];
}

/** The best slots, one a day; undefined when nothing fits. */
export function recommended(search: SlotSearch): Recommended | undefined {
  const found = guarded('recommended slots', () => slotAutoFind(search));
  if (!found?.proposals.length) return undefined;
  const slots = found.proposals.filter(
    ({ date }, place, all) => all.findIndex((other) => other.date === date) === place,
  );
  return {
    heading: found.target ? 'Best slots · least driving' : 'Soonest that fits',
    slots: slots.slice(0, MOST_RECOMMENDED),
  };
}

export function reasonFor(slot: SlotProposal): string {
  const { beforeName, afterName, inMins, outMins, homeMins } = slot;
  const drive = (minutes: number | undefined) =>
    minutes === undefined ? '' : ` · ${minutes} min drive`;
  if (beforeName) return `after ${beforeName}${drive(inMins)}`;
  if (afterName) return `before ${afterName}${drive(outMins)}`;
  return homeMins === undefined ? 'clear day' : `${homeMins} min from home`;
}

interface CrewTip {
  text: string;
  who: string;
  date: string;
}

/** Who could do it best, when that's somebody else than the person whose diary is open. */
export function crewTip(
  people: readonly SlotPerson[],
  chosen: string,
  search: SlotSearch,
): CrewTip | undefined {
  let best: { person: SlotPerson; slot: SlotProposal } | undefined;
  for (const person of people) {
    const found = guarded('crew tip', () => slotAutoFind({ ...search, who: person.id }));
    const slot = found?.proposals[0];
    if (slot && (!best || slot.score < best.slot.score)) best = { person, slot };
  }
  if (!best || best.person.id === chosen) return undefined;
  const { person, slot } = best;
  const who = person.id ? `${person.name} has` : 'You have';
  const isNear = ['Today', 'Tomorrow'].includes(slot.dayName);
  const when = isNear ? slot.dayName.toLowerCase() : `on ${slot.dayName}`;
  return {
    text: `${who} time ${when} · ${_slotT(slot.startMins)}`,
    who: person.id,
    date: slot.date,
  };
}
