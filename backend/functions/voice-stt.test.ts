/*
 * Checks the three sources of a take's text: texts handed over on a page, known recordings and a
 * speech service. The tests share one backend, and their order matters. The first needs a backend
 * with no texts waiting, and the last sets a speech service, which would keep the other two
 * sources from being asked.
 */
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { RECORDINGS } from '../outside/known-recordings';
import { type RunningBackend, startBackend } from '../server';
import { type Answer, send, type Session, signUp } from '../client-for-tests';

let backend: RunningBackend;
let person: Session;

beforeAll(async () => {
  backend = await startBackend();
  person = await signUp(backend, 'speaker@example.com');
});

afterAll(() => backend.close());

function ask(audio: Buffer, session?: Session): Promise<Answer> {
  const body = { audio: audio.toString('base64'), mime: 'audio/wav', duration_ms: 1000 };
  return send(backend, '/functions/v1/voice-stt', {
    method: 'POST',
    body,
    ...(session && { session }),
  });
}

/**
 * The path starts from this file, not from the working directory. Each call reads the file anew,
 * so a test may change the bytes it gets.
 */
const recording = (name: string) =>
  readFileSync(new URL(`../../tests/recordings/${name}.wav`, import.meta.url));

test('it knows its recordings, and nothing else', async () => {
  for (const [name, { text }] of Object.entries(RECORDINGS)) {
    expect((await ask(recording(name), person)).body).toEqual({ text });
  }
  const backwards = recording('book-job');
  // The first 44 bytes, the usual length of a WAV header, stay as they are, so only the sound
  // differs. toReversed makes a copy, so set doesn't read bytes it has already overwritten.
  backwards.set(backwards.subarray(44).toReversed(), 44);
  expect(await ask(backwards, person)).toMatchObject({ status: 422, body: { error: /\/try/ } });
  const endless = recording('book-job');
  // A standard WAV header holds the sample rate at byte 24; with a rate of 0, a length worked out
  // from it has no end.
  endless.writeUInt32LE(0, 24);
  for (const file of [Buffer.from('no sound'), endless]) {
    expect((await ask(file, person)).status).toBe(422);
  }
  expect((await ask(recording('book-job'))).status).toBe(401);
  // No bytes make an empty base64 string, which counts as no audio sent and not as an unknown
  // recording.
  expect((await ask(Buffer.alloc(0), person)).status).toBe(400);
});

test('texts that were handed over count first, one for each take', async () => {
  // The blank text isn't kept, so three posts leave two texts waiting.
  for (const text of ['Mark it done', ' ', '<b>Bill it</b>']) {
    await fetch(`${backend.address}/voice`, {
      method: 'POST',
      body: new URLSearchParams({ text }),
    });
  }
  expect(await (await fetch(`${backend.address}/voice`)).text()).toContain('&lt;b&gt;Bill it');
  const texts = [];
  // The recording is the same each time: the first two takes use up the waiting texts, and the
  // third is recognised by its sound.
  for (let take = 0; take < 3; take++) {
    texts.push((await ask(recording('day-agenda'), person)).body.text);
  }
  expect(texts).toEqual(['Mark it done', '<b>Bill it</b>', RECORDINGS['day-agenda']!.text]);
});

test('with a speech service it passes takes on', async () => {
  const service = createServer((request, response) => {
    const isAllowed = request.headers.authorization === 'Bearer secret';
    const parts: Buffer[] = [];
    request.on('data', (part: Buffer) => parts.push(part));
    request.on('end', async () => {
      const headers = { 'Content-Type': request.headers['content-type']! };
      // The content type holds the boundary between the form's parts, so the Response needs it to
      // read the form.
      const form = await new Response(Buffer.concat(parts), { headers }).formData();
      const { name, size } = form.get('file') as File;
      // The answer names the file, its size and the model, so the test can tell what arrived.
      const text = `${name} of ${size} bytes by ${String(form.get('model'))}`;
      response.writeHead(isAllowed ? 200 : 403).end(JSON.stringify({ text }));
    });
  });
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  vi.spyOn(console, 'error').mockImplementation(() => {});

  backend.settings.speechService = { address, key: 'secret', model: 'small' };
  const take = recording('day-agenda');
  const text = `take.wav of ${take.length} bytes by small`;
  expect((await ask(take, person)).body).toEqual({ text });
  // The service answers the wrong key with 403, which the app gets to see as 502.
  backend.settings.speechService = { address, key: 'old', model: '' };
  expect(await ask(recording('day-agenda'), person)).toMatchObject({ status: 502 });
  service.close();
});
