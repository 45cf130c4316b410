/*
 * Drives the in-app help through browser pages: typed and spoken questions, the screens that
 * answers lead to, the hand-over to the AI assistant, and problem reports. One running app and one
 * microphone serve the whole run, and the tests keep apart by signing up under different email
 * addresses. Pages are mostly checked by waiting for selectors that carry the expected wording,
 * while recorded requests show what left the page and database queries show what arrived. Rows and
 * backend settings that one test leaves behind are still there for the next.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { HELP_FAQS } from '#features/help/help-catalogue';
import {
  expectMessage,
  fetchNews,
  logIn,
  openSettings,
  press,
  type RunningApp,
  signUp,
  startApp,
  storeRecords,
} from './running-app';
import { handOverText, spokenMicrophone } from './voice-device';

/**
 * Made while the module loads, because startApp needs its flags before there is a browser to talk
 * to.
 */
const mic = spokenMicrophone();

let app: RunningApp;

beforeAll(async () => {
  app = await startApp({}, mic.flags);
});

// If startApp failed, app was never assigned. The optional call then keeps the real failure
// visible and still lets the microphone be removed.
afterAll(async () => {
  await app?.close();
  mic.remove();
});

async function openApp(email: string): Promise<Page> {
  const { page } = await app.openDevice();
  // Hints that lie over the page are closed as they come.
  const hint = page.locator('.coach-card button:visible');
  // Playwright runs the handler whenever a hint shows up before an action or while one waits. It
  // is registered before signUp so that a hint during the sign-up can't block a click either.
  await page.addLocatorHandler(hint, () => hint.click());
  await signUp(page, email);
  return page;
}

async function ask(page: Page, question: string): Promise<void> {
  await page.fill('#help-question', question);
  await page.click('#help-ask');
}

/**
 * Hands back an array that goes on filling after the return, so call it before the requests that
 * matter and read it at the end. Other methods, such as a preflight OPTIONS, aren't recorded.
 */
function requestsOf(page: Page, name: string): unknown[] {
  const bodies: unknown[] = [];
  page.on('request', (request) => {
    if (request.url().endsWith(`/${name}`) && request.method() === 'POST') {
      bodies.push(request.postDataJSON());
    }
  });
  return bodies;
}

/** Where a path begins: a button of the top bar, or a tab. */
const STARTS: Record<string, string> = {
  Settings: '#tb-settings',
  New: '#quick-add-btn',
  'TAX TIME': '.nb[data-s="income"]',
};

const SCREEN = '.fs-screen.open:not([inert])';
/**
 * The three kinds of place a path can lead through: an open screen, the quick-add panel, or the
 * active tab. Parts that are inert lie under something else and don't count.
 */
const PLACE = `${SCREEN}, #quick-add:not([hidden]), main:not([inert]) .sc.active`;

/** Walks a path as somebody would who reads it off an answer. */
async function walk(page: Page, path: string): Promise<void> {
  // “Settings → Team → Add a crew member” gives the start “Settings” and two steps. “Team” is
  // clicked, while the last step is only looked for, so that a walk never sets off what it
  // describes.
  const [start = '', ...steps] = path.split(' → ');
  // A locator is looked up anew at each use, so this one follows the walk from screen to screen.
  // With several matches, last() takes the one that comes last in the document.
  const place = page.locator(PLACE).last();
  await page.click(STARTS[start] ?? `.nb:has-text("${start}")`);
  for (const step of steps.slice(0, -1)) {
    await place.getByText(step, { exact: true }).first().click();
  }
  // Unlike the steps before it, the end may be just part of a longer text, hence no exact match.
  const end = place.getByText(steps.at(-1)!).first();
  // A menu's choices count as hidden until it's opened.
  await end.waitFor({ state: start === 'TAX TIME' ? 'attached' : 'visible' });
  // Screens can lie on one another, so Back is pressed until none is left. The next path starts at
  // the top bar or the tabs, which have to be reachable again.
  while (await page.locator(SCREEN).count()) await press(page, SCREEN, 'Back');
  await page.keyboard.press('Escape');
}

test('every path that an answer describes is there', async () => {
  const email = 'paths@example.com';
  const page = await openApp(email);
  await storeRecords(app, 'crew', email, [{ id: 'o/2', name: 'Robbo', joinedAt: Date.now() }]);
  // Reminders have settings only where there are reminders.
  await page.addInitScript(() => {
    // Whatever method the page calls on this service, it gets a promise of an empty notification
    // list, so the methods needn't be named here.
    const service = new Proxy({}, { get: () => async () => ({ notifications: [] }) });
    const Plugins = { LocalNotifications: service };
    Object.assign(globalThis, {
      phoneBridge: { isNativePlatform: () => false, getPlatform: () => 'web', Plugins },
    });
  });
  // An init script runs only in documents loaded after it was added; without the reload the page
  // would never see the bridge.
  await page.reload();
  await fetchNews(page);
  // Takes what stands between curly quotes if it holds an arrow: “Settings → Team” yields Settings
  // → Team. An answer without a path makes match return null, which becomes an empty list.
  const paths = HELP_FAQS.flatMap(({ answer }) => answer.match(/[^“]+ → [^”]+/g) ?? []);
  // Should the catalogue's quotes or arrows change, the pattern would find nothing and the loop
  // below would pass without a single walk. Repeated paths still count here; the Set drops them
  // afterwards.
  expect(paths.length).toBeGreaterThan(40);
  for (const path of new Set(paths)) {
    // Playwright's own message names only a selector, so the path is put in front of it.
    await walk(page, path).catch((failure: Error) => expect.fail(`${path}: ${failure.message}`));
  }
});

test('“Take me there” opens what the answer is about', async () => {
  const page = await openApp('targets@example.com');
  for (const [question, target] of [
    ['How do I find an old job, invoice or customer?', '#search-q'],
    ['What can I create from + New?', '#qa-newjob'],
    ['How do I book a job?', '#m-job #j-cust-btn'],
    ['How do emailed work orders reach my Inbox?', '#s-inbox #ib-chip-sent'],
    ['How do I create a To-Do?', '#m-todos .btn.gold'],
    ['Can I link a To-Do to a job?', '#m-todos .btn.gold'],
    ['Where do I choose which notifications I receive?', '#m-set-reminders .notice'],
    ['Why did no reminder appear?', '#m-set-reminders .notice'],
  ]) {
    await openSettings(page, 'Help');
    await ask(page, question!);
    await press(page, '#help-answer', 'Take me there');
    // Nothing may lie over it.
    await page.click(target!, { trial: true });
    // Escape comes before the Back loop because some targets, such as the quick-add panel, aren't
    // screens that SCREEN would match.
    await page.keyboard.press('Escape');
    while (await page.locator(SCREEN).count()) await press(page, SCREEN, 'Back');
  }
});

test('Escape leads back from Help, also where the pressed button is gone', async () => {
  const page = await openApp('keys@example.com');
  // Each entry presses a button that then vanishes or is hidden, taking the keyboard focus with
  // it. Escape has to work from wherever the focus ends up.
  const presses = {
    'a question that was offered': async () => {
      await press(page, '#m-help', 'Jobs');
      await page.click('#help-suggestions button >> nth=0');
      await page.waitForSelector('#help-answer:focus');
    },
    'a report that isn’t sent': async () => {
      await press(page, '#m-help', 'Report a problem');
      await press(page, '#help-report-panel', 'Cancel');
    },
  };
  for (const [what, goOn] of Object.entries(presses)) {
    await openSettings(page, 'Help');
    await goOn();
    await page.keyboard.press('Escape');
    await expect.poll(() => page.isVisible('#m-help'), { message: what }).toBe(false);
    while (await page.locator(SCREEN).count()) await press(page, SCREEN, 'Back');
  }
});

test('the assistant answers what the guide isn’t sure of, once, and never too late', async () => {
  const page = await openApp('assistant@example.com');
  const requests = requestsOf(page, 'ai-proxy');
  await openSettings(page, 'Help');
  const unsure = 'could a bloke like me somehow pay his apprentice weekly wages from here';
  // The popular question in between replaces the answer on show. Otherwise the second wait could
  // be met by text left over from the first round.
  for (let time = 0; time < 2; time++) {
    await ask(page, unsure);
    await page.waitForSelector('#help-answer:has-text("From the guide: No. There are no wages")');
    await page.click('#help-popular button >> nth=0');
    await page.waitForSelector('#help-answer:has-text("Record payment")');
  }
  const untold = 'what time is the footy';
  await ask(page, untold);
  await page.waitForSelector('#help-answer:has-text("The guide doesn’t tell.")');
  // toMatchObject also compares the length of arrays. Three questions were asked but two requests
  // are expected, so the repeated one must have been answered without asking the assistant again.
  expect(requests).toMatchObject([{ question: unsure }, { purpose: 'help', question: untold }]);
  // Pins the complete list of fields that go to the assistant: a new field fails here until
  // somebody adds it on purpose.
  expect(Object.keys(requests[0] as object)).toEqual([
    'purpose',
    'question',
    'passages',
    'kb_version',
  ]);

  let held: Promise<void>;
  await page.route('**/ai-proxy', async (route) => {
    await held;
    await route.continue();
  });
  // Holds the assistant's reply back while goOn does what an impatient person would do. The
  // promise is replaced before the question is asked, since the route handler awaits whichever one
  // is current. Waiting for the response starts before letGo, so that a quick reply can't slip by
  // unseen.
  const late = async (question: string, goOn: () => Promise<void>) => {
    let letGo!: () => void;
    held = new Promise((resolve) => (letGo = resolve));
    await ask(page, question);
    await page.waitForSelector('#help-status:has-text("Checking the Kestravon guide…")');
    await goOn();
    const reply = page.waitForResponse('**/ai-proxy');
    letGo();
    await (await reply).finished();
  };
  // The wording differs a little each time, because a question asked before sends no request and
  // there would be nothing to hold back.
  await late(`${unsure} again`, () => page.click('#help-popular button >> nth=1'));
  await late(`${unsure} once more`, async () => {
    await press(page, '#m-help', 'Back');
    await openSettings(page, 'Help');
  });
  // Once asking is possible again, the late reply must have left neither an answer nor a status on
  // the reopened screen.
  await page.waitForSelector('#help-ask:enabled');
  expect(await page.isVisible('#help-answer')).toBe(false);
  expect(await page.isVisible('#help-status')).toBe(false);
  await page.unroute('**/ai-proxy');

  app.backend.settings.aiMonthlyTokens = 0;
  await ask(page, `${unsure} please tell`);
  await page.waitForSelector('#help-status:has-text("AI allowance is used up")');
  await page.waitForSelector('#help-suggestions:has-text("Closest saved answers")');
  // The backend's settings are shared by all tests here, so the allowance is given back before
  // going on.
  app.backend.settings.aiMonthlyTokens = 1_000_000;
  await page.context().setOffline(true);
  await ask(page, `${unsure} offline`);
  await page.waitForSelector('#help-suggestions:has-text("No signal — closest saved answers")');
});

test('a report that is written offline arrives when Help opens again', async () => {
  const page = await openApp('reporter@example.com');
  await openSettings(page, 'Help');
  await ask(page, 'How do I record a part payment?');
  await press(page, '#help-answer', 'Still stuck');
  const { query } = app.backend.database;
  // The table may hold metrics from other tests, so only these two have to be among them. Polling
  // until they arrive also makes sure that they were sent before the connection is cut.
  await expect
    .poll(() => query("select metric ->> 'outcome' as outcome from vlm_help_metrics"))
    .toEqual(expect.arrayContaining([{ outcome: 'answer_shown' }, { outcome: 'stuck' }]));
  await page.context().setOffline(true);
  await press(page, '#help-stuck', 'Report a problem');
  await press(page, '#help-report-panel', 'Send');
  await expectMessage(page, 'Add a short note so we know what happened');
  await page.fill('#help-report-text', 'There is no such button');
  await press(page, '#help-report-panel', 'Send');
  await expectMessage(page, 'Report saved — Kestravon will retry automatically');
  // The note stays in the field, so nothing is lost to the person while the report waits.
  expect(await page.inputValue('#help-report-text')).toBe('There is no such button');
  await page.context().setOffline(false);
  await press(page, '#m-help', 'Back');
  await openSettings(page, 'Help');
  await expectMessage(page, 'Your waiting Help report was sent');

  await ask(page, 'zebra');
  await page.waitForSelector('#help-status:has-text("I don’t have a trustworthy guide answer")');
  // None of that is about the next question.
  await ask(page, 'invoice customer');
  await page.waitForSelector('#help-suggestions:has-text("Which one did you mean?")');
  expect(await page.isVisible('#help-status, #help-stuck, #help-report-panel')).toBe(false);
  await ask(page, 'zebra');
  await page.fill('#help-report-text', 'Please add zebras');
  await press(page, '#help-report-panel', 'Send');
  await expectMessage(page, 'Report received — thank you');
  // The whole table is compared, so a report sent twice by the retry would fail, and so would one
  // left by an earlier test. The first row also shows that a waiting report keeps the question and
  // answer it was written about.
  expect(await query('select * from vlm_help_reports order by created_at')).toMatchObject([
    {
      kind: 'bug',
      note: 'There is no such button',
      question: 'How do I record a part payment?',
      answer: expect.stringContaining('Record payment'),
      source: 'guide',
    },
    { kind: 'feature', note: 'Please add zebras', question: 'zebra', source: 'none' },
  ]);
});

test('a question can be said, and is asked only by hand', async () => {
  const page = await openApp('speaker@example.com');
  await openSettings(page, 'Help');
  await handOverText(app, 'How do I scan a receipt?');
  await mic.say(page, 'day-agenda', '#help-mic');
  await page.waitForSelector('#help-status:has-text("Transcribed — check it, then tap Ask")');
  expect(await page.inputValue('#help-question')).toBe('How do I scan a receipt?');
  expect(await page.isVisible('#help-answer')).toBe(false);
  await page.click('#help-ask');
  await page.waitForSelector('#help-answer:has-text("Read Receipt")');
  // Closed during a take, Help lets go of the microphone.
  await mic.talk(page, '#help-mic');
  await page.waitForSelector('#help-mic.live');
  await press(page, '#m-help', 'Back');
  await openSettings(page, 'Help');
  await mic.talk(page, '#help-mic');
  await page.waitForSelector('#help-mic.live');
});

test('a supervisor and a crew phone get the answers that are for them', async () => {
  const owner = await openApp('owner@example.com');
  await openApp('supervisor@example.com');
  // Both accounts must exist by now: the select pairs the two by email, and if either were missing
  // it would insert no row and raise no error.
  await app.backend.database.query(
    `insert into business_members (owner_uid, member_uid, role, status)
     select owner.id, member.id, 'supervisor', 'live' from auth.users owner, auth.users member
     where owner.email = 'owner@example.com' and member.email = 'supervisor@example.com'`,
  );
  const { page: supervisor } = await app.openDevice();
  await logIn(supervisor, 'supervisor@example.com');
  await supervisor.click('#tb-help');
  await expect.poll(() => supervisor.locator('#help-popular button').count()).toBe(5);
  await press(supervisor, '#m-help', 'Expenses & KM');
  await supervisor.waitForSelector('#help-suggestions:has-text("Browse expenses")');
  expect(await supervisor.locator('#help-suggestions button').count()).toBe(0);

  await openSettings(owner, 'Team');
  await press(owner, '#m-set-team', 'Add a crew member');
  const code = await owner.locator('#crew-code strong').textContent();
  const { page: phone } = await app.openPhone();
  // Listening starts before the phone joins the crew, so the whole session is covered up to the
  // last check.
  const sent = [requestsOf(phone, 'ai-proxy'), requestsOf(phone, 'help-report')];
  await phone.click('#auth-join-crew');
  await phone.fill('#crew-join-code', code!);
  await phone.click('.nb[data-e="me"]');
  await phone.locator('#e-me').getByText('Kestravon Help').click();
  await phone.waitForSelector('#help-privacy:has-text("It does not use AI")');
  expect(await phone.locator('#help-popular button').count()).toBe(1);
  // isVisible answers at once and is false for a missing element too. It means something only
  // because the privacy note was waited for first.
  for (const id of ['help-mic', 'help-hints-btn', 'help-report-link']) {
    expect(await phone.isVisible(`#${id}`)).toBe(false);
  }
  await ask(phone, 'could somebody tell how those trips get to my boss');
  await phone.waitForSelector('#help-suggestions:has-text("Closest answers in the crew guide")');
  await ask(phone, 'zebra');
  await phone.waitForSelector('#help-status:has-text("That isn’t in the crew guide yet")');
  await ask(phone, 'How do I mark a job as done?');
  await press(phone, '#help-answer', 'Still stuck');
  await phone.waitForSelector('#help-status:has-text("Ask the business owner to report")');
  // An unsure question, an unknown one and “Still stuck” have all been tried by now, and none may
  // have reached the assistant or sent a report.
  expect(sent).toEqual([[], []]);
});
