/*
 * Prepares an on-my-way text for a stop on the schedule and leaves the sending to the user. The
 * request goes to handOff with two ways on: straight to the message, or through a question when
 * the match was a guess, and a yes there leads to the same start. That start looks up the record
 * behind the stop, then either opens it so a number can be added or shows the message card before
 * moving on.
 */
import { guarded } from '#core/guard';
import { streetOf } from '#core/text';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { _omwBody, omwRecipient, type Recipient } from '#features/schedule/on-my-way';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _dbg, _vlogEnd } from '#features/voice/voice-log';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { html } from '#ui/paint';
import { proposeChange } from './voice-action-gate';
import { handOff, noteHandOff, sayAndOpen, stopDesc, voiceHandOffAgain } from './voice-hand-off';
import { outcomeCard } from './voice-outcome';
import type { DayStop } from './voice-stops';

export function _voiceOmwJob(fields: VoiceFields, transcript: string): void | Promise<void> {
  const message = {
    kind: 'omw',
    status: 'No job to message',
    start: _voiceStartOmw,
    startGuessed: confirmWhom,
  } as const;
  return handOff(message, fields, transcript);
}

/** A text to the wrong customer can't be taken back. */
function confirmWhom(stop: DayStop, transcript: string): Promise<void> {
  // An empty name falls back too, so the button and questions still read as sentences.
  const customer = customerOf(stop) || 'this stop';
  return proposeChange({
    title: 'Is this the right client?',
    lines: [stopDesc(stop)],
    button: `Message ${customer}`,
    status: `Is ${customer} the right client?`,
    again: `Say yes to message ${customer}, or no.`,
    waiting: 'The message',
    question: `I matched that name to ${customer}. Say yes if that is the right client.`,
    // The promise is dropped on purpose of the type: the write is over once the message has been
    // started, not when the last line has been said.
    write: () => void _voiceStartOmw(stop, transcript),
  });
}

async function _voiceStartOmw(stop: DayStop, transcript: string): Promise<void> {
  noteHandOff('omw', stop, transcript);
  const isVisit = stop._voiceScheduleKind === 'visit';
  const customer = customerOf(stop) || (isVisit ? 'the site visit' : 'the job');
  // A visit stop carries the id of a document and any other stop that of a job, so the list has to
  // be chosen before the id means anything.
  const record = find(isVisit ? 'docs' : 'jobs', stop.id);
  const recipient = record && guarded('recipient', () => omwRecipient(record));
  // A record that is gone and one without a recipient both end here.
  if (!recipient) {
    _vlogEnd('omw-nonumber');
    _voiceSetStatus('No contact number on that stop');
    await sayAndOpen(`There is no contact number on ${customer}. Opening it so you can add one.`);
    return;
  }
  _dbg('VOICE', `omw:${stop.id}`);
  _vlogEnd('omw-opened');
  _voiceSetStatus('Opening the message…');
  // Drawn before the wait below, so the number and words can be read while the line is being said.
  _voiceOmwResultCard(stop, recipient);
  await sayAndOpen(
    `Opening an on my way message to ${recipient.name || customer}. Hit send when you are ready.`,
  );
}

/**
 * The recipient's own name goes before the customer's, since the text goes to that number.
 * "contact" stands in when both are empty.
 */
function _voiceOmwResultCard(stop: DayStop, recipient: Recipient): void {
  const whom = recipient.name || customerOf(stop) || 'contact';
  _voiceShowResult(
    outcomeCard(
      'On my way message',
      [
        html`To <b>${whom}</b> · ${recipient.num}`,
        html`<span class="voice-words">${_omwBody(recipient, streetOf(stop.address))}</span>`,
        html`<span class="soft">
          Your messages app opens with this ready — you still tap send.
        </span>`,
      ],
      [{ label: 'Open message', press: voiceHandOffAgain, look: 'gold' }],
    ),
  );
}
