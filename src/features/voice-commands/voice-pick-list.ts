import type { Doc, Job } from '#core/types';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _dbg, _vlogSeg, _vlogSet } from '#features/voice/voice-log';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import type { PickList } from '#features/voice/voice-pending';
import { _voiceEndRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { html } from '#ui/paint';
import { voiceDiscardPending } from './voice-confirmation';
import { missedName } from './voice-records';

/**
 * Goes on with the record that a request means. It has to be tapped when there are several, or when
 * it isn't the one that was named: a yes out of habit would change somebody else's.
 */
export function _voiceChoose<Found extends Job | Doc>(
  found: readonly Found[],
  fields: VoiceFields,
  label: (record: Found) => string,
  next: (record: Found) => void | Promise<void>,
): void | Promise<void> {
  const [only, another] = found;
  if (only && !another && !missedName(found, fields)) return next(only);
  return _voiceDisambiguate(found, fields, label, next);
}

/**
 * Shows the records that a request may mean, to be tapped: the pick goes on with `next`. It's never
 * made by voice, so the session is free again once the line has been said.
 */
export async function _voiceDisambiguate<Found extends Job | Doc>(
  records: readonly Found[],
  fields: VoiceFields,
  label: (record: Found) => string,
  next: (record: Found) => void | Promise<void>,
): Promise<void> {
  const found = [...records];
  await show({
    missed: missedName(found, fields),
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
        <h2>${titleOf(list)}</h2>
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
  const found = list.missed
    ? `I found nothing for ${list.missed}`
    : `${count === 2 ? 'Two' : count} match`;
  await _voiceSpeak(`${found} — tap the one you mean.`);
  // Whoever has picked, or taken over otherwise, has set the state that they need.
  if (voice._voiceCandidates === list && voice._voiceState === 'picking') {
    voice._voiceState = 'idle';
  }
}

function titleOf({ labels, missed }: PickList): string {
  const isOne = labels.length === 1;
  if (missed) return `Nothing found for ${missed} — is it ${isOne ? 'this one' : 'one of these'}?`;
  return isOne ? 'Which one?' : `Found ${labels.length} matching — tap the one you mean:`;
}

export function voicePickCandidate(position: number): void | Promise<void> {
  const list = voice._voiceCandidates;
  if (!list || position >= list.labels.length) return;
  _voiceEndRound();
  voice._voiceCandidates = null;
  if (voice._voiceState === 'picking') voice._voiceState = 'idle';
  return list.pick(position);
}
