/*
 * Runs the real request and report code against a stubbed `fetch`, with `toast` and `ask` as
 * mocks. `requestAfter` queues one reply and sends a fixed prompt. The tests share the module's
 * memory of the AI's last text, so order matters: the second expects it to be empty at first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { _aiProxy, reportAiContent } from './ai';

const fetched = vi.fn<typeof fetch>();

beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal('fetch', fetched);
});

function requestAfter(reply: unknown, headers: Record<string, string> = {}) {
  fetched.mockResolvedValueOnce(Response.json(reply, { headers }));
  return _aiProxy({ model: 'any', max_tokens: 100, messages: [{ role: 'user', content: 'Hi' }] });
}

test('an error reply fails with its text, an allowance reply is an answer', async () => {
  await expect(requestAfter({ error: 'overloaded' })).rejects.toThrow('overloaded');
  await expect(requestAfter({ error: { message: 'too long' } })).rejects.toThrow('too long');
  await expect(requestAfter({ error: { message: '' } })).rejects.toThrow('API error');
  expect(toast).not.toHaveBeenCalled();

  // The empty `error` is falsy, so this counts as an answer; without `content` it leaves nothing
  // for the next test to report.
  const capped = { cap_reached: true, message: 'All used up', error: '' };
  // The warning waits 2500 ms on a timer, which has to be faked before the request sets it.
  vi.useFakeTimers();
  expect(await requestAfter(capped, { 'X-AI-Warn': 'half' })).toEqual(capped);
  vi.runAllTimers();
  vi.useRealTimers();
  expect(toast).toHaveBeenCalledWith('Heads up — you’re halfway through this month’s AI allowance');
});

test('the last text that the AI wrote can be reported, once the user has agreed', async () => {
  await reportAiContent('settings');
  expect(toast).toHaveBeenCalledWith(
    'Nothing to report yet — this reports AI-written text after it appears',
  );

  await requestAfter({
    content: [
      { type: 'text', text: '<b>Fix</b> ' },
      { type: 'thinking', text: 'no' },
      { type: 'text', text: 'x'.repeat(400) },
    ],
  });
  fetched.mockClear();
  vi.mocked(ask).mockResolvedValueOnce(false);
  await reportAiContent('settings');
  // The preview keeps 300 characters: 11 of `<b>Fix</b> ` and 289 of the 400 x; the thinking block
  // adds none.
  expect(vi.mocked(ask).mock.lastCall?.[0]).toMatch(/\n\n<b>Fix<\/b> x{289}…$/);
  expect(fetched).not.toHaveBeenCalled();

  vi.mocked(ask).mockResolvedValueOnce(true);
  // Both sends fail, yet the thanks still come, as neither is awaited.
  fetched.mockRejectedValue(new Error('no network'));
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await reportAiContent('settings');
  const [[table, row] = [], [sender, mail] = []] = fetched.mock.calls;
  expect(String(table)).toMatch(/\/vlm_ai_reports$/);
  expect(JSON.parse(String(row?.body))).toMatchObject([{ source: 'settings', user_id: null }]);
  expect(String(sender)).toMatch(/\/send-email$/);
  // The dialog showed the raw text; the mail's HTML needs it escaped.
  expect(JSON.parse(String(mail?.body)).htmlBody).toContain('&lt;b&gt;Fix&lt;/b&gt;');
  expect(toast).toHaveBeenLastCalledWith('Reported — thank you. We review every report.');
});
