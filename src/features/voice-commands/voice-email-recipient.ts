import { todayStr } from '#core/days';
import { nameScore } from '#core/fuzzy-names';
import type { Customer } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { recipientOf } from '#features/documents/doc-recipient';
import type { VoiceFields } from '#features/voice/voice-intent';
import { isMailAddress } from '#services/mail';
import { isSaid, isWholeName, spelledAs, thoseCalled } from './voice-names';
import {
  _voiceContactStopsOfDay,
  _voiceOrdinalJob,
  _voiceOrdinalOf,
  type DayStop,
  stopsMeant,
} from './voice-stops';
import { _voiceDayResolve } from './voice-times';

/** Finds out whom a dictated e-mail is for. */

/** How alike a name has to be to count, and how far ahead of the next one to be taken alone. */
const _VOICE_NAME_MIN = 0.74;
const _VOICE_NAME_GAP = 0.08;

type FoundRecipient =
  | {
      to: string;
      who: string;
      /** The name was guessed, or is only a part of a job's customer: it's confirmed first. */
      fuzzy: boolean;
      stop?: DayStop;
    }
  | { many: readonly Customer[] }
  | { err: string; cust?: Customer; stop?: DayStop };

/** A client by that name comes first; a job of the day counts only when there is none. */
export function _voiceEmailRecipients(fields: VoiceFields, transcript: string): FoundRecipient {
  const spoken = fields.customerName ?? '';
  const clients = clientsCalled(spoken);
  const [client] = clients;
  if (clients.length > 1) {
    const many = clients.filter(({ email }) => isMailAddress(email));
    if (many.length) return { many };
    return { err: `None of the clients matching ${spoken} have an email address saved.` };
  }
  if (client) {
    const { name, email = '' } = client;
    if (isMailAddress(email)) {
      return { to: email.trim(), who: name, fuzzy: !isSaid(spoken, name) };
    }
    return { err: `There is no email address saved for ${name}.`, cust: client };
  }

  const stop = _voiceEmailJobMatch(fields, transcript);
  if (stop) return customerAt(stop, spoken);
  return { err: spoken ? `I could not find a client called ${spoken}.` : 'Who should I email?' };
}

/**
 * Everybody who may have been named, whichever spelling the speech service has chosen. Without anybody
 * of that name those whose names are like it: they're never written to unasked.
 */
function clientsCalled(spoken: string): readonly Customer[] {
  const names = new Map(lists.custs.map((client) => [client, spelledAs(spoken, client.name)]));
  const called = thoseCalled(spoken, lists.custs, (client) => names.get(client));
  if (called.length || !spoken) {
    const isOther = ({ name }: Customer) => Number(!isSaid(spoken, name));
    // Not all of them may find a place to be picked.
    return called.toSorted((one, other) => isOther(one) - isOther(other));
  }
  const alike = lists.custs
    .map((client) => ({ client, score: nameScore(spoken, client.name ?? '') }))
    .filter(({ score }) => score >= _VOICE_NAME_MIN);
  const best = Math.max(...alike.map(({ score }) => score));
  const close = alike.filter(({ score }) => score > best - _VOICE_NAME_GAP);
  close.sort((one, other) => other.score - one.score);
  return close.map(({ client }) => client);
}

/** "Email Mary Smith", whom nobody has saved, must not go unasked to the John Smith of today. */
function customerAt(stop: DayStop, spoken: string): FoundRecipient {
  const customer = customerOf(stop);
  const to = recipientOf(stop);
  if (!to) return { err: `There is no email address on the ${customer || 'that'} job.`, stop };
  const fuzzy = spoken !== '' && !isWholeName(spoken, customer);
  return { to, who: customer || 'the job', fuzzy, stop };
}

/** The stop of the day that the words really point at: never just the only one. */
function _voiceEmailJobMatch(fields: VoiceFields, transcript: string): DayStop | null {
  const stops = _voiceContactStopsOfDay(_voiceDayResolve(fields.dayContext) ?? todayStr());
  const position = _voiceOrdinalOf(fields, transcript);
  if (position) return _voiceOrdinalJob(position, stops);
  if (!fields.jobKeywords && !fields.customerName) return null;
  const [stop, another] = stopsMeant(stops, fields);
  return stop && !another ? stop : null;
}
