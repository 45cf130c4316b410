import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
  type Request,
} from 'playwright-core';
import { expect } from 'vitest';
import { todayStr } from '#core/days';
import type { StoredRecord } from '#core/types';
import { allMail, type KeptMail } from '../backend/mail/mailbox';
import { type BackendOptions, type RunningBackend, startBackend } from '../backend/server';
import { startPhonePage } from '../phone/phone-page';
import { type RunningRail, startRail } from '../rail/rail-server';
import { dist } from '../scripts/build.mjs';
import { findBrowser } from '../scripts/prepare.mjs';

/** The built page on a local backend of its own: what journeys walk through. */
export interface RunningApp {
  backend: RunningBackend;
  rail: RunningRail;
  /** A new device on the app's page. An error fails the run, also one that the page got over. */
  openDevice(): Promise<Device>;
  /** A new phone, as somebody has it who joins a crew. */
  openPhone(): Promise<Device>;
  close(): Promise<void>;
}

export interface Device {
  context: BrowserContext;
  page: Page;
}

/** What the page logs when a part of it has failed and the rest went on. */
const HIDDEN_FAILURE = /\[GUARDED]|Content Security Policy|TrustedHTML/;

/** On a busy machine everything takes its time; only what hangs may fail by the clock. */
export const PATIENCE_MS = 90_000;

export const PASSWORD = 'correct horse';

export async function startApp(
  options: BackendOptions = {},
  browserFlags: string[] = [],
): Promise<RunningApp> {
  const backend = await startBackend({ page: `${dist}/app`, ...options });
  const [rail, browser]: [RunningRail, Browser] = await Promise.all([
    startRail(backend),
    chromium.launch({ executablePath: findBrowser(), args: browserFlags }),
  ]);
  const phone = await startPhonePage(rail, { page: `${dist}/app` });
  const open = async (address: string, options: BrowserContextOptions): Promise<Device> => {
    // What slides and fades would be waited for at every press.
    const context = await browser.newContext({ ...options, reducedMotion: 'reduce' });
    context.setDefaultTimeout(PATIENCE_MS);
    await dismissHints(context);
    await context.addInitScript(keepMessages);
    // People's browsers show PDFs; one without windows doesn't.
    await context.addInitScript(() =>
      Object.defineProperty(navigator, 'pdfViewerEnabled', { value: true }),
    );
    const page = await context.newPage();
    page.on('pageerror', (failure) => expect.fail(failure.message));
    page.on('console', (line) => {
      if (HIDDEN_FAILURE.test(line.text())) expect.fail(line.text());
    });
    await page.goto(address);
    return { context, page };
  };
  return {
    backend,
    rail,
    openDevice: () => open(backend.address, { viewport: { width: 1280, height: 800 } }),
    openPhone: () =>
      open(phone.address, {
        viewport: { width: 390, height: 844 },
        permissions: ['notifications'],
      }),
    async close() {
      await browser.close();
      phone.close();
      await rail.close();
      await backend.close();
    },
  };
}

const HINTS =
  'b2_client c1_import d2_inbox e1_swipedone d3_sitevisit f1_receipt team_roles settings_setup g2_stripe v1_voiceguide team_assign team_crew_boundary team_status_no_tracking team_private_messages web_voice d4_pricevisit auto_invoice g1_ttp j_recur j_ongoing';

/** Whoever signs in has seen all hints: they would lie over what journeys press. */
async function dismissHints(context: BrowserContext): Promise<void> {
  const seen = Object.fromEntries(HINTS.split(' ').map((id) => [id, 1]));
  await context.route('**/user_device_hint_progress?select*', (route) =>
    route.fulfill({ json: [{ seen }] }),
  );
}

/** Creates an account on the sign-in page; the app opens with it. */
export async function signUp(page: Page, email: string): Promise<void> {
  await askForAccount(page, email);
  await page.waitForSelector('#auth-screen', { state: 'hidden' });
}

/** Fills in and sends the sign-up form; where sign-ups are confirmed, the app doesn't open yet. */
export async function askForAccount(page: Page, email: string, password = PASSWORD): Promise<void> {
  await page.click('#auth-toggle');
  await page.fill('#auth-email', email);
  await page.fill('#auth-pass', password);
  await page.fill('#auth-pass2', password);
  await page.check('#auth-consent-cb');
  await page.click('#auth-btn');
}

/** Signs in with an account that `signUp` made; whether the app opens is for the caller to see. */
export async function logIn(page: Page, email: string, password = PASSWORD): Promise<void> {
  await page.fill('#auth-email', email);
  await page.fill('#auth-pass', password);
  await page.press('#auth-pass', 'Enter');
}

export async function press(page: Page, place: string, button: string): Promise<void> {
  await page.locator(place).getByRole('button', { name: button, exact: true }).click();
}

export async function openTab(page: Page, tab: string): Promise<void> {
  await page.click(`.nb[data-s="${tab}"]`);
}

/** Opens a part of the settings by its title, from wherever the page is. */
export async function openSettings(page: Page, title: string): Promise<void> {
  if (!(await page.isVisible('#m-settings'))) await page.click('#tb-settings');
  await page.click(`#set-sections .card:has(:text-is("${title}"))`);
}

/** The page may hear of it: what it has put off goes on. */
export async function loseSignalForAMoment(page: Page): Promise<void> {
  await page.context().setOffline(true);
  await page.context().setOffline(false);
}

declare const shownMessages: string[];

/**
 * Runs in the page before its own scripts. A message may have given way to the next one before the
 * test looks: those that came since the last press are kept, and the one that stood there then.
 */
function keepMessages() {
  const kept: string[] = [];
  Object.assign(globalThis, { shownMessages: kept });
  const forget = () => kept.splice(0, kept.length - 1);
  addEventListener('pointerdown', forget, true);
  addEventListener('keydown', forget, true);
  new MutationObserver(() => {
    const message = document.querySelector('#toast.show')?.textContent?.trim();
    if (message && message !== kept.at(-1)) kept.push(message);
  }).observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
}

export async function expectMessage(page: Page, text: string): Promise<void> {
  await expect
    .poll(() => page.evaluate(() => shownMessages))
    .toContainEqual(expect.stringContaining(text));
}

/**
 * Stops the page's clock: what its timers bring, and take away, waits until the test lets time pass.
 * The requests that the page has made go on, and so do timers from before its first call: where one
 * of those matters, the page needs its clock (`page.clock.install`) from the start.
 */
export async function stopTime(page: Page): Promise<void> {
  await page.clock.install();
  // It must lie ahead, however long the call takes.
  await page.clock.pauseAt(Date.now() + 60_000);
}

/** Runs the page as in the phone's app, which alone asks for the odometer, early in the morning. */
export async function asPhoneApp({ context, page }: Device): Promise<void> {
  await page.setViewportSize({ width: 390, height: 844 });
  await context.addInitScript(() => {
    globalThis.phoneBridge = {
      isNativePlatform: () => true,
      getPlatform: () => 'android',
      Plugins: {
        LocalNotifications: {
          createChannel: async () => {},
          checkPermissions: async () => ({ display: 'granted' }),
          requestPermissions: async () => ({ display: 'granted' }),
          getPending: async () => [],
          cancel: async () => {},
          schedule: async () => {},
          addListener: (_event, listener) => {
            addEventListener('reminder', ({ detail }: CustomEventInit) =>
              listener({ notification: { id: 1, extra: detail } }),
            );
            return { remove: () => {} };
          },
        },
      },
    };
  });
  await page.clock.install({ time: new Date(`${todayStr()}T06:00:00`) });
  await page.reload();
}

/** Makes a customer by hand. */
export async function addCustomer(page: Page, name: string): Promise<void> {
  await openTab(page, 'clients');
  await press(page, '#s-clients', '+ New');
  await page.fill('#c-name', name);
  await press(page, '#m-client', 'Save Customer');
}

/** Puts records into an account's business on the backend. */
export async function storeRecords<T extends StoredRecord>(
  { backend }: RunningApp,
  type: string,
  email: string,
  records: readonly T[],
): Promise<void> {
  await backend.database.query(
    `insert into vlm_records (user_id, type, record_id, payload)
     select users.id, $2, record ->> 'id', record
     from auth.users, jsonb_array_elements($3) as record where email = $1
     on conflict (user_id, type, record_id) do update set payload = excluded.payload`,
    [email, type, JSON.stringify(records.map((record) => ({ _u: Date.now(), ...record })))],
  );
}

/** The records of one kind that have reached the backend, of one account or of all. */
export async function stored<T extends StoredRecord>(
  { backend }: RunningApp,
  type: string,
  email = '%',
): Promise<T[]> {
  const rows = await backend.database.query<{ payload: T }>(
    `select payload from vlm_records join auth.users on id = user_id
     where type = $1 and not deleted and email like $2 order by record_id`,
    [type, email],
  );
  return rows.map(({ payload }) => payload);
}

/** The mail that the app has sent last. */
export async function newestMail({ backend }: RunningApp): Promise<KeptMail | undefined> {
  return (await allMail(backend.database.query))[0];
}

/** Saves records as another device of the business would, and lets the page hear of them. */
export async function saveElsewhere<T extends StoredRecord>(
  app: RunningApp,
  page: Page,
  type: string,
  email: string,
  records: readonly T[],
): Promise<void> {
  await storeRecords(app, type, email, records);
  await fetchNews(page);
}

/** Lets the page ask for what has changed elsewhere, and waits for the answer. */
export async function fetchNews(page: Page): Promise<void> {
  await askAgain(page, 'GET', '/vlm_records?');
}

/** The same for what other businesses, crew phones and property managers have sent. */
export async function fetchEvents(page: Page): Promise<void> {
  await askAgain(page, 'POST', '/pull-events');
}

async function askAgain(page: Page, method: string, address: string): Promise<void> {
  let answered = false;
  // Only a request that starts from now on brings what is there by now.
  const follow = async (request: Request) => {
    if (request.method() !== method || !request.url().includes(address)) return;
    const end = request.response().then((response) => response?.finished());
    // Another one may still be on its way when the test is over.
    answered = (await end.catch(() => undefined)) === null || answered;
  };
  page.on('request', follow);
  await expect
    .poll(async () => {
      // The page asks when the network returns, but not twice within a second.
      if (!answered) await page.evaluate(() => dispatchEvent(new Event('online')));
      return answered;
    })
    .toBe(true);
  page.off('request', follow);
}
