import { readFile } from 'node:fs/promises';
import { extname, resolve, sep } from 'node:path';
import { pageDocument } from '../../scripts/page.mjs';
import type { Backend } from '../backend';
import { html } from './html';
import { sitePage } from './site-page';

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
};

/** The app itself: its entry document, written for this server, and the files of its bundle. */
export async function appPage(backend: Backend, path: string): Promise<Response> {
  const folder = backend.settings.page;
  if (folder && (path === '/' || path === '/index.html')) {
    return new Response(await pageDocument(backend.address), {
      headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-cache' },
    });
  }
  const file = folder && (await readInside(folder, path));
  if (!file) return sitePage('Not found', html`<p>There is nothing at this address.</p>`, 404);
  return new Response(file, {
    headers: {
      'Content-Type': TYPES[extname(path)] ?? 'application/octet-stream',
      'Cache-Control': 'no-cache',
    },
  });
}

/** A file of the folder; null when there is none, or when the path leads out of it. */
async function readInside(folder: string, path: string): Promise<Uint8Array<ArrayBuffer> | null> {
  try {
    const file = resolve(folder, `.${decodeURIComponent(path)}`);
    return file.startsWith(resolve(folder) + sep) ? new Uint8Array(await readFile(file)) : null;
  } catch {
    return null;
  }
}
