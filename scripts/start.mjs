// @ts-check
/**
 * Installs, builds, starts the local backend and opens the app in its window. A second start only
 * brings that window forward.
 */
import { execFile, fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { onStop } from './on-stop.mjs';
import { findBrowser, prepareBrowser, preparePackages } from './prepare.mjs';
import { claimInstance } from './single-instance.mjs';

const PORT = 4310;
const root = fileURLToPath(new URL('..', import.meta.url));
const data = join(root, '.data');
const windowData = join(data, 'desktop');
const run = promisify(execFile);

let answerSecondStart = () => 'Kestravon is still starting.';
const running = await claimInstance(data, () => answerSecondStart());
if (typeof running === 'string') {
  console.log(running);
  process.exit();
}

preparePackages();
const hasDisplay =
  process.platform !== 'linux' || !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
const { buildWhatChanged, dist } = await import('./build.mjs');
const { pageDocument } = await import('./page.mjs');
const [electron] = await Promise.all([hasDisplay ? findElectron() : undefined, buildWhatChanged()]);
const browser = hasDisplay && !electron ? prepareBrowser() : undefined;
console.log('Starting the local backend…');
const { backend, rail, phone } = await startServices();
console.log(`What there is to try it with: ${backend.address}/try`);

if (hasDisplay) {
  await writeFile(`${dist}/app/index.html`, await pageDocument(backend.address, rail.address));
  console.log('Opening the window…');
  await showWindow();
  phone.close();
  await rail.close();
  await backend.close();
  process.exit();
} else {
  console.log(`There is no display for a window: open ${backend.address} in a browser.`);
  answerSecondStart = () => `Kestravon is already running at ${backend.address}`;
  onStop(async () => {
    phone.close();
    await rail.close();
    await backend.close();
    process.exit();
  });
}

async function startServices() {
  /** @type {typeof import('../backend/main.ts')} */
  const services = await import(pathToFileURL(`${dist}/backend/main.mjs`).href);
  const folder = join(data, 'backend');
  const options = { data: folder, page: `${dist}/app` };
  const startBackend = async () => {
    try {
      return await services.startBackend({ ...options, port: PORT });
    } catch (failure) {
      const { code } = /** @type {NodeJS.ErrnoException} */ (failure);
      if (code === 'EADDRINUSE') return services.startBackend({ ...options, port: 0 });
      throw failure;
    }
  };
  try {
    const backend = await startBackend();
    const rail = await services.startRail(backend, { port: PORT + 1, data: join(folder, 'rail') });
    const phone = await services.startPhonePage(rail, { port: PORT + 2, page: `${dist}/app` });
    return { backend, rail, phone };
  } catch (failure) {
    console.error(/** @type {Error} */ (failure).message);
    process.exit(1);
  }
}

/** Resolves when the app has ended. */
async function showWindow() {
  const openHost = () => {
    /** @type {import('node:child_process').ForkOptions} */
    const options = {
      // A signal from the terminal comes here only, and goes on to the host once.
      detached: process.platform !== 'win32',
      env: { ...process.env, KESTRAVON_USER_DATA: windowData, CHROMIUM_PATH: browser },
    };
    return electron
      ? spawn(electron, [...electronFlags(), root], { ...options, stdio: 'inherit' })
      : fork(`${dist}/desktop/stand-in.cjs`, options);
  };
  const host = openHost();
  answerSecondStart = () => {
    // The host that runs already hears of it and shows its window.
    openHost();
    return 'Kestravon is already running: here is its window.';
  };
  onStop(() => void host.kill());
  const [code] = await once(host, 'exit');
  process.exitCode = code ?? 0;
}

/**
 * The desktop runtime, when it's there or can be fetched. Once the stand-in has kept the window's
 * data it stays: the two don't read each other's.
 * @returns {Promise<string | undefined>}
 */
async function findElectron() {
  if (existsSync(join(windowData, 'browser'))) return undefined;
  try {
    if (!electronProgram()) {
      console.log('Fetching the desktop runtime…');
      // Without a browser for the stand-in it's worth a longer wait.
      const timeout = findBrowser() ? 60_000 : 600_000;
      await run(process.execPath, [join(root, 'node_modules/electron/install.js')], { timeout });
    }
    const program = electronProgram();
    // Some systems lack what it needs to run.
    if (program) await run(program, [...electronFlags(), '--version'], { timeout: 20_000 });
    return program;
  } catch {
    return undefined;
  }
}

function electronProgram() {
  const folder = join(root, 'node_modules/electron');
  if (!existsSync(join(folder, 'path.txt'))) return undefined;
  const program = join(folder, 'dist', readFileSync(join(folder, 'path.txt'), 'utf8'));
  return existsSync(program) ? program : undefined;
}

function electronFlags() {
  return process.getuid?.() === 0 ? ['--no-sandbox'] : [];
}
