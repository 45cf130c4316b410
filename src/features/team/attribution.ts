/** Who wrote a record, in words: records carry user ids. */
import { DY, fmtTime, localDayStr, localTimeStr, MO, todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { dotted } from '#core/text';
import type { StoredRecord } from '#core/types';
import { settled } from '#core/waits';
import { dataOwner, sbUser } from '#data/session';
import { html, nothing, type Paintable } from '#ui/paint';
import { lookUpWriter, storedRoster, type TeamMember } from './roster';

/** How long a question waits for a name. */
const LOOK_UP_MS = 3000;

export function byName(userId: string | undefined): string {
  const name = nameOf(userId);
  const role = name !== 'You' && listed(userId)?.role;
  return role ? `${name} (${role === 'office' ? 'Office' : 'Supervisor'})` : name;
}

/** The same for a sentence, without their role, and also of somebody who has only just joined. */
export async function findName(userId: string | undefined): Promise<string> {
  const isKnown = !userId || userId === sbUser() || userId === dataOwner() || listed(userId);
  if (!isKnown) await settled(lookUpWriter(userId), LOOK_UP_MS);
  return nameOf(userId);
}

function nameOf(userId: string | undefined): string {
  if (!userId) return '';
  if (userId === sbUser()) return 'You';
  const member = listed(userId);
  if (member) return String(member.display_name || member.email || 'A team member');
  if (userId === dataOwner()) return 'The owner';
  void lookUpWriter(userId);
  return 'A team member';
}

function listed(userId: string | undefined): TeamMember | undefined {
  return storedRoster()?.find((person) => person.member_uid === userId);
}

/** 'by Jo Nguyen (Office)', for whoever caused one event of a record. */
export function _byTxt(userId: string | undefined): string {
  const name = userId && guarded('person name', () => byName(userId));
  return name ? `by ${name}` : '';
}

export function _byBit(userId: string | undefined): string {
  const by = _byTxt(userId);
  return by && ` · ${by}`;
}

/** 'Changed by You · 4:12pm', with the day in place of the time when it wasn't today. */
export function byLine(record: StoredRecord | undefined, verb = 'Changed'): string {
  if (!record?._by) return '';
  return dotted(`${verb} by ${byName(record._by)}`, byWhen(record._u));
}

function byWhen(time: number | undefined): string {
  if (!time) return '';
  const at = new Date(time);
  if (localDayStr(at) !== todayStr())
    return `${DY[at.getDay()]} ${at.getDate()} ${MO[at.getMonth()]}`;
  return fmtTime(localTimeStr(at));
}

export function byLineHTML(record: StoredRecord | undefined, verb?: string): Paintable {
  const line = byLine(record, verb);
  return line ? html`<p class="by-line">${line}</p>` : nothing;
}
