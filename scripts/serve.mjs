// @ts-check
/**
 * Runs the backend with the app's page, and the rail on the port after it, until it's stopped.
 * `npm run serve -- --port 4310 --data FOLDER`
 */
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { onStop } from './on-stop.mjs';
import { preparePackages } from './prepare.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * `root` ends in a slash, so `.data/backend` follows it directly. Both values arrive as text, and
 * the port becomes a number only when the backend starts.
 */
const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '4310' },
    data: { type: 'string', default: `${root}.data/backend` },
  },
});

preparePackages();
const { buildWhatChanged, dist } = await import('./build.mjs');
await buildWhatChanged();

/** @type {typeof import('../backend/main.ts')} */
const { startBackend, startPhonePage, startRail } = await import(
  pathToFileURL(`${dist}/backend/main.mjs`).href
);

try {
  const backend = await startBackend({
    port: Number(values.port),
    data: values.data,
    page: `${dist}/app`,
  });
  // Counted from the port that the backend reports: with 4310 the rail gets 4311 and the phone
  // page 4312. The rail needs the running backend and the phone page needs the rail, so they start
  // one after another.
  const port = backend.port + 1;
  const rail = await startRail(backend, { port, data: join(values.data, 'rail') });
  const phone = await startPhonePage(rail, { port: port + 1, page: `${dist}/app` });
  console.log(`Kestravon runs at ${backend.address}`);
  console.log(`What there is to try it with: http://127.0.0.1:${backend.port}/try`);
  // Closes in the reverse order of starting, so nothing outlives what it was started on.
  onStop(async () => {
    phone.close();
    await rail.close();
    await backend.close();
    process.exit(0);
  });
} catch (failure) {
  const { code, message } = /** @type {NodeJS.ErrnoException} */ (failure);
  console.error(
    code === 'EADDRINUSE' ? `Port ${values.port} is taken: choose another with --port.` : message,
  );
  process.exit(1);
}
