import { newestFirst } from '#core/records';
import type { InboxLead } from '#core/types';
import { lists } from '#data/lists';

/** The uploaded orders, newest first. */
export function inboxLeads(): InboxLead[] {
  return lists.ibJobs.toSorted(newestFirst);
}
