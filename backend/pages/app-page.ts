import { markup } from '#core/markup';
import { pageDocument } from '../../scripts/page.mjs';
import { readPageFile } from '../../scripts/page-files.mjs';
import type { Backend } from '../backend';
import { sitePage } from './site-page';

/** The app itself: its entry document, written for this server, and the files of its bundle. */
export async function appPage(backend: Backend, path: string): Promise<Response> {
  const folder = backend.settings.page;
  if (folder && (path === '/' || path === '/index.html')) {
    return new Response(await pageDocument(backend.address, backend.settings.rail), {
      headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-cache' },
    });
  }
  const file = folder && (await readPageFile(folder, path));
  if (!file) return sitePage('Not found', markup`<p>There is nothing at this address.</p>`, 404);
  return new Response(file.bytes, {
    headers: { 'Content-Type': file.type, 'Cache-Control': 'no-cache' },
  });
}
