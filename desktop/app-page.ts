/**
 * The page under an address of its own. As a file it would share its storage, the login included,
 * with every other file that ever opens beside it.
 */
import { join } from 'node:path';
import { protocol } from 'electron';
import { readPageFile } from '../scripts/page-files.mjs';

const SCHEME = 'kestravon';

export const PAGE_ADDRESS = `${SCHEME}://app/index.html`;

/** Before the runtime is ready: afterwards the scheme would count as one without an origin. */
export function declarePageScheme(): void {
  const privileges = { standard: true, secure: true, supportFetchAPI: true, codeCache: true };
  protocol.registerSchemesAsPrivileged([{ scheme: SCHEME, privileges }]);
}

/** Answers for the page's files, and for no others. */
export function servePage(): void {
  protocol.handle(SCHEME, async ({ url }) => {
    const file = await readPageFile(join(__dirname, '../app'), new URL(url).pathname);
    return file
      ? new Response(file.bytes, { headers: { 'Content-Type': file.type } })
      : new Response(null, { status: 404 });
  });
}

/** Whether an address is the page's own, at whatever place in it. */
export function isPageAddress(url: string): boolean {
  return url.split(/[?#]/, 1)[0] === PAGE_ADDRESS;
}
