// @ts-check
/** The files of the app's page, as a server or the desktop window hands them out. */
import { readFile } from 'node:fs/promises';
import { extname, resolve, sep } from 'node:path';

/** @type {Record<string, string>} */
const TYPES = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
};

/**
 * @param {string} folder
 * @param {string} path as an address has it: `/main.js`
 * @returns {Promise<{ type: string, bytes: Uint8Array<ArrayBuffer> } | null>} null when there is no
 *   such file, or when the path leads out of the folder
 */
export async function readPageFile(folder, path) {
  try {
    const file = resolve(folder, `.${decodeURIComponent(path)}`);
    if (!file.startsWith(resolve(folder) + sep)) return null;
    const type = TYPES[extname(file)] ?? 'application/octet-stream';
    return { type, bytes: new Uint8Array(await readFile(file)) };
  } catch {
    return null;
  }
}
