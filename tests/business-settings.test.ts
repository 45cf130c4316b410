/*
 * Fills in the settings forms of the running app and checks what the backend keeps of them and
 * what other screens make of them. The tests share one app but sign up different businesses. They
 * go from a first setup with refused input, through two devices that edit the same group, to a
 * home address that can't be found. Settings are stored in groups, and one form can write to more
 * than one: the business form fills both "biz" and "ops".
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { StoredRecord } from '#core/types';
import {
  expectMessage,
  logIn,
  openSettings,
  press,
  type RunningApp,
  signUp,
  startApp,
  stored,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

/** A group of settings as the backend holds it. */
async function uploaded(email: string, group: string): Promise<StoredRecord | undefined> {
  // Undefined until the group has been uploaded for the first time, which is why callers poll it.
  return (await stored(app, 'settings', email)).find(({ id }) => id === group);
}

/**
 * The type is what the file claims to be and the buffer what it really holds; keeping them apart
 * lets a test pass off other content as a PNG.
 */
async function chooseLogo(page: Page, mimeType: string, buffer: Buffer): Promise<void> {
  await page.setInputFiles('#s-logo-file', { name: 'logo', mimeType, buffer });
}

/** A picture of one colour: few bytes however large it is. */
async function picture(page: Page, width: number, height: number): Promise<Buffer> {
  // Runs inside the browser, where variables of the test don't exist, so the two sizes are handed
  // over as an argument.
  const address = await page.evaluate(
    ([width, height]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      canvas.getContext('2d')!.fillRect(0, 0, width, height);
      return canvas.toDataURL();
    },
    [width, height] as const,
  );
  // A data URL is a header, a comma and the picture in base64; only the part after the comma is
  // decoded.
  return Buffer.from(address.split(',')[1]!, 'base64');
}

test('a new business is set up, and its first quote shows it', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'ann@example.com');
  await openSettings(page, 'Business');
  await press(page, '#m-set-business', '✓ Save Settings');
  await expectMessage(page, 'Business name is required');

  await page.selectOption('#s-trade', 'plumber');
  expect(await page.innerText('#s-trade-jobs')).toMatch(/^Job suggestions: .*Drain blockage \+ 13/);
  await page.fill('#s-name', 'Reed Roofing');
  // What is said of a wrong number must not push the button away from under the press.
  await page.fill('#s-abn', '12');
  // Adds three licences, each filled in through the last row because a new one goes to the end.
  // The first stays empty, and saving must cope with that.
  for (const number of ['', '1234', '99']) {
    await press(page, '#m-set-business', '+ Add licence');
    await page.getByLabel('Licence number').last().fill(number);
  }
  // Only the 99 gets an authority of its own. The 1234 keeps the one that was preset, which the
  // quote prints as QBCC.
  await page.getByLabel('Licensing authority').last().selectOption('other');
  await page.getByLabel('Name of the authority').fill('Guild No');

  // One byte over the limit of 500,000.
  await chooseLogo(page, 'image/png', Buffer.alloc(500_001));
  await expectMessage(page, 'Logo must be under 500KB');
  // Small enough and declared as a PNG, but the bytes begin like a PDF, so the check has to look
  // at the content.
  await chooseLogo(page, 'image/png', Buffer.from('%PDF-1.7'));
  await expectMessage(page, 'Logo must be a PNG or JPG, under 500KB');
  await chooseLogo(page, 'image/png', await picture(page, 4000, 2000));
  await press(page, '#m-set-business', '✓ Save Settings');
  await expectMessage(page, 'Settings saved ✓');

  await openSettings(page, 'Schedule');
  await page.check('#s-day-6');
  // Saturday would end at seven in the morning, before it starts, and the form must refuse that.
  await page.fill('#s-end-6', '07:00');
  await press(page, '#m-set-schedule', '✓ Save Working Hours');
  await expectMessage(page, 'Saturday finish must be after its start');
  await page.fill('#s-end-6', '12:00');
  await press(page, '#m-set-schedule', '✓ Save Working Hours');

  await openSettings(page, 'Money');
  await page.check('#s-gst');
  await page.fill('#s-terms', '');
  await press(page, '#m-set-money', '✓ Save Settings');
  // Throws away what the page holds in memory, so the forms opened next show what was really kept.
  await page.reload();

  await openSettings(page, 'Schedule');
  expect(await page.inputValue('#s-end-6')).toBe('12:00');
  await page.click('#m-set-schedule [aria-label="Back"]');
  await openSettings(page, 'Money');
  // The terms were saved empty and come back as 7 days, not as nothing or zero.
  expect(await page.inputValue('#s-terms')).toBe('7');
  await page.click('#m-set-money [aria-label="Back"]');
  await page.click('#m-settings [aria-label="Back"]');

  await page.click('#quick-add-btn');
  await page.click('#qa-newquote');
  // The GST box ticked earlier is what puts the 10 on a new quote.
  expect(await page.inputValue('#d-gst')).toBe('10');
  await page.fill('#d-cname', 'Cara Fox');
  await page.fill('#d-line-desc-0', 'New gutter');
  await page.fill('#d-line-price-0', '300');
  await press(page, '#m-doc', 'Save & preview');
  const paper = await page.innerText('#m-docd');
  for (const text of ['Reed Roofing', 'QBCC Licence: 1234', 'Guild No: 99']) {
    expect(paper).toContain(text);
  }
  const logo = page.locator('#m-docd .paper-logo img');
  const logoWidth = () => logo.evaluate((image: HTMLImageElement) => image.naturalWidth);
  // The picture was chosen at 4000 wide and is 600 here, so it was scaled down on the way. The
  // width reads 0 until the image has loaded, hence the poll.
  await expect.poll(logoWidth).toBe(600);
});

test('two devices change one group, and a pull leaves a half-typed form alone', async () => {
  const email = 'bob@example.com';
  const [office, ute] = await Promise.all([app.openDevice(), app.openDevice()]);
  await signUp(office.page, email);
  await openSettings(office.page, 'Business');
  await office.page.fill('#s-name', 'Bob');
  await office.page.fill('#s-home', '1 Long St, Bayside');
  await press(office.page, '#m-set-business', '✓ Save Settings');
  // The second device logs in only after this, so that it starts from the first version.
  await expect.poll(() => uploaded(email, 'biz')).toMatchObject({ name: 'Bob' });

  await logIn(ute.page, email);
  await openSettings(ute.page, 'Business');
  await expect.poll(() => ute.page.inputValue('#s-name')).toBe('Bob');
  // Typed but not saved: this is what the pull below must not wipe out.
  await ute.page.fill('#s-phone', '0400 000 000');

  await openSettings(office.page, 'Business');
  await office.page.fill('#s-name', 'Bob’s Plumbing');
  await office.page.fill('#s-abn', '12 345 678 901');
  await office.page.fill('#s-home', '');
  await press(office.page, '#m-set-business', '✓ Save Settings');
  await expect.poll(() => uploaded(email, 'biz')).toMatchObject({ name: 'Bob’s Plumbing' });

  // The wait is set up before the event that sets off the pull; set up after it, a quick response
  // could be missed.
  const news = ute.page.waitForResponse(/vlm_records\?.*order=/);
  await ute.page.evaluate(() => dispatchEvent(new Event('online')));
  await (await news).finished();
  expect(await ute.page.inputValue('#s-phone')).toBe('0400 000 000');
  // This form was opened with the old name and address. Saving it may send only the phone number
  // that was typed here, or it would undo what the office changed.
  await press(ute.page, '#m-set-business', '✓ Save Settings');
  await expect
    .poll(() => uploaded(email, 'biz'))
    .toMatchObject({
      name: 'Bob’s Plumbing',
      abn: '12 345 678 901',
      phone: '0400 000 000',
    });
  // The office emptied the address, and an emptied field counts as a change too: the old one must
  // not return from the other device's form.
  expect(await uploaded(email, 'ops')).toMatchObject({ homeAddr: '' });
  await openSettings(ute.page, 'Business');
  expect(await ute.page.inputValue('#s-home')).toBe('');
});

test('a home address that isn’t found doesn’t leave the business at its old house', async () => {
  const email = 'cy@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  // The name is filled in each time because the form can't be saved without one.
  const moveTo = async (address: string) => {
    await openSettings(page, 'Business');
    await page.fill('#s-name', 'Cy');
    await page.fill('#s-home', address);
    await press(page, '#m-set-business', '✓ Save Settings');
  };
  await moveTo('12 High St, Bardon QLD 4065');
  await expectMessage(page, 'Home located ✓');
  // A position has to be stored first, or its absence further down would prove nothing.
  await expect
    .poll(() => uploaded(email, 'ops'))
    .toMatchObject({ homeCoords: { lat: expect.any(Number) } });
  await moveTo('Nowhere that anybody knows');
  await expectMessage(page, 'Couldn’t place your home address on the map — [S-HOME]');
  // Null replaces the position found for Bardon. Kept, it would belong to an address that the
  // business has left.
  await expect.poll(() => uploaded(email, 'ops')).toMatchObject({ homeCoords: null });
});
