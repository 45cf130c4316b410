/** The host as a whole, on the stand-in for the desktop runtime, with a page that tells what it sees. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildDesktop } from '../../scripts/build.mjs';
import { prepareTestBrowser } from '../../scripts/prepare.mjs';

const MODULES = fileURLToPath(new URL('../../node_modules', import.meta.url));

/** Runs as the page's first script, where the bridge must already stand. */
function pageScript(address: string) {
  const bridge = window.kestravonDesktop!;
  const tell = (what: string, value: unknown) =>
    fetch(address, { method: 'POST', body: JSON.stringify([what, value]) });

  Reflect.set(window, 'kestravonDesktop', undefined);
  Reflect.set(bridge.notif, 'now', undefined);
  Reflect.deleteProperty(bridge, 'tray');
  void tell('bridge', [
    Object.keys(window.kestravonDesktop!),
    Object.keys(bridge.notif),
    typeof bridge.notif.now,
  ]);

  const drop = new DragEvent('drop', { cancelable: true, dataTransfer: new DataTransfer() });
  void tell('page', [location.origin, isSecureContext, dispatchEvent(drop)]);

  const opening = indexedDB.open('starts', 1);
  opening.addEventListener('upgradeneeded', () => {
    opening.result.createObjectStore('starts', { autoIncrement: true });
  });
  opening.addEventListener('success', () => {
    const transaction = opening.result.transaction('starts', 'readwrite');
    transaction.objectStore('starts').add('start');
    const count = transaction.objectStore('starts').count();
    transaction.addEventListener('complete', () => void tell('starts', count.result));
  });

  // A system whose user clicks every notification at once.
  window.Notification = class extends EventTarget {
    constructor(title: string) {
      super();
      setTimeout(() => this.dispatchEvent(new Event('click')), 0);
      void tell('notification', title);
    }
    close() {}
  } as unknown as typeof Notification;
  bridge.notif.onAction(() => {
    throw new Error('a router that fails');
  });
  void bridge.notif.now({ id: 4, title: 'Quote approved', extra: { kind: 'doc' } });
  setTimeout(() => bridge.notif.onAction((click) => void tell('click', click.notification)), 500);

  document.addEventListener('DOMContentLoaded', () => {
    const script = `fetch('${address}', { method: 'POST', body: JSON.stringify(['child', typeof kestravonDesktop]) })`;
    const child = new Blob([`<script>${script}</script>`], { type: 'text/html' });
    window.open(URL.createObjectURL(child));
    const href = URL.createObjectURL(new Blob(['%PDF-1.3']));
    Object.assign(document.createElement('a'), { href, download: 'INV-012.pdf' }).click();
    window.open('https://pay.example/1');
    window.open('smb://server/share');
    document.querySelector('a')!.click();
    location.href = 'https://maps.example/';
  });
}

let folder: string;
let server: Server;
let reports: Map<string, unknown>;
let host: ChildProcess;
let output: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'kestravon-window-'));
  await buildDesktop(join(folder, 'desktop'));
  symlinkSync(MODULES, join(folder, 'node_modules'), 'junction');
  server = createServer(async (request, response) => {
    const [what, value] = JSON.parse(await text(request)) as [string, unknown];
    reports.set(what, value);
    response.writeHead(200, { 'Access-Control-Allow-Origin': '*' }).end();
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');

  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  mkdirSync(join(folder, 'app'));
  writeFileSync(join(folder, 'app/page.js'), `(${pageScript})('${address}')`);
  writeFileSync(
    join(folder, 'app/index.html'),
    '<script src="page.js"></script><a href="mailto:a@b.example" target="_blank">Mail</a>',
  );
  mkdirSync(join(folder, 'programs'));
  for (const opener of ['xdg-open', 'open']) {
    const file = join(folder, 'programs', opener);
    writeFileSync(file, `#!/bin/sh\necho "$1" >> "${folder}/opened"\n`);
    chmodSync(file, 0o755);
  }
});

afterAll(async () => {
  await quit();
  server.close();
  rmSync(folder, { recursive: true });
});

function startHost(): ChildProcess {
  const started = spawn(process.execPath, [join(folder, 'desktop/stand-in.cjs')], {
    env: {
      ...process.env,
      PATH: `${join(folder, 'programs')}${delimiter}${process.env.PATH}`,
      CHROMIUM_PATH: prepareTestBrowser(),
      KESTRAVON_HEADLESS: '1',
      HOME: folder,
      USERPROFILE: folder,
      KESTRAVON_USER_DATA: join(folder, 'data'),
    },
  });
  started.stdout.on('data', (part) => (output += part));
  return started;
}

async function quit() {
  if (host.exitCode !== null) return;
  host.kill();
  await once(host, 'exit');
}

async function firstReports(...expected: string[]) {
  reports = new Map();
  output = '';
  host = startHost();
  await expect.poll(() => [...reports.keys()]).toEqual(expect.arrayContaining(expected));
}

test('the page has its bridge, its links go outside, and its data outlives the window', async () => {
  await firstReports('bridge', 'page', 'starts', 'child', 'click');
  expect(reports.get('bridge')).toEqual([
    ['version', 'platform', 'notif', 'tray'],
    ['schedule', 'cancel', 'getPending', 'now', 'permission', 'onAction'],
    'function',
  ]);
  // An origin of its own, and what is dropped on it isn't opened in its place.
  expect(reports.get('page')).toEqual(['https://app.kestravon.invalid', true, false]);
  expect(reports.get('child')).toBe('undefined');
  expect(reports.get('click')).toEqual({ id: 4, extra: { kind: 'doc' } });
  expect(reports.get('starts')).toBe(1);
  const written = (file: string) => readFileSync(join(folder, file), 'utf8');
  await expect
    .poll(() => written('opened').trim().split('\n').sort())
    .toEqual(['https://maps.example/', 'https://pay.example/1', 'mailto:a@b.example']);
  await expect.poll(() => written('Downloads/INV-012.pdf')).toBe('%PDF-1.3');
  expect(output).toContain('[MAIN] refused to hand the OS a "smb:" url');
  expect(output).toContain('[DESKTOP] shell up. visibility=visible');

  const [second] = await once(startHost(), 'exit');
  expect(second).toBe(0);
  await quit();
  await firstReports('starts');
  expect(reports.get('starts')).toBe(2);
});
