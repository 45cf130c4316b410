// @ts-check
/** Takes the README's picture: the demo's Schedule in a desktop window. `npm run picture` */
import { fileURLToPath, pathToFileURL } from 'node:url';
import { prepareBrowser, preparePackages } from './prepare.mjs';

// This comes before the two dynamic imports below because build.mjs loads esbuild as soon as it is
// imported, and playwright-core lies in node_modules too. As static imports they would fail on a
// fresh checkout.
preparePackages();
const { buildWhatChanged, dist } = await import('./build.mjs');
await buildWhatChanged();
const { chromium } = await import('playwright-core');
/** @type {typeof import('../backend/main.ts')} */
const { startBackend } = await import(pathToFileURL(`${dist}/backend/main.mjs`).href);

const backend = await startBackend({ page: `${dist}/app` });
const browser = await chromium.launch({ executablePath: prepareBrowser() });
const page = await browser.newPage({
  viewport: { width: 1280, height: 800 },
  reducedMotion: 'reduce',
});
await page.goto(backend.address);
await page.hover('#auth-logo');
// The button stays down until the demo section is visible, and only then is it let go: a plain
// click would release at once, without waiting for the section.
await page.mouse.down();
await page.waitForSelector('#demo-try-section:visible');
await page.mouse.up();
await page.click('#demo-try-section button');
await page.waitForSelector('#demo-tour');
await page.click('text=Hide for screenshots');
await page.addStyleTag({ content: '#demo-tour, #toast { display: none !important; }' });
await page.screenshot({ path: fileURLToPath(new URL('../docs/kestravon.png', import.meta.url)) });
await browser.close();
await backend.close();
