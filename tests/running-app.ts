import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { expect } from 'vitest';
import { type BackendOptions, type RunningBackend, startBackend } from '../backend/server';
import { dist } from '../scripts/build.mjs';
import { findBrowser } from '../scripts/prepare.mjs';

/** The built page on a local backend of its own: what journeys walk through. */
export interface RunningApp {
  backend: RunningBackend;
  /** A new device on the app's page. An error that nobody caught fails the test. */
  openDevice(): Promise<Device>;
  close(): Promise<void>;
}

export interface Device {
  context: BrowserContext;
  page: Page;
}

export async function startApp(options: BackendOptions = {}): Promise<RunningApp> {
  const backend = await startBackend({ page: `${dist}/app`, ...options });
  const browser: Browser = await chromium.launch({ executablePath: findBrowser() });
  return {
    backend,
    async openDevice() {
      const context = await browser.newContext({ viewport: { width: 1280, height: 800 } });
      const page = await context.newPage();
      page.on('pageerror', (failure) => expect.fail(failure.message));
      await page.goto(backend.address);
      return { context, page };
    },
    async close() {
      await browser.close();
      await backend.close();
    },
  };
}

/** Creates an account on the sign-in page; the app opens with it. */
export async function signUp(page: Page, email: string): Promise<void> {
  await page.click('#auth-toggle');
  await page.fill('#auth-email', email);
  await page.fill('#auth-pass', PASSWORD);
  await page.fill('#auth-pass2', PASSWORD);
  await page.check('#auth-consent-cb');
  await page.click('#auth-btn');
  await page.waitForSelector('#auth-screen', { state: 'hidden' });
}

export const PASSWORD = 'correct horse';
