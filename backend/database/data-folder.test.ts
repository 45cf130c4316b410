import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { claimFolder } from './data-folder';

const CLAIM = fileURLToPath(new URL('../../scripts/single-instance.mjs', import.meta.url));

test('a folder has one server at a time, and a killed one leaves it free', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'kestravon-'));
  const script = `const { claimInstance } = await import(process.argv[1]);
    await claimInstance(process.argv[2], () => 'other');
    console.log('claimed');
    setInterval(() => {}, 1000);`;
  const other = spawn(process.execPath, ['--input-type=module', '-e', script, CLAIM, folder]);
  await once(other.stdout, 'data');
  await expect(claimFolder(folder)).rejects.toThrow('in use by another server (process other)');
  other.kill('SIGKILL');
  await once(other, 'exit');

  const free = await claimFolder(folder);
  await expect(claimFolder(folder)).rejects.toThrow('in use');
  await free();
  await (
    await claimFolder(folder)
  )();
  await rm(folder, { recursive: true });
});
