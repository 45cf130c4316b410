// @ts-check
/** Bundles the page, the local backend and the desktop host into dist/. */
import { cp, mkdir, rm } from 'node:fs/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { BUILD_STAMP } from './page.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Where the bundles go: another folder keeps two builds on one machine apart. */
export const dist = process.env.KESTRAVON_DIST ?? `${root}/dist`;

export async function buildAll() {
  await rm(dist, { recursive: true, force: true });
  await mkdir(`${dist}/app`, { recursive: true });
  await Promise.all([buildPage(), buildBackend(), buildDesktop()]);
}

async function buildPage() {
  await build({
    absWorkingDir: root,
    entryPoints: { main: 'src/app/main.ts', head: 'src/app/head.ts' },
    outdir: `${dist}/app`,
    bundle: true,
    // The desktop window loads the page from files, where module scripts are not allowed.
    format: 'iife',
    target: 'chrome130',
    minify: true,
    sourcemap: true,
    loader: { '.woff2': 'file' },
    assetNames: 'fonts/[name]',
    define: { __BUILD_STAMP__: JSON.stringify(BUILD_STAMP) },
    logLevel: 'warning',
  });
  await cp(`${root}/src/app/icons`, `${dist}/app/icons`, { recursive: true });
}

async function buildBackend() {
  await build({
    absWorkingDir: root,
    entryPoints: { main: 'backend/main.ts' },
    outdir: `${dist}/backend`,
    outExtension: { '.js': '.mjs' },
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    packages: 'external',
    sourcemap: true,
    loader: { '.sql': 'text' },
    logLevel: 'warning',
  });
}

async function buildDesktop() {}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await buildAll();
}
