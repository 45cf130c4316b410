import { isObject } from '#core/text';
import { personOf } from '../auth/access-tokens';
import type { Backend, OutsideService } from '../backend';
import { recognise } from '../outside/known-recordings';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

/** What two minutes take as base64 text, and some more. */
const MOST_CHARACTERS = 8_000_000;

/** Texts that the next recordings count as, handed over on the page /voice. */
const handedOver = new WeakMap<Backend, string[]>();

export function nextTexts(backend: Backend): string[] {
  const texts = handedOver.get(backend) ?? [];
  handedOver.set(backend, texts);
  return texts;
}

/** Makes text of a spoken take. */
export async function voiceStt({ backend, caller, body }: FunctionCall): Promise<Response> {
  personOf(caller);
  const { audio } = body;
  if (typeof audio !== 'string' || !audio) throw new Refusal(400, { error: 'No audio was sent.' });
  if (audio.length > MOST_CHARACTERS) {
    throw new Refusal(413, { error: 'That recording is too long.' });
  }
  const { speechService } = backend.settings;
  if (speechService) return Response.json({ text: await askService(speechService, body) });

  const text = nextTexts(backend).shift() ?? recognise(Buffer.from(audio, 'base64'));
  if (text === null) {
    const error = 'This server knows only its own recordings. Hand it the next text at /voice.';
    throw new Refusal(422, { error });
  }
  return Response.json({ text });
}

async function askService(service: OutsideService, body: object): Promise<string> {
  try {
    const response = await fetch(service.address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${service.key}` },
      body: JSON.stringify(body),
    });
    const reply: unknown = await response.json();
    if (response.ok && isObject(reply) && typeof reply['text'] === 'string') return reply['text'];
    console.error('The speech service refused', response.status);
  } catch (failure) {
    console.error('The speech service gave no answer', failure);
  }
  throw new Refusal(502, { error: 'The speech service can’t be reached. Try again in a moment.' });
}
