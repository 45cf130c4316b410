/*
 * Normalises a transcript, tries it against a fixed list of anchored patterns and turns the named
 * groups of the first match into slots. Each pattern's own function then picks the slots that its
 * intent has fields for, and the result is marked as fast. Null is the answer for whatever doesn't
 * fit, is too long or names a day that the command refuses. The patterns are built once, when the
 * module loads, and matching keeps no state between calls.
 */
import type { VoiceFields, VoiceIntent, VoiceIntentName } from '#features/voice/voice-intent';
import { _VF_DAY, _VF_ORD, _VF_TIME, _vfDay, _vfHit, _vfNorm, _vfOrd, _vfTime } from './fast-words';

/**
 * The short commands that are said all day, read on the device: at once and without signal. Each
 * phrase accounts for every word. With any other word, such as a name, it's for the AI.
 */

interface FastPattern {
  readonly intent: VoiceIntentName;
  /**
   * Without the g flag, so exec starts at the beginning each time and the pattern can be shared by
   * all calls.
   */
  readonly words: RegExp;
  readonly fields: (slots: Slots) => VoiceFields;
  /** A day on which the command makes no sense as it stands: the AI may know better. */
  readonly refuses: 'tomorrow' | 'yesterday' | '';
}

/** What was said in the slots of a phrase; null is nothing. */
interface Slots {
  readonly dayContext: string | null;
  /**
   * On the 24-hour clock, as in "14:00". Null also stands for a time that was said but doesn't
   * exist, such as 14pm.
   */
  readonly time: string | null;
  readonly ordinal: string | null;
  readonly sendIt: true | null;
}

/** A longer text has something to say. */
const LONGEST = 80;

// Every part of a phrase brings the space before it along.
const THE = '(?: (?:the|my))?';
/**
 * The word list brings an unnamed group of its own, so matches are read by name and not by
 * position. A name may stand only once in a sequence, so DAY can't be joined with FOR_DAY or
 * ON_JOB, which have a day already.
 */
const DAY = `(?: (?<day>${_VF_DAY}))?`;
const TIME = `(?: (?<time>${_VF_TIME}))?`;
/**
 * Either a place or a time: "the first 8am job" has both and fits no phrase.
 */
const TIME_OR_PLACE = `(?: (?:(?<place>${_VF_ORD})|(?<time>${_VF_TIME})))?`;
/**
 * "for the day" fits without filling the day, so dayContext stays null.
 */
const FOR_DAY = `(?: for (?:the day|(?<day>${_VF_DAY})))?`;
const ON_JOB = `(?: (?:on|for)${THE}${DAY}${TIME} job)?`;
const FINISHED = ' (?:done|finished|sorted|completed?)';
const SEND_IT = '(?<send>(?: and)? (?:send|email) it)?';
const SEND_THEM = '(?<send>(?: and)? (?:send|email) them)?';

/** The first one that fits decides. */
const PATTERNS: readonly FastPattern[] = [
  ...phrases('invoice_day', ({ dayContext, sendIt }) => ({ dayContext, sendIt }), 'tomorrow', [
    ` (?:invoice|bill)(?: all(?: of)?| everything(?: from)?| (?:the lot|every job)(?: from| for)?)${DAY}(?: jobs?)?${SEND_THEM}`,
    ` (?:invoice|bill) (?<day>${_VF_DAY}) jobs${SEND_THEM}`,
  ]),
  ...phrases('invoice_job', oneToInvoice, 'tomorrow', [
    ` (?:invoice|bill)(?: up)?${THE}${DAY}${TIME} job(?: (?:from|for) (?<otherDay>${_VF_DAY}))?${SEND_IT}`,
  ]),
  ...phrases('day_agenda', ({ dayContext }) => ({ dayContext }), 'yesterday', [
    ` (?:whats|what is) on${DAY}`,
    ` (?:what have|whatve) i got(?: on)?${DAY}`,
    ` what do i have(?: on)?${DAY}`,
    ' whats my day look(?:ing)? like',
    ` whats (?<day>${_VF_DAY}) look(?:ing)? like`,
    ` whats booked(?: in)?${DAY}`,
    ` anything (?:on|booked)${DAY}`,
    ' day agenda',
    ' whats my day',
  ]),
  ...phrases('day_wrap', ({ dayContext }) => ({ dayContext }), 'tomorrow', [
    `(?: is)? everything done${FOR_DAY}`,
    ` am i done${FOR_DAY}`,
    `(?: is)? that it${FOR_DAY}`,
    ` anything left(?:(?: for)? (?<day>${_VF_DAY}))?`,
    `(?: are we)? all wrapped(?: up)?${FOR_DAY}`,
    ' day wrap',
  ]),
  ...phrases('mark_job_done', jobByTime, '', [
    `${THE}${DAY}${TIME} jobs?(?: is| are)?${FINISHED}`,
    ` mark${THE}${DAY}${TIME} job(?: as)?${FINISHED}`,
  ]),
  ...phrases('timer_start', jobByTime, 'yesterday', [
    ` (?:start|begin|kick off)(?: (?:the|my|a))? (?:timer|clock|time)${ON_JOB}`,
    `(?: im| i am)? clock(?:ing)? (?:on|in)(?: to${THE} job)?`,
  ]),
  ...phrases('timer_stop', jobByTime, 'tomorrow', [
    ` (?:stop|end|finish|pause)${THE} (?:timer|clock|time)${ON_JOB}`,
    '(?: im| i am)? clock(?:ing)? (?:off|out)',
  ]),
  ...phrases('timer_check', () => ({}), '', [
    ' how long (?:have? i been|am i) on (?:this|the|my) job',
    ` how long (?:has|is)${THE} (?:timer|clock)(?: been)? (?:running|going|on)`,
    ' how long on (?:this|the) job',
    ` (?:whats|what is)${THE} (?:timer|time) (?:at|on)`,
  ]),
  ...phrases('nav_job', jobByPlace, 'yesterday', [
    ` (?:directions to|navigate to|nav to|take me to|how do i get to)${THE}${DAY}${TIME_OR_PLACE} job`,
  ]),
  ...phrases('omw_job', jobByPlace, 'yesterday', [
    ` (?:text|tell|let)${THE}${DAY}${TIME_OR_PLACE} job(?: know)?(?: that)?(?: im| i am)? (?:on my way|on the way|coming|omw)`,
    `(?: im| i am)? on my way to${THE}${DAY}${TIME_OR_PLACE} job`,
  ]),
];

/** What was asked for; null when it's for the AI. */
export function _vFastIntent(transcript: string): VoiceIntent | null {
  const said = _vfNorm(transcript);
  // Measured after courtesy and the wake phrase are gone, so politeness doesn't use up the length.
  if (!said || said.length > LONGEST) return null;
  for (const { intent, words, fields, refuses } of PATTERNS) {
    // The space in front is needed because each phrase starts with one: "clock off" is tested as "
    // clock off".
    const match = words.exec(` ${said}`);
    if (!match) continue;
    const { day, otherDay, time, place, send } = match.groups ?? {};
    const dayContext = _vfDay(day ?? otherDay);
    // Two days must mean the same one. They're compared after reading, so "tonights job from
    // today" passes and "todays job from yesterday" doesn't.
    const isOneDay = !day || !otherDay || _vfDay(day) === _vfDay(otherDay);
    // A refusal ends the search, and later patterns aren't tried. An empty refuses never equals a
    // day or null, so it refuses nothing.
    if (!isOneDay || dayContext === refuses) return null;
    const slots = {
      dayContext,
      time: _vfTime(time),
      ordinal: _vfOrd(place),
      sendIt: send ? (true as const) : null,
    };
    return _vfHit(intent, fields(slots));
  }
  return null;
}

function phrases(
  intent: VoiceIntentName,
  fields: FastPattern['fields'],
  refuses: FastPattern['refuses'],
  texts: readonly string[],
): FastPattern[] {
  // The anchors make a phrase account for every word. Alternatives in a text must stay inside a
  // group, as a bare "a|b" would be anchored on one side each.
  return texts.map((text) => ({ intent, words: new RegExp(`^${text}$`), fields, refuses }));
}

/**
 * Names and keywords are null because a phrase has no slot for them: a sentence with a name
 * doesn't match in the first place.
 */
function oneToInvoice({ dayContext, time, sendIt }: Slots): VoiceFields {
  return {
    customerName: null,
    jobKeywords: null,
    dayContext,
    time,
    sendIt,
    markDone: null,
  };
}

function jobByTime({ dayContext, time }: Slots): VoiceFields {
  return { customerName: null, jobKeywords: null, dayContext, time };
}

function jobByPlace({ ordinal, dayContext, time }: Slots): VoiceFields {
  return { customerName: null, jobKeywords: null, ordinal, dayContext, time };
}
