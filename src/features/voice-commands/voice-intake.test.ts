import { beforeEach, expect, test, vi } from 'vitest';
import { enableMic } from '#features/voice/voice-panel';
import { nextTake, voice } from '#features/voice/voice-session';
import { _aiProxy, type AiReply } from '#services/ai';
import { _voiceOfferFallback } from './voice-fallback';
import { _voiceProcess, intentRequest } from './voice-intake';
import { _voiceRoute } from './voice-router';

vi.mock('#features/voice/voice-panel', () => ({ _voiceSetStatus: vi.fn(), enableMic: vi.fn() }));
vi.mock('#services/ai', async (original) => ({
  ...(await original<typeof import('#services/ai')>()),
  _aiProxy: vi.fn(),
}));
vi.mock('./voice-fallback', () => ({ _voiceOfferFallback: vi.fn() }));
vi.mock('./voice-router', () => ({ _voiceRoute: vi.fn() }));

beforeEach(() => vi.clearAllMocks());

function answer(text: string): void {
  vi.mocked(_aiProxy).mockResolvedValue({ content: [{ type: 'text', text }] });
}

test('what the device reads by itself needs no AI', async () => {
  await _voiceProcess('What’s on tomorrow?');
  expect(_aiProxy).not.toHaveBeenCalled();
  expect(_voiceRoute).toHaveBeenCalledWith(
    expect.objectContaining({ intent: 'day_agenda', _fast: true }),
    'What’s on tomorrow?',
  );
});

test('the AI reads the rest', async () => {
  answer('Here: {"intent":"create_job","fields":{"customerName":"Mary"},"confidence":{}}');
  await _voiceProcess('Book "Mary" in');
  expect(voice._voiceStructured).toMatchObject({ fields: { customerName: 'Mary' } });
  expect(_voiceRoute).toHaveBeenCalledWith(voice._voiceStructured, 'Book "Mary" in');

  const [rulebook, call] = intentRequest('Book "Mary" in').messages[0].content as {
    text: string;
  }[];
  expect(call!.text).toContain('"Book \'Mary\' in"');
  expect(intentRequest('Something else').messages[0].content[0]).toEqual(rulebook);
});

test.each<[string, () => void, string]>([
  [
    'an answer without sense',
    () => answer('I can’t tell.'),
    'Couldn’t structure that (Couldn’t make sense of that) — your words are safe below.',
  ],
  [
    'no connection',
    () => vi.mocked(_aiProxy).mockRejectedValue(new Error('No connection')),
    'Couldn’t structure that (No connection) — your words are safe below.',
  ],
  [
    'a dialogue that fails',
    () => {
      answer('{"intent":"other"}');
      vi.mocked(_voiceRoute).mockRejectedValueOnce(new Error(''));
    },
    'Couldn’t structure that (unknown error) — your words are safe below.',
  ],
  [
    'a used-up allowance',
    () => vi.mocked(_aiProxy).mockResolvedValue({ cap_reached: true }),
    'Monthly AI limit reached — you can still draft the job by hand.',
  ],
])('after %s the words stay and the mic works again', async (_, prepare, message) => {
  prepare();
  await _voiceProcess('Book Mary in');
  expect(_voiceOfferFallback).toHaveBeenCalledWith('Book Mary in', message);
  expect(voice._voiceState).toBe('idle');
  expect(enableMic).toHaveBeenLastCalledWith();
});

test.each<[string, () => AiReply]>([
  ['an answer', () => ({ content: [{ type: 'text', text: '{"intent":"other"}' }] })],
  [
    'a failure',
    () => {
      throw new Error('late');
    },
  ],
])('%s that comes after the take has ended does nothing', async (_, reply) => {
  vi.mocked(_aiProxy).mockImplementation(async () => {
    nextTake();
    voice._voiceState = 'listening';
    return reply();
  });
  await _voiceProcess('Book Mary in');
  expect(_voiceRoute).not.toHaveBeenCalled();
  expect(_voiceOfferFallback).not.toHaveBeenCalled();
  expect(voice._voiceState).toBe('listening');
});

test('a dialogue that has asked something keeps its card, whatever fails after it', async () => {
  answer('{"intent":"other"}');
  vi.mocked(_voiceRoute).mockImplementationOnce(async () => {
    voice._voiceState = 'confirming';
    throw new Error('no voice');
  });
  await _voiceProcess('Book Mary in');
  expect(_voiceOfferFallback).not.toHaveBeenCalled();
  expect(voice._voiceState).toBe('confirming');
});
