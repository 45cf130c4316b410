/*
 * Logs a spoken trip under today's date and tells the result on the voice screen. A missing
 * destination or home address ends the request before any route is asked for. After that the road
 * distance is awaited, and the take is checked again before anything is written. Only a route with
 * a distance reaches the logbook, and the trip that comes back from there supplies the kilometres
 * that are shown and spoken.
 */
import { HOME } from '#core/day-chain';
import { todayStr } from '#core/days';
import { freshId } from '#core/records';
import { counted, streetOf } from '#core/text';
import type { Trip } from '#core/types';
import { HOME_ADDR } from '#data/business';
import { googleRouteBetween } from '#features/places/road-routing';
import type { RouteLeg } from '#features/places/route-cache';
import { _saFind } from '#features/places/saved-addresses';
import { logGiven } from '#features/travel/trip-distances';
import { wayOf } from '#features/travel/trips';
import { _activeVehicleId } from '#features/travel/vehicles';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceSetStatus, _voiceShowTranscript } from '#features/voice/voice-panel';
import { sameTake, voice } from '#features/voice/voice-session';
import { toast } from '#ui/message-bar';
import { html } from '#ui/paint';
import { endTake, giveUp, outcomeCard } from './voice-outcome';

/** Writes a drive of today into the logbook, with its distance on the road or not at all. */
export async function _voiceLogTrip(fields: VoiceFields, transcript: string): Promise<void> {
  const { to, isReturn, tripType, purpose } = fields;
  const refuse = (outcome: string, status: string, message: string) =>
    giveUp({ outcome, status }, transcript, message);
  if (!to) {
    return refuse(
      'trip-nodest',
      'Didn’t catch the destination',
      'I heard a trip but not a clear destination — tap the mic and say it again, e.g. “log a work trip from home to 12 Smith Street Oakdale”.',
    );
  }
  // No start at all counts as home, as does “Home” in any case.
  const from = fields.from && fields.from.toLowerCase() !== 'home' ? fields.from : HOME;
  if (from === HOME && !HOME_ADDR.trim()) {
    return refuse(
      'trip-geocode-from',
      'No home address',
      'I couldn’t use your home address — set it in Settings, then try again.',
    );
  }

  _voiceShowTranscript(transcript);
  _voiceSetStatus('Calculating distance…');
  // Must be made before the wait: made afterwards, it would know only the take that is on by then.
  const isOn = sameTake();
  const leg = await legBetween(from, to);
  // The screen may belong to another take by now, so a toast tells of the dropped trip and the
  // panel is left alone.
  if (!isOn()) {
    toast(`The trip to ${streetOf(to)} was not logged`);
    return;
  }
  // A null leg and a distance of 0 both end here.
  if (!leg?.km) {
    return refuse(
      'trip-zero',
      'No road distance',
      'Google couldn’t verify that road route — try the full street address, or add the trip in KM manually.',
    );
  }
  // Anything but “personal”, even no type at all, counts as work.
  const type = tripType === 'personal' ? 'personal' : 'work';
  // The short fields hold the street, the full ones the same addresses that were sent for routing.
  const trip: Trip = {
    id: freshId('k_'),
    date: todayStr(),
    from: streetOf(from),
    fromFull: addressOf(from),
    to: streetOf(to),
    toFull: addressOf(to),
    purpose: purpose || (type === 'work' ? 'Work trip' : 'Personal trip'),
    isReturn: isReturn === true,
    tripType: type,
    cardLogged: true,
    vehicleId: _activeVehicleId(),
  };
  // The distance covers one way, from start to destination; whether there is a return goes along
  // in the trip.
  tell(logGiven(trip, leg.km));
}

/** The session stays busy meanwhile: another take would drop the trip. */
function legBetween(from: string, to: string): Promise<RouteLeg | null> {
  voice._voiceState = 'processing';
  // The callback's value becomes the promise's, so a null leg arrives as a result for the caller
  // to refuse, not as an error.
  return new Promise((resolve) => googleRouteBetween(addressOf(from), addressOf(to), resolve));
}

/** A place of the address book may go by a name of its own. */
function addressOf(spoken: string): string {
  // Without a saved place, or with an empty address in it, the spoken words themselves are used.
  return spoken === HOME ? HOME_ADDR : _saFind(spoken)?.address || spoken;
}

function tell(trip: Trip): void {
  const { totalKm: total = 0, isReturn, tripType } = trip;
  endTake(
    {
      outcome: 'saved-trip',
      did: `trip:${tripType}:${total}km`,
      status: 'Trip logged — tap the mic for the next one',
      spoken: `Trip logged. ${counted(total, 'kilometre')}${isReturn ? ', return' : ''}.`,
    },
    outcomeCard('Trip logged ✓', [
      wayOf(trip),
      html`<b>${total} km</b>${isReturn ? ' (return)' : ''} ·
        ${tripType === 'work' ? 'Work' : 'Personal'}`,
      html`<span class="soft"> Google road distance — edit in KM if your odometer differs. </span>`,
    ]),
  );
}
