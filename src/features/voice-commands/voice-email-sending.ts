/*
 * Delivers a dictated e-mail and keeps the status line and the card in step with what becomes of
 * it. announceAndSend speaks first and then hands over to sendNow, which can also be called
 * directly. Each notes the take before it awaits anything and checks it afterwards. An e-mail that
 * was stopped or failed can be opened in the composer with its words intact.
 */
import { mayHaveArrived } from '#features/documents/sent-log';
import { openCompose } from '#features/inbox/composer';
import { _cmpDeliver, type Message } from '#features/inbox/message-delivery';
import { _vlogEnd, _vlogSet } from '#features/voice/voice-log';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import type { AddressedEmail } from '#features/voice/voice-pending';
import { sameTake } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { toastAction } from '#ui/message-bar';
import { control, html, type Paintable } from '#ui/paint';
import { _voiceHandOffReset, type CardButton, leaveVoice, outcomeCard } from './voice-outcome';

/** Says whom it goes to, with the words on screen: until that has been said it can be stopped. */
export async function announceAndSend(email: AddressedEmail): Promise<void> {
  const isOn = sameTake();
  _vlogSet('out', `email:${email.to}`);
  _voiceEmailCard(`Sending to ${email.who}…`, email);
  await _voiceHandOffReset(`Emailing ${email.who}. It is on screen if you want to check it.`);
  // Asked after the speech, so leaving at any time during the sentence stops the e-mail. The
  // message bar then offers the way back to it.
  if (isOn()) await sendNow(email);
  else toastAction(`The email to ${email.who} was not sent.`, 'Open it', () => openByHand(email));
}

/** The card says what has become of it, and keeps the words of what didn't go out. */
export async function sendNow(email: AddressedEmail): Promise<void> {
  const isOn = sameTake();
  _voiceEmailCard(`Sending to ${email.who}…`, email);
  const isSent = await _cmpDeliver(email);
  // Leaving at this stage recalls nothing: delivery has already run, and only the report of it is
  // dropped.
  if (!isOn()) return;
  if (isSent) {
    _vlogEnd('email-sent');
    _voiceEmailCard('Email sent', email);
    return;
  }
  _vlogEnd('email-failed');
  const { to, body } = email;
  // Address and words must both match, so the same words logged for somebody else do not make this
  // one unsure.
  const isUnsure = mayHaveArrived((entry) => entry.to === to && entry.body === body);
  const failure = isUnsure ? 'The email may not have arrived' : 'Email not sent';
  _voiceEmailCard(failure, email, [{ label: 'Open the email', press: () => openByHand(email) }]);
  void _voiceSpeak(`${failure}.`);
}

function openByHand(email: AddressedEmail): void {
  leaveVoice(() => writeByHand(email));
}

/**
 * The title serves as the status too, so the two can't differ. Without buttons given, as while
 * sending, the card offers nothing to press.
 */
function _voiceEmailCard(
  title: string,
  email: AddressedEmail,
  buttons: readonly CardButton[] = [],
): void {
  _voiceSetStatus(title);
  _voiceShowResult(outcomeCard(title, emailLines(email), buttons));
}

export function emailLines({ who, to, subject, body }: AddressedEmail): Paintable[] {
  return [
    html`To <b>${who}</b> · ${to}`,
    `Subject · ${subject}`,
    html`<span class="voice-words as-typed">${body}</span>`,
  ];
}

/** Opens it in the composer, where what is missing can be added. */
export function writeByHand({ to, subject, body, jobId, docId }: Message): void {
  // openCompose takes no words, so they are put into its field once it has been called.
  openCompose(to, subject, jobId, docId);
  control('cmp-body').value = body;
}
