import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, SentLogEntry } from '#core/types';
import { hold, lists } from '#data/lists';
import { setSession } from '#data/session';
import { pullLatest } from '#data/sync';
import { storedRoster } from '#features/team/roster';
import { ask } from '#ui/dialogs';
import { isStillToGo } from './news-before-sending';

vi.mock('#data/sync', () => ({ pullLatest: vi.fn() }));
vi.mock('#features/team/roster', () => ({ lookUpWriter: vi.fn(), storedRoster: vi.fn() }));

const draft: Doc = {
  id: 'd',
  number: 'INV-001',
  type: 'invoice',
  status: 'draft',
  items: [{ desc: 'Tap', qty: '1', price: '100' }],
};
const corrected: Doc = { ...draft, items: [{ desc: 'Tap', qty: '1', price: '300' }] };
const marked: Doc = { ...draft, status: 'sent', sentAt: today('09:02'), sentBy: 'u_ann' };

function today(time: string): string {
  return new Date(`2026-02-03T${time}:00`).toISOString();
}

function mail(fields: Partial<SentLogEntry>): SentLogEntry {
  const texts = { docNumber: '', jobId: '', cust: '', to: '', subject: '', body: '' };
  const entry = { id: `s_${fields.at}`, docId: 'd', docType: 'invoice', status: 'sent' } as const;
  return { ...texts, ...entry, at: today('09:02'), _by: 'u_ann', ...fields };
}

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers({ now: new Date('2026-02-03T09:05:00'), toFake: ['Date'] });
  vi.mocked(storedRoster).mockReturnValue([
    { member_uid: 'u_ann', display_name: 'Ann', role: 'office' },
  ]);
  setSession({ access_token: '', user: { id: 'u_bob' } });
});

interface Case {
  what: string;
  known?: { doc?: Doc; mails?: SentLogEntry[] };
  news?: { doc?: Doc; mails?: SentLogEntry[] };
  question?: string;
}

test.each<Case>([
  { what: 'no news' },
  {
    what: 'Ann’s e-mail',
    news: { mails: [mail({})] },
    question: 'Ann sent it at 9:02am. Send it again?',
  },
  {
    what: 'one that was known a moment ago',
    known: { mails: [mail({})] },
    question: 'Ann sent it at 9:02am. Send it again?',
  },
  {
    what: 'one of last week that was known',
    known: { mails: [mail({ at: '2026-01-27T00:00:00Z' })] },
  },
  {
    what: 'one of last week that wasn’t',
    news: { mails: [mail({ at: '2026-01-27T00:00:00Z' })] },
    question: 'Ann sent it on Tue 27 Jan 2026. Send it again?',
  },
  { what: 'one’s own', known: { mails: [mail({ _by: 'u_bob' })] } },
  {
    what: 'one’s own from another device',
    news: { mails: [mail({ _by: 'u_bob' })] },
    question: 'You sent it at 9:02am. Send it again?',
  },
  { what: 'a message about it', news: { mails: [mail({ docType: 'message' })] } },
  { what: 'one that nobody is sure of', news: { mails: [mail({ status: 'unsure' })] } },
  { what: 'a failed try', news: { doc: marked, mails: [mail({ status: 'failed' })] } },
  {
    what: 'marked as sent by hand',
    news: { doc: marked },
    question: 'Ann sent it at 9:02am. Send it again?',
  },
  {
    what: 'a corrected price',
    news: { doc: corrected },
    question: 'INV-001 comes to $300.00 now. Send it?',
  },
  {
    what: 'both',
    news: { doc: { ...marked, items: corrected.items }, mails: [mail({})] },
    question: 'Ann sent it at 9:02am. INV-001 comes to $300.00 now. Send it again?',
  },
])('before a paper leaves: $what', async ({ known, news, question }) => {
  hold('docs', [known?.doc ?? draft]);
  hold('sentLog', known?.mails ?? []);
  vi.mocked(pullLatest).mockImplementation(async () => {
    hold('docs', [news?.doc ?? lists.docs[0]!]);
    hold('sentLog', news?.mails ?? lists.sentLog);
    return true;
  });
  vi.mocked(ask).mockResolvedValue(false);
  expect(await isStillToGo('d')).toBe(!question);
  expect(vi.mocked(ask).mock.lastCall?.[0]).toBe(question);
});
