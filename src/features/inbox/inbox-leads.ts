import { byMaking } from '#core/records';
import { byText } from '#core/text';
import type { InboxLead } from '#core/types';
import { lists } from '#data/lists';

/** The uploaded orders, newest first. */
export function inboxLeads(): InboxLead[] {
  return lists.ibJobs.toSorted((one, other) => byText(other.at, one.at) || byMaking(other, one));
}
