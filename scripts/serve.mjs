// @ts-check
/**
 * Runs the backend with the app's page on this machine, until it's stopped.
 * `npm run serve -- --port 4310 --data FOLDER`
 */
import { fileURLToPath, pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { preparePackages } from './prepare.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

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
const { startBackend } = await import(pathToFileURL(`${dist}/backend/main.mjs`).href);

try {
  const backend = await startBackend({
    port: Number(values.port),
    data: values.data,
    page: `${dist}/app`,
  });
  console.log(`Kestravon runs at ${backend.address}`);
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.once(signal, async () => {
      await backend.close();
      process.exit(0);
    });
  }
} catch (failure) {
  const { code, message } = /** @type {NodeJS.ErrnoException} */ (failure);
  console.error(
    code === 'EADDRINUSE' ? `Port ${values.port} is taken: choose another with --port.` : message,
  );
  process.exit(1);
}
