/** What others have done to a document by the time that somebody sends it. */
import { fmtDate, fmtTime, localDayStr, localTimeStr, todayStr } from '#core/days';
import { dollars, shownTotal } from '#core/money';
import { spaced } from '#core/text';
import type { Doc } from '#core/types';
import { settled } from '#core/waits';
import { find } from '#data/records';
import { _who } from '#data/session';
import { pullLatest } from '#data/sync';
import { findName } from '#features/team/attribution';
import { ask } from '#ui/dialogs';
import { brought, lastMail } from './sent-log';

/** How long a send waits to hear what others have done: a pull may be under way, and another one follows it. */
const NEWS_MS = 10_000;

interface Leaving {
  readonly at: string;
  readonly by: string | undefined;
}

/**
 * Fetches the news, and asks whether the document is still to go where it has gone out or its total has
 * changed since the person saw it. False when it isn't.
 */
export async function isStillToGo(docId: string): Promise<boolean> {
  const seen = find('docs', docId);
  const known = seen && lastLeaving(seen);
  await settled(pullLatest(), NEWS_MS);
  const doc = find('docs', docId);
  if (!seen || !doc) return true;
  const last = lastLeaving(doc);
  const isNews = last && (last.at !== known?.at || isOthersOfToday(last));
  const total = shownTotal(doc);
  const isChanged = total !== shownTotal(seen);
  if (!isNews && !isChanged) return true;
  const question = spaced(
    isNews && `${(await findName(last.by)) || 'Somebody'} sent it ${whenOf(last)}.`,
    isChanged && `${doc.number} comes to ${dollars(total)} now.`,
    isNews ? 'Send it again?' : 'Send it?',
  );
  return ask(question, { yes: 'Send' });
}

/** When it last surely left. A failed e-mail leaves its stamps on the document as well. */
function lastLeaving({ id, sentAt, sentBy }: Doc): Leaving | undefined {
  const isOfIt = brought(id);
  const mail = lastMail((entry) => isOfIt(entry) && entry.status === 'sent');
  if (mail) return { at: mail.at, by: mail._by };
  const hasFailed = lastMail((entry) => isOfIt(entry) && entry.status === 'failed');
  return sentAt && !hasFailed ? { at: sentAt, by: sentBy } : undefined;
}

/** The screen may have shown it a moment ago, and nobody looks at a badge that closely. */
function isOthersOfToday({ at, by }: Leaving): boolean {
  return !!by && by !== _who() && localDayStr(new Date(at)) === todayStr();
}

function whenOf({ at }: Leaving): string {
  const time = new Date(at);
  const day = localDayStr(time);
  return day === todayStr() ? `at ${fmtTime(localTimeStr(time))}` : `on ${fmtDate(day)}`;
}
