import { _voiceParseYesNo } from '#features/voice/voice-answers';
import {
  type Answer,
  _voiceListenMatch,
  type ListenOptions,
} from '#features/voice/voice-listening';
import { _vlogTok } from '#features/voice/voice-log';
import { _voiceMicVisual, _voiceSetStatus } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';

/** How long somebody has for a yes or a no, in milliseconds from when the microphone is live. */
const YES_NO_MS = 7000;

/** Listens for an answer, and shows that it does, and what it hears. */
export async function hearAnswer<Verdict>(
  milliseconds: number,
  judge: (heard: string) => Verdict | null,
  options: ListenOptions<Verdict> & { canTurn: (verdict: Verdict) => boolean },
): Promise<Answer<Verdict>> {
  _voiceMicVisual(true);
  const answer = await _voiceListenMatch(milliseconds, judge, {
    // Whoever sees that a word has arrived doesn't say it twice.
    onHeard: (heard) => _voiceSetStatus(`Heard “${heard.slice(0, 40)}”…`),
    ...options,
  });
  // A take that has begun since shows its own microphone.
  if (voice._voiceState !== 'listening') _voiceMicVisual(false);
  return answer;
}

/**
 * Listens for a yes or a no; anything else, and silence, is "unclear". A no outweighs every other
 * word, so it counts at once. The log of the take gets the answer behind the name of the question.
 */
export async function hearYesNo(
  question: string,
  options?: ListenOptions<'yes' | 'no'>,
): Promise<'yes' | 'no' | 'unclear'> {
  const { verdict, heard } = await hearAnswer(YES_NO_MS, yesOrNo, {
    canTurn: (answer) => answer === 'yes',
    ...options,
  });
  const answer = verdict ?? 'unclear';
  _vlogTok(heard, `${question}-${answer}`);
  return answer;
}

function yesOrNo(heard: string): 'yes' | 'no' | null {
  const answer = _voiceParseYesNo(heard);
  if (answer === null) return null;
  return answer ? 'yes' : 'no';
}
