/*
 * Submits the reading heard in a voice command as the day's starting odometer and ends the take. A
 * refused reading and a missing number go through giveUp, which keeps the transcript for another
 * try; a saved one goes through endTake with a card.
 */
import { submitOdometerReading } from '#features/travel/odometer';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceShowTranscript } from '#features/voice/voice-panel';
import { sameTake, voice } from '#features/voice/voice-session';
import { html } from '#ui/paint';
import { endTake, giveUp, outcomeCard } from './voice-outcome';

export async function _voiceSetOdometer(fields: VoiceFields, transcript: string): Promise<void> {
  // No reading becomes 0, and 0 or less is never submitted.
  const heard = Math.round(fields.reading ?? 0);
  // A reading that can't be right is asked about: another take would drop it.
  voice._voiceState = 'processing';
  // Bound before the await: if another take has begun by the time the answer comes, this one must
  // not speak or draw over it.
  const isOn = sameTake();
  const reading = heard > 0 && (await submitOdometerReading(heard));
  if (!isOn()) return;
  // Both failures leave `reading` falsy, so `heard` tells a refused number from none.
  if (!reading && heard > 0) {
    return giveUp(
      { outcome: 'odo-refused', status: 'Odometer reading not saved' },
      transcript,
      `${heard.toLocaleString('en-AU')} km wasn’t saved — tap the mic and say the reading again.`,
    );
  }
  if (!reading) {
    return giveUp(
      { outcome: 'odo-nonumber', status: 'Didn’t catch the odometer number' },
      transcript,
      'I heard the odometer command but not a clear number — tap the mic and say it again, e.g. “today’s starting odometer is one two three four five six”.',
    );
  }
  _voiceShowTranscript(transcript);
  endTake(
    {
      outcome: 'saved-odometer',
      did: `odometer:${reading}`,
      status: 'Starting odometer set — tap the mic for the next one',
      spoken: `Starting odometer set to ${reading}.`,
    },
    outcomeCard('Starting odometer set ✓', [
      html`Today’s reading: <b>${reading.toLocaleString('en-AU')}</b> km`,
    ]),
  );
}
