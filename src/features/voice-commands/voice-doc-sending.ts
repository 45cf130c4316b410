import { dashed } from '#core/text';
import type { Doc } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { viewDoc } from '#features/documents/doc-viewer';
import { emailWithPDF } from '#features/documents/send-document';
import { railDocWaits } from '#features/rail/rail-outbox';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { sameTake } from '#features/voice/voice-session';
import { leaveVoice, outcomeCard } from './voice-outcome';

/** Sends what was confirmed by voice. The card, which says "sending", is told when something stays. */
export async function sendConfirmed(docs: readonly Doc[]): Promise<void> {
  const isOn = sameTake();
  const haveLeft = await Promise.all(docs.map(({ id }) => emailWithPDF(id, true)));
  const left = docs.filter(({ id }, at) => !haveLeft[at] && !railDocWaits(id) && find('docs', id));
  if (!left.length || !isOn()) return;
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
}
