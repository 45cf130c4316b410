/**
 * Charges that a card was held to the phone for. Signal may be lost at any moment from then on: each
 * stays noted on the device until the backend has said whether the money has come.
 */
import { parseList } from '#core/text';
import { efFetch } from '#data/backend-client';
import { find } from '#data/records';
import { uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { recordCharge } from './invoice-payments';

const ANSWER_LIMIT_MS = 20_000;
/** What the card service says while it's still at work. */
const UNDECIDED = ['processing', 'requires_capture'];

interface CardCharge {
  docId: string;
  amount: number;
  /** The business's account at the card service. */
  account: string;
  paymentIntentId: string;
  /** When the card was held to the phone; older versions didn't note it. */
  at?: string;
}

type ChargeState = 'charged' | 'failed' | 'unknown';

interface TerminalReply {
  clientSecret?: string;
  paymentIntentId?: string;
  id?: string;
  status?: string;
  captured?: boolean;
  error?: string;
}

export async function askTerminal(request: object): Promise<TerminalReply> {
  const body = { ...request, test: SETTINGS.TTP_IS_TEST };
  const signal = AbortSignal.timeout(ANSWER_LIMIT_MS);
  const response = await efFetch('terminal-payment', body, signal);
  if (response.status >= 500 || response.status === 401) throw new Error('no answer');
  return response.json();
}

export function noteCharge(charge: CardCharge): void {
  store([...openCharges(), { ...charge, at: new Date().toISOString() }]);
}

/** The charge of an invoice whose outcome isn't known yet. */
export function openCharge(invoiceId: string): CardCharge | undefined {
  return openCharges().find(({ docId }) => docId === invoiceId);
}

function openCharges(): CardCharge[] {
  return parseList(readText(chargesKey()));
}

function store(charges: readonly CardCharge[]): void {
  writeText(chargesKey(), JSON.stringify(charges));
}

function chargesKey(): string {
  return uidKey('quorvel_card_charges');
}

/** Asks what became of a charge, and records it once the money has come. */
export async function settleCharge(charge: CardCharge): Promise<ChargeState> {
  const { docId, amount, account: acct, paymentIntentId, at } = charge;
  const state = await stateOf({ action: 'status', acct, paymentIntentId });
  const isOpen = (other: CardCharge) => other.paymentIntentId === paymentIntentId;
  // Two that asked at the same time must not record it twice.
  if (state === 'unknown' || !openCharges().some(isOpen)) return state;
  store(openCharges().filter((other) => !isOpen(other)));
  if (state === 'charged') recordCharge(docId, amount, 'tap', at);
  return state;
}

async function stateOf(request: object): Promise<ChargeState> {
  try {
    const { status = '', captured } = await askTerminal(request);
    if (status === 'succeeded' || captured === true) return 'charged';
    return UNDECIDED.includes(status) ? 'unknown' : 'failed';
  } catch {
    return 'unknown';
  }
}

/** Asks again for the charges that lost their signal; no request without any. */
export async function settleOpenCharges(): Promise<void> {
  for (const charge of openCharges()) {
    if ((await settleCharge(charge)) !== 'failed') continue;
    toast(`The card wasn’t charged for ${find('docs', charge.docId)?.number ?? 'the invoice'}`);
  }
}
