/*
 * Runs the app against a local HTTP server that plays the AI model, and checks the message shown
 * for one outcome of a scope request after another. The order is fixed: no service set up, an
 * error from the service, no network, then answers until the allowance is gone, since used tokens
 * add up in the one account. At the end the drafted text is reported and followed into the
 * database and the mail.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import {
  expectMessage,
  newestMail,
  PATIENCE_MS,
  press,
  type RunningApp,
  signUp,
  startApp,
} from './running-app';

let app: RunningApp;

/** Takes 40 tokens of the allowance of 100. */
const ANSWER = {
  content: [{ type: 'text', text: 'Scope:\n<b>Replace</b> the tap.' }],
  usage: { input_tokens: 30, output_tokens: 10 },
};
/**
 * Read anew at each request, so an assignment changes the next answer.
 */
let reply: object = ANSWER;
/** Stands in for the AI model's service. */
const model = createServer((_, response) => response.end(JSON.stringify(reply)));

beforeAll(async () => {
  // Port 0 lets the system choose a free port, which `model.address()` can tell once listening has
  // begun.
  await new Promise<void>((resolve) => model.listen(0, '127.0.0.1', resolve));
  app = await startApp({ aiMonthlyTokens: 100 });
});

afterAll(async () => {
  model.close();
  await app?.close();
});

test('whatever becomes of a request to the AI, the user is told, and can report a text', async () => {
  const { context, page } = await app.openDevice();
  await signUp(page, 'ann@example.com');
  await page.click('#quick-add-btn');
  await page.click('#qa-newquote');
  await page.fill('#d-line-desc-0', 'Fix tap');
  await press(page, '#m-doc', 'Scope + one price');
  const expectAnswer = async (message: string) => {
    await page.click('#d-scope-btn');
    await expectMessage(page, message);
  };

  await expectAnswer('Could not generate scope: No AI service is set up. What works without one: ');
  const { port } = model.address() as AddressInfo;
  app.backend.settings.aiService = { address: `http://127.0.0.1:${port}`, key: 'secret' };
  reply = { error: { type: 'overloaded_error', message: 'Overloaded' } };
  await expectAnswer('Could not generate scope: Overloaded. You can type it manually.');
  await context.setOffline(true);
  await expectAnswer('Please try again when online');
  await context.setOffline(false);

  // The answers add up to 40, 80 and 120 tokens. The second passes half of 100, the third may
  // still start at 80, and the fourth is refused.
  reply = ANSWER;
  await expectAnswer('Scope drafted');
  await expectAnswer('Scope drafted');
  await expectMessage(page, 'Heads up — you’re halfway through this month’s AI allowance');
  await expectAnswer('Scope drafted');
  await expectAnswer('This month’s AI allowance is used up.');
  expect(await page.inputValue('#d-scope')).toBe(ANSWER.content[0]!.text);

  await press(page, '#m-doc', 'Report AI content');
  // The tags must be found as visible text here, so the dialog can't have taken them for markup.
  await press(page, 'dialog:has-text("<b>Replace</b> the tap.")', 'OK');
  await expectMessage(page, 'Reported — thank you. We review every report.');
  const { query } = app.backend.database;
  await vi.waitFor(async () => {
    expect(await query('select source, content from public.vlm_ai_reports')).toEqual([
      { source: 'quote-scope', content: ANSWER.content[0]!.text },
    ]);
    const mail = await newestMail(app);
    expect(mail).toMatchObject({ subject: 'AI content report — quote-scope', outbound: false });
    expect(mail!.html).toContain('&lt;b&gt;Replace&lt;/b&gt;');
  }, PATIENCE_MS);
});
