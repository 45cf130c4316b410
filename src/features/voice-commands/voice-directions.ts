/*
 * Answers a spoken request for directions with a status, a card and a sentence, and then opens the
 * place. handOff gets the start step along with the words for finding no job. That step notes the
 * stop and then takes one of two ways, depending on whether the stop has an address.
 */
import { guarded } from '#core/guard';
import { listed, streetOf } from '#core/text';
import { customerOf } from '#data/names';
import { isOdometerDue } from '#features/travel/odometer';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _dbg, _vlogEnd } from '#features/voice/voice-log';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { html } from '#ui/paint';
import { handOff, noteHandOff, sayAndOpen, voiceHandOffAgain } from './voice-hand-off';
import { outcomeCard } from './voice-outcome';
import type { DayStop } from './voice-stops';

export function _voiceNavJob(fields: VoiceFields, transcript: string): void | Promise<void> {
  const directions = {
    kind: 'nav',
    status: 'No job to navigate to',
    start: _voiceStartNav,
  } as const;
  return handOff(directions, fields, transcript);
}

async function _voiceStartNav(stop: DayStop, transcript: string): Promise<void> {
  // Noted before the address is checked, as both ways end in sayAndOpen, which is passed only the
  // sentence and not the stop.
  noteHandOff('nav', stop, transcript);
  const customer = customerOf(stop);
  if (!stop.address) {
    _vlogEnd('nav-noaddress');
    _voiceSetStatus('That job has no address');
    // The space belongs to the name, so a job without a customer reads "on the job" with no gap.
    const whose = customer && `${customer} `;
    await sayAndOpen(`There is no address on the ${whose}job. Opening it so you can add one.`);
    return;
  }
  // If the guarded check gives no answer, false is taken and the directions go ahead without the
  // odometer.
  const odoFirst = guarded('odometer', isOdometerDue) ?? false;
  _dbg('VOICE', `nav:${stop.id}`);
  _vlogEnd('nav-opened');
  _voiceSetStatus(odoFirst ? 'Odometer first, then directions' : 'Opening directions…');
  // Drawn before the speech is awaited, so the button is already there while the sentence is
  // spoken.
  _voiceNavResultCard(stop, odoFirst);
  const whom = customer || 'the job';
  await sayAndOpen(
    odoFirst
      ? `Starting odometer first, then directions to ${whom}.`
      : `Directions to ${listed(whom, streetOf(stop.address))}.`,
  );
}

function _voiceNavResultCard(stop: DayStop, odoFirst: boolean): void {
  _voiceShowResult(
    outcomeCard(
      odoFirst ? 'Odometer, then directions' : 'Directions',
      [html`<b>${customerOf(stop) || 'Job'}</b>`, stop.address ?? ''],
      [{ label: 'Open directions', press: voiceHandOffAgain, look: 'gold' }],
    ),
  );
}
