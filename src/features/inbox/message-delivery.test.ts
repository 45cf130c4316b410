/*
 * Checks how a plain message is delivered: its subject, the refusal of a second one meanwhile, the
 * log and diaries afterwards, the handover to the mail program and the HTML. Sending and opening
 * links are mocked, while the log and the diaries are the real ones, so the tests read what a
 * delivery left in the lists. Each test starts with an empty log and one job, Sam's.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { hold, lists } from '#data/lists';
import { buildDocDiary } from '#features/diary/diary-documents';
import { buildJobDiary } from '#features/diary/job-diary';
import { _openExternal } from '#platform/outside-links';
import { type MailFailure, sendMail, tellUnsure } from '#services/mail';
import { toast } from '#ui/message-bar';
import { _cmpAutoSubject, _cmpDeliver, _cmpHtml } from './message-delivery';

// The rest of the module stays real, above all `mayHaveGone`, which decides from the failure
// whether a mail counts as failed or unsure.
vi.mock('#services/mail', async (original) => ({
  ...(await original<object>()),
  sendMail: vi.fn(),
  tellUnsure: vi.fn(),
}));
vi.mock('#platform/outside-links', () => ({ _openExternal: vi.fn() }));

/**
 * The "&" shows whether address and text are encoded. The empty subject makes the delivery take
 * one from the body.
 */
const message = { to: 'a&b@example.com', subject: '', body: 'Running late & sorry' };

beforeEach(() => {
  vi.clearAllMocks();
  hold('sentLog', []);
  hold('jobs', [{ id: 'j_1', customerName: 'Sam' }]);
});

// A sentence needs at least 10 characters before its stop, so "Hi." doesn't end one, and the point
// in 1,250.00 has no space after it. "Ok." is under 6 characters and gets the fallback. The last
// body is cut at 67 characters, then back to a whole word.
test.each([
  ['Hi there, running 20 min late. See you soon.', 'Hi there, running 20 min late'],
  ['Hi. We can come Tuesday to fix the tap.', 'Hi. We can come Tuesday to fix the tap'],
  ['The total is $1,250.00 for both\nThanks', 'The total is $1,250.00 for both'],
  ['Ok.', 'Message from Kestravon'],
  [`${'nine char '.repeat(10)}`, `${'nine char '.repeat(6)}nine…`],
])('the subject of "%s" is "%s"', (body, subject) => {
  expect(_cmpAutoSubject(body)).toBe(subject);
});

test('a second message isn’t sent while the first is on its way, and says so', async () => {
  let finish!: (failure: '') => void;
  // The promise stays open until `finish` is called, which holds the first message on its way
  // while the second is tried.
  vi.mocked(sendMail).mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  const first = _cmpDeliver({ ...message, jobId: 'j_1' });
  expect(await _cmpDeliver({ ...message, to: 'other@example.com' })).toBe(false);
  expect(vi.mocked(toast).mock.lastCall?.[0]).toContain('isn’t sent yet');
  finish('');
  expect(await first).toBe(true);
  // One entry only: the refused message leaves no trace in the log. "Sam" comes from the job, not
  // from the message.
  expect(lists.sentLog).toMatchObject([
    { to: message.to, jobId: 'j_1', cust: 'Sam', docType: 'message', body: message.body },
  ]);
});

test.each([undefined, 'j_1'])(
  'a message about an invoice of the job %s shows in every diary of the invoice',
  async (jobId) => {
    hold('docs', [{ id: 'd_1', number: 'INV-7', type: 'invoice', jobId }]);
    vi.mocked(sendMail).mockResolvedValueOnce('');
    await _cmpDeliver({ ...message, jobId, docId: 'd_1' });
    // Without a job only the document's diary is there to check. Exactly one entry each: the log
    // carries both ids, which mustn't show the message twice.
    const diaries = [buildDocDiary('d_1'), ...(jobId ? [buildJobDiary(jobId)] : [])];
    for (const diary of diaries) {
      expect(diary.filter(({ title }) => title === 'Email — message')).toHaveLength(1);
    }
  },
);

test.each<[MailFailure, string, boolean]>([
  ['Send failed', 'failed', true],
  ['No connection', 'failed', true],
  // It may have arrived: a second one would puzzle the client.
  ['No answer', 'unsure', false],
  ['Cut off', 'unsure', false],
])('after "%s" the log says %s; to the mail program: %s', async (failure, status, isHandedOver) => {
  vi.mocked(sendMail).mockResolvedValueOnce(failure);
  expect(await _cmpDeliver(message)).toBe(false);
  expect(lists.sentLog).toMatchObject([{ status, body: message.body }]);
  expect(tellUnsure).toHaveBeenCalledTimes(isHandedOver ? 0 : 1);
  // An unencoded "&" would end the subject or body early in the mailto address, so each must
  // arrive as %26.
  expect(vi.mocked(_openExternal).mock.calls).toEqual(
    isHandedOver
      ? [
          [
            'mailto:a%26b%40example.com?subject=Running%20late%20%26%20sorry&body=Running%20late%20%26%20sorry',
          ],
        ]
      : [],
  );
});

// A single line break becomes <br>, an empty line starts a new block, and typed tags come out as
// text.
test('the mail keeps paragraphs and line breaks, and runs nothing', () => {
  const { text } = _cmpHtml('Hi <b>Sam</b>\nbring the key\n\nThanks');
  expect(text).toContain('Hi &lt;b&gt;Sam&lt;/b&gt;<br>bring the key</div>');
  expect(text).toMatch(/<div[^>]*>Thanks<\/div>/);
});
