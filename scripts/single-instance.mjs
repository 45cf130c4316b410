// @ts-check
/** One process a folder: a later one finds the first, and the first hears of the later one. */
import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve as absolute } from 'node:path';

/**
 * Claims a folder for this process: with a socket, which goes when the process goes, however that
 * happens. A number in a file would outlive it, and may soon be another process's.
 * @param {string} folder
 * @param {() => string} greet called for every later process; its answer goes there
 * @returns {Promise<string | (() => Promise<void>)>} the first process's answer, or when this is it
 *   what gives the folder free again
 */
export async function claimInstance(folder, greet) {
  const place = meetingPlace(folder);
  const free = await listen(place, greet);
  if (free) return free;
  const answer = await knock(place);
  if (answer !== undefined) return answer;
  // What a crashed process left behind answers nobody.
  clear(place);
  return (await listen(place, greet)) ?? (await knock(place)) ?? '';
}

/**
 * Folders can lie too deep for a socket's name, so it stands for them elsewhere.
 * @param {string} folder
 */
function meetingPlace(folder) {
  const hash = createHash('sha256').update(absolute(folder)).digest('hex');
  const name = `kestravon-${hash.slice(0, 16)}`;
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name);
}

/**
 * Named pipes go by themselves.
 * @param {string} place
 */
function clear(place) {
  if (process.platform !== 'win32') rmSync(place, { force: true });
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
 * @returns {Promise<(() => Promise<void>) | undefined>} what ends it; undefined when the place is taken
 */
function listen(place, greet) {
  return new Promise((resolve) => {
    const server = createServer((socket) => {
      socket.on('error', () => {});
      socket.end(greet());
    });
    const leave = () => clear(place);
    server.on('error', () => resolve(undefined));
    server.listen(place, () => {
      process.once('exit', leave);
      resolve(async () => {
        process.off('exit', leave);
        await new Promise((closed) => server.close(closed));
      });
    });
    server.unref();
  });
}
