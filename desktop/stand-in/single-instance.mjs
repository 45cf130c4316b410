// @ts-check
/** One process a folder: a later one finds the first, and the first hears of the later one. */
import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Claims a folder for this process, as long as it lives.
 * @param {string} folder
 * @param {() => string} greet called for every later process; its answer goes there
 * @returns {Promise<string | undefined>} the first process's answer, or undefined when this is it
 */
export async function claimInstance(folder, greet) {
  const place = meetingPlace(folder);
  const answer = await knock(place);
  if (answer !== undefined) return answer;
  // What a crashed process left behind answers nobody.
  if (process.platform !== 'win32') rmSync(place, { force: true });
  const taken = await listen(place, greet);
  return taken ? knock(place) : undefined;
}

/**
 * Folders can lie too deep for a socket's name, so it stands for them elsewhere.
 * @param {string} folder
 */
function meetingPlace(folder) {
  const name = `kestravon-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name);
}

/**
 * @param {string} place
 * @returns {Promise<string | undefined>}
 */
function knock(place) {
  return new Promise((resolve) => {
    let answer = '';
    const socket = connect(place).setEncoding('utf8');
    socket.on('data', (text) => (answer += text));
    socket.on('end', () => resolve(answer));
    socket.on('error', () => resolve(undefined));
  });
}

/**
 * @param {string} place
 * @param {() => string} greet
 * @returns {Promise<boolean>} true when another process was quicker
 */
function listen(place, greet) {
  return new Promise((resolve) => {
    const server = createServer((socket) => {
      socket.on('error', () => {});
      socket.end(greet());
    });
    server.on('error', () => resolve(true));
    server.listen(place, () => {
      process.once('exit', () => rmSync(place, { force: true }));
      resolve(false);
    });
    server.unref();
  });
}
