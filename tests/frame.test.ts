/*
 * Bundles a small page around the app's frame, serves it from memory and drives it in a browser to
 * check screens, dialogs, Back, the keyboard, messages and swipes. Bundle, server and browser are
 * made once, while each test opens a context of its own through `framePage` and loses it
 * afterwards. Functions given to `evaluate` run in the browser, where `page` is the global that
 * the bundled page puts there; they can't see this module's variables, so values have to be passed
 * to them as arguments. An error in a page fails the test during which it was logged.
 */
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { type HttpServer, serveHttp } from '../backend/http-server';
import { pageDocument } from '../scripts/page.mjs';
import { findBrowser } from '../scripts/prepare.mjs';
import type { FramePage } from './frame-page';
import { stopTime } from './running-app';

/**
 * Exists only in the browser. Outside a function that is run there, using it would throw, although
 * the types allow it.
 */
declare const page: FramePage;

let browser: Browser;
let server: HttpServer;

beforeAll(async () => {
  // Nothing is written to disk: with the root as `outdir`, an output path such as "/main.js" is
  // the very path that the browser asks for.
  const { outputFiles } = await build({
    absWorkingDir: fileURLToPath(new URL('..', import.meta.url)),
    entryPoints: { main: 'tests/frame-page.ts', styles: 'src/app/styles.css' },
    outdir: '/',
    write: false,
    bundle: true,
    format: 'esm',
    splitting: true,
    loader: { '.woff2': 'file', '.png': 'dataurl' },
    assetNames: '[name]',
    logLevel: 'error',
  });
  const types: Record<string, string> = {
    html: 'text/html',
    js: 'text/javascript',
    css: 'text/css',
  };
  const files = new Map(outputFiles.map(({ path, contents }) => [path, Buffer.from(contents)]));
  // Port 0 lets the system choose a free one, so runs side by side don't collide. The map of files
  // is read at each request, which is why the document can be added to it later.
  server = await serveHttp(0, async ({ url }) => {
    const { pathname } = new URL(url);
    const path = pathname === '/' ? '/index.html' : pathname;
    const type = types[path.split('.').at(-1)!] ?? '';
    return new Response(files.get(path), { headers: { 'Content-Type': type } });
  });
  // The document is made with the server's address, so the server has to be listening first. The
  // stylesheet is bundled under the name of its entry point, `styles`, hence the replaced link.
  const document = await pageDocument(server.address);
  files.set('/index.html', Buffer.from(document.replace('main.css', 'styles.css')));
  browser = await chromium.launch({ executablePath: findBrowser() });
});

afterAll(async () => {
  await browser?.close();
  server?.close();
});

/** Errors of the pages, also refusals of their content policy. */
const failures: string[] = [];

afterEach(async () => {
  // The contexts close even when a test has failed halfway, so no page is left to log errors
  // during the next one.
  for (const context of browser.contexts()) await context.close();
  // `splice` empties the list while handing it over; otherwise one test's errors would fail all
  // the later ones too.
  expect(failures.splice(0)).toEqual([]);
});

async function framePage(width = 390, height = 844): Promise<Page> {
  // Below 1024 px the page gets touch and a mobile viewport; from there on it's a desktop window.
  const phone = width < 1024;
  const context = await browser.newContext({
    viewport: { width, height },
    hasTouch: phone,
    isMobile: phone,
  });
  const tab = await context.newPage();
  // The listeners are attached before the page is loaded, so that errors during its start count as
  // well.
  tab.on('pageerror', (failure) => failures.push(failure.message));
  tab.on('console', (line) => line.type() === 'error' && failures.push(line.text()));
  await tab.goto(server.address);
  await tab.evaluate(() => document.getElementById('starting')?.remove());
  return tab;
}

describe('screens', () => {
  test('the one opened last lies in front and the tab bar waits for the last to close', async () => {
    const tab = await framePage();
    await tab.click('#opener');
    // The click has already opened 'm-first'. Opening it again must lift it above 'm-second' (303
    // over 302) without stacking it twice: after one close only 'm-second' is left.
    const stack = await tab.evaluate(() => {
      page.openScreen('m-second');
      page.openScreen('m-first');
      const order = ['m-first', 'm-second'].map((id) => page.element(id).style.zIndex);
      page.closeScreen('m-first');
      return { order, left: [...page._screenStack], bar: page.element('nav-bar').hidden };
    });
    expect(stack).toEqual({ order: ['303', '302'], left: ['m-second'], bar: true });
    // Behind the sign-in page no bar comes back; once it is gone the bar does.
    await tab.evaluate(() => {
      page.suppressNavigation(true);
      page.closeScreen('m-second');
    });
    expect(await tab.isVisible('#nav-bar')).toBe(false);
    await tab.evaluate(() => page.suppressNavigation(false));
    expect(await tab.isVisible('#nav-bar')).toBe(true);
  });

  test('closing gives the focus back to what opened the screen', async () => {
    const tab = await framePage();
    await tab.click('#opener');
    await tab.click('#m-first [aria-label="Back"]');
    expect(await tab.evaluate(() => document.activeElement?.id)).toBe('opener');
  });

  test('the keyboard reaches only what lies in front', async () => {
    const tab = await framePage();
    await tab.click('#opener');
    const reached = async () => {
      // Eight presses are more than these few controls need, so the focus also passes the last
      // one, where it might slip through to what lies behind. The set keeps which screens or
      // dialogs it was in.
      const places = new Set<string | undefined>();
      for (let press = 0; press < 8; press++) {
        await tab.keyboard.press('Tab');
        places.add(await tab.evaluate(() => document.activeElement?.closest('[id^="m-"]')?.id));
      }
      places.delete(undefined); // The window's own controls.
      return [...places];
    };
    expect(await reached()).toEqual(['m-first']);
    // The dialog lies over the open screen, whose fields must drop out of reach even though they
    // are still in the document.
    await tab.evaluate(() => page.openM('m-one'));
    expect(await reached()).toEqual(['m-one']);
  });
});

/** What opens over a tab, by what is on show then. */
const OPENERS = {
  '#m-first': () => page.openScreen('m-first'),
  '#m-one': () => page.openM('m-one'),
  '#quick-add nav': () => page.element('quick-add-btn').click(),
  '.photo-viewer': () => page.viewPhoto('', { src: 'data:,' }),
  '.ask': () => void page.ask('Send Invoice?'),
};

// The two widths lie on either side of the 1024 px at which `framePage` changes from phone to
// desktop.
describe.each([390, 1280])('Back in a browser, %i px wide,', (width) => {
  // A fresh tab starts at about:blank, so a single Back gets there only if the page has left no
  // history entry of its own in the way.
  const expectToLeave = async (tab: Page) => {
    await tab.goBack();
    await tab.waitForURL('about:blank');
  };

  test.each(Object.entries(OPENERS))('closes %s, then leaves the page', async (place, open) => {
    const tab = await framePage(width);
    const show = async () => {
      await tab.evaluate(open);
      await tab.waitForSelector(place);
    };
    // First round: one Back closes what is open and stays on the page, and the next one leaves it.
    await show();
    await tab.goBack();
    await tab.waitForSelector(place, { state: 'hidden' });
    expect(tab.url()).toBe(`${server.address}/`);
    await expectToLeave(tab);

    await tab.goto(server.address);
    // Second round: closed with Escape instead, twice over. Neither opening may leave an entry
    // that costs another Back.
    for (const _time of ['once', 'twice']) {
      await show();
      await tab.keyboard.press('Escape');
      await tab.waitForSelector(place, { state: 'hidden' });
    }
    await expectToLeave(tab);

    await tab.goto(server.address);
    await show();
    // Third round: the history outlasts a reload, but what was open does not. Back must not be
    // spent on closing something that is no longer there.
    await tab.reload();
    await expectToLeave(tab);
  });

  test('closes what lies on top first', async () => {
    const tab = await framePage(width);
    const places = ['#m-second', '#m-first', '#m-one', '.photo-viewer', '.ask'] as const;
    await tab.evaluate(() => page.openScreen('m-second'));
    // 'm-second' is opened by itself above, as `OPENERS` has no entry for it; the others follow
    // from the lowest to the topmost.
    for (const place of places.slice(1)) await tab.evaluate(OPENERS[place as keyof typeof OPENERS]);
    // Lists what is open from bottom to top. Screens and modals carry a class for it, and dialogs
    // the `open` attribute, so either one counts.
    const open = () =>
      tab.evaluate(
        (all) => all.filter((place) => document.querySelector(`${place}:is(.open, [open])`)),
        [...places],
      );
    // Of the five, the first Back takes the question and leaves four; the second takes the photo
    // and leaves three.
    for (const left of [4, 3]) {
      await tab.goBack();
      await expect.poll(open).toEqual(places.slice(0, left));
    }
    // Closed by hand, it leaves its entry: Back closes the next one all the same.
    await tab.keyboard.press('Escape');
    // Escape has closed '#m-one' of the three, so this Back has to take '#m-first' and must not be
    // used up on the entry that Escape left behind.
    await tab.goBack();
    await expect.poll(open).toEqual(['#m-second']);
    // Forward brings nothing back, and closes nothing.
    await tab.goForward();
    expect(await open()).toEqual(['#m-second']);
    // Two quick presses arrive as one.
    await tab.evaluate(OPENERS['#m-one']);
    // Going two entries back tells the page only once that it has moved. It has to see from where
    // it arrived that both the dialog and the screen must close.
    await tab.evaluate(() => history.go(-2));
    await expect.poll(open).toEqual([]);
    await expectToLeave(tab);
  });

  test('leaves what lies beneath where it was scrolled to', async () => {
    const tab = await framePage(width);
    const open = OPENERS['#m-first'];
    await tab.evaluate(open);
    await tab.keyboard.press('Escape');
    await tab.evaluate(() => {
      // The second part has no room beside the first, and would have where the scrollbar is.
      const shown = document.querySelector<HTMLElement>('#s-week')!;
      const line = document.createElement('p');
      shown.prepend(line);
      // The boxes are 4 px too wide together: on a line of 375 px each takes 189.5 px, which makes
      // 379. The width of a scrollbar that disappears would let them share a line, and the page
      // would get shorter.
      const width = `${line.clientWidth / 2 + 2}px`;
      for (const part of ['One', 'Two']) {
        const box = document.createElement('span');
        Object.assign(box.style, { display: 'inline-block', width });
        box.textContent = part;
        line.append(box);
      }
      // The line is now above the view, so a change in its height would show as a shift of what is
      // being looked at.
      scrollTo(0, 500);
    });
    await tab.evaluate(open);
    await tab.goBack();
    await tab.waitForSelector('#m-first', { state: 'hidden' });
    // Neither opening the screen nor closing it through Back may have moved the tab beneath.
    expect(await tab.evaluate(() => scrollY)).toBe(500);
  });

  test('closes a list of suggestions and leaves its form open', async () => {
    const tab = await framePage(width);
    const list = tab.locator('#work-ac');
    const expectOnlyForm = async () => {
      await list.waitFor({ state: 'hidden' });
      expect(await tab.isVisible('#m-first')).toBe(true);
    };
    await tab.click('#opener');
    await tab.fill('#work', 'tile');
    await tab.goBack();
    await expectOnlyForm();
    // Back has closed only the list: the form is still there, and so is what was typed into it.
    expect(await tab.inputValue('#work')).toBe('tile');

    // What closed by itself or by hand costs no second press.
    await tab.fill('#work', 'tiles');
    // No item contains 'tiles', so the list has just closed by itself; these two keys close it by
    // hand.
    for (const close of ['Escape', 'Tab']) {
      await tab.fill('#work', 'tile');
      await tab.keyboard.press(close);
      await expectOnlyForm();
    }
    await tab.fill('#work', 'tile');
    // Picking an item closes the list as well. The one Back after it must therefore close the
    // form, not be swallowed by the list.
    await tab.click('.aci');
    await tab.goBack();
    await tab.waitForSelector('#m-first', { state: 'hidden' });
    expect(tab.url()).toBe(`${server.address}/`);
    // Forward goes to an entry whose screen is closed. The single Back after it has to leave the
    // page all the same.
    await tab.goForward();
    await expectToLeave(tab);
  });

  test('closes what opened by itself after the last Back, in the place that this one left', async () => {
    const tab = await framePage(width);
    await tab.click('#opener');
    await tab.goBack();
    await tab.waitForSelector('#m-first', { state: 'hidden' });
    await tab.evaluate(() => {
      // A browser would pass over the page's first place from here on.
      history.pushState = () => page.done.push('a new place');
      page.openScreen('m-second');
    });
    // With `pushState` replaced, the screen can only take up the entry that the last Back left.
    // Moving through the history takes effect later, so the test waits for that entry's state
    // before it goes back.
    await tab.waitForFunction(() => history.state !== null);
    await tab.goBack();
    await tab.waitForSelector('#m-second', { state: 'hidden' });
    expect(await doneOn(tab)).not.toContain('a new place');
    await expectToLeave(tab);
  });

  test('isn’t held up by a day’s work: browsers keep some 50 entries', async () => {
    const tab = await framePage(width);
    await tab.evaluate(() => {
      // These are 120 openings. One entry left by each would push about:blank out of a history of
      // some 50, and Back could no longer reach it.
      for (let times = 0; times < 60; times++) {
        page.openScreen('m-first');
        page.openM('m-one');
        page.closeM('m-one');
        page.closeScreen('m-first');
      }
    });
    await expectToLeave(tab);
  });
});

test('the second half of a double click presses nothing that its first half brought there', async () => {
  const tab = await framePage();
  await tab.evaluate(() => {
    const [first, second] = ['Duplicate', 'Send'].map((name) => {
      const button = document.createElement('button');
      button.textContent = name;
      button.style.cssText = 'position: fixed; inset: 300px auto auto 100px; width: 120px';
      button.addEventListener('click', () => page.done.push(name));
      return button;
    });
    // The second button takes the first one's exact place within the click, so the other half of a
    // double click at (150, 310) lands on it.
    first!.addEventListener('click', () => first!.replaceWith(second!));
    document.body.append(first!);
  });
  await tab.mouse.dblclick(150, 310);
  expect(await tab.evaluate(() => page.done)).toEqual(['Duplicate']);
  await tab.mouse.dblclick(150, 310);
  // This time 'Send' was there before the first half, so both halves count and two more entries
  // follow.
  expect(await tab.evaluate(() => page.done)).toEqual(['Duplicate', 'Send', 'Send']);
  // Nor does a key that is held.
  await tab.getByRole('button', { name: 'Send' }).focus();
  // Pressing a key again without releasing it counts as the repeat of a held key. Three such
  // presses may add only one 'Send'.
  for (let times = 0; times < 3; times++) await tab.keyboard.down('Enter');
  await tab.keyboard.up('Enter');
  expect(await tab.evaluate(() => page.done)).toEqual(['Duplicate', 'Send', 'Send', 'Send']);

  // What stays in its place takes both halves.
  await tab.evaluate(() => page.openScreen('m-first'));
  // The label of '#tick' encloses its box, while '#far' is tied to its label by `for`. Two clicks
  // that both count switch a box on and off again, which leaves it unchecked.
  for (const box of ['#tick', '#far']) {
    await tab.click(`label:has(${box}), label[for="${box.slice(1)}"]`, { clickCount: 2 });
    expect(await tab.isChecked(box)).toBe(false);
  }
});

test.each([
  ['by its press', ['m-one']],
  ['beneath another dialog', ['m-two', 'm-one']],
])('Escape closes a dialog whose pressed button went %s', async (_when, open) => {
  const tab = await framePage();
  await tab.evaluate((isCovered) => {
    // Redrawing removes the button that has the focus, and the browser then drops the focus to the
    // body. Escape has to work from there too.
    const redraw = () => {
      if (isCovered) page.openM('m-two');
      page.paint('one', 'Done');
    };
    page.paint('one', page.html`<button @click=${redraw}>Add it</button>`);
    page.openM('m-one');
  }, open.length > 1);
  await tab.click('#one button');
  // Each Escape closes one dialog: the covering 'm-two' first where it was opened, then 'm-one'.
  for (const id of open) {
    await tab.keyboard.press('Escape');
    await tab.waitForSelector(`#${id}`, { state: 'hidden' });
  }
});

test('Escape leaves a screen open while it holds typed text', async () => {
  const tab = await framePage();
  await tab.click('#opener');
  await tab.fill('#work', 'Half a sentence');
  await tab.keyboard.press('Escape');
  expect(await tab.isVisible('#m-first')).toBe(true);
  await tab.fill('#work', '');
  // With the field empty again, Escape closes the screen, even when pressed on a button and not in
  // the field.
  await tab.press('#m-first .btn.gold', 'Escape');
  expect(await tab.isVisible('#m-first')).toBe(false);
});

test('the keyboard keeps its place when a press takes its button away', async () => {
  const tab = await framePage();
  const focused = () => tab.evaluate(() => document.activeElement?.textContent);
  await tab.evaluate(() => {
    const { html, paint } = page;
    // 'Stop' comes after an <i> that the old paragraph didn't have, so it isn't the same child as
    // 'Start' was. 'Other' stands before it as the wrong place for the focus to land.
    const start = () =>
      paint(
        'one',
        html`<button>Other</button>
          <p><i>1 min</i><button>Stop</button></p>`,
      );
    paint(
      'one',
      html`<button>Other</button>
        <p><button @click=${start}>Start</button></p>`,
    );
    page.openM('m-one');
  });
  await tab.press('#one >> text=Start', 'Enter');
  expect(await focused()).toBe('Stop');

  await tab.evaluate(() => {
    const { html, paint } = page;
    const draw = (rows: string[]) =>
      paint(
        'one',
        html`${rows.map(
          (row) =>
            html`<p>
              <button>Open ${row}</button
              ><button @click=${() => draw(['1', '2'])}>End ${row}</button>
            </p>`,
        )}`,
      );
    draw(['1', '2', '3']);
  });
  await tab.press('#one >> text=End 3', 'Enter');
  // The last row went along with its button. The focus moves to the matching button of the row
  // before, neither to 'Open 2' nor to the top.
  expect(await focused()).toBe('End 2');

  // What is busy takes no second press from the keyboard either.
  await tab.evaluate(() => {
    const send = (event: Event) => {
      page.done.push('sent');
      (event.target as Element).classList.add('busy');
    };
    page.paint('one', page.html`<button class="btn" @click=${send}>Send</button>`);
  });
  // The first Enter marks the button as busy, so the second must do nothing and 'sent' is logged
  // once.
  for (let times = 0; times < 2; times++) await tab.press('#one >> text=Send', 'Enter');
  expect(await doneOn(tab)).toEqual(['sent']);
});

test('“+ New” closes when the keyboard leaves it', async () => {
  const tab = await framePage();
  await tab.click('#quick-add-btn');
  await tab.keyboard.press('Tab');
  expect(await tab.isVisible('#quick-add nav')).toBe(true);
  // The first step back returns to the button that opened the menu, and the second goes beyond it,
  // which is what closes the menu.
  for (let times = 0; times < 2; times++) await tab.keyboard.press('Shift+Tab');
  await tab.waitForSelector('#quick-add nav', { state: 'hidden' });
});

test('the page stays locked until the last of two modals closes', async () => {
  const tab = await framePage();
  const overflow = () => tab.evaluate(() => getComputedStyle(document.documentElement).overflow);
  await tab.evaluate(() => {
    page.openM('m-one');
    page.openM('m-two');
  });
  // Only the modal in front may close by this. The other one still holds the lock, so the page
  // must not scroll yet.
  await tab.mouse.click(5, 800); // The backdrop of the one in front.
  expect(await tab.evaluate(() => page.getTopModal()?.id)).toBe('m-one');
  expect(await overflow()).toBe('hidden');
  await tab.keyboard.press('Escape');
  expect(await overflow()).toBe('visible');
});

test('a message stands above the buttons of the screen in front, and above the tab bar', async () => {
  const tab = await framePage();
  // Keeps the message from running out by itself while it is being measured.
  await stopTime(tab);
  const bottom = () => tab.evaluate(() => page.element('toast').getBoundingClientRect().bottom);
  const top = (selector: string) =>
    tab.evaluate((place) => document.querySelector(place)!.getBoundingClientRect().top, selector);
  await tab.evaluate(() => page.toast('Saved'));
  // Positions count from the top of the window, so a smaller value is higher up. The poll gives
  // the bar time to slide into place.
  await expect.poll(bottom).toBeLessThan(await top('#nav-bar'));
  await tab.evaluate(() => page.openScreen('m-first'));
  await expect.poll(bottom).toBeLessThan(await top('#m-first .fs-foot'));
});

test('a message replaces the one before it, and its action runs once', async () => {
  const tab = await framePage();
  await stopTime(tab);
  const bar = tab.locator('#toast');
  await tab.evaluate(() => {
    page.toastAction('Job deleted', 'Undo', () => page.done.push('undo'));
  });
  await tab.click('#toast button');
  expect(await tab.evaluate(() => page.done)).toEqual(['undo']);
  await tab.evaluate(() => {
    page.toast('First');
    page.toast('<b>Second</b>');
  });
  // The second message replaces the first without a queue, and its angle brackets are shown as
  // text instead of being taken for markup.
  expect((await bar.textContent())?.trim()).toBe('<b>Second</b>');
  expect(await bar.getAttribute('class')).toBe('show');
  // Time moves only when the test moves it, so the message stays until these 2000 ms have been
  // run.
  await tab.clock.runFor(2000);
  expect(await bar.getAttribute('class')).toBe('');
});

/** Asks without waiting for the answer: that would be left hanging where a test fails before it. */
async function ask(tab: Page, question: string): Promise<void> {
  await tab.evaluate((text) => {
    void page.ask(text).then((answer) => page.done.push(`answered: ${answer}`));
  }, question);
  await tab.waitForSelector('dialog[open]');
}

/**
 * Tests further up use it too. That works because their bodies run only after the whole module has
 * been evaluated.
 */
const doneOn = (tab: Page) => tab.evaluate(() => page.done);

test.each([
  ['Escape', false],
  ['Enter', true],
])('a question answered with %s: %s', async (key, expected) => {
  const tab = await framePage();
  await ask(tab, 'Send it?\n\nIt goes to 3 people.');
  expect(await tab.innerText('dialog[open] p')).toBe('Send it?\n\nIt goes to 3 people.');
  await tab.keyboard.press(key);
  await expect.poll(() => doneOn(tab)).toEqual([`answered: ${expected}`]);
  // An answered question is taken out of the document, not just closed, so that old ones don't
  // pile up.
  expect(await tab.locator('dialog').count()).toBe(0);
});

test('a question longer than the window shows how it begins and its answers', async () => {
  const tab = await framePage(390, 500);
  // More than 60 lines can't fit into a window 500 px high, so the text has to scroll inside the
  // dialog.
  await ask(tab, `Delete these?\n${'Another job\n'.repeat(60)}`);
  const text = (await tab.locator('dialog[open] p').boundingBox())!;
  const answers = (await tab.locator('.ask-buttons').boundingBox())!;
  // Positive means that the text begins inside the window and hasn't been pushed out at its top;
  // the answers have to end before the lower edge at 500.
  expect(text.y).toBeGreaterThan(0);
  expect(answers.y + answers.height).toBeLessThan(500);
});

test('the type-ahead suggests what holds the typed text and takes a press or a key', async () => {
  const tab = await framePage();
  await tab.click('#opener');
  await tab.fill('#work', ' TILE ');
  // Blanks around the text and its case don't count, and the match may be anywhere: 'Replace a
  // tile' is found by its end.
  expect(await tab.locator('.aci').allInnerTexts()).toEqual(['Tile a floor', 'Replace a tile']);
  await tab.click('.aci >> nth=1');
  expect(await tab.inputValue('#work')).toBe('Replace a tile');
  await tab.fill('#work', '');
  // The emptied field offers all three items. Up from no choice goes to the last one, 'Replace a
  // tile', and once more to 'Regrout a shower', which Enter takes.
  await tab.keyboard.press('ArrowUp');
  await tab.keyboard.press('ArrowUp');
  await tab.keyboard.press('Enter');
  expect(await tab.evaluate(() => page.picked)).toEqual(['Replace a tile', 'Regrout a shower']);
  expect(await tab.isVisible('#work-ac')).toBe(false);
});

test.each([
  { what: 'far enough', to: [120, 4], done: ['j1'], moved: true },
  { what: 'too short', to: [100, 4], done: [], moved: true },
  { what: 'down the page', to: [5, -60], done: [], moved: false },
  { what: 'from an icon', from: '.tl-ico', to: [120, 4], done: [], moved: false },
])('a swipe on a row: $what', async ({ from, to, done, moved }) => {
  const tab = await framePage();
  await tab.clock.install();
  // The touches go through the browser's own protocol, so that it treats them as a finger and can
  // also scroll the page by them.
  const touch = await tab.context().newCDPSession(tab);
  const box = await tab.locator(from ?? '.tl-in').boundingBox();
  // On the row the finger starts well inside; on the icon it starts 10 px from the corner, to be
  // sure of hitting it.
  const start = { x: box!.x + (from ? 10 : 100), y: box!.y + (from ? 10 : 50) };
  // `part` is the share of the way covered: at 0.5, a swipe to [120, 4] stands at 60 px across and
  // 2 px down. A finger that is lifted has no touch points left.
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', part = 0) =>
    touch.send('Input.dispatchTouchEvent', {
      type,
      touchPoints:
        type === 'touchEnd'
          ? []
          : [{ x: start.x + (to[0] ?? 0) * part, y: start.y + (to[1] ?? 0) * part }],
    });
  await send('touchStart');
  for (let step = 1; step <= 10; step++) await send('touchMove', step / 10);
  await send('touchEnd');
  // Runs the page's timers on by 250 ms, for what happens after the finger has left.
  await tab.clock.runFor(250);
  expect(await tab.evaluate(() => page.done)).toEqual(done);
  // A swipe that was too short has still moved the row and is noted as such, though it marks
  // nothing done. One that starts on the icon or goes down the page isn't noted at all.
  expect(await tab.evaluate(() => page.swipe._tlSwipedAt > 0)).toBe(moved);
  // Only the upright movement may scroll: a finger that goes up by 60 px moves the page down.
  expect(await tab.evaluate(() => scrollY > 0)).toBe(to[1] === -60);
});

describe('the frame', () => {
  test.each([390, 360])('seven tabs fit a phone of %i px', async (width) => {
    const tab = await framePage(width);
    const buttons = await tab.locator('#nav-bar .nb').evaluateAll((found) =>
      found.map((button) => {
        const { left, right, width, height } = button.getBoundingClientRect();
        const label = button.querySelector('span')!.getBoundingClientRect();
        // A button has to be at least 44 px in both directions. Its label must lie within it, and
        // the button must not run out of the window on the right.
        return {
          large: width >= 44 && height >= 44,
          whole: label.left >= left && label.right <= right && right <= innerWidth,
        };
      }),
    );
    expect(buttons).toHaveLength(7);
    for (const button of buttons) expect(button).toEqual({ large: true, whole: true });
  });

  test('a desktop window shows sidebar, drawer and message side by side', async () => {
    const tab = await framePage(1040, 800);
    await stopTime(tab);
    await tab.evaluate(() => {
      // The class is set by hand here, before the layout of a desktop window is measured.
      document.documentElement.classList.add('is-web');
      page.openScreen('m-first');
      page.toast('Saved');
    });
    const box = async (selector: string) => (await tab.locator(selector).boundingBox())!;
    // The sidebar is 250 px wide. The drawer ends flush with the window, as 330 + 710 = 1040, and
    // leaves 80 px of the tab in view between the two.
    expect(await box('#nav-bar')).toMatchObject({ x: 0, width: 250 });
    // Both slide in.
    await expect.poll(() => box('#m-first')).toMatchObject({ x: 330, width: 710 });
    const corner = async () => {
      const bar = await box('#toast');
      return [bar.x + bar.width, bar.y + bar.height];
    };
    // The lower right corner of the message keeps 32 px from both edges, which puts it at (1008,
    // 768).
    await expect.poll(corner).toEqual([1040 - 32, 800 - 32]);
  });

  test('a long list stays where it was scrolled to when it’s drawn again', async () => {
    const tab = await framePage(2560, 1440);
    await tab.click('[data-s="jobs"]');
    // The position is read in the same step as the drawing, so a jump shows before the browser has
    // a chance to settle again.
    const draw = () => {
      page.paintLongList();
      return scrollY;
    };
    // Scrolls anew on each poll and answers `false` until the batches in view have their true
    // height; only then does the position mean anything.
    const scroll = () => {
      scrollTo(0, 1300);
      // Until a batch in view is laid out, the page is taken for longer than it is.
      const batches = [...document.querySelectorAll('.batch')].map((batch) =>
        batch.getBoundingClientRect(),
      );
      // A batch counts as settled when it starts below the window or is less than 5000 px high.
      const isLaidOut = batches.every(({ top, height }) => top > innerHeight || height < 5000);
      return isLaidOut && scrollY;
    };
    await tab.evaluate(draw);
    await expect.poll(() => tab.evaluate(scroll)).toBe(1300);
    expect(await tab.evaluate(draw)).toBe(1300);
  });

  test('a tab opens at its top', async () => {
    const tab = await framePage();
    await tab.evaluate(() => scrollTo(0, 500));
    await tab.click('[data-s="jobs"]');
    expect(await tab.evaluate(() => scrollY)).toBe(0);
    // One screen and one tab button are active. A tab left behind without being switched off would
    // make it more than two.
    expect(await tab.locator('.sc.active, .nb.active').count()).toBe(2);
  });
});
