import { cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type RunningBackend, startBackend } from './server';
import { refresh, send, signUp } from './client-for-tests';
import { allMail } from './mail/mailbox';

let folder: string;
let backend: RunningBackend;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestravon-'));
  await mkdir(join(folder, 'page'));
  await writeFile(join(folder, 'page/main.js'), 'start();');
  await writeFile(join(folder, 'secret.txt'), 'secret');
  backend = await startBackend({ page: join(folder, 'page') });
});

afterAll(async () => {
  await backend.close();
  await rm(folder, { recursive: true });
});

/** A request whose path and headers arrive exactly as written. */
function raw(path: string, headers: Record<string, string> = {}): Promise<number> {
  return new Promise((resolve, reject) => {
    request({ port: backend.port, host: '127.0.0.1', path, headers }, (response) => {
      response.resume();
      resolve(response.statusCode!);
    })
      .on('error', reject)
      .end();
  });
}

test('a page from any origin may call the services, but not read the mail', async () => {
  const origin = { Origin: 'null' };
  const preflight = await send(backend, '/rest/v1/vlm_records', {
    method: 'OPTIONS',
    headers: { ...origin, apikey: '' },
  });
  expect(preflight.status).toBe(204);
  expect(preflight.headers.get('access-control-allow-headers')).toContain('apikey');
  const refused = await send(backend, '/functions/v1/none', { method: 'POST', headers: origin });
  expect(refused.headers.get('access-control-allow-origin')).toBe('*');
  expect(refused.headers.get('access-control-expose-headers')).toContain('X-AI-Warn');

  const mail = await send(backend, '/mail.json', { headers: origin });
  expect(mail.headers.get('access-control-allow-origin')).toBeNull();
  expect(await raw('/mail.json', { Host: 'evil.example' })).toBe(403);
  backend.settings.callerHeader = 'x-forwarded-for';
  expect(await raw('/mail.json', { 'X-Forwarded-For': '192.0.2.1' })).toBe(403);
  expect(await raw('/mail.json')).toBe(200);
  backend.settings.callerHeader = null;
  const form = { method: 'POST', body: 'text=Invoice+all+jobs' };
  for (const [site, status] of [
    ['cross-site', 403],
    ['same-origin', 303],
  ] as const) {
    const headers = { 'Sec-Fetch-Site': site };
    const response = await fetch(`${backend.address}/voice`, {
      ...form,
      headers,
      redirect: 'manual',
    });
    expect([site, response.status]).toEqual([site, status]);
  }
});

test('what fails is logged without the secrets that it was about', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  await backend.database.query('alter table vlm_approvals rename to elsewhere');
  expect(await raw('/approve?token=secret')).toBe(500);
  await backend.database.query('alter table elsewhere rename to vlm_approvals');
  const logged = inspect(log.mock.calls, { depth: 9 });
  log.mockRestore();
  expect(logged).toContain('does not exist');
  expect(logged).not.toContain('secret');
});

test('serves the app’s page for its own address, and no file outside it', async () => {
  const page = await send(backend, '/');
  expect(page.headers.get('content-type')).toContain('text/html');
  expect(page.body).toContain(`${backend.address}/images/v1_1/`);
  const script = await send(backend, '/main.js');
  expect(script.headers.get('content-type')).toContain('text/javascript');
  for (const path of ['/../secret.txt', '/%2e%2e/secret.txt', '/..%2fsecret.txt', '/%', '/no.js']) {
    expect(await raw(path)).toBe(404);
  }
  expect((await send(backend, '/terms/')).body).toContain('Terms of Service');
  expect((await send(backend, '/privacy/')).body).toContain('Privacy Policy');
});

test('a browser loads again only what has changed since its last visit', async () => {
  const tagOf = async (path: string) => (await send(backend, path)).headers.get('etag')!;
  const [script, page] = [await tagOf('/main.js'), await tagOf('/')];
  const ask = (path: string, tags: string) => raw(path, { 'If-None-Match': tags });
  expect(await ask('/main.js', script)).toBe(304);
  expect(await ask('/main.js', `"other", W/${script}`)).toBe(304);
  expect(await ask('/main.js', page)).toBe(200);
  expect(await ask('/', page)).toBe(304);

  await writeFile(join(folder, 'page/main.js'), 'begin();');
  expect(await ask('/main.js', script)).toBe(200);
  // The page holds the settings of its server.
  backend.settings.rail = 'http://rail.example';
  expect(await ask('/', page)).toBe(200);
  backend.settings.rail = null;
});

test('a body that would fill the memory is refused, also one that doesn’t say how long it is', async () => {
  expect(await raw('/auth/v1/signup', { 'Content-Length': String(2 ** 30) })).toBe(413);
  const refusal = await new Promise((resolve) => {
    const options = { port: backend.port, host: '127.0.0.1', path: '/auth/v1/signup' };
    const sending = request({ ...options, method: 'POST' }, (response) => {
      sending.destroy();
      resolve(response.statusCode);
    });
    // The server hangs up on what is still on its way, at times before its answer is read.
    sending.on('error', () => resolve('hung up'));
    const megabyte = Buffer.alloc(2 ** 20);
    const sendMore = () => {
      while (!sending.destroyed && sending.write(megabyte));
    };
    sending.on('drain', sendMore);
    sendMore();
  });
  expect([413, 'hung up']).toContain(refusal);
});

test.each(['', '/'])(
  'behind a proxy, written with “%s” at its end, links in mails lead to it',
  async (end) => {
    vi.stubEnv('KESTRAVON_SITE_URL', `https://app.example${end}`);
    const proxied = await startBackend({ confirmSignUps: true });
    vi.unstubAllEnvs();
    await signUp({ ...proxied, address: `http://127.0.0.1:${proxied.port}` }, 'ann@example.com');
    const [mail] = await allMail(proxied.database.query);
    expect(mail!.html).toContain('href="https://app.example/confirmed/');
    await proxied.close();
  },
);

test('a taken port is refused by its code', async () => {
  await expect(startBackend({ port: backend.port })).rejects.toMatchObject({ code: 'EADDRINUSE' });
});

test('data and sessions outlive the server, even one that was killed', async () => {
  const data = join(folder, 'data');
  const first = await startBackend({ data });
  const session = await signUp(first, 'owner@example.com');
  // What a killed server leaves behind is what lies in the folder while it runs.
  await cp(data, join(folder, 'killed'), { recursive: true });
  await first.close();

  for (const left of [data, join(folder, 'killed')]) {
    const next = await startBackend({ data: left });
    expect((await send(next, '/auth/v1/user', { session })).body.email).toBe('owner@example.com');
    expect((await refresh(next, session)).status).toBe(200);
    await next.close();
  }
});
