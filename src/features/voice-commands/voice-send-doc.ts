/*
 * Finds the quote or invoice that was asked for, checks it and hands it to the confirmation.
 * _voiceSendDoc looks for matches and gives them to _voiceChoose along with _voiceConfirmSend, or
 * gives up with the transcript. _voiceConfirmSend refuses the document, or has its lines given
 * short names and sets the pending fields in the voice session before it starts the confirmation.
 * A failed request for names doesn't stop that.
 */
import type { Doc } from '#core/types';
import { amend, find } from '#data/records';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceSetStatus } from '#features/voice/voice-panel';
import { sameTake, voice } from '#features/voice/voice-session';
import { _aiProxy, QUICK_MODEL, textOf } from '#services/ai';
import { _voiceConfirmStart } from './voice-confirmation';
import { refusalOf } from './voice-doc-checks';
import { _voiceDocDesc } from './voice-labels';
import { giveUp } from './voice-outcome';
import { _voiceChoose } from './voice-pick-list';
import { _voiceResolveDocs } from './voice-records';
import { showRefusal } from './voice-refusals';
import { _voiceExtractJson } from './voice-reply';

/** Sends a quote or an invoice that is there already. */
export async function _voiceSendDoc(fields: VoiceFields, transcript: string): Promise<void> {
  voice._voiceState = 'idle';
  const found = _voiceResolveDocs(fields);
  if (found.length) {
    await _voiceChoose(found, fields, _voiceDocDesc, _voiceConfirmSend);
    return;
  }
  giveUp(
    { outcome: 'send-nomatch', status: 'No quote or invoice found' },
    transcript,
    'Couldn’t find a quote or invoice matching that. Your words are safe below.',
  );
}

export async function _voiceConfirmSend(doc: Doc): Promise<void> {
  const refusal = refusalOf(doc);
  if (refusal) {
    showRefusal(doc, refusal);
    return;
  }
  // Taken before the wait, so that a take begun during the AI call is noticed below and its
  // pending fields aren't overwritten.
  const isOn = sameTake();
  _voiceSetStatus(`Getting ${doc.number} ready…`);
  await _voiceEnsureVl(doc);
  if (!isOn()) return;
  voice._voicePendingKind = 'send';
  // The record is looked up again, because the short names are in the stored one and not in the
  // doc passed in.
  voice._voicePendingJob = find('docs', doc.id) ?? doc;
  voice._voicePendingChecks = null;
  voice._voicePendingMeta = null;
  _voiceConfirmStart();
}

const GIST_REQUEST =
  'For each line-item description in this JSON array, give a 1-2 word spoken gist an Australian tradie would say (e.g. "labour", "palings", "call-out"). Return ONLY a JSON array of strings, same order, same length, nothing else.';
const LONGEST_GIST = 30;
/** Short names for the lines aren't worth a longer wait. */
const GIST_LIMIT_MS = 10_000;

/** Lines whose first words are read instead: asking again would hold up the next send, too. */
const askedInVain = new Set<string>();

/** Sees that each line has a word or two to be read out; never fails. */
async function _voiceEnsureVl({ id, items = [] }: Doc): Promise<void> {
  const missing = items.flatMap(({ desc, _vl }) => (desc && !_vl ? [desc] : []));
  const texts = missing.filter((text) => !askedInVain.has(text));
  if (!texts.length) return;
  const gists = await askForGists(texts).catch(() => null);
  if (!gists) {
    for (const text of texts) askedInVain.add(text);
    return;
  }
  // Lines may have been added or changed since.
  const current = find('docs', id)?.items ?? [];
  // Matches by description, not by place, as lines may have moved. A line that has a name by now
  // keeps it, and one whose new description wasn't asked about stays as it is.
  const named = current.map((line) => {
    const gist = line._vl ? '' : gists.get(line.desc);
    return gist ? { ...line, _vl: gist } : line;
  });
  amend('docs', id, { items: named });
}

async function askForGists(texts: readonly string[]): Promise<ReadonlyMap<string, string>> {
  const content = `${GIST_REQUEST}\n${JSON.stringify(texts)}`;
  const reply = await _aiProxy(
    {
      model: QUICK_MODEL,
      max_tokens: 400,
      temperature: 0,
      messages: [{ role: 'user', content }],
    },
    GIST_LIMIT_MS,
  );
  const gists = reply.cap_reached ? null : _voiceExtractJson(textOf(reply), true);
  // Gists are paired with texts by place, so a list of another length could put words on the wrong
  // lines. One gist for two texts throws, and so does no list at all; the caller takes either as
  // no answer.
  if (gists?.length !== texts.length) throw new Error('Not a word for each line');
  return new Map(
    texts.map((text, place) => [text, String(gists[place] ?? '').slice(0, LONGEST_GIST)]),
  );
}
