/*
 * Turns the fields heard for a quote or invoice into a pending document and hands it to the
 * confirmation. _voiceCreateDoc matches the client, builds the lines and lets docOf fill the
 * document. Without lines it goes over to invoicing a waiting job or, failing that, offers the
 * editor with the words that were heard. Otherwise sendDecision settles whether a yes may send it,
 * the site visit is placed, and the result goes into the voice session for _voiceConfirmStart to
 * read.
 */
import { fmtDate, fmtTime } from '#core/days';
import type { Customer, Doc, DocType, LineItem } from '#core/types';
import { BIZ } from '#data/business';
import { newDoc } from '#features/documents/doc-editor';
import { freshDoc, usualNotes } from '#features/documents/doc-start';
import { saysToSend } from '#features/voice/voice-answers';
import type { VoiceConfidence, VoiceFields } from '#features/voice/voice-intent';
import { _vlogSet } from '#features/voice/voice-log';
import { _voiceSetStatus } from '#features/voice/voice-panel';
import type { SendDecision } from '#features/voice/voice-pending';
import { sameTake, voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { html } from '#ui/paint';
import { _voiceConfirmStart } from './voice-confirmation';
import { doubts } from './voice-create-job';
import { refusalOf } from './voice-doc-checks';
import { _voiceOfferFallback } from './voice-fallback';
import { _voiceInvoiceJob } from './voice-invoice-job';
import { waitingJobs } from './voice-invoice-owner';
import { _voiceDurationLabel } from './voice-job-lengths';
import { _voiceLines } from './voice-lines';
import { _voiceMatchClient } from './voice-names';
import { leaveVoice } from './voice-outcome';
import { currentSlot } from './voice-slot-words';
import { _voiceSlotPlaceVisit } from './voice-slots';
import { dayOf, timeOf } from './voice-times';

/** Makes a whole quote or invoice of what was said, with its site visit, and has it confirmed. */
export async function _voiceCreateDoc(
  type: DocType,
  fields: VoiceFields,
  transcript: string,
  confidence: VoiceConfidence = {},
): Promise<void> {
  // Taken before the wait for the visit's place. If another take has begun by then, the function
  // stops without touching the pending fields, which would now belong to that one.
  const isOn = sameTake();
  voice._voiceState = 'idle';
  // One list of remarks for the whole run: _voiceLines, sendDecision and _voiceSlotPlaceVisit are
  // handed this same array, and it ends up as the pending checks.
  const checks: string[] = [];
  const name = fields.customerName?.trim() ?? '';
  const customer = _voiceMatchClient(name);
  // What the transcript says about sending wins, a false included. The sendIt field counts only
  // when saysToSend gives null or undefined, and then it must be exactly true.
  const asksToSend = saysToSend(transcript) ?? fields.sendIt === true;
  const items = _voiceLines(fields.lineItems, checks, 'doc');
  const heard = docOf(type, fields, items, customer);
  if (!items.length && waitingJobs(heard).length) {
    // Whoever names only the customer means the work that is done.
    await _voiceInvoiceJob({ customerName: heard.customerName, sendIt: asksToSend }, transcript);
    return;
  }
  if (!items.length) {
    offerEditor(type, fields, transcript);
    return;
  }
  if (!heard.customerName) checks.push('no client heard — add one before sending');
  checks.push(...doubts(confidence));
  if (name && !customer) checks.push(`new client name “${name}” on the ${type}`);
  // The log gets a copy, because the list still grows below.
  _vlogSet('checks', [...checks]);
  const meta = sendDecision(heard, asksToSend, checks);

  const doc = await _voiceSlotPlaceVisit(heard, fields, checks);
  if (!isOn()) return;
  if (doc.visitDate && !currentSlot()) {
    const at = doc.visitTime && ` at ${fmtTime(doc.visitTime)}`;
    checks.push(`site visit booked ${fmtDate(doc.visitDate)}${at}`);
  }
  // Kind, record, checks and meta belong together and must all be set before _voiceConfirmStart,
  // which picks its question and draws its card from them.
  voice._voicePendingKind = 'doc';
  voice._voicePendingJob = doc;
  voice._voicePendingChecks = checks;
  voice._voicePendingMeta = meta;
  _voiceConfirmStart();
}

function docOf(
  type: DocType,
  fields: VoiceFields,
  items: LineItem[],
  customer: Customer | null,
): Doc {
  // Lays what was heard over a fresh document. A matched client's stored name beats the spoken
  // one, but a spoken address or phone beats the stored one, and || lets an empty string fall
  // through to the client's. GST is '10' only for a registered business whose fields don't say
  // gstFree; otherwise it's '0'. A visit without a usable length gets '1 hr'.
  return {
    ...freshDoc(type, 0, dayOf(fields.date)),
    customerId: customer?.id ?? null,
    customerName: customer?.name ?? fields.customerName?.trim() ?? '',
    siteAddress: fields.address?.trim() || customer?.address || '',
    siteContact: fields.siteContact?.trim() ?? '',
    phone: fields.phone?.trim() || customer?.phone || '',
    description: fields.description?.trim() ?? '',
    items,
    gst: BIZ.gstRegistered && fields.gstFree !== true ? '10' : '0',
    notes: usualNotes(),
    amountPaid: 0,
    depositAmount: 0,
    jobId: null,
    depositRequired: false,
    bundle: false,
    photos: [],
    sourceEmail: '',
    ccEmail: '',
    scope: '',
    custEmail: customer?.email ?? '',
    visitDate: dayOf(fields.visitDate) ?? '',
    visitTime: timeOf(fields.visitTime) ?? '',
    visitDuration: _voiceDurationLabel(fields.visitDuration) ?? '1 hr',
  };
}

/** Whether confirming sends it, may send it, or only saves it. */
function sendDecision(doc: Doc, asksToSend: boolean, checks: string[]): SendDecision {
  // With no refusal exactly one of the two flags is true. “Send it” gives sendIt true and canSend
  // false; if nobody spoke of sending it's the reverse, and the choice stays open. Any refusal
  // leaves just sendIt false.
  const refusal = refusalOf(doc);
  if (!refusal) return { sendIt: asksToSend, canSend: !asksToSend };
  // An invoice gets this remark even if nobody asked to send it; a quote gets it only when sending
  // was asked for.
  if (refusal === 'email' && (asksToSend || doc.type === 'invoice')) {
    checks.push('no email on file — saved as a draft');
  }
  if (refusal === 'zero' && asksToSend) checks.push('it totals $0.00 — saved as a draft');
  return { sendIt: false };
}

/** A document without lines is of no use: the words go into the editor instead. */
function offerEditor(type: DocType, f: VoiceFields, transcript: string): void {
  // Kept in the session because the button is pressed later, when voiceOpenDocEditor fetches the
  // words from here.
  voice._voiceLastDocAttempt = { type, f, transcript };
  _voiceSetStatus('Nothing to bill heard');
  void _voiceSpeak('Nothing to bill heard.');
  _voiceOfferFallback(
    transcript,
    `I couldn’t pick out any billable lines for that ${type}. Your words are safe below — you can open the editor with them, or try again mentioning the work and amounts.`,
    html`<button type="button" class="btn wide" @click=${() => voiceOpenDocEditor(type)}>
      Open the ${type} editor
    </button>`,
  );
}

function voiceOpenDocEditor(type: DocType): void {
  // The defaults cover an attempt that is no longer there: the editor then opens without a name or
  // address and with an empty description. Without a heard description the whole transcript takes
  // its place, so nothing that was said is lost.
  const { f = {}, transcript = '' } = voice._voiceLastDocAttempt ?? {};
  const heard = {
    customerName: f.customerName?.trim(),
    address: f.address?.trim(),
    description: f.description?.trim() || transcript,
  };
  leaveVoice(() => newDoc(type, null, heard));
}
