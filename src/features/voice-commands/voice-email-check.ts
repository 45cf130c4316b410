/*
 * Asks whether a guessed client is the right one, by voice and by card at the same time. The
 * e-mail waits in voice._voiceFuzzyPending, which the spoken answer and the buttons share. A yes,
 * a no and each button go through take, which empties that field, so whoever comes second finds
 * null. An unclear answer leaves the field filled.
 */
import { _vlogEnd } from '#features/voice/voice-log';
import { _voiceMicVisual, _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import type { AddressedEmail } from '#features/voice/voice-pending';
import { _voiceCanHearAnswers } from '#features/voice/voice-recogniser';
import { _voiceEndRound, _voiceRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { toast } from '#ui/message-bar';
import { html } from '#ui/paint';
import { hearAnswer, SENDING } from './voice-answer';
import { announceAndSend, emailLines, sendNow, writeByHand } from './voice-email-sending';
import { _voiceHandOffReset, leaveVoice, outcomeCard } from './voice-outcome';

/** An e-mail to somebody whose name was guessed goes out after a yes, or a tap. */

export async function _voiceConfirmFuzzyRecipient(email: AddressedEmail): Promise<void> {
  const { who } = email;
  // Set before the card is drawn, because the buttons read the e-mail from here and not from the
  // card.
  voice._voiceFuzzyPending = email;
  // Kept outside the round, so that sending starts only once the round is over.
  let isAgreed = false;
  await _voiceRound(async (isOn) => {
    voice._voiceState = 'confirming';
    _voiceSetStatus(`Is ${who} the right client?`);
    _voiceFuzzyCard(email);
    // Where no answer can be heard the round ends here, but the e-mail stays pending and a tap can
    // still send it.
    if (!_voiceCanHearAnswers()) {
      _voiceSetStatus('Tap to send');
      await _voiceSpeak(`I matched that name to ${who}. Tap send if that is the right client.`);
      // The round may have ended during the speech, and then the state is no longer this one's to
      // set.
      if (isOn()) voice._voiceState = 'idle';
      return;
    }
    await _voiceSpeak(
      `I matched that name to ${who}. If that is the right client, say send it, or say yes.`,
    );
    // A button may have settled it while the question was being spoken, so there is nothing left
    // to listen for.
    if (!isOn()) return;
    const again = 'Say yes to send it as it is, or no.';
    const answer = await hearAnswer({ name: 'email-fuzzy', takes: SENDING, again }, isOn);
    if (!isOn()) return;
    if (answer === 'yes') isAgreed = true;
    else if (answer === 'no') leave(who);
    else keepWaiting(who);
  });
  // If a tap has taken the e-mail in the meantime, take gives null and it does not go out twice. A
  // spoken yes is announced first; a tapped one is sent at once.
  if (isAgreed && take()) await announceAndSend(email);
}

function leave(who: string): void {
  take();
  _vlogEnd('email-fuzzy-cancelled');
  _voiceSetStatus('Not sent');
  _voiceShowResult(outcomeCard('Nothing sent', [`The email to ${who} was not sent.`]));
  void _voiceHandOffReset('Left it. Nothing sent.');
}

/** The card stays, and its buttons go on working. */
function keepWaiting(who: string): void {
  // take is not called here, which is what keeps the e-mail pending for the buttons.
  _vlogEnd('email-fuzzy-unclear');
  _voiceSetStatus('Waiting — tap to send');
  void _voiceHandOffReset(
    `I did not catch that, so the email still waits. Tap send if ${who} is right.`,
  );
}

/** Whoever takes it ends the question: it goes out once, whatever is still heard. */
function take(): AddressedEmail | null {
  // Read out before the next line empties the field.
  const email = voice._voiceFuzzyPending;
  voice._voiceFuzzyPending = null;
  _voiceEndRound();
  _voiceMicVisual(false);
  voice._voiceState = 'idle';
  return email;
}

function _voiceFuzzyCard(email: AddressedEmail): void {
  _voiceShowResult(
    outcomeCard(
      'Is this the right client?',
      [
        'I matched what I heard to this client. Check it before it goes.',
        ...emailLines(email),
        _voiceCanHearAnswers() ? html`<span class="soft">say yes or send it</span>` : '',
      ],
      [
        { label: `Send to ${email.who}`, press: voiceFuzzySend, look: 'gold' },
        { label: 'Different client', press: voiceFuzzyPickOther },
        { label: 'Discard', press: voiceFuzzyDiscard, look: 'danger' },
      ],
    ),
  );
}

function voiceFuzzySend(): void {
  // A second tap finds the field empty and gets only the message.
  const email = take();
  if (email) void sendNow(email);
  else toast('Nothing waiting to send');
}

function voiceFuzzyPickOther(): void {
  const email = take();
  // Only the address is blanked; the subject, the words and the links to a job or document go
  // along to the composer.
  if (email) leaveVoice(() => writeByHand({ ...email, to: '' }));
}

function voiceFuzzyDiscard(): void {
  take();
  _voiceSetStatus('Not sent');
  _voiceShowResult(outcomeCard('Discarded — nothing sent.', []));
  toast('Discarded');
}
