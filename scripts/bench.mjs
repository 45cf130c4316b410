// @ts-check
/**
 * Speed and memory on a large business, in a real browser. Every figure is a
 * ratio against a floor measured in the same run, so it means the same on every machine.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { MICROPHONE_FLAGS, measureVoice } from './bench-voice.mjs';
import { prepareBrowser, preparePackages } from './prepare.mjs';

const PAGE_ROWS = 1000;
const SIGN_IN_MS = 500;
const ROUNDS = 25;
const CARDS = 'sorting the documents and painting 60 bare cards';
const PARSING = 'parsing the records that it reads';
/**
 * What is drawn from long lists: functions of the bench page.
 * @type {readonly [what: string, name: string, limit: number][]}
 */
const LISTS = [
  ['list', 'Filtering the list of documents', 4],
  ['schedule', 'Switching to the Schedule', 6],
  ['newQuote', 'Opening a new quote', 4],
  ['expenses', 'Switching to the Expenses', 6],
  ['expensesYear', 'Another year of expenses', 6],
  ['income', 'Switching to the Income', 6],
  ['incomeYear', 'Another year of income', 6],
];
/** @type {Record<string, string>} */
const TYPES = { '.css': 'text/css', '.js': 'text/javascript' };

preparePackages();
const executablePath = prepareBrowser();
const { build } = await import('esbuild');
const { chromium } = await import('playwright-core');
const { buildWhatChanged, dist } = await import('./build.mjs');
const { pageDocument } = await import('./page.mjs');
await buildWhatChanged();

const business = await loadBusiness();
const server = createServer(answer(await bundle('bench-page.ts', 'iife'), pulledPages()));
await new Promise((resolve) => server.listen(0, '127.0.0.1', () => resolve(null)));
const address = `http://127.0.0.1:${/** @type {{ port: number }} */ (server.address()).port}`;
const profile = await mkdtemp(join(tmpdir(), 'kestravon-bench-'));
const context = await chromium.launchPersistentContext(profile, {
  executablePath,
  args: MICROPHONE_FLAGS,
});
// On a busy machine everything takes its time; the floors take theirs with it.
context.setDefaultTimeout(300_000);
try {
  process.exitCode = (await measure()) ? 0 : 1;
} finally {
  await context.close();
  server.close();
  await rm(profile, { recursive: true, force: true });
}

/** @returns {Promise<boolean>} whether every figure is within its limit */
async function measure() {
  const records = Object.values(business).flat();
  const size = records.reduce((sum, record) => sum + Buffer.byteLength(JSON.stringify(record)), 0);
  console.log(`${records.length} records, ${(size / 1e6).toFixed(1)} MB as JSON text`);

  const figures = [
    ...(await measurePulls()),
    ...(await measureStarts()),
    ...(await measureSpeaking()),
  ];
  const page = await openPage('/running');
  await page.waitForSelector('#starting', { state: 'detached' });
  // The first pull after the start is over by then.
  await page.waitForTimeout(6000);
  figures.push(...(await measureChanges(page)));
  figures.push(...(await measureLists(page)));
  figures.push(...(await measureSearch(page)));
  // Last, since the business gets a crew for it.
  figures.push(...(await measureSlots(page)));
  return figures.every(Boolean);
}

async function measurePulls() {
  const pulls = [];
  for (let round = 0; round < 3; round++) {
    const floor = await onNewPage('bench.pullFloor()');
    await onNewPage('indexedDB.deleteDatabase("kestravon")');
    pulls.push([floor, await onNewPage('bench.pull()')]);
  }
  return [report('First pull of everything', 2, 'fetching the same pages and parsing them', pulls)];
}

async function measureStarts() {
  const starts = [];
  const memory = [];
  for (let round = 0; round < 7; round++) {
    const floor = await onNewPage('bench.startFloor()');
    const { time, heap } = await startApp();
    starts.push([floor, time]);
    memory.push([(await heapOf('bench.holdPlainObjects()')) / 1e6, heap / 1e6]);
  }
  return [
    report('Start to painted Schedule', 2, 'reading the same bytes and parsing them', starts),
    report('Memory after start', 1.2, 'the records as plain objects', memory, 'MB'),
  ];
}

/** @param {import('playwright-core').Page} page */
async function measureChanges(page) {
  const saves = [];
  const stills = [];
  // Storing is measured where no document is on show, standing still on the fullest tab.
  await page.evaluate('bench.on("clients")');
  for (let round = 0; round < ROUNDS; round++) {
    const [floor] = await run(page, 'putFloor', round);
    const [saved] = await run(page, 'store', round);
    const [arrived] = await run(page, 'arrive', round);
    saves.push([floor, saved, arrived]);
    // What arrived is looked through for old faults: usually that is over long before the next.
    await page.waitForTimeout(500);
  }
  await page.evaluate('bench.on("week")');
  for (let round = 0; round < ROUNDS; round++) {
    const floor = await run(page, 'listFloor', round);
    const [, saving] = await run(page, 'save', round + 100);
    const [, arriving] = await run(page, 'arrive', round + 100);
    stills.push([floor, saving, arriving]);
    await page.waitForTimeout(500);
  }
  const stored = 'putting it and its outbox entry into IndexedDB';
  return [
    report('Saving one changed document', 3, stored, pick(saves, 0)),
    report('The Schedule stands still for it', 2, CARDS, pick(stills, 0)),
    report('One changed elsewhere arrives', 3, stored, pick(saves, 1)),
    report('The Schedule stands still for it', 2, CARDS, pick(stills, 1)),
  ];
}

/** @param {import('playwright-core').Page} page */
async function measureLists(page) {
  const rounds = await runAll(
    page,
    'listFloor',
    LISTS.map(([what]) => what),
  );
  return LISTS.map(([, what, limit], at) => report(what, limit, CARDS, pick(rounds, at)));
}

/** @param {import('playwright-core').Page} page */
async function measureSearch(page) {
  const rounds = await runAll(page, 'searchFloor', ['firstSearch', 'typeInSearch']);
  return [
    report('The first search', 5, PARSING, pick(rounds, 0)),
    report('Another letter in it', 1, PARSING, pick(rounds, 1)),
  ];
}

/** @param {import('playwright-core').Page} page */
async function measureSlots(page) {
  await page.evaluate('bench.prepareSlots()');
  const rounds = await runAll(page, 'slotsFloor', ['openSlots', 'stepSlots']);
  return [
    report('Opening the slot picker', 2, PARSING, pick(rounds, 0)),
    report('Another week in it', 2, PARSING, pick(rounds, 1)),
  ];
}

async function measureSpeaking() {
  const page = await openPage('/');
  await page.waitForSelector('#starting', { state: 'detached' });
  const { request, card } = await measureVoice(page);
  await page.close();
  return [
    report('End of a spoken take to its request', 3, 'encoding five seconds of sound', request),
    report('Its answer to the card', 10, 'painting 60 lines of text', card),
  ];
}

/**
 * Runs a floor and what is measured against it in turn.
 * @param {import('playwright-core').Page} page
 * @param {string} floor a function of the bench page, as the others are
 * @param {readonly string[]} measured
 * @returns {Promise<number[][]>} the floor and the figures of each round
 */
async function runAll(page, floor, measured) {
  const rounds = [];
  for (let round = 0; round < ROUNDS; round++) {
    const figures = [];
    for (const what of [floor, ...measured]) figures.push(await run(page, what, round));
    rounds.push(figures);
  }
  return rounds;
}

/**
 * @param {import('playwright-core').Page} page
 * @param {string} what
 * @param {number} round
 * @returns {Promise<any>}
 */
function run(page, what, round) {
  return page.evaluate(`bench.${what}(${round})`);
}

/**
 * @param {number[][]} rounds
 * @param {number} at which figure of each, after its floor
 */
function pick(rounds, at) {
  return rounds.map(([floor = 0, ...figures]) => [floor, figures[at] ?? 0]);
}

/**
 * Prints how many times its floor a figure takes. Both are measured in turn, and the middle of
 * their ratios counts, so that other work on the machine weighs on both alike.
 * @param {string} what
 * @param {number} limit
 * @param {string} floor
 * @param {number[][]} rounds the floor and the figure of each round
 */
function report(what, limit, floor, rounds, unit = 'ms') {
  const [least = 0, taken = 0] =
    rounds.sort(([a = 1, b = 0], [c = 1, d = 0]) => b / a - d / c)[rounds.length >> 1] ?? [];
  const ratio = taken / least;
  console.log(
    `${ratio <= limit ? 'fine    ' : 'TOO MUCH'} ${what}: ${ratio.toFixed(2)} times ${floor}, ` +
      `at most ${limit} (${taken.toFixed(1)} to ${least.toFixed(1)} ${unit})`,
  );
  return ratio <= limit;
}

async function openPage(path = '/bench') {
  const page = await context.newPage();
  await page.goto(address + path);
  return page;
}

/** The app as it is built, from its address to the Schedule of a signed-in business. */
async function startApp() {
  const page = await context.newPage();
  // The page waits by itself: what the browser's driver would do it with counts as the app's memory.
  await page.addInitScript(() => {
    let painted = 0;
    const started = new Promise((resolve) => {
      requestAnimationFrame(function look() {
        const cover = document.getElementById('starting');
        const isDrawn = document.getElementById('tl-today') && !cover?.matches(':not(.clear)');
        // The next task comes after this frame has been painted.
        if (isDrawn) setTimeout(() => (painted ||= performance.now()));
        if (painted && !cover) resolve(painted);
        else requestAnimationFrame(look);
      });
    });
    Object.assign(globalThis, { started });
  });
  await page.goto(address);
  const result = { time: Number(await page.evaluate('started')), heap: await heapSize(page) };
  await page.close();
  return result;
}

/**
 * Every measurement gets a page that has run nothing before.
 * @param {string} script
 */
async function onNewPage(script) {
  const page = await openPage();
  const result = Number(await page.evaluate(script));
  await page.close();
  return result;
}

/**
 * What a script leaves in the memory of a new page.
 * @param {string} script
 */
async function heapOf(script) {
  const page = await openPage();
  const before = await heapSize(page);
  await page.evaluate(script);
  const after = await heapSize(page);
  await page.close();
  return after - before;
}

/** @param {import('playwright-core').Page} page */
async function heapSize(page) {
  const tools = await context.newCDPSession(page);
  await tools.send('HeapProfiler.collectGarbage');
  return (await tools.send('Runtime.getHeapUsage')).usedSize;
}

/**
 * @param {string} file
 * @param {'iife' | 'esm'} format
 */
async function bundle(file, format) {
  const result = await build({
    absWorkingDir: fileURLToPath(new URL('..', import.meta.url)),
    entryPoints: [`tests/bench/${file}`],
    bundle: true,
    format,
    target: 'chrome130',
    minify: true,
    write: false,
    logLevel: 'warning',
  });
  return /** @type {import('esbuild').OutputFile} */ (result.outputFiles[0]).text;
}

/** @returns {Promise<import('../tests/bench/large-business.ts').LargeBusiness>} */
async function loadBusiness() {
  const code = await bundle('large-business.ts', 'esm');
  const module = await import(
    `data:text/javascript;base64,${Buffer.from(code).toString('base64')}`
  );
  return module.largeBusiness();
}

/**
 * The business as the backend sends it to a new device, each page by the id that comes before it.
 * @returns {Map<string, Buffer>}
 */
function pulledPages() {
  let at = Date.UTC(2026, 0, 1);
  const rows = Object.entries(business).flatMap(([type, records]) =>
    records.map((/** @type {import('../src/core/types.ts').StoredRecord} */ payload) => ({
      user_id: payload._by,
      type,
      record_id: payload.id,
      payload,
      deleted: false,
      updated_at: new Date(at).toISOString(),
      server_updated_at: new Date(at++).toISOString(),
    })),
  );
  const pages = new Map();
  for (let start = 0; start <= rows.length; start += PAGE_ROWS) {
    const page = Buffer.from(JSON.stringify(rows.slice(start, start + PAGE_ROWS)));
    pages.set(rows[start - 1]?.record_id ?? '', page);
  }
  return pages;
}

/**
 * The built app, the bench page beside it, and a backend that has the business and no news.
 * @param {string} script
 * @param {Map<string, Buffer>} pages
 * @returns {import('node:http').RequestListener}
 */
function answer(script, pages) {
  const settings = JSON.stringify({ SB_URL: '' });
  const user = { id: business.cust[0]?._by };
  const session = JSON.stringify({ access_token: 'token', refresh_token: 'once', user });
  const document = `<!doctype html><meta charset="utf-8"><link rel="icon" href="data:,"><meta name="kestravon-settings" content='${settings}'><body><script src="/bench.js"></script>`;
  return async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', address);
    const send = (/** @type {string} */ type, /** @type {string | Buffer | undefined} */ content) =>
      response.setHeader('Content-Type', type).end(content);
    if (pathname === '/auth/v1/token') {
      // A sign-in service that takes its time: the start must not wait for it.
      await new Promise((resolve) => setTimeout(resolve, SIGN_IN_MS));
      send('application/json', session);
    } else if (request.method === 'POST') response.writeHead(201).end();
    else if (pathname === '/') send('text/html', await pageDocument(address));
    else if (pathname === '/running') {
      const running = await pageDocument(address);
      send('text/html', running.replace('type="module" src="main.js"', 'defer src="bench.js"'));
    } else if (pathname === '/bench') send('text/html', document);
    else if (pathname === '/bench.js') send('text/javascript', script);
    else if (pathname === '/rest/v1/vlm_backups') {
      // Without today's, the app would make a snapshot of everything while it's measured.
      const today = new Date().toLocaleDateString('sv');
      send('application/json', JSON.stringify([{ id: 'b1', local_day: today, counts: {} }]));
    } else if (pathname.startsWith('/rest/')) {
      const since = searchParams.get('server_updated_at') ?? '';
      const isNews = since.startsWith('gt.') || !pathname.endsWith('/vlm_records');
      const after = /record_id\.gt\."(.+?)"/.exec(searchParams.get('or') ?? '')?.[1] ?? '';
      send('application/json', isNews ? '[]' : pages.get(after));
    } else {
      send(TYPES[extname(pathname)] ?? '', await readFile(`${dist}/app${pathname}`));
    }
  };
}
