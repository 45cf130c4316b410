/*
 * Takes a dictated e-mail to one of four endings: without a body it gives up, without a usable
 * recipient it opens the composer, several matches become a list to tap, and a single match is
 * sent. A fuzzy match is confirmed before it goes. While the list is up the e-mail waits in
 * `voice._voiceEmailPending`, which a tap reads and then clears.
 */
import type { Customer } from '#core/types';
import { find } from '#data/records';
import { _cmpAutoSubject, type Message } from '#features/inbox/message-delivery';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _vlogEnd } from '#features/voice/voice-log';
import {
  _voiceSetStatus,
  _voiceShowResult,
  _voiceShowTranscript,
} from '#features/voice/voice-panel';
import type { DictatedEmail } from '#features/voice/voice-pending';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { isMailAddress } from '#services/mail';
import { toast } from '#ui/message-bar';
import { html } from '#ui/paint';
import { _voiceConfirmFuzzyRecipient } from './voice-email-check';
import { _voiceEmailRecipients } from './voice-email-recipient';
import { announceAndSend, writeByHand } from './voice-email-sending';
import { giveUp } from './voice-outcome';
import type { DayStop } from './voice-stops';

/**
 * Of six matches the first four get a button; the others aren't shown.
 */
const MOST_CLIENTS = 4;
/** The composer has opened by then. */
const TOAST_DELAY_MS = 600;

/** Sends a dictated message to a client. Only whom it's for is ever confirmed, not its words. */
export async function _voiceSendEmail(fields: VoiceFields, transcript: string): Promise<void> {
  const { body } = fields;
  if (!body) {
    return giveUp(
      {
        outcome: 'email-nobody',
        status: 'Nothing to say',
        spoken: 'What would you like the email to say?',
      },
      transcript,
      'I did not catch the message. Your words are saved below.',
    );
  }
  // An empty subject counts as none, so `||` falls back to one made from the body.
  const email = { subject: fields.subject || _cmpAutoSubject(body), body };
  const found = _voiceEmailRecipients(fields, transcript);
  // Set once for all the branches below; a step that asks something has to set its own state after
  // this.
  voice._voiceState = 'idle';
  _voiceShowTranscript(transcript);
  if ('err' in found) {
    _vlogEnd('email-norecipient');
    _voiceSetStatus('No recipient');
    // Not awaited, so the composer opens while the sentence is still being spoken.
    void _voiceSpeak(`${found.err} Opening the email so you can pick one.`);
    writeByHand({ to: '', subject: '', body, ...recordOf(found.stop) });
    const name = found.cust?.name;
    if (name) setTimeout(() => toast(`Add an email address for ${name}`), TOAST_DELAY_MS);
  } else if ('many' in found) {
    _vlogEnd('email-ambiguous');
    _voiceSetStatus('Which client?');
    void _voiceSpeak('I found more than one match. Pick the client.');
    _voiceEmailPick(found.many, email);
  } else {
    const { to, who, fuzzy, stop } = found;
    const addressed = { ...email, to, who, ...recordOf(stop) };
    await (fuzzy ? _voiceConfirmFuzzyRecipient(addressed) : announceAndSend(addressed));
  }
}

/** In whose diary the e-mail shows. */
function recordOf(stop: DayStop | undefined): Pick<Message, 'jobId' | 'docId'> {
  if (!stop) return {};
  // Only `visit` marks a document. A stop without a kind is a job.
  return stop._voiceScheduleKind === 'visit' ? { docId: stop.id } : { jobId: stop.id };
}

/**
 * The buttons carry only a client's id, so the e-mail has to be in the session before they can be
 * tapped.
 */
function _voiceEmailPick(clients: readonly Customer[], email: DictatedEmail): void {
  voice._voiceEmailPending = email;
  _voiceShowResult(
    html`<div class="section-head"><h2>Which client?</h2></div>
      <div class="cards">
        ${clients.slice(0, MOST_CLIENTS).map(
          ({ id, name, email: address }) =>
            html`<button type="button" class="card voice-card" @click=${() => voiceEmailPicked(id)}>
              <span class="card-title">${name}</span>
              <span class="card-line">${address}</span>
            </button>`,
        )}
      </div>`,
  );
}

/**
 * Looks the client up afresh, so an address changed since the list was painted counts as it is
 * now. A client that is gone has neither name nor address and fails the same check. After a failed
 * check the e-mail stays pending and another card can still be tapped.
 */
function voiceEmailPicked(clientId: string): void {
  const email = voice._voiceEmailPending;
  if (!email) return;
  const { name, email: address = '' } = find('custs', clientId) ?? {};
  if (!name || !isMailAddress(address)) {
    toast('That client has no email saved');
    return;
  }
  // Cleared before sending starts: a second tap finds nothing pending and sends nothing.
  voice._voiceEmailPending = null;
  void announceAndSend({ ...email, to: address.trim(), who: name });
}
