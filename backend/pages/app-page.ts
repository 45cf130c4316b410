import { createHash } from 'node:crypto';
import { markup } from '#core/markup';
import { pageDocument } from '../../scripts/page.mjs';
import { readPageFile } from '../../scripts/page-files.mjs';
import type { Backend } from '../backend';
import { sitePage } from './site-page';

/** The app itself: its entry document, written for this server, and the files of its bundle. */
export async function appPage(backend: Backend, request: Request): Promise<Response> {
  const folder = backend.settings.page;
  const path = new URL(request.url).pathname;
  if (folder && (path === '/' || path === '/index.html')) {
    const document = await pageDocument(backend.address, backend.settings.rail);
    return unlessKnown(request, Buffer.from(document), 'text/html; charset=utf-8');
  }
  const file = folder && (await readPageFile(folder, path));
  if (!file) return sitePage('Not found', markup`<p>There is nothing at this address.</p>`, 404);
  return unlessKnown(request, file.bytes, file.type);
}

/** Browsers ask at each visit, so that a new version arrives at once, and load only what has changed. */
function unlessKnown(request: Request, bytes: Uint8Array<ArrayBuffer>, type: string): Response {
  const tag = `"${createHash('sha256').update(bytes).digest('base64url')}"`;
  const headers = { 'Content-Type': type, 'Cache-Control': 'no-cache', ETag: tag };
  // A list of tags, which a proxy that compresses may have marked as weak.
  const known = request.headers.get('if-none-match') ?? '';
  return known === '*' || known.includes(tag)
    ? new Response(null, { status: 304, headers })
    : new Response(bytes, { headers });
}
