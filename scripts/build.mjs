// @ts-check
/** Bundles the page, the local backend and the desktop host into dist/. */
import { cp, mkdir, readdir, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { BUILD_STAMP } from './page.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Where the bundles go: another folder keeps two builds on one machine apart. */
export const dist = process.env.KESTRAVON_DIST ?? `${root}/dist`;

export async function buildAll() {
  await rm(dist, { recursive: true, force: true });
  await mkdir(`${dist}/app`, { recursive: true });
  // Packages aren't bundled: a build outside the checkout has to find them.
  if (!resolve(dist).startsWith(root)) {
    await symlink(`${root}/node_modules`, `${dist}/node_modules`, 'junction');
  }
  await Promise.all([buildPage(), buildBackend(), buildDesktop()]);
  await writeFile(`${dist}/complete`, '');
}

/** Builds when there is no whole build, or when something has changed since. */
export async function buildWhatChanged() {
  const built = await stat(`${dist}/complete`).catch(() => null);
  const folders = ['src', 'backend', 'rail', 'phone', 'desktop', 'scripts'];
  const files = await Promise.all(
    folders.map(async (folder) =>
      (await readdir(`${root}/${folder}`, { recursive: true })).map((name) => `${folder}/${name}`),
    ),
  );
  const changes = await Promise.all(
    ['package-lock.json', ...files.flat()].map((name) => stat(`${root}/${name}`)),
  );
  if (!built || changes.some((file) => file.mtimeMs > built.mtimeMs)) {
    console.log('Building the app…');
    await buildAll();
  }
}

async function buildPage() {
  /** @type {import('esbuild').BuildOptions} */
  const common = {
    absWorkingDir: root,
    outdir: `${dist}/app`,
    bundle: true,
    target: ['chrome120', 'safari17'],
    minify: true,
    sourcemap: true,
    loader: { '.woff2': 'file', '.png': 'dataurl' },
    assetNames: 'fonts/[name]',
    define: { __BUILD_STAMP__: JSON.stringify(BUILD_STAMP) },
    // Parts of jsPDF that turn web pages into PDFs: nothing here calls them.
    external: ['html2canvas', 'canvg', 'dompurify'],
    logLevel: 'warning',
  };
  await Promise.all([
    // What is imported when it's needed gets a file of its own, and the start doesn't wait for it.
    build({
      ...common,
      entryPoints: { main: 'src/app/main.ts' },
      format: 'esm',
      splitting: true,
      chunkNames: 'parts/[name]-[hash]',
    }),
    // These run before the page has been read, which modules don't.
    build({
      ...common,
      entryPoints: { head: 'src/app/head.ts', phone: 'phone/stand-in.ts' },
      format: 'iife',
    }),
  ]);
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
    // It reads files that lie beside it.
    external: ['./scripts/page.mjs'],
    sourcemap: true,
    loader: { '.sql': 'text', '.css': 'text' },
    logLevel: 'warning',
  });
}

/** The host, its bridge script, and the host on the stand-in for the desktop runtime. */
export async function buildDesktop(outdir = `${dist}/desktop`) {
  /** @type {import('esbuild').BuildOptions} */
  const common = {
    absWorkingDir: root,
    outdir,
    outExtension: { '.js': '.cjs' },
    bundle: true,
    platform: 'node',
    format: 'cjs',
    target: 'node20',
    external: ['electron', 'playwright-core'],
    sourcemap: true,
    logLevel: 'warning',
  };
  await Promise.all([
    build({
      ...common,
      entryPoints: { main: 'desktop/main.ts', 'bridge-script': 'desktop/bridge-script.ts' },
    }),
    build({
      ...common,
      entryPoints: { 'stand-in': 'desktop/stand-in/stand-in-main.ts' },
      external: ['playwright-core'],
      alias: { electron: './desktop/stand-in/electron.ts' },
    }),
    cp(`${root}/desktop/assets`, `${outdir}/assets`, { recursive: true }),
  ]);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await buildAll();
}
