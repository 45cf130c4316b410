// @ts-check
/**
 * What a spoken command takes on top of the silence that ends it and of the speech service: from the
 * end of the take to the request, and from the answer to the card.
 */
import { fileURLToPath } from 'node:url';

const ROUNDS = 5;
const RECORDING = fileURLToPath(new URL('../tests/recordings/day-agenda.wav', import.meta.url));

/** The browser's microphone plays a recording. */
export const MICROPHONE_FLAGS = [
  '--use-fake-ui-for-media-stream',
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-audio-capture=${RECORDING}%noloop`,
];

/**
 * @param {import('playwright-core').Page} page the running app, with a business that is signed in
 * @returns {Promise<{ request: number[][], card: number[][] }>} the floor and the figure of each round
 */
export async function measureVoice(page) {
  await page.evaluate(() => {
    const { fetch: send } = globalThis;
    globalThis.fetch = async (address, options) => {
      if (!String(address).endsWith('/voice-stt')) return send(address, options);
      performance.mark('asked');
      const answer = Response.json({ text: 'What’s on today' });
      setTimeout(() => performance.mark('answered'));
      return new Promise((resolve) => setTimeout(resolve, 0, answer));
    };
    const { log } = console;
    console.log = (...line) => {
      if (line.join(' ').includes('finish=silence-3s')) performance.mark('ended');
      log(...line);
    };
    const result = /** @type {HTMLElement} */ (document.getElementById('voice-result'));
    new MutationObserver(() => result.hidden || performance.mark('card')).observe(result, {
      attributes: true,
    });
  });
  await page.evaluate(() => document.getElementById('voice-dev-btn')?.click());
  /** @type {{ request: number[][], card: number[][] }} */
  const rounds = { request: [], card: [] };
  for (let round = 0; round < ROUNDS; round++) {
    await page.evaluate(() => {
      performance.clearMarks();
      document.getElementById('voice-mic-btn')?.click();
    });
    await page.waitForFunction(() => performance.getEntriesByName('card').length);
    const [encoding, painting, request, card] = await page.evaluate(measureRound);
    rounds.request.push([encoding, request]);
    rounds.card.push([painting, card]);
  }
  return rounds;
}

/** Runs in the page. @returns {[number, number, number, number]} */
function measureRound() {
  /** @param {string} name */
  const at = (name) => performance.getEntriesByName(name)[0]?.startTime ?? NaN;
  /** @param {() => unknown} work */
  const time = (work) => {
    const start = performance.now();
    work();
    return performance.now() - start;
  };
  const samples = new Float32Array(16_000 * 5).map(Math.random);
  const encoding = time(() => {
    const numbers = Int16Array.from(samples, (sample) => sample * 32_767);
    btoa(Array.from(new Uint8Array(numbers.buffer), (byte) => String.fromCharCode(byte)).join(''));
  });
  const painting = time(() => {
    const place = document.createElement('div');
    for (let card = 0; card < 60; card++) {
      place.append(Object.assign(document.createElement('p'), { textContent: `Card ${card}` }));
    }
    document.body.append(place);
    place.getBoundingClientRect();
    place.remove();
  });
  return [encoding, painting, at('asked') - at('ended'), at('card') - at('answered')];
}
