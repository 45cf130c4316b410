/** The link to the business's accounting service, as the Money settings show it. */
import { counted } from '#core/text';
import type { Doc } from '#core/types';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { lists } from '#data/lists';
import { amend } from '#data/records';
import { uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { SETTINGS } from '#platform/build-settings';
import { visitOutside } from '#platform/outside-links';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { html, nothing, paint, type Paintable, type TemplateResult } from '#ui/paint';

/** Numbers of invoices that are named in the line about failures. */
const NAMED_FAILURES = 3;

/** What is noted with an invoice that may have reached the service. */
export const NO_ANSWER = 'no answer from Xero';

/** What the service's status is known to be; `connected` is missing while it's being asked. */
interface LinkView {
  text: string;
  connected?: boolean;
}

let shown: LinkView = { text: 'Checking Xero status...' };

interface LinkReply {
  connected?: boolean;
  /** The organisation's name at the service. */
  tenantName?: string;
  authorizeUrl?: string;
  error?: string;
}

export function accountingBlock(): TemplateResult {
  return html`<div class="section-head"><h2>Accounting (Xero)</h2></div>
    <div class="panel service" id="xero-box"></div>
    <div class="field" id="xero-auto-row" hidden>
      <label class="tick">
        <input type="checkbox" id="s-xero-autosend" /><span>Auto-send invoices to Xero</span>
      </label>
      <span class="hint">
        When you email an invoice, also push it to Xero as a draft — one less step.
      </span>
    </div>
    <p class="hint">
      Push your invoices straight into Xero as drafts — no CSV exporting. Sign in once; disconnect
      any time. (CSV export stays available in Income › Tax Time.)
    </p>`;
}

function linkBox(busy: boolean): TemplateResult {
  const { text, connected } = shown;
  return html`<p class="notice ${connected ? 'green' : ''}" role="status">${text}</p>
    ${unsyncedLine()}
    <button
      type="button"
      class="btn gold wide"
      id="xero-connect-btn"
      ?hidden=${connected !== false}
      @click=${xeroConnect}
    >
      Connect Xero
    </button>
    <button
      type="button"
      class="btn quiet wide ${busy ? 'busy' : ''}"
      id="xero-disconnect-btn"
      ?hidden=${!connected}
      @click=${xeroDisconnect}
    >
      ${busy ? 'Disconnecting…' : 'Disconnect Xero'}
    </button>`;
}

/** It stands whatever the status is, until each invoice has reached the service. */
function unsyncedLine(): Paintable {
  const failed = xeroUnsyncedInvoices();
  if (!failed.length) return nothing;
  const numbers = failed.slice(-NAMED_FAILURES).map(({ number }) => number || '(no number)');
  const more = failed.length > NAMED_FAILURES ? ' and more' : '';
  const isUnsure = failed.some(({ xeroError }) => xeroError === NO_ANSWER);
  return html`<p class="notice red">
    <strong>
      ${counted(failed.length, 'invoice')} ${isUnsure ? 'may not have reached' : 'didn’t reach'}
      Xero.
    </strong>
    Last reason: ${failed.at(-1)?.xeroError}. ${numbers.join(', ')}${more}. Fix the connection
    above, then open each invoice and tap ↗ Send to Xero.
  </p>`;
}

/** The invoices that were to reach the service by themselves and didn't. */
export function xeroUnsyncedInvoices(): Doc[] {
  return lists.docs.filter(
    ({ type, xeroError, xeroInvoiceId }) => type === 'invoice' && xeroError && !xeroInvoiceId,
  );
}

function paintLink(view: LinkView, busy = false): void {
  shown = view;
  if (document.getElementById('xero-box')) paint('xero-box', linkBox(busy));
}

/** Asks whether the service is linked, and shows it; true once it is. */
export async function updateXeroUI(): Promise<boolean> {
  paintLink({ text: 'Checking Xero status...' });
  const view = await askStatus();
  if (view.connected !== undefined) noteLink(view.connected);
  paintLink(view);
  document.getElementById('xero-auto-row')?.toggleAttribute('hidden', !view.connected);
  return view.connected === true;
}

async function askStatus(): Promise<LinkView> {
  try {
    const { connected, tenantName } = (await (await callXero('status')).json()) as LinkReply;
    return connected
      ? { text: `✅ Connected${tenantName ? ` to ${tenantName}` : ''}`, connected }
      : { text: 'Not connected — invoices won’t sync to Xero yet.', connected: false };
  } catch {
    return { text: 'Could not check status — try again later.', connected: false };
  }
}

/** Sends the owner to the service's sign-in page. */
async function xeroConnect(): Promise<void> {
  toast('Opening Xero sign-in…');
  try {
    const reply = (await (await callXero('connect')).json()) as LinkReply;
    if (reply.authorizeUrl) {
      visitOutside(reply.authorizeUrl, updateXeroUI);
      toast('Sign in to Xero, then come back to the app');
      return;
    }
    if (reply.error === 'xero_not_configured') {
      toast('Xero isn’t configured yet');
      return;
    }
  } catch (failure) {
    console.warn('[XERO] no sign-in page', failure);
  }
  toast('Couldn’t start Xero sign-in');
}

export async function xeroDisconnect(): Promise<void> {
  const question = 'Disconnect Xero? Invoices will stop syncing until you reconnect.';
  if (!(await ask(question, { yes: 'Disconnect', danger: true }))) return;
  paintLink(shown, true);
  const response = await callXero('disconnect', { method: 'POST' }).catch(() => null);
  toast(response?.ok ? 'Xero disconnected' : 'Couldn’t disconnect');
  if (response?.ok) forgetFailures();
  void updateXeroUI();
}

/** Without a link nothing is missing at the service. */
function forgetFailures(): void {
  noteLink(false);
  for (const { id } of xeroUnsyncedInvoices()) {
    amend('docs', id, { xeroError: undefined, xeroErrorAt: undefined });
  }
}

/** Whether the business was linked to the service when this device last heard of it. */
export function isLinked(): boolean {
  return readText(linkKey()) === '1';
}

export function noteLink(linked: boolean): void {
  if (linked !== isLinked()) writeText(linkKey(), linked ? '1' : '');
}

function linkKey(): string {
  return uidKey('quorvel_xero_linked');
}

/** Calls the backend's side of the link. */
export function callXero(action: string, options: RequestInit = {}): Promise<Response> {
  const address = `${SETTINGS.SB_URL}/functions/v1/xero-oauth?action=${action}`;
  return sbFetch(address, { headers: sbHeaders(), ...options });
}
