import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import css from './site.css?raw';

/** The files that every public page loads, by their path; undefined for any other path. */
export async function siteFile(path: string): Promise<Response | undefined> {
  if (path === '/site.css') return new Response(css, { headers: { 'Content-Type': 'text/css' } });
  if (path !== '/site.woff2') return undefined;
  // The site stands without the app's page, so it takes the font from the package itself.
  const font = createRequire(import.meta.url).resolve(
    '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2',
  );
  return new Response(new Uint8Array(await readFile(font)), {
    headers: { 'Content-Type': 'font/woff2', 'Cache-Control': 'max-age=86400' },
  });
}
