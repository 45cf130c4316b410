import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { railAddConn } from '#features/rail/rail-connections';
import { readReceiptPhoto } from './receipt-scan';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  railAddConn({ connection_id: 'c1', token: 't', kind: 'employee' });
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

async function scan(...answers: (Response | null)[]): Promise<{ said: string; requests: number }> {
  let requests = 0;
  vi.stubGlobal('fetch', async () => {
    const answer = answers[requests++];
    if (!answer) throw new TypeError('Failed to fetch');
    return answer;
  });
  let tries = 0;
  const result = readReceiptPhoto('data:image/jpeg;base64,/9j/', () => ++tries);
  await vi.advanceTimersByTimeAsync(1200);
  const { main, sub } = await result;
  return { said: `${main} | ${sub}`, requests };
}

const read = { ok: true, total: 86.35, shop: 'Harbour Hardware', what: 'Screws' };

test.each<[number, object, string]>([
  [200, read, "Got it — check it's right | $86.35 at Harbour Hardware"],
  [
    200,
    { ...read, confidence: 'low' },
    'Read it, but check the total | Have a look before you send it',
  ],
  [
    200,
    { ...read, total: null },
    "Couldn't make out the total | Photo's saved — type the amount in yourself",
  ],
  [
    429,
    { reason: 'rate_limited_month' },
    'Photo saved | Scanning limit reached — type the total in  [rate_limited_month]',
  ],
  [403, {}, 'Photo saved | Your boss has ended this link — type the total in  [http_403]'],
  [500, {}, "Photo saved | Couldn't read it — type the total in  [http_500]"],
])('%i %o', async (status, body, said) => {
  expect(await scan(Response.json(body, { status }))).toEqual({ said, requests: 1 });
});

test('without an answer it asks once more', async () => {
  expect((await scan(null, Response.json(read))).said).toMatch(/^Got it/);
  const said = 'Photo saved | No signal for the scan — type the total in';
  expect(await scan(null, null)).toEqual({ said, requests: 2 });
});
