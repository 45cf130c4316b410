/*
 * Checks which requests syncForwarding sends and in what order. A stubbed fetch logs each one as
 * method, decoded query and body, and answers with the status that the test has set.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { BIZ } from '#data/business';
import { setSession } from '#data/session';
import { syncForwarding } from './forwarding-address';

const sent: string[] = [];
let status = 201;

beforeEach(() => {
  sent.length = 0;
  status = 201;
  setSession({ access_token: 'token', user: { id: 'me' } });
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit) => {
    sent.push(`${method} ${decodeURIComponent(address.split('?')[1] ?? '')} ${body ?? ''}`.trim());
    return new Response(status === 201 ? null : '{}', { status });
  });
});

test('the other addresses are written first, and only then those go that are no longer wanted', async () => {
  BIZ.fwdEmails = ['Office@x.example ', 'office@x.example', 'a+b@x.example', '@x', 'none'];
  await syncForwarding();
  expect(sent).toEqual([
    'POST  [{"user_id":"me","email":"office@x.example"},{"user_id":"me","email":"a+b@x.example"}]',
    'DELETE user_id=eq.me&email=neq.office@x.example&email=neq.a+b@x.example',
  ]);

  sent.length = 0;
  // The refused POST ends the run, so no DELETE follows it.
  status = 503;
  await syncForwarding();
  expect(sent).toHaveLength(1);

  sent.length = 0;
  status = 201;
  BIZ.fwdEmails = [];
  await syncForwarding();
  expect(sent).toEqual(['DELETE user_id=eq.me']);
});
