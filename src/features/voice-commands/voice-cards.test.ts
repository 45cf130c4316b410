/*
 * Tests the pick list and the save and send buttons against the real voice session, with the
 * panel, the speech and the commit replaced by mocks. The tests share one session object, so what
 * is pending is dropped before each of them. They then set the pending fields or open a list, act
 * as a tap would, and check the session's state and which mocks were called.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { dropPending, voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _voiceCommitJob } from './voice-commit';
import {
  _voiceCanSendUndecided,
  _voiceIsSendAction,
  voiceConfirmSave,
  voiceSaveDraft,
} from './voice-confirm-buttons';
import { _voiceDisambiguate, repeatPickList, voicePickCandidate } from './voice-pick-list';

vi.mock('#features/voice/voice-panel', () => ({
  _voiceSetStatus: vi.fn(),
  _voiceShowResult: vi.fn(),
}));
vi.mock('#features/voice/voice-speech', () => ({ _voiceSpeak: vi.fn(), _voiceTtsStop: vi.fn() }));
vi.mock('./voice-commit', () => ({ _voiceCommitJob: vi.fn() }));

const JOBS: readonly Job[] = [{ id: 'a' }, { id: 'b' }];

beforeEach(() => {
  vi.clearAllMocks();
  dropPending();
  voice._voiceState = 'idle';
});

test('a pick goes on with its record, once', async () => {
  const next = vi.fn();
  await _voiceDisambiguate(JOBS, {}, ({ id }) => id, next);
  expect(_voiceSpeak).toHaveBeenCalledWith('Two match — tap the one you mean.');
  expect(voice._voiceState).toBe('idle');
  // Index 2 lies past the two jobs and must not use up the list. Index 1 picks job b, and the tap
  // on 0 then finds the list spent.
  await voicePickCandidate(2);
  await voicePickCandidate(1);
  await voicePickCandidate(0);
  expect(next.mock.calls).toEqual([[JOBS[1]]]);
});

test('a cancelled list picks nothing', async () => {
  const next = vi.fn();
  await _voiceDisambiguate(JOBS, {}, ({ id }) => id, next);
  dropPending();
  await voicePickCandidate(0);
  await repeatPickList();
  expect(next).not.toHaveBeenCalled();
  expect(_voiceSpeak).toHaveBeenCalledOnce();
});

test('a pick while the line is being said keeps the state that its dialogue sets', async () => {
  // The pick happens inside the speech call, so the callback sets 'confirming' before
  // _voiceDisambiguate resumes. Going back to idle after speaking must not overwrite that.
  vi.mocked(_voiceSpeak).mockImplementationOnce(async () => {
    expect(voice._voiceState).toBe('picking');
    await voicePickCandidate(0);
  });
  await _voiceDisambiguate(
    JOBS,
    {},
    ({ id }) => id,
    () => void (voice._voiceState = 'confirming'),
  );
  expect(voice._voiceState).toBe('confirming');
});

// A document needs sendIt to count as sending; canSend without it leaves the choice open. A plain
// job does neither, even with both flags set.
test.each([
  ['send', null, true, false],
  ['doc', { sendIt: true, canSend: true }, true, false],
  ['invjob', { canSend: true }, false, true],
  ['doc', {}, false, false],
  ['job', { sendIt: true, canSend: true }, false, false],
] as const)('confirming %s with %j sends: %s, may send: %s', (kind, meta, sends, maySend) => {
  voice._voicePendingKind = kind;
  voice._voicePendingMeta = meta && { ...meta };
  expect([_voiceIsSendAction(), _voiceCanSendUndecided()]).toEqual([sends, maySend]);
});

test('a draft is never sent, and nothing is committed without a record', () => {
  voiceConfirmSave();
  voiceSaveDraft();
  expect(_voiceCommitJob).not.toHaveBeenCalled();

  const quote: Doc = { id: 'd', number: 'QT-1', type: 'quote' };
  voice._voicePendingKind = 'doc';
  voice._voicePendingJob = quote;
  voice._voicePendingMeta = { sendIt: true };
  voice._voiceToken = { a: 'COPPER', b: 'TIMBER', expiresAt: 0 };
  // These checks run inside the commit, because by then the send decision and the token must
  // already be gone.
  vi.mocked(_voiceCommitJob).mockImplementationOnce(() => {
    expect(_voiceIsSendAction()).toBe(false);
    expect(voice._voiceToken).toBeNull();
    return { sending: null };
  });
  voiceSaveDraft();
  expect(_voiceCommitJob).toHaveBeenCalledOnce();
});
