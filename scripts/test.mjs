// @ts-check
/**
 * Everything that must hold: build, types, lint, format and all tests. Installs what is missing.
 * Arguments go to the test runner: `npm test -- money` runs the tests whose file name holds "money".
 */
import { preparePackages, prepareTestBrowser } from './prepare.mjs';

preparePackages();
process.env.CHROMIUM_PATH = prepareTestBrowser();

const { check } = await import('./check.mjs');
const { buildAll } = await import('./build.mjs');
const { startVitest } = await import('vitest/node');

const filters = process.argv.slice(2);
const checked = filters.length > 0 || check(false);
await buildAll();

const vitest = await startVitest('test', filters, { run: true, watch: false });
const tests = vitest.state
  .getTestModules()
  .flatMap((module) => [...module.children.allTests()].map((test) => test.result().state));
const failedModules = vitest.state
  .getTestModules()
  .filter((module) => module.state() === 'failed' && module.errors().length > 0).length;
// An error that a page threw on its own time belongs to no test and is one all the same.
const unhandled = vitest.state.getUnhandledErrors().length;
await vitest.close();

const count = (/** @type {string} */ state) => tests.filter((found) => found === state).length;
const failed = count('failed') + failedModules + unhandled + (checked ? 0 : 1);
if (!checked) console.error('\nTypes, lint or format failed: see above.');
console.log(`\ntests: ${count('passed')} passed, ${failed} failed`);
process.exit(failed === 0 && count('passed') > 0 ? 0 : 1);
