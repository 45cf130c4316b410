import { dashed } from '#core/text';
import type { Doc } from '#core/types';
import { customerOf } from '#data/names';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { viewDoc } from '#features/documents/doc-viewer';
import { emailWithPDF } from '#features/documents/send-document';
import { railDocWaits } from '#features/rail/rail-outbox';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { sameTake } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { leaveVoice, outcomeCard } from './voice-outcome';

/**
 * Sends what was confirmed by voice, and answers whether all of it has surely left: only then may
 * somebody say so. The card, which says "sending", is told when something stays.
 */
export async function sendConfirmed(docs: readonly Doc[]): Promise<boolean> {
  const isOn = sameTake();
  const haveLeft = await Promise.all(docs.map(({ id }) => emailWithPDF(id, true)));
  const left = docs.filter(({ id }, at) => !haveLeft[at] && !railDocWaits(id) && find('docs', id));
  if (!isOn()) return false;
  if (!left.length) return haveLeft.every(Boolean) && !docs.some(mayBeLost);
  _voiceSetStatus('Not sent');
  _voiceShowResult(
    outcomeCard(
      'Not sent',
      [
        ...left.map((doc) => dashed(doc.number, customerOf(doc))),
        'Saved — open it to send it again',
      ],
      left.map(({ id, number }) => ({
        label: `Open ${number}`,
        press: () => leaveVoice(() => viewDoc(id)),
      })),
    ),
  );
  void _voiceSpeak(docs.length === 1 ? 'Not sent.' : `${left.length} of ${docs.length} not sent.`);
  return false;
}

/** Nobody answered in time. */
function mayBeLost({ id }: Doc): boolean {
  return lists.sentLog.some(({ docId, status }) => docId === id && status === 'unsure');
}
