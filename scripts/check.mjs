// @ts-check
/** Types, lint with the import rules, and format. `--fix` mends what can be mended. */
import { spawnSync } from 'node:child_process';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { preparePackages } from './prepare.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** @param {boolean} fix */
export function check(fix) {
  preparePackages();
  /** @type {[what: string, tool: string, args: string[]][]} */
  const steps = [
    ['format', 'oxfmt', fix ? [] : ['--check']],
    ['lint', 'oxlint', ['--deny-warnings', ...(fix ? ['--fix'] : [])]],
    ['types', 'tsc', []],
  ];
  let good = true;
  for (const [what, tool, args] of steps) {
    const result = spawnSync(process.execPath, [bin(tool), ...args], {
      cwd: root,
      stdio: 'inherit',
    });
    if (result.status !== 0) {
      console.error(`${what}: failed`);
      good = false;
    } else console.log(`${what}: fine`);
  }
  return good;
}

/** @param {string} tool */
function bin(tool) {
  const places = {
    tsc: 'typescript/bin/tsc',
    oxlint: 'oxlint/bin/oxlint',
    oxfmt: 'oxfmt/bin/oxfmt',
  };
  return `${root}/node_modules/${places[/** @type {keyof typeof places} */ (tool)]}`;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  process.exit(check(process.argv.includes('--fix')) ? 0 : 1);
}
