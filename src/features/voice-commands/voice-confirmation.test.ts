/*
 * Runs the spoken confirmation against a scripted listener and checks what is committed, what is
 * said and which state the session is left in. Panel, recogniser, speech, listening and commit are
 * mocked, while the confirmation, the buttons and the shared session are real. Answers are taken
 * one by one from a list that each test fills, and each mocked commit notes the send decision it
 * found. The clock is fake, so a round moves on only when a test advances the timers.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold } from '#data/lists';
import { _voiceListenMatch } from '#features/voice/voice-listening';
import { _voiceShowResult } from '#features/voice/voice-panel';
import type { PendingKind, SendDecision } from '#features/voice/voice-pending';
import { _voiceCanHearAnswers } from '#features/voice/voice-recogniser';
import { dropPending, nextTake, voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _voiceCommitJob } from './voice-commit';
import { voiceConfirmSave, voiceReadAgain, voiceSlotAnother } from './voice-confirm-buttons';
import { _voiceConfirmRound, _voiceConfirmStart, voiceDiscardPending } from './voice-confirmation';

// Vitest lifts these mocks above the imports, so the modules under test receive them.
// _voiceResetUI keeps its effect on the session here, because the tests read the state and the
// pending record after a discard.
vi.mock('#features/voice/voice-panel', () => ({
  _voiceSetStatus: vi.fn(),
  _voiceShowResult: vi.fn(),
  _voiceMicVisual: vi.fn(),
  enableMic: vi.fn(),
  isPanelCovered: () => false,
  _voiceResetUI: () => {
    nextTake();
    dropPending();
    voice._voiceState = 'idle';
  },
}));
vi.mock('#features/voice/voice-recogniser', () => ({ _voiceCanHearAnswers: vi.fn() }));
vi.mock('#features/voice/voice-speech', () => ({ _voiceSpeak: vi.fn(), _voiceTtsStop: vi.fn() }));
vi.mock('#features/voice/voice-listening', () => ({
  _voiceListenMatch: vi.fn(),
  stopListening: vi.fn(),
}));
vi.mock('./voice-commit', () => ({ _voiceCommitJob: vi.fn() }));

/**
 * The date is the day after the fake clock's, which is why slots are read out as "tomorrow".
 */
const JOB: Job = { id: 'j', type: 'Gutter clean', date: '2026-12-24', time: '10:00' };
/**
 * Without items or photos, it is read back with "Total 0 dollars" and "No photos attached".
 */
const QUOTE: Doc = { id: 'd', number: 'QT-007', type: 'quote', customerName: 'Mary' };

/** What is said into the next listenings, one after the other; the two words as "TOKEN". */
let answers: string[];
let spoken: string[];
/** What each commit was asked to do with the document. */
let commits: (boolean | undefined)[];
let hasLeft: boolean;

beforeEach(() => {
  // Forgets the calls but keeps the implementations, so those that tests replace are set again
  // below.
  vi.clearAllMocks();
  vi.useFakeTimers({ now: new Date('2026-12-23T10:15:00+10:00') });
  nextTake();
  dropPending();
  Object.assign(voice, { _voiceState: 'idle', _voiceConfirmBusy: false });
  answers = [];
  spoken = [];
  commits = [];
  hasLeft = true;
  vi.mocked(_voiceCanHearAnswers).mockReturnValue(true);
  vi.mocked(_voiceSpeak).mockImplementation(async (text) => void spoken.push(text ?? ''));
  // Plays the listener: it takes the next answer and puts the two words valid at that moment in
  // place of TOKEN. An empty answer, or none left, counts as silence and gives a null verdict
  // without asking the judge.
  vi.mocked(_voiceListenMatch).mockImplementation(async (_, judge) => {
    const { a, b } = voice._voiceToken ?? { a: '', b: '' };
    const heard = (answers.shift() ?? '').replace('TOKEN', `${a} ${b}`);
    return { verdict: (heard && judge(heard, heard)) || null, heard };
  });
  vi.mocked(_voiceCommitJob).mockImplementation(() => {
    // Kind and decision are read as the real commit would find them. A new document that is sent
    // leaves 'send-after-save' as its last kind, which leads to "Saved and sending." instead of
    // "Sent."
    const { _voicePendingKind: kind, _voicePendingMeta: meta } = voice;
    commits.push(meta?.sendIt);
    voice._voicePendingJob = null;
    const isSending = kind === 'send' || !!meta?.sendIt;
    voice._voicePendingKindLast = kind === 'doc' && isSending ? 'send-after-save' : kind;
    return { sending: isSending ? Promise.resolve(hasLeft) : null };
  });
});

async function confirm(
  kind: PendingKind,
  meta: SendDecision | null,
  ...said: string[]
): Promise<void> {
  answers = said;
  voice._voicePendingKind = kind;
  voice._voicePendingJob = kind === 'job' || kind === 'jobdone' ? JOB : QUOTE;
  voice._voicePendingMeta = meta;
  _voiceConfirmStart();
  // Advancing by 0 lets the round that was just started run through its promises, as
  // _voiceConfirmStart isn't awaited.
  await vi.advanceTimersByTimeAsync(0);
}

// An answer that decides nothing leads to another listening: "um" is passed over and the "yes"
// after it saves the job. With sendIt set, "yes" and "send it" don't decide either; TOKEN sends,
// and "save it" keeps a draft.
test.each<[PendingKind, SendDecision | null, string[], string]>([
  ['job', null, ['yeah mate'], 'Saved.'],
  ['job', null, ['um', 'yes'], 'Saved.'],
  ['jobdone', null, ['yep'], 'Done.'],
  ['doc', {}, ['yes'], 'Saved.'],
  ['doc', { canSend: true }, ['save'], 'Saved as a draft.'],
  ['doc', { canSend: true }, ['TOKEN'], 'Saved and sending.'],
  ['doc', { sendIt: true }, ['yes', 'send it', 'TOKEN'], 'Saved and sending.'],
  ['doc', { sendIt: true }, ['save and send', 'save it'], 'Saved as a draft.'],
  ['invjob', { sendIt: true }, ['TOKEN'], 'Invoiced.'],
  ['invjob', { canSend: true }, ['keep it'], 'Saved as a draft.'],
  ['send', null, ['yes', 'TOKEN'], 'Sent.'],
])('%s %j, answered with %j: “%s”', async (kind, meta, said, word) => {
  await confirm(kind, meta, ...said);
  expect(commits).toHaveLength(1);
  expect(spoken.at(-1)).toBe(word);
  expect(voice).toMatchObject({
    _voiceState: 'idle',
    _voiceToken: null,
    _voiceConfirmBusy: false,
  });
});

test.each<[PendingKind, SendDecision | null, string[], isLeftOpen: boolean]>([
  ['job', null, ['no'], false],
  ['job', null, ['yes, no, wrong one'], false],
  ['doc', { canSend: true }, ['cancel that'], false],
  // Only the two words send, and nothing is saved by silence.
  ['send', null, ['yes', 'send it', 'go on'], true],
  ['send', null, ['save it', 'keep it', ''], true],
  ['doc', { sendIt: true }, ['yes', 'send it', 'save and send'], true],
  ['doc', { canSend: true }, ['', '', ''], true],
  ['job', null, ['', 'what?'], true],
])('%s %j, answered with %j, saves nothing', async (kind, meta, said, isLeftOpen) => {
  // The two extra answers show up a round that listens too long: a job would be saved by "yes" at
  // a third listening, a document sent by TOKEN at a fifth.
  await confirm(kind, meta, ...said, 'yes', 'TOKEN');
  expect(commits).toEqual([]);
  expect(voice._voiceConfirmBusy).toBe(false);
  // Unanswered, the record stays pending and the state stays 'confirming', so the buttons still
  // work; a no ends both.
  expect(voice._voiceState).toBe(isLeftOpen ? 'confirming' : 'idle');
  expect(voice._voicePendingJob !== null).toBe(isLeftOpen);
});

test('nothing is said to be sent that hasn’t left', async () => {
  hasLeft = false;
  await confirm('send', null, 'TOKEN');
  await confirm('doc', { canSend: true }, 'TOKEN');
  expect(commits).toHaveLength(2);
  // Both commits ran, yet neither "sent" nor "and sending" may be spoken when the promise gives
  // false.
  expect(spoken.join(' ')).not.toMatch(/\bsent\b|and sending/i);
});

test('two words that come too late don’t count, and new ones are asked for', async () => {
  const words: string[] = [];
  vi.mocked(_voiceListenMatch).mockImplementation(async (_, judge) => {
    const heard = `${voice._voiceToken?.a} ${voice._voiceToken?.b}`;
    words.push(heard);
    // The recogniser took long to come up.
    if (words.length === 1) vi.setSystemTime(Date.now() + 26_000);
    return { verdict: judge(heard, heard) || null, heard };
  });
  // Fixed draws make the second pair of words differ from the first; real chance could pick the
  // same pair again and fail the test.
  vi.spyOn(Math, 'random')
    .mockReturnValueOnce(0)
    .mockReturnValueOnce(0)
    .mockReturnValueOnce(0.5)
    .mockReturnValueOnce(0.5);
  await confirm('send', null);
  expect(words[1]).not.toBe(words[0]);
  expect(commits).toHaveLength(1);
  // The first entry is the read-back. After it comes one request with the new words, then the
  // result, so the late pair brought no commit.
  expect(spoken.slice(1)).toEqual([`Say ${words[1]} to send it as it is.`, 'Sent.']);
});

test('a tap while it listens decides once, whatever is still heard', async () => {
  // Filled in once listening starts, which lets the test choose when the answer arrives: here
  // after the tap.
  let hear = () => {};
  vi.mocked(_voiceListenMatch).mockImplementation(
    (_, judge) =>
      new Promise((resolve) => {
        hear = () => resolve({ verdict: judge('yes', 'yes') || null, heard: 'yes' });
      }),
  );
  for (const tap of [voiceConfirmSave, voiceDiscardPending]) {
    commits = [];
    await confirm('job', null);
    tap();
    hear();
    await vi.advanceTimersByTimeAsync(0);
    // The late "yes" adds nothing: saving stays at one commit, discarding at none.
    expect(commits).toHaveLength(tap === voiceConfirmSave ? 1 : 0);
    expect(voice._voiceState).toBe('idle');
  }
});

test('it’s read again while it listens, and only the answer to that counts', async () => {
  // One entry for each listening, so the answer to the first reading can still arrive after the
  // second has begun.
  const listening: ((heard: string) => void)[] = [];
  vi.mocked(_voiceListenMatch).mockImplementation(
    (_, judge) =>
      new Promise((resolve) => {
        listening.push((heard) => resolve({ verdict: judge(heard, heard) || null, heard }));
      }),
  );
  await confirm('job', null);
  void voiceReadAgain();
  await vi.advanceTimersByTimeAsync(0);
  expect(spoken).toEqual([spoken[0], spoken[0]]);
  // Belongs to the reading that was cut short, so it must not save; the same word given to the
  // second listening does.
  listening[0]!('yes');
  await vi.advanceTimersByTimeAsync(0);
  expect(commits).toEqual([]);
  listening[1]!('yes');
  await vi.advanceTimersByTimeAsync(0);
  expect(commits).toHaveLength(1);
});

test.each<[PendingKind, Job | Doc, object]>([
  ['job', JOB, { date: '2026-12-24', time: '07:00' }],
  [
    'doc',
    { ...QUOTE, visitDate: '2026-12-24', visitTime: '10:00' },
    { visitDate: '2026-12-24', visitTime: '07:00' },
  ],
])('a %s isn’t saved onto an hour that was taken meanwhile', async (kind, record, other) => {
  // The hour is free when the question is asked, and no answer is scripted, so the record waits
  // for a tap.
  hold('jobs', []);
  voice._voicePendingKind = kind;
  voice._voicePendingJob = record;
  _voiceConfirmStart();
  await vi.advanceTimersByTimeAsync(0);
  // Another job now holds 10:00 on that day. The tap therefore commits nothing and proposes 07:00,
  // in the visit fields if the record is a quote, and only a further tap saves it.
  hold('jobs', [{ ...JOB, id: 'new', customerName: 'Steven' }]);
  // A double tap is one.
  voiceConfirmSave();
  voiceConfirmSave();
  await vi.advanceTimersByTimeAsync(0);
  expect(commits).toEqual([]);
  expect(spoken.join(' ')).toContain('10 a m is already taken by Steven, so I found the next');
  expect(voice._voicePendingJob).toMatchObject(other);
  voiceConfirmSave();
  expect(commits).toHaveLength(1);
});

test('a job that found no opening anywhere is saved where it was agreed', async () => {
  // The hour is taken here too, but the offer's list is empty. Asking for another hour again would
  // lead nowhere, so the first "yes" commits.
  hold('jobs', [{ ...JOB, id: 'other' }]);
  voice._voiceSlotCtx = {
    kind: 'job',
    list: [],
    idx: 0,
    clashName: '',
    wantedTime: '',
    widened: true,
    wantedDayName: '',
  };
  await confirm('job', null, 'yes');
  expect(commits).toHaveLength(1);
});

test('the answer to a closed screen is nobody’s', async () => {
  // The screen closes during the read-back, so the scripted "yes" must not even be listened for.
  vi.mocked(_voiceSpeak).mockImplementationOnce(async () => {
    nextTake();
    dropPending();
  });
  await confirm('job', null, 'yes');
  expect(_voiceListenMatch).not.toHaveBeenCalled();
  expect(commits).toEqual([]);
});

test('where nothing can be heard, it reads back and waits for a tap', async () => {
  vi.mocked(_voiceCanHearAnswers).mockReturnValue(false);
  await confirm('send', null);
  // A round that isn't a repeat adds no speech, so the read-back is still the only entry; reading
  // it again makes two.
  await _voiceConfirmRound(false);
  expect(spoken).toEqual([
    'Sending quote for Mary. QT 007. Total 0 dollars. No photos attached. Tap the button below to send it, or Discard.',
  ]);
  await voiceReadAgain();
  expect(spoken).toHaveLength(2);
  expect(_voiceListenMatch).not.toHaveBeenCalled();
  expect(voice._voiceState).toBe('confirming');
});

test.each<[PendingKind, SendDecision | null, string]>([
  ['doc', {}, 'Tap the button below to save it, or Discard.'],
  ['doc', { canSend: true }, 'Tap below to send it or save it as a draft, or Discard.'],
  ['invjob', { sendIt: true }, 'Tap the button below to send it, or Discard.'],
])('what is said of the buttons is what they do: %s %j', async (kind, meta, words) => {
  // With nothing to hear, the spoken text names the buttons, and a draft is mentioned only where
  // the card offers one.
  vi.mocked(_voiceCanHearAnswers).mockReturnValue(false);
  await confirm(kind, meta);
  expect(spoken.at(-1)).toContain(words);
});

test('another slot is found by voice and by tap, before any yes counts', async () => {
  const slots = ['08:00', '11:00', '14:00'].map((time) => ({ date: '2026-12-24', time }));
  const offer = {
    kind: 'job',
    list: slots as never,
    idx: 0,
    clashName: 'Steven',
    wantedTime: '08:00',
    widened: false,
    wantedDayName: '',
  } as const;
  voice._voiceSlotCtx = offer;
  vi.mocked(_voiceCommitJob).mockImplementationOnce(() => {
    expect(voice._voicePendingJob).toMatchObject({ id: 'j', time: '08:00' });
    return { sending: null };
  });
  // Traced from 08:00: "yes, a different one" asks for another slot despite its yes and gives
  // 11:00, "another" gives 14:00, "hm" only repeats the question, and "find another" wraps round
  // to 08:00, which the last "yes" saves.
  await confirm('job', null, 'yes, a different one', 'another', 'hm', 'find another', 'yes');
  expect(spoken).toEqual([
    expect.stringMatching(
      /^New job.*Say yes to save it, or no to discard\. Or say find another\.$/,
    ),
    expect.stringMatching(/^How about tomorrow at 11 a m\. Say yes/),
    expect.stringMatching(/^How about tomorrow at 2 p m\. Say yes/),
    expect.stringMatching(/^The job still waits\. Say yes to save it, or no to discard\./),
    expect.stringMatching(/^How about tomorrow at 8 a m\. That’s back to the first one\. Say yes/),
    'Saved.',
  ]);

  voice._voiceSlotCtx = offer;
  // Two silences end the listening. The tap then opens a new round with the tries set back to 0,
  // so the "yes" is heard.
  await confirm('job', null, '', '');
  answers = ['yes'];
  void voiceSlotAnother();
  await vi.advanceTimersByTimeAsync(0);
  expect(spoken.at(-1)).toBe('Saved.');
  expect(_voiceShowResult).toHaveBeenCalled();
});
