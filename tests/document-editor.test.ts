/*
 * These tests work the quote editor in a real browser, through its buttons and fields, and read
 * the results back from the fields, totals and messages. One app and one signed-in page serve them
 * all, so saved customers and items stay from test to test. Before each test a new quote is
 * opened, and afterwards it's left by its Back button, so a test has to end with the editor on the
 * screen and nothing lying over it.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { expectMessage, type RunningApp, signUp, startApp } from './running-app';

let app: RunningApp;
let page: Page;

beforeAll(async () => {
  app = await startApp();
  ({ page } = await app.openDevice());
  await signUp(page, 'ann@example.com');
});

afterAll(() => app?.close());

beforeEach(async () => {
  await page.click('#quick-add-btn');
  await page.click('#qa-newquote');
  // Vitest runs a function returned from beforeEach after the test.
  return () => page.click('#m-doc [aria-label="Back"]');
});

async function press(button: string): Promise<void> {
  // The name has to match exactly, or 'Add' would also find '+ Add Line'.
  await page.getByRole('button', { name: button, exact: true }).click();
}

async function values(...ids: string[]): Promise<string[]> {
  return Promise.all(ids.map((id) => page.inputValue(`#${id}`)));
}

/**
 * The files differ only in the part put in here, so no two have the same content.
 */
const PICTURES = ['AAAAAA', '/wAAAA', 'AP8AAA'].map((colour, index) => ({
  name: `${index}.gif`,
  mimeType: 'image/gif',
  buffer: Buffer.from(`R0lGODlhAQABAIAA${colour}////ywAAAAAAQABAAACAkQBADs=`, 'base64'),
}));

test('a customer found by typing replaces the one before, and only a typed site stays', async () => {
  // The second customer has neither phone nor e-mail, so anything left of the first would show in
  // those fields.
  const customers = [
    ['Cara Fox', '0400 123 456', 'cara@fox.example', '1 Fox St'],
    ['Kelby Roofing', '', '', '2 Bay St'],
  ] as const;
  for (const [name, phone, email, address] of customers) {
    await page.click('#d-cust-btn');
    await press('+ New client');
    await page.fill('#c-name', name);
    await page.fill('#c-phone', phone);
    await page.fill('#c-email', email);
    await page.fill('#c-address', address);
    await press('Save Customer');
    await expectMessage(page, 'Client saved ✓ and selected');
  }
  const fields = ['d-cname', 'd-cphone', 'd-cemail', 'd-caddr', 'd-addr'];
  expect(await values(...fields)).toEqual(['Kelby Roofing', '', '', '2 Bay St', '2 Bay St']);

  await page.click('#d-cust-btn');
  // The words may match in different places: '456' is found in the phone number and 'fox' in the
  // name.
  await page.keyboard.type('456 fox');
  expect(await page.innerText('#rp-count')).toBe('1 of 2');
  await page.keyboard.press('Enter');
  // The site was filled from the customer before, not typed, so it follows the new customer's
  // address.
  expect(await values(...fields)).toEqual([...customers[0], '1 Fox St']);
  expect(await page.innerText('#d-cust-btn')).toContain('0400 123 456 · cara@fox.example');

  await page.click('#d-cust-btn');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  expect(await page.innerText('#d-cust-btn')).toContain('Typed in — not a saved client');
  expect(await page.isVisible('#d-saveclient')).toBe(true);

  // Another name is somebody else: nothing may reach the customer who was picked.
  await page.click('#d-cust-btn');
  await page.keyboard.type('456 fox');
  await page.keyboard.press('Enter');
  // The name counts as changed when the field is left, hence the Tab. The phone, e-mail and both
  // addresses of Cara Fox are then cleared.
  await page.fill('#d-cname', 'Dee Fox');
  await page.press('#d-cname', 'Tab');
  expect(await values(...fields)).toEqual(['Dee Fox', '', '', '', '']);
  expect(await page.innerText('#d-cust-btn')).toContain('Typed in — not a saved client');

  // This site is typed by hand, so choosing a customer changes the address beside it but not the
  // site.
  await page.fill('#d-addr', '9 Site Rd');
  await page.click('#d-cust-btn');
  await page.keyboard.type('456 fox');
  await page.keyboard.press('Enter');
  expect(await values('d-caddr', 'd-addr')).toEqual(['1 Fox St', '9 Site Rd']);
});

test('a site visit can only be booked until something is priced', async () => {
  // Only buttons that can be seen count, as the footer may hold hidden ones.
  const buttons = () => page.locator('#m-doc .fs-foot .btn:visible').allInnerTexts();
  const both = ['Save & Send Quote', 'Save & preview'];
  await press('type it in instead');
  await page.fill('#d-visit', '2027-02-03');
  await page.locator('#d-visit').blur();
  expect(await buttons()).toEqual(['Add to Schedule']);
  await page.fill('#d-line-price-0', '1');
  expect(await buttons()).toEqual(both);
  // A price of 0 counts as no price, so the buttons go back to booking only.
  await page.fill('#d-line-price-0', '0');
  expect(await buttons()).toEqual(['Add to Schedule']);
  // Without a visit there is nothing to book, so the quote can be saved again although it has no
  // price.
  await press('clear visit');
  expect(await buttons()).toEqual(both);
});

test('saved items take the place of the empty line, and lines keep their own fields', async () => {
  await press('Saved Items');
  await page.fill('#p-desc', 'Labour');
  await page.fill('#p-price', '95');
  await press('Save Item');
  // The quantity goes with the item to its line and shows only in the total: 2.5 × 95 = 237.50,
  // and with 48.50 that makes 286.00, of which the deposit is half.
  await page.fill('[aria-label="Quantity"]', '2.5');
  await press('Add');
  await press('✓ Done — back to quote');
  await press('+ Add Line');
  // Nothing is clicked before typing, so this also shows that a new line takes the focus.
  await page.keyboard.type('Sleepers');
  await page.fill('#d-line-price-1', '48.50');
  const lines = ['d-line-desc-0', 'd-line-price-0', 'd-line-desc-1', 'd-line-price-1'];
  expect(await values(...lines)).toEqual(['Labour', '95', 'Sleepers', '48.50']);
  await page.check('#d-deposit-req');
  expect(await page.innerText('#d-deposit')).toBe('Deposit required: $143.00');
  expect(await page.innerText('#d-total')).toMatch(/^Total\s+\$286\.00$/);
  await press('+ Add Line');
  await page.keyboard.type('Goodwill');
  await page.focus('#d-line-price-2');
  // A negative price is a discount: 286 - 20 = 266.
  await page.keyboard.type('-20');
  expect(await page.innerText('#d-total')).toMatch(/^Total\s+\$266\.00$/);

  // The count starts at 0, so this removes the third line, and the next click removes the first.
  // 'Sleepers' moves up to index 0 with its own price, and the deposit falls to half of 48.50.
  await page.click('[aria-label="Remove line"] >> nth=2');
  await page.click('[aria-label="Remove line"]');
  expect(await values('d-line-desc-0', 'd-line-price-0')).toEqual(['Sleepers', '48.50']);
  expect(await page.innerText('#d-deposit')).toBe('Deposit required: $24.25');
});

test('the AI’s wording lands on the line that asked for it, or nowhere', async () => {
  const answers: (() => void)[] = [];
  await page.route('**/ai-proxy', async (route) => {
    const { messages } = route.request().postDataJSON();
    // Each answer is held back until the test lets it go, so a line can be removed while its
    // wording is on the way.
    await new Promise<void>((resolve) => answers.push(resolve));
    const text = messages[0].content[0].text.includes('Fix tap') ? 'Repair the tap.' : 'Other';
    await route.fulfill({ json: { content: [{ type: 'text', text }] } });
  });
  const reword = async (line: number) => {
    // The wait is set up before the click, or a quick request could be missed.
    const asked = page.waitForRequest('**/ai-proxy');
    await page.locator('.doc-line').nth(line).getByText('Reword').click();
    await asked;
  };
  await page.fill('#d-line-desc-0', 'Gone');
  await press('+ Add Line');
  await page.keyboard.type('Fix tap');
  await reword(0);
  await reword(1);
  // This removes 'Gone', and 'Fix tap' moves from index 1 to 0. Its wording has to follow it
  // there, while 'Other', the answer for the removed line, must not land on the line that took its
  // place.
  await page.click('[aria-label="Remove line"]');
  for (const answer of answers) answer();
  await expectMessage(page, 'Reworded — please review and edit');
  expect(await page.locator('.doc-line textarea').count()).toBe(1);
  expect(await values('d-line-desc-0')).toEqual(['Repair the tap.']);
});

test('photos open at the one that was pressed, and back closes only the viewer', async () => {
  await press('Before');
  const choosing = page.waitForEvent('filechooser');
  await press('Choose from Gallery');
  await (await choosing).setFiles(PICTURES);
  // The third photo must have lost its pending mark, so that its uploaded copy can be checked in
  // the viewer.
  await page.waitForSelector('#d-photos .photo:nth-child(3):not(.pending)');
  await page.click('#d-photos .photo:nth-child(3) button');
  const place = () => page.innerText('.photo-place');
  expect(await place()).toBe('3 / 3');
  // The whole photo, not the gallery's small copy.
  expect(await page.getAttribute('.photo-viewer img', 'src')).toContain('/upload/q_auto:good,');
  // The viewer goes round: after 3 comes 1, and before 1 comes 3.
  await page.keyboard.press('ArrowRight');
  expect(await place()).toBe('1 / 3');
  await press('Previous photo');
  expect(await place()).toBe('3 / 3');
  // This goes back in the browser's history, which must take away the viewer and leave the editor
  // open beneath it.
  await page.goBack();
  await page.waitForSelector('.photo-viewer', { state: 'detached' });
  expect(await page.isVisible('#m-doc')).toBe(true);
});
