/*
 * Calls the server functions over HTTP on one running backend that all the tests share. A small
 * server in this process takes the place of the AI service and echoes what it gets, so a test can
 * see what was passed on to it. The tests change backend.settings and leave them changed, so their
 * order matters. The mail test also expects an empty mailbox at its start, which the report test
 * after it would spoil if it ran first.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type RunningBackend, startBackend } from '../server';
import { send, type Session, signUp } from '../client-for-tests';

let backend: RunningBackend;
let person: Session;

/** Stands in for the AI model's service: repeats what it was asked, at 30 tokens an answer. */
const model = createServer(async (request, response) => {
  // The request comes back as JSON text inside the answer, so a test has to parse that text to see
  // what the proxy sent.
  const asked = await json(request);
  const reply = { content: [{ type: 'text', text: JSON.stringify(asked) }] };
  response.end(JSON.stringify({ ...reply, usage: { input_tokens: 20, output_tokens: 10 } }));
});

beforeAll(async () => {
  backend = await startBackend();
  person = await signUp(backend, 'person@example.com');
  // Port 0 lets the system pick a free port; the first test reads it from model.address().
  await new Promise<void>((resolve) => model.listen(0, '127.0.0.1', resolve));
});

afterAll(async () => {
  model.close();
  await backend.close();
});

/**
 * Without a session the call is that of somebody signed out, which the checks for status 401 rely
 * on.
 */
function call(name: string, body: object, session?: Session) {
  return send(backend, `/functions/v1/${name}`, { method: 'POST', body, session });
}

test('the AI answers within the allowance and warns once, at half of it', async () => {
  // This has to run before aiService is set below, since it checks the refusal that comes without
  // one.
  expect((await call('ai-proxy', {}, person)).body.error).toContain('No AI service');
  const { port } = model.address() as AddressInfo;
  backend.settings.aiService = { address: `http://127.0.0.1:${port}`, key: 'secret' };
  backend.settings.aiMonthlyTokens = 100;

  const request = { model: 'small', messages: [{ role: 'user', content: 'Reword this' }] };
  const warnings: (string | null)[] = [];
  // Each answer costs 30 tokens, so the total goes 30, 60, 90, 120 against an allowance of 100.
  // The second answer crosses 50 and carries the warning. The fourth is still given because only
  // 90 were used before it, and the request after the loop is refused at 120.
  for (let asked = 0; asked < 4; asked += 1) {
    const answer = await call('ai-proxy', { ...request, stream: true }, person);
    // The proxy passes the request on as it came, except that it turns streaming off.
    expect(JSON.parse(answer.body.content[0].text)).toEqual({ ...request, stream: false });
    warnings.push(answer.headers.get('x-ai-warn'));
  }
  expect(warnings).toEqual([null, 'half', null, null]);
  expect((await call('ai-proxy', request, person)).body).toMatchObject({ cap_reached: true });

  // Somebody who has just signed up still gets an answer, so the tokens that the first person used
  // up don't count here.
  const other = await signUp(backend, 'other@example.com');
  expect((await call('ai-proxy', request, other)).body).toHaveProperty('content');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Nothing is expected to listen on port 1, so the connection fails and the answer has to carry
  // an error of its own.
  backend.settings.aiService = { address: 'http://127.0.0.1:1', key: 'secret' };
  expect((await call('ai-proxy', request, other)).body.error).toContain('reached');
});

test('sample receipts are read without a service, and count towards the allowance', async () => {
  backend.settings.aiService = null;
  backend.settings.aiMonthlyTokens = 4000;
  // A new sign-up has used no tokens yet, so the 4000 aren't reduced by what the earlier test
  // spent.
  const reader = await signUp(backend, 'reader@example.com');
  const read = async (name: string) => {
    const file = await fetch(`${backend.address}/sample-receipts?name=${name}`);
    const data = Buffer.from(await file.arrayBuffer()).toString('base64');
    const source = { type: 'base64', media_type: 'application/pdf', data };
    const content = [
      { type: 'document', source },
      { type: 'text', text: 'Read this receipt' },
    ];
    return (await call('ai-proxy', { messages: [{ role: 'user', content }] }, reader)).body;
  };
  expect(await read('none')).toHaveProperty('error');
  expect(JSON.parse((await read('hardware')).content[0].text)).toMatchObject({ total: 86.35 });
  expect(JSON.parse((await read('not-a-receipt')).content[0].text)).toEqual({ not_receipt: true });
  // The same receipt was read two lines above; now the allowance is used up, so even a reading
  // that needs no service is refused.
  expect(await read('hardware')).toMatchObject({ cap_reached: true });
});

test('mail is kept whole, and only for people who are signed in', async () => {
  // The subject and the body hold markup on purpose, for the checks below on how the mail pages
  // show them.
  const mail = {
    to: 'jo@example.com',
    cc: 'office@example.com',
    subject: 'Invoice INV-1 — <b>1 High St</b>',
    htmlBody: '<h1>Invoice</h1><script>alert(1)</script>',
    pdfBase64: btoa('%PDF-1.3'),
    fileName: 'INV-1.pdf',
    fromName: 'Ray’s Roofs',
    fromEmail: 'ray@example.com',
    outbound: true,
  };
  expect((await call('send-email', mail)).status).toBe(401);
  expect((await call('send-email', { ...mail, to: '' }, person)).status).toBe(400);
  // Buffer skips the colon, semicolon and comma of this prefix but decodes its letters as base64,
  // so the bytes no longer begin with %PDF- and the mail is refused.
  const noPdf = { ...mail, pdfBase64: `data:application/pdf;base64,${mail.pdfBase64}` };
  expect((await call('send-email', noPdf, person)).status).toBe(400);
  expect((await call('send-email', mail, person)).status).toBe(200);

  const { body } = await send(backend, '/mail.json');
  // One mail means that the three refused calls above left nothing behind.
  expect(body).toHaveLength(1);
  expect(body[0]).toMatchObject({
    to: mail.to,
    cc: mail.cc,
    subject: mail.subject,
    html: mail.htmlBody,
    from: mail.fromName,
    replyTo: mail.fromEmail,
    outbound: true,
    attachments: [{ fileName: 'INV-1.pdf', base64: mail.pdfBase64 }],
  });
  const page = await send(backend, `/mail/message?id=${body[0].id}`);
  expect(page.body).toContain('&lt;b&gt;1 High St&lt;/b&gt;');
  expect(page.body).not.toContain('<script>');
  const shown = await send(backend, `/mail/body?id=${body[0].id}`);
  // The body keeps its script, so the sandbox has to stop it from running; the pattern doesn't
  // accept a sandbox that is directly followed by allow-scripts.
  expect(shown.headers.get('content-security-policy')).toMatch(/sandbox(?! allow-scripts)/);
  const file = await send(backend, `/mail/attachment?id=${body[0].id}&index=0`);
  expect(file.body).toBe('%PDF-1.3');
});

test('who is signed out can report AI-written text, and mail nobody else', async () => {
  const report = {
    to: backend.settings.reviewEmail,
    subject: 'AI content report',
    outbound: false,
  };
  // Each of these three changes one field of a report that is allowed, so each condition in
  // sendEmail is tried alone; the unchanged report then goes through.
  expect((await call('send-email', { ...report, to: 'jo@example.com' })).status).toBe(401);
  expect((await call('send-email', { ...report, cc: 'jo@example.com' })).status).toBe(401);
  expect((await call('send-email', { ...report, outbound: true })).status).toBe(401);
  expect((await call('send-email', report)).status).toBe(200);
});

test('an unknown function says so', async () => {
  // Every plain object inherits toString, so a simple lookup by name would find a function for it.
  for (const name of ['toString', 'no-such']) {
    expect(await call(name, {}, person)).toMatchObject({
      status: 404,
      body: { error: expect.any(String) },
    });
  }
});
