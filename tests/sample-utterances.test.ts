/*
 * Sends the sample utterances through the app's fast matcher, which must leave them alone, then
 * through the server's reading and the app's own parsing and routing, and expects one intent from
 * both sides.
 */
import { expect, test } from 'vitest';
import { _vFastIntent } from '#features/voice-commands/fast-matcher';
import { intentRequest } from '#features/voice-commands/voice-intake';
import { _voiceExtractJson, readVoiceIntent } from '#features/voice-commands/voice-reply';
import { routeOf } from '#features/voice-commands/voice-router';
import { readUtterance, SAMPLE_UTTERANCES } from '../backend/outside/sample-utterances';

test.each(SAMPLE_UTTERANCES)('the server and the app agree on “%s”', (transcript) => {
  expect(_vFastIntent(transcript)).toBeNull();
  const answer = _voiceExtractJson(readUtterance(intentRequest(`${transcript}!`))!)!;
  const intent = readVoiceIntent(answer);
  // Nothing gets lost on the way, and no plain word leads it elsewhere.
  expect(intent).toEqual(answer);
  // Without a route the left side becomes 'other', which the intent must then say too.
  expect(routeOf(intent, transcript)?.intent ?? 'other').toBe(intent.intent);
});
