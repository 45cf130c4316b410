/**
 * Plain Chromium has no schemes of an app's own. The page stands under a web address instead, which
 * has an origin of its own as well, and which nothing but this answers for.
 */
import type { BrowserContext } from 'playwright-core';

type Answer = (request: { url: string }) => Promise<Response>;

const OWN = 'kestravon://app/';
export const PAGE_ORIGIN = 'https://app.kestravon.invalid';
const SHOWN = `${PAGE_ORIGIN}/`;

let answerOwn: Answer;

export const protocol = {
  registerSchemesAsPrivileged(): void {},
  handle(_scheme: string, answer: Answer): void {
    answerOwn = answer;
  },
};

/** Where Chromium finds what the host knows under an address of the app's scheme. */
export function shownAddress(url: string): string {
  return url.startsWith(OWN) ? SHOWN + url.slice(OWN.length) : url;
}

/** The address as the host knows it. */
export function ownAddress(url: string): string {
  return url.startsWith(SHOWN) ? OWN + url.slice(SHOWN.length) : url;
}

export async function serveOwnAddresses(context: BrowserContext): Promise<void> {
  await context.route(`${SHOWN}**`, async (route) => {
    const response = await answerOwn({ url: ownAddress(route.request().url()) });
    await route.fulfill({
      status: response.status,
      headers: Object.fromEntries(response.headers),
      body: Buffer.from(await response.arrayBuffer()),
    });
  });
}
