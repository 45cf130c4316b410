/*
 * Records a spoken payment against an unpaid invoice, after a yes. The request is narrowed to
 * invoices that still owe something, one is chosen, and a card states the amount, which is capped
 * at the balance. Only the id, amount and method pass from the card to the write, which reads the
 * invoice again because it may have changed in the meantime. What is then said and shown comes
 * from the stored record, not from the card.
 */
import { balanceDue } from '#core/document-figures';
import { docTotal, dollars } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { dotted } from '#core/text';
import type { Doc } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { viewDoc } from '#features/documents/doc-viewer';
import { recordPayment } from '#features/payments/invoice-payments';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { toast } from '#ui/message-bar';
import { html } from '#ui/paint';
import { proposeChange } from './voice-action-gate';
import { _voiceDocDesc } from './voice-labels';
import { endTake, giveUp, leaveVoice, outcomeCard } from './voice-outcome';
import { _voiceChoose } from './voice-pick-list';
import { _voiceResolveDocs } from './voice-records';
import { showGone } from './voice-refusals';
import { _voiceSpokenMoney } from './voice-times';

/**
 * "other" has no pattern of its own: it is what remains when none matches.
 */
type PaymentMethod = 'bank' | 'card' | 'cash' | 'other';

/** The first that a spoken method holds counts: "eftpos" is a card, "eft" a transfer. */
const METHODS: readonly [PaymentMethod, RegExp][] = [
  ['card', /eftpos/],
  ['bank', /bank|transfer|deposit|eft/],
  ['card', /card|stripe|tap/],
  ['cash', /cash/],
];

export function _voiceRecordPayment(fields: VoiceFields, transcript: string): void | Promise<void> {
  const { customerName, keywords, docNumber, dayContext } = fields;
  // The amount is what was paid: it says nothing about the invoice's total.
  const wanted = { customerName, keywords, docNumber, dayContext, docType: 'invoice' };
  // Filtering comes before choosing, so a paid invoice of the same customer doesn't force a pick
  // between two.
  const unpaid = _voiceResolveDocs(wanted).filter(isOwing);
  if (unpaid.length) {
    return _voiceChoose(unpaid, fields, _voiceDocDesc, (doc) => _voiceConfirmPayment(doc, fields));
  }
  giveUp(
    {
      outcome: 'pay-nomatch',
      status: 'No unpaid invoice found',
      spoken: 'I could not find an unpaid invoice matching that.',
    },
    transcript,
    'No unpaid invoice matched. Your words are saved below.',
  );
}

/**
 * Used for the search and again just before the write, so both agree on what can be paid.
 */
function isOwing(doc: Doc): boolean {
  const isOff = doc.status === 'void' || doc.status === 'cancelled';
  return doc.type === 'invoice' && !isOff && balanceDue(doc) > 0;
}

async function _voiceConfirmPayment(invoice: Doc, fields: VoiceFields): Promise<void> {
  const total = docTotal(invoice);
  const balance = balanceDue(invoice);
  // No amount heard means the whole balance. With 500 owing, hearing 200 records 200 and leaves
  // 300; hearing 600 records 500, leaves 0 and names the other 100 as not recorded.
  const amount = toCents(Math.min(fields.amount ?? balance, balance));
  const left = toCents(balance - amount);
  const isFull = left <= 0;
  // Without a heard amount this is below zero, so no warning appears.
  const tooMuch = toCents((fields.amount ?? 0) - amount);
  const unrecorded =
    tooMuch > 0 && `The other ${dollars(tooMuch).replace('.00', '')} isn’t recorded.`;
  const method = methodOf(fields.method);
  const customer = customerOf(invoice);
  // Keeps the last two parts of the address: "Unit 2, 1 Gum St, Hilltop" becomes "1 Gum St,
  // Hilltop". No address gives an empty string and no line for it.
  const site = (invoice.siteAddress ?? '').split(',').slice(-2).join(',').trim();
  const paid = toNumber(invoice.amountPaid);

  await proposeChange({
    title: 'Record payment',
    lines: [
      html`<b>${invoice.number}</b>${customer && ` · ${customer}`}`,
      site && html`<span class="soft">${site}</span>`,
      html`Invoice total
        <b>${dollars(total)}</b>${paid > 0 ? ` · already paid ${dollars(paid)}` : ''}`,
      html`Recording
        <b>${dollars(amount)}</b>${by(method)}${isFull ? ' — marks it PAID' : ' — part payment'}`,
      unrecorded && html`<span class="voice-warning">${unrecorded}</span>`,
    ],
    button: isFull ? 'Mark paid' : 'Record payment',
    status: 'Confirm payment?',
    waiting: 'The payment',
    question: [
      `Recording ${_voiceSpokenMoney(amount)} against ${spokenNumber(invoice)}`,
      `${customer && ` for ${customer}`}. `,
      isFull ? 'That marks it paid in full.' : `That leaves ${_voiceSpokenMoney(left)} owing.`,
      unrecorded ? ` ${unrecorded}` : '',
      ' Say yes to confirm.',
    ].join(''),
    write: () => _voiceApplyPayment(invoice.id, amount, method),
  });
}

function _voiceApplyPayment(invoiceId: string, amount: number, method: PaymentMethod): void {
  // An invoice that can't be found passes the check below and ends in the branch for a failed
  // save.
  const stored = find('docs', invoiceId);
  // Voided or paid by somebody else while the card was waiting.
  if (stored && !isOwing(stored)) {
    showGone(`Nothing is owing on ${stored.number} any more`);
    return;
  }
  // Has to be read before recording, as the difference afterwards is the amount that is reported.
  const before = toNumber(stored?.amountPaid);
  const isRecorded = recordPayment(invoiceId, amount, method);
  // Looked up again for the status and paid amount as they are after recording.
  const invoice = find('docs', invoiceId);
  if (!isRecorded || !invoice) {
    toast('Could not record that payment');
    void _voiceSpeak('That did not save. Open the invoice and check it.');
    return;
  }
  // Somebody may have paid a part while the card was waiting: then less was owing.
  const recorded = toCents(toNumber(invoice.amountPaid) - before);
  // Taken from the stored status: a part payment made while the card waited can turn this one into
  // the last.
  const isPaid = invoice.status === 'paid';
  const status = isPaid ? 'Marked paid' : 'Payment recorded';
  endTake(
    {
      outcome: 'pay-recorded',
      did: `pay:${invoiceId}`,
      status,
      spoken: isPaid
        ? `Marked ${spokenNumber(invoice)} paid.`
        : `Recorded ${_voiceSpokenMoney(recorded)}.`,
    },
    outcomeCard(
      status,
      [dotted(invoice.number, customerOf(invoice)), `${dollars(recorded)}${by(method)}`],
      [{ label: 'Open invoice', press: () => leaveVoice(() => viewDoc(invoiceId)) }],
    ),
  );
}

/**
 * The order of METHODS decides when several fit: "bank card" gives bank, because that row comes
 * before the plain card row. No method gives an empty string, which matches nothing, so "other".
 */
function methodOf(spoken: string | null | undefined): PaymentMethod {
  const said = (spoken ?? '').toLowerCase();
  return METHODS.find(([, words]) => words.test(said))?.[0] ?? 'other';
}

/**
 * An unknown method is left out, so the card just names the amount.
 */
function by(method: PaymentMethod): string {
  return method === 'other' ? '' : ` by ${method}`;
}

/**
 * Makes "INV-001" read as "INV 001" aloud. Only the first hyphen is replaced.
 */
function spokenNumber({ number }: Doc): string {
  return number.replace('-', ' ');
}
