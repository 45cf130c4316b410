import { readAnswer, type Takes } from '#features/voice/voice-answers';
import { type Answer, _voiceListenMatch } from '#features/voice/voice-listening';
import { _vlogTok } from '#features/voice/voice-log';
import { _voiceMicVisual, _voiceSetStatus } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _voiceTokenMatch } from '#features/voice/voice-token';

/** What the questions take for an answer, and how one is listened for. */

/** How long somebody has for a yes or a no. */
const YES_NO_MS = 7000;

export const YES_NO = { yes: 'yes', no: 'no', later: 'no', drop: 'no' } as const;
/** A yes changes what is saved. */
export const SAVING = { ...YES_NO, save: 'yes', fine: 'yes' } as const;
/** After a yes something goes out. */
export const SENDING = { ...YES_NO, send: 'yes' } as const;

/** Where saving would mark a job done, “not yet” is a no. */
export function saveOrDiscard(endsJob = false): Takes<'save' | 'discard'> {
  return {
    yes: 'save',
    save: 'save',
    fine: 'save',
    no: 'discard',
    drop: 'discard',
    ...(endsJob && { later: 'discard' }),
  };
}

/**
 * Only the two words send what is new. Whoever doesn't want that still has it as a draft, unless
 * the draft would mark a job done that may still be ahead.
 */
export function sendOr<Keep, Drop>(keep: Keep, drop: Drop, endsJob = false): Takes<Keep | Drop> {
  const no = endsJob ? drop : keep;
  return { save: keep, no, later: no, drop };
}

interface Listening<Verdict> {
  /** In milliseconds, from when the microphone is live. */
  window?: number;
  takes: Takes<Verdict>;
  /** What the two words answer, where they are asked for. */
  token?: Verdict;
  onLive?: () => void;
}

export interface Question<Verdict> extends Listening<Verdict> {
  /** The log of the take gets the answer behind it. */
  name: string;
  /** How the question is put again after an unclear answer. */
  again: string;
}

/** Listens for an answer, and shows that it does, and what it hears. */
export async function listenFor<Verdict>({
  window = YES_NO_MS,
  takes,
  token,
  onLive,
}: Listening<Verdict>): Promise<Answer<Verdict | 'unclear'>> {
  _voiceMicVisual(true);
  const answer = await _voiceListenMatch<Verdict | 'unclear'>(
    window,
    (heard, all) => (token && _voiceTokenMatch(all) ? token : readAnswer(heard, takes)),
    {
      // Whoever sees that a word has arrived doesn't say it twice.
      onHeard: (heard) => _voiceSetStatus(`Heard “${heard.slice(0, 40)}”…`),
      onLive,
      final: token,
    },
  );
  // A take that has begun since shows its own microphone.
  if (voice._voiceState !== 'listening') _voiceMicVisual(false);
  return answer;
}

/** Asks once more after an unclear answer. Null when none has come, or the round is over. */
export async function hearAnswer<Verdict>(
  question: Question<Verdict>,
  isOn: () => boolean,
): Promise<Verdict | null> {
  const { name, again } = question;
  const { verdict, heard } = await listenFor(question);
  if (!isOn()) return null;
  _vlogTok(heard, `${name}-${verdict ?? 'unclear'}`);
  if (verdict !== 'unclear') return verdict;
  if (!again) return null;
  _voiceSetStatus(again);
  await _voiceSpeak(again);
  return isOn() ? hearAnswer({ ...question, again: '' }, isOn) : null;
}
