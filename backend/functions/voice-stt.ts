/*
 * Turns a signed-in person's base64 recording into text. If a speech service is set, it alone is
 * asked. Otherwise the text that has waited longest for this backend is used up, and only when
 * none waits is the take looked up among the known recordings.
 */
import { isObject } from '#core/text';
import { personOf } from '../auth/access-tokens';
import type { Backend, SpeechService } from '../backend';
import { recognise } from '../outside/known-recordings';
import { TRY_PAGE } from '../pages/try-page';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

/** What two minutes take as base64 text, and some more. */
const MOST_CHARACTERS = 8_000_000;

/** Texts that the next recordings count as, handed over on the page /voice. */
const handedOver = new WeakMap<Backend, string[]>();

/**
 * Returns the stored list itself, not a copy, so what one caller adds or removes is seen by the
 * next. A new list has to be stored for the same reason.
 */
export function nextTexts(backend: Backend): string[] {
  const texts = handedOver.get(backend) ?? [];
  handedOver.set(backend, texts);
  return texts;
}

/** Makes text of a spoken take. */
export async function voiceStt({ backend, caller, body }: FunctionCall): Promise<Response> {
  personOf(caller);
  const { audio, mime } = body;
  if (typeof audio !== 'string' || !audio) throw new Refusal(400, { error: 'No audio was sent.' });
  // Checked before decoding, so that a text over the limit isn't turned into bytes first;
  // 8,000,000 characters stand for about 6,000,000 bytes.
  if (audio.length > MOST_CHARACTERS) {
    throw new Refusal(413, { error: 'That recording is too long.' });
  }
  const { speechService } = backend.settings;
  const take = Buffer.from(audio, 'base64');
  if (speechService) {
    const type = typeof mime === 'string' ? mime : 'audio/wav';
    return Response.json({ text: await askService(speechService, new Blob([take], { type })) });
  }
  // An empty list gives undefined, which leads on to recognise; its null means that the recording
  // is unknown.
  const text = nextTexts(backend).shift() ?? recognise(take);
  if (text === null) {
    const error = `No speech service is set up. Type what you say at ${backend.address}${TRY_PAGE}`;
    throw new Refusal(422, { error });
  }
  return Response.json({ text });
}

/** Speaks the transcription interface that most speech services and local speech servers offer. */
async function askService({ address, key, model }: SpeechService, take: Blob): Promise<string> {
  const form = new FormData();
  // The file's ending comes from its type: audio/webm;codecs=opus gives take.webm.
  form.append('file', take, `take.${take.type.split(/[/;]/)[1]}`);
  if (model) form.append('model', model);
  // A refusal, a reply that isn't JSON and a failed connection all end in the same 502 below; the
  // details go to the log alone.
  try {
    const response = await fetch(address, {
      method: 'POST',
      headers: key ? { Authorization: `Bearer ${key}` } : {},
      body: form,
    });
    const reply: unknown = await response.json();
    if (response.ok && isObject(reply) && typeof reply['text'] === 'string') return reply['text'];
    console.error('The speech service refused', response.status);
  } catch (failure) {
    console.error('The speech service gave no answer', failure);
  }
  throw new Refusal(502, { error: 'The speech service can’t be reached. Try again in a moment.' });
}
