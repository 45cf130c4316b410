// @ts-check
/** Installs what the project needs and the machine lacks. Uses nothing but Node itself. */
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Installs the packages of the lock file when they are missing or older than it. */
export function preparePackages() {
  const installed = join(root, 'node_modules/.package-lock.json');
  const lock = join(root, 'package-lock.json');
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(lock).mtimeMs) return;
  console.log('Installing packages…');
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  // The desktop runtime's installer warns about Node versions that everything else runs on.
  const result = spawnSync(npm, ['ci', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (result.status !== 0) {
    console.error('The packages could not be installed: check the connection to the npm registry.');
    process.exit(1);
  }
}

/** Chromium without windows: tests take a fifth of the work in it. */
const WINDOWLESS = 'chromium-headless-shell';

const BROWSERS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
];
const USUAL_PLACES = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
  'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
];

/** @returns {string | undefined} the path of a Chromium browser on this machine */
export function findBrowser() {
  return findProgram(BROWSERS, USUAL_PLACES);
}

/**
 * @param {string[]} names
 * @param {string[]} [places] where it may be besides the search path
 */
function findProgram(names, places = []) {
  const named = process.env.CHROMIUM_PATH;
  const folders = (process.env.PATH ?? '').split(delimiter);
  const onPath = names.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...(named ? [named] : []), ...onPath, ...places].find((path) => {
    try {
      accessSync(path, constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/**
 * Finds a Chromium browser, or installs Debian's where that is allowed.
 * @returns {string}
 */
export function prepareBrowser() {
  return findBrowser() ?? install(['chromium'], findBrowser) ?? giveUp();
}

/**
 * The browser for tests: the one without windows, or else any that is there.
 * @returns {string}
 */
export function prepareTestBrowser() {
  const find = () => findProgram([WINDOWLESS, ...BROWSERS], USUAL_PLACES);
  // What is recommended besides is for windows, but for the fonts.
  const packages = ['--no-install-recommends', WINDOWLESS, 'fonts-liberation'];
  return find() ?? install(packages, find) ?? prepareBrowser();
}

/**
 * @param {string[]} packages
 * @param {() => string | undefined} find
 */
function install(packages, find) {
  if (process.getuid?.() !== 0 || !isDebian()) return undefined;
  console.log('Installing Chromium…');
  spawnSync('apt-get', ['update'], { stdio: 'ignore' });
  spawnSync('apt-get', ['install', '-y', ...packages], { stdio: 'ignore' });
  return find();
}

/** @returns {never} */
function giveUp() {
  console.error('Install Chromium or Chrome, or name it in CHROMIUM_PATH.');
  process.exit(1);
}

function isDebian() {
  try {
    return /debian|ubuntu/i.test(readFileSync('/etc/os-release', 'utf8'));
  } catch {
    return false;
  }
}
