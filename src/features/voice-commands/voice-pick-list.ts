import type { Doc, Job } from '#core/types';
import { _dbg, _vlogSeg, _vlogSet } from '#features/voice/voice-log';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import type { PickList } from '#features/voice/voice-pending';
import { _voiceEndRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { html } from '#ui/paint';
import { voiceDiscardPending } from './voice-confirmation';

/**
 * Shows the records that a request may mean, to be tapped: the pick goes on with `next`. It's never
 * made by voice, so the session is free again once the line has been said.
 */
export async function _voiceDisambiguate<Found extends Job | Doc>(
  records: readonly Found[],
  label: (record: Found) => string,
  next: (record: Found) => void | Promise<void>,
): Promise<void> {
  const found = [...records];
  await show({
    labels: found.map((record) => label(record)),
    pick: (position) => next(found[position]!),
  });
}

/** For a tap on the mic while the line is being said. */
export async function repeatPickList(): Promise<void> {
  if (voice._voiceCandidates) await show({ ...voice._voiceCandidates });
}

async function show(list: PickList): Promise<void> {
  const count = list.labels.length;
  voice._voiceCandidates = list;
  voice._voiceState = 'picking';
  _voiceShowResult(
    html`<div class="section-head">
        <h2>${count > 1 ? `Found ${count} matching — tap the one you mean:` : 'Which one?'}</h2>
      </div>
      <div class="cards">
        ${list.labels.map(
          (label, position) =>
            html`<button
              type="button"
              class="card voice-card"
              @click=${() => voicePickCandidate(position)}
            >
              <span class="card-title">${position + 1}. ${label}</span>
            </button>`,
        )}
      </div>
      <div class="voice-buttons">
        <button type="button" class="btn" @click=${voiceDiscardPending}>Cancel</button>
      </div>`,
  );
  const trace = `tap-only pick: ${count} candidates shown, no mic`;
  _dbg('VDIS', trace);
  _vlogSeg(trace, 'pick');
  _vlogSet('out', `pick-shown:${count}`);
  _voiceSetStatus('Tap the one you mean');
  await _voiceSpeak(`${count === 2 ? 'Two' : count} match — tap the one you mean.`);
  // Whoever has picked, or taken over otherwise, has set the state that they need.
  if (voice._voiceCandidates === list && voice._voiceState === 'picking') {
    voice._voiceState = 'idle';
  }
}

export function voicePickCandidate(position: number): void | Promise<void> {
  const list = voice._voiceCandidates;
  if (!list || position >= list.labels.length) return;
  _voiceEndRound();
  voice._voiceCandidates = null;
  if (voice._voiceState === 'picking') voice._voiceState = 'idle';
  return list.pick(position);
}
