/*
 * Takes a transcript from words to a dialogue: the matcher on the device tries first, the AI is
 * asked only when that finds nothing, and the intent is kept in the session and routed. One check
 * made at the start tells later whether the take is still the current one, and a late answer or
 * failure is dropped. Failures of the request, the reply and the dialogue all meet in one `catch`,
 * which keeps the words on screen.
 */
import { todayStr } from '#core/days';
import { guarded, messageOf } from '#core/guard';
import { logEvent } from '#data/usage-events';
import type { VoiceIntent } from '#features/voice/voice-intent';
import { _vlogSet } from '#features/voice/voice-log';
import { _voiceSetStatus, enableMic } from '#features/voice/voice-panel';
import { sameTake, voice } from '#features/voice/voice-session';
import { _aiProxy, ABLE_MODEL, type AiMessageRequest, textOf } from '#services/ai';
import { _vFastIntent } from './fast-matcher';
import { giveUp } from './voice-outcome';
import { _voiceExtractJson, readVoiceIntent } from './voice-reply';
import { _voiceRoute } from './voice-router';
import { VOICE_RULEBOOK } from './voice-rulebook';
import { _VOICE_DAYS } from './voice-times';

/** Less than the session may stay busy for: see `watchBusySession` of the wake loop. */
const ANSWER_LIMIT_MS = 40_000;

/** Makes an intent of the words of a take, and starts its dialogue. */
export async function _voiceProcess(transcript: string): Promise<void> {
  // Made before anything is awaited, as it has to remember the take that runs now.
  const isOn = sameTake();
  voice._voiceState = 'processing';
  enableMic(false);
  _voiceSetStatus('Working out what you need…');
  _vlogSet('transcript', transcript.slice(0, 600));
  try {
    const intent = readOnDevice(transcript) ?? (await askAi(transcript, isOn));
    if (!intent) return;
    voice._voiceStructured = intent;
    await _voiceRoute(intent, transcript);
  } catch (failure) {
    console.warn('[VOICE] take failed', failure);
    // A take that has ended mustn't write over the state and card of the one after it.
    if (!isOn() || isAsking()) return;
    const reason = messageOf(failure, 'unknown error');
    enableMic();
    giveUp(
      { outcome: 'failed', status: 'Couldn’t structure that' },
      transcript,
      `Couldn’t structure that (${reason}) — your words are safe below.`,
    );
  }
}

/** A question on screen can still be answered, whatever has failed after it. */
function isAsking(): boolean {
  return voice._voiceState === 'confirming' || voice._voiceState === 'picking';
}

function readOnDevice(transcript: string): VoiceIntent | null {
  const intent = guarded('fast matcher', () => _vFastIntent(transcript));
  if (!intent) return null;
  _vlogSet('ai', `[fast-path] ${JSON.stringify(intent)}`.slice(0, 800));
  _vlogSet('intent', `${intent.intent}(fast)`);
  logEvent('voice_fastpath', intent.intent);
  return intent;
}

/** Null when the take has ended meanwhile, or ends here. */
async function askAi(transcript: string, isOn: () => boolean): Promise<VoiceIntent | null> {
  const reply = await _aiProxy(intentRequest(transcript), ANSWER_LIMIT_MS);
  // Comes before any use of the reply: even a used-up allowance isn't announced to a take that is
  // over.
  if (!isOn()) return null;
  if (reply.cap_reached) {
    enableMic();
    giveUp(
      { outcome: 'ai-limit', status: 'Monthly AI limit reached' },
      transcript,
      reply.message || 'Monthly AI limit reached — you can still draft the job by hand.',
    );
    // The take has been ended just above; null keeps `_voiceProcess` from routing anything.
    return null;
  }
  const text = textOf(reply);
  _vlogSet('ai', text.slice(0, 2000));
  const answer = _voiceExtractJson(text);
  // Thrown so that it ends in the `catch` of `_voiceProcess`, which puts this sentence in brackets
  // as the reason.
  if (!answer) throw new Error('Couldn’t make sense of that');
  _vlogSet('intent', String(answer.intent ?? ''));
  return readVoiceIntent(answer);
}

/** The rulebook comes first and never changes, so that the service needs to read it only once. */
export function intentRequest(transcript: string): AiMessageRequest {
  // Day and date belong to the second part of the message. In the rulebook they would change the
  // text that has to stay the same from one call to the next.
  const today = `${_VOICE_DAYS[new Date().getDay()]} ${todayStr()}`;
  // The words stand between double quotes, so their own become single ones and can't end the
  // quotation early: `Book "Mary" in` is sent as `"Book 'Mary' in"`.
  const call = `Today is ${today} (the tradie’s local date).

The tradie just spoke the following (voice-to-text, may contain transcription noise):

"${transcript.replaceAll('"', "'")}"`;
  return {
    model: ABLE_MODEL,
    max_tokens: 1600,
    temperature: 0,
    messages: [
      {
        role: 'user',
        content: [
          { type: 'text', text: VOICE_RULEBOOK, cache_control: { type: 'ephemeral' } },
          { type: 'text', text: call },
        ],
      },
    ],
  };
}
