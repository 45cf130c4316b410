/*
 * E-mails the confirmed documents side by side and reports those that neither left nor wait in the
 * rail outbox. One wording from outcomeOf serves the status line, the card and the speech. The
 * take is noted before the first await, so a late result does not paint over a newer one.
 */
import { dashed, listed } from '#core/text';
import type { Doc } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { viewDoc } from '#features/documents/doc-viewer';
import { emailWithPDF } from '#features/documents/send-document';
import { brought, mayHaveArrived } from '#features/documents/sent-log';
import { railDocWaits } from '#features/rail/rail-outbox';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { sameTake } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { leaveVoice, outcomeCard } from './voice-outcome';

/**
 * Sends what was confirmed by voice, and answers whether all of it has surely left: only then may
 * somebody say so. The card, which says "sending", is told what has become of the others.
 */
export async function sendConfirmed(docs: readonly Doc[]): Promise<boolean> {
  const isOn = sameTake();
  const haveLeft = await Promise.all(docs.map(({ id }) => emailWithPDF(id, true)));
  // Promise.all keeps the order, so the result at a position belongs to the document at that
  // position. One deleted meanwhile is not listed, as there is nothing left to open.
  const left = docs.filter(({ id }, at) => !haveLeft[at] && !railDocWaits(id) && find('docs', id));
  if (!isOn()) return false;
  // Nothing to report is not yet all sent: a document waiting in the outbox shows no card but
  // still makes the answer false.
  if (!left.length) return haveLeft.every(Boolean);
  const outcome = outcomeOf(left, docs.length);
  _voiceSetStatus(outcome);
  _voiceShowResult(
    outcomeCard(
      outcome,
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
  void _voiceSpeak(`${outcome}.`);
  return false;
}

function outcomeOf(left: readonly Doc[], all: number): string {
  const unsure = left.filter(({ id }) => mayHaveArrived(brought(id))).length;
  const unsent = left.length - unsure;
  // A single document needs no numbers. With three, one of them unsent and one unsure, both "1 of
  // 3" parts are given.
  if (all === 1) return unsure ? 'It may not have arrived' : 'Not sent';
  return listed(
    unsent > 0 && `${unsent} of ${all} not sent`,
    unsure > 0 && `${unsure} of ${all} may not have arrived`,
  );
}
