/*
 * Runs the confirming step between a record made from speech and its saving or sending.
 * _voiceConfirmStart resets the confirmation state in the shared voice session and begins a round,
 * which builds the read-back and then asks aloud and listens, or says what to tap. A usable answer
 * goes to follow, which discards, looks for another slot or commits. A miss or an expired token
 * goes to askAgain, which opens a new round until the question's tries are used up. The pending
 * kind, record and meta must be in the session before _voiceConfirmStart is called.
 */
import { spaced } from '#core/text';
import type { Doc, Job } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import type { Takes } from '#features/voice/voice-answers';
import { _vlogEnd, _vlogTok } from '#features/voice/voice-log';
import { _voiceResetUI, _voiceSetStatus } from '#features/voice/voice-panel';
import { _voiceCanHearAnswers } from '#features/voice/voice-recogniser';
import { _voiceEndRound, _voiceRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _voiceMintToken } from '#features/voice/voice-token';
import { listenFor, saveOrDiscard, sendOr } from './voice-answer';
import {
  _voiceCanSendUndecided,
  _voiceIsSendAction,
  canFindAnother,
  canKeepAsDraft,
  commitPending,
  proposeNext,
} from './voice-confirm-buttons';
import { _voiceRenderConfirmCard } from './voice-confirm-card';
import { _voiceDocHasPhotos, isDoc } from './voice-doc-checks';
import { spokenOwners } from './voice-invoice-owner';
import { _voiceJobDesc } from './voice-labels';
import { _voiceDocReadbackText, _voiceReadbackText } from './voice-read-back';
import { _voiceSlotShortText } from './voice-slot-words';
import { tokenWords } from './voice-token-block';
import { spokenUnclear } from './voice-unclear-work';

/**
 * Reads back what a dialogue has made, and saves or sends it only on a yes: spoken, where the device
 * can hear one, or tapped. What goes to a customer takes two words that nobody says by chance.
 */

const TOKEN_LIMIT_MS = 25_000;
const READING = 'Reading it back…';

type Answer = 'send' | 'save' | 'draft' | 'discard' | 'another';

interface Question {
  /** After the read-back. */
  readonly full: string;
  /** When it's asked again: whoever has said “no, make it 300” must not think that this was done. */
  readonly short: string;
  readonly status: string;
  readonly window: number;
  readonly takes: Takes<Answer>;
  /** How the take log calls the answers. */
  readonly results: Partial<Record<Answer | 'late' | 'miss', string>>;
  readonly hint: string;
  /** After so many misses the buttons are all that is left. */
  readonly tries: number;
  readonly lastStatus: string;
  readonly lastWords: string;
}

/** For a record, kind, notes and send decision that the dialogue has put into the session. */
export function _voiceConfirmStart(): void {
  // An earlier round has to end before the state is reset: askAloud checks isOn after speaking and
  // again after listening, and stops there once its round is over.
  _voiceEndRound();
  voice._voiceState = 'confirming';
  voice._voiceConfirmTries = 0;
  voice._voiceToken = null;
  // The token has to exist before the card is drawn and the question is put, because both
  // questions that can lead to sending quote its words. For a plain save it stays null.
  if (_voiceIsSendAction() || _voiceCanSendUndecided()) _voiceMintToken();
  _voiceRenderConfirmCard();
  void _voiceConfirmRound(true);
}

/**
 * Asks once more: after the whole read-back, in short, for the slot that was just proposed, or
 * because nobody has answered.
 */
export async function _voiceConfirmRound(
  readBack: boolean | 'slot' | 'waiting',
  status = READING,
): Promise<void> {
  const record = voice._voicePendingJob;
  if (voice._voiceConfirmBusy || voice._voiceState !== 'confirming' || !record) return;
  // An empty text makes askAloud use the short form of the question. 'slot' falls back on the
  // whole read-back when there are no words for a slot, and 'waiting' puts one sentence in place
  // of the read-back.
  let text = readBack ? readBackOf(record) : '';
  if (readBack === 'slot') text = _voiceSlotShortText() || text;
  if (readBack === 'waiting') text = stillWaits(record);
  await _voiceRound((isOn) => {
    return _voiceCanHearAnswers() ? askAloud(text, status, isOn) : askForTap(text);
  });
}

export function voiceDiscardPending(): void {
  _voiceEndRound();
  _vlogEnd('discarded');
  _voiceResetUI();
  _voiceSetStatus('Discarded — nothing saved. Tap the mic to go again');
}

/** What a yes does. */
export function confirmVerb(): string {
  if (voice._voicePendingKind === 'jobdone') return 'mark it done';
  return voice._voicePendingKind === 'invjob' ? 'save the invoice' : 'save it';
}

/**
 * Words the record by its pending kind. For 'send', replace changes just the first “New”, so a
 * text starting “New quote” is read as “Sending quote”. For 'invjob' the job behind the invoice is
 * looked up to add what is unclear about it, and that part is skipped if the job isn't found.
 * Missing photos are mentioned only where the document is about to be sent.
 */
function readBackOf(record: Job | Doc): string {
  const { _voicePendingKind: kind, _voicePendingMeta: meta } = voice;
  if (!isDoc(record)) {
    const done = `Mark as done: ${_voiceJobDesc(record, true)}.`;
    return kind === 'jobdone' ? done : _voiceReadbackText(record);
  }
  const text = _voiceDocReadbackText(record);
  const photos = _voiceDocHasPhotos(record) ? '' : ' No photos attached.';
  if (kind === 'send') return text.replace('New', 'Sending') + photos;
  if (kind === 'invjob') {
    const job = find('jobs', record.jobId);
    return spaced(
      text.replace('New invoice', 'Invoice from that job'),
      job && spokenUnclear([job]),
      meta?.sendIt && `It sends straight after you confirm.${photos}`,
    );
  }
  const to = customerOf(record) || 'the client';
  return spaced(
    text,
    spokenOwners(record),
    meta?.sendIt && `It sends to ${to} after you confirm.${photos}`,
  );
}

/**
 * Nothing is listened for here; the buttons on the card take the answer. With an empty text the
 * status line changes but nothing is spoken.
 */
async function askForTap(text: string): Promise<void> {
  const what = _voiceIsSendAction() ? 'send it' : confirmVerb();
  const tap = _voiceCanSendUndecided()
    ? 'Tap below to send it or save it as a draft'
    : `Tap the button below to ${what}`;
  _voiceSetStatus(tap);
  if (text) await _voiceSpeak(`${text} ${tap}, or Discard.`);
}

async function askAloud(text: string, status: string, isOn: () => boolean): Promise<void> {
  const question = questionOf();
  _voiceSetStatus(status);
  await _voiceSpeak(text ? `${text} ${question.full}` : question.short);
  // The round may have been ended while the question was being spoken, for instance by
  // voiceDiscardPending, and then nobody needs the listening any more.
  if (!isOn()) return;

  const token = voice._voiceToken;
  // The time limit starts once the question has been spoken, so a long read-back doesn't eat into
  // the 25 seconds.
  if (token) token.expiresAt = Date.now() + TOKEN_LIMIT_MS;
  _voiceSetStatus(question.status);
  const { verdict, heard } = await listenFor<Answer>({ ...question, token: 'send' });
  if (!isOn()) return;

  // Only a 'send' can come too late. With a token that ran out a second ago, 'draft' and 'discard'
  // still count, while 'send' turns into 'late' and has to be said again.
  const isLate = token !== null && Date.now() > token.expiresAt;
  const isMiss = verdict === null || verdict === 'unclear';
  const answer = isMiss ? 'miss' : verdict === 'send' && isLate ? 'late' : verdict;
  // An answer without an entry in results is logged under its own name, such as 'draft' in the
  // token question.
  _vlogTok(heard, question.results[answer] ?? answer);
  if (answer === 'late' || answer === 'miss') {
    // An expired token is replaced before askAgain draws the card and the next question is built,
    // after a miss as well as after a late 'send'.
    if (isLate) _voiceMintToken();
    await askAgain(question, heard, verdict === null);
  } else await follow(answer);
}

async function follow(answer: Answer): Promise<void> {
  if (answer === 'discard') {
    // Read before the discard resets the voice UI. These two kinds concern something that exists
    // already, so “Discarded” would sound as if it were gone.
    const isStored = ['send', 'jobdone'].includes(voice._voicePendingKind);
    voiceDiscardPending();
    await _voiceSpeak(isStored ? 'Left it. Nothing changed.' : 'Discarded.');
    return;
  }
  if (answer === 'another') {
    await proposeNext();
    return;
  }
  // Where sending was left open, the answer itself decides: 'send' stores sendIt true, 'draft'
  // stores false. This has to be in the session before commitPending runs, as that takes no
  // arguments.
  const isChoice = answer === 'draft' || _voiceCanSendUndecided();
  if (isChoice) {
    voice._voicePendingMeta = { ...voice._voicePendingMeta, sendIt: answer === 'send' };
  }
  const committed = commitPending();
  if (!committed) return;
  const { sending } = committed;
  // The word for a choice follows what commitPending started, not what was said: with sending at
  // null it's “Saved as a draft.” even after a 'send'.
  const word = isChoice ? choiceWord(sending !== null) : closingWord();
  // Whoever hears "sent" looks no further.
  if (!sending || (await sending)) await _voiceSpeak(word);
}

function choiceWord(isSending: boolean): string {
  return isSending ? 'Saved and sending.' : 'Saved as a draft.';
}

/**
 * Called after commitPending, hence the look at _voicePendingKindLast instead of
 * _voicePendingKind.
 */
function closingWord(): string {
  switch (voice._voicePendingKindLast) {
    case 'send':
      return 'Sent.';
    case 'jobdone':
      return 'Done.';
    case 'invjob':
      return 'Invoiced.';
    case 'send-after-save':
      return 'Saved and sending.';
    default:
      return 'Saved.';
  }
}

/**
 * Counts the miss and decides whether to go on. With tries at 3, the first and second miss each
 * lead to another question; the third brings the count to 3, so the last words are spoken and the
 * buttons remain.
 */
async function askAgain(question: Question, heard: string, isTimeUp: boolean): Promise<void> {
  const record = voice._voicePendingJob;
  voice._voiceConfirmTries++;
  _voiceRenderConfirmCard();
  if (voice._voiceConfirmTries >= question.tries) {
    _voiceSetStatus(question.lastStatus);
    void _voiceSpeak(spaced(question.lastWords, record && stillWaits(record)));
    return;
  }
  // The old round ends before the next one opens. After silence the new one says what still waits
  // and puts the full question; after words that didn't fit it puts the short one, with up to 40
  // characters of them in the status.
  _voiceEndRound();
  const status = heard ? `Heard “${heard.slice(0, 40)}” — ${question.hint}` : READING;
  await _voiceConfirmRound(isTimeUp && 'waiting', status);
}

function stillWaits(record: Job | Doc): string {
  const customer = customerOf(record);
  return `The ${isDoc(record) ? record.type : 'job'}${customer && ` for ${customer}`} still waits.`;
}

/** A yes marks a job done, too. */
function endsJob(): boolean {
  return voice._voicePendingKind === 'jobdone' || !!voice._voicePendingMeta?.markDone;
}

function questionOf(): Question {
  if (_voiceIsSendAction()) return tokenQuestion();
  return _voiceCanSendUndecided() ? sendOrDraftQuestion() : saveQuestion();
}

function tokenQuestion(): Question {
  // Decides the ways out besides sending. Without a possible draft, 'no', 'later' and 'drop' all
  // come to 'discard'.
  const isNew = canKeepAsDraft();
  const verb = isNew ? 'save and send' : 'send it';
  return {
    full: `To ${verb}, say: ${tokenWords()}.`,
    short: `Say ${tokenWords()} to send it as it is.`,
    status: 'Listening for the two words…',
    window: 12_000,
    takes: isNew
      ? sendOr('draft', 'discard', endsJob())
      : { no: 'discard', later: 'discard', drop: 'discard' },
    results: { send: 'match', late: 'expired' },
    hint: 'not quite. Listening again…',
    tries: 3,
    lastStatus: 'No worries — use the Send button below',
    lastWords: 'No worries. There’s a send button on screen.',
  };
}

function sendOrDraftQuestion(): Question {
  return {
    full: `Say save to keep it as a draft, or say ${tokenWords()} to send it.`,
    short: `Say save for a draft, or ${tokenWords()} to send it as it is.`,
    status: 'Say the token to send, or “save” for a draft…',
    window: 12_000,
    takes: sendOr('draft', 'discard', endsJob()),
    results: {
      send: 'hybrid-send',
      draft: 'hybrid-draft',
      discard: 'hybrid-discard',
      late: 'hybrid-expired',
      miss: 'hybrid-miss',
    },
    hint: 'say save, or the token to send.',
    tries: 3,
    lastStatus: 'Tap Save as draft below — or tap the mic to try the token',
    lastWords: 'Tap save as a draft, or try the token again.',
  };
}

function saveQuestion(): Question {
  const verb = confirmVerb();
  // Adds both the spoken offer and the accepted answer, so “find another” is understood exactly
  // when it has been offered.
  const hasOther = canFindAnother();
  return {
    full: `Say yes to ${verb}, or no to discard.${hasOther ? ' Or say find another.' : ''}`,
    short: `Say yes to ${verb} as it is, or no.`,
    status: 'Say “yes” to save, or “no”…',
    window: 8000,
    takes: { ...saveOrDiscard(endsJob()), ...(hasOther && { another: 'another' }) },
    results: {
      save: 'save-yes',
      discard: 'save-no',
      another: 'slot-another',
      miss: 'save-unclear',
    },
    hint: 'say yes or no.',
    tries: 2,
    lastStatus: 'Tap the button below when you’re ready',
    lastWords: 'Tap the button when you’re ready.',
  };
}
