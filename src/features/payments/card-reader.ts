/** An Android phone as a card reader: one payment, from finding the reader to the backend's yes. */
import { firstPart } from '#core/text';
import type { Doc } from '#core/types';
import { wait } from '#core/waits';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { BIZ } from '#data/business';
import { plugin } from '#platform/browser-adapter';
import { SETTINGS } from '#platform/build-settings';
import type { CardReader } from '#platform/phone-plugins';
import { toast } from '#ui/message-bar';
import { askTerminal, noteCharge } from './card-charges';

const ttpConnectType = 'tap-to-pay';
/** Some 20 seconds. */
const DISCOVERY_CHECKS = 67;
const DISCOVERY_CHECK_MS = 300;

export function ttpPlugin(): CardReader | undefined {
  return plugin('CardReader');
}

/** iPhones, browsers and the desktop never offer it. */
export function ttpAvailable(): boolean {
  return globalThis.phoneBridge?.getPlatform() === 'android' && !!ttpPlugin();
}

/** Takes a payment. Once a card has been read its charge is noted: only the backend knows the end. */
export async function _ttpRun(
  reader: CardReader,
  invoice: Doc,
  amount: number,
  account: string,
): Promise<void> {
  let step = 'start';
  try {
    toast('Starting Tap to Pay…');
    step = 'token-fetch';
    const locationId = await readerLocation(account);
    step = 'initialize';
    const tokenEndpoint = `${tokenAddress(account)}&apikey=${SETTINGS.SB_KEY}`;
    await reader.initialize({ tokenEndpoint, simulated: SETTINGS.TTP_SIMULATED });
    step = 'discover';
    const found = await findReader(reader, locationId);
    step = 'connect';
    await reader.connectReader({ reader: found, merchantName: BIZ.name || 'Kestravon' });
    step = 'payment-intent';
    const { clientSecret, paymentIntentId } = await startPayment(invoice, amount, account);
    step = 'collect';
    toast('Tap the card on the back of the phone…');
    await reader.collectPayment({ clientSecret });
    step = 'confirm';
    noteCharge({ docId: invoice.id, amount, account, paymentIntentId });
    await confirmPayment(reader);
  } catch (failure) {
    console.warn(`TapToPay failed @${step}:`, failure);
    throw failure;
  } finally {
    reader.disconnectReader().catch(() => {});
  }
}

/** The plug-in asks here, too, and can send no headers. */
function tokenAddress(account: string): string {
  const test = SETTINGS.TTP_IS_TEST ? '&test=1' : '';
  return `${SETTINGS.SB_URL}/functions/v1/terminal-token?acct=${encodeURIComponent(account)}${test}`;
}

async function readerLocation(acct: string): Promise<string> {
  const response = await sbFetch(tokenAddress(acct), {
    method: 'POST',
    headers: sbHeaders(),
    body: JSON.stringify({ acct, test: SETTINGS.TTP_IS_TEST }),
  });
  const { locationId, error } = (await response.json()) as { locationId?: string; error?: string };
  if (!locationId) throw new Error(`Location failed: ${error || 'unknown'}`);
  return locationId;
}

async function findReader(reader: CardReader, locationId: string): Promise<unknown> {
  if (SETTINGS.TTP_SIMULATED) {
    await reader.simulateCard?.({ card: 'EFTPOS_AU_VISA_DEBIT' }).catch(() => {});
  }
  const found: { readers?: unknown[] } = {};
  // The list may come at once, so somebody has to listen before it's asked for.
  const listener = await reader.addListener('readers', ({ readers = [] }) => {
    found.readers = readers;
  });
  reader.discoverReaders({ type: ttpConnectType, locationId }).catch(() => {});
  for (let check = 0; check < DISCOVERY_CHECKS && !found.readers; check++) {
    await wait(DISCOVERY_CHECK_MS);
  }
  listener.remove();
  if (!found.readers) throw new Error('Discovery timed out (no reader event)');
  if (!found.readers.length) throw new Error('No tap-to-pay reader found');
  return found.readers[0];
}

async function startPayment(
  { id: docId, number }: Doc,
  amount: number,
  acct: string,
): Promise<{ clientSecret: string; paymentIntentId: string }> {
  const description = `Invoice ${number}`;
  const reply = await askTerminal({ acct, amount, currency: 'aud', description, docId });
  const { clientSecret, error } = reply;
  if (!clientSecret) throw new Error(`Payment intent failed: ${error || 'unknown'}`);
  const paymentIntentId = reply.paymentIntentId || reply.id || firstPart(clientSecret, '_secret_');
  return { clientSecret, paymentIntentId };
}

/** A card that was read may still be declined. */
async function confirmPayment(reader: CardReader): Promise<void> {
  const result = await reader.confirmPayment();
  const status = result?.status || result?.paymentIntent?.status;
  if (status && status.toLowerCase() !== 'succeeded') {
    throw new Error(`Payment not completed (card status: ${status})`);
  }
}
