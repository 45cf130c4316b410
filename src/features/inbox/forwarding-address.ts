/** The business's own e-mail address, to which work orders are forwarded. */
import { folded } from '#core/text';
import { BIZ } from '#data/business';
import { _isDemoMode } from '#data/mode';
import { patientRequest } from '#data/patient-request';
import { maySave } from '#data/roles';
import { dataOwner, SB_SESSION } from '#data/session';
import { setSetting } from '#data/settings-store';
import { SETTINGS } from '#platform/build-settings';
import { copyText } from '#ui/copy-text';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { element, html, type Paintable, paint, type TemplateResult } from '#ui/paint';

/**
 * An empty string means that no handle has been claimed yet; the callers test for it.
 */
function fwdAddress(): string {
  return BIZ.handle ? `${BIZ.handle}@${SETTINGS.FWD_DOMAIN}` : '';
}

/** Claims the address once the business has a name. It stays when the name changes. */
export async function ensureHandle(): Promise<void> {
  const owner = dataOwner();
  const name = BIZ.name?.trim();
  if (SB_SESSION && owner && !_isDemoMode && !BIZ.handle && name) {
    // A failed claim counts as no handle, so the address is still drawn below and a later call can
    // try again.
    const handle = await claimHandle(name).catch(() => '');
    // Another business may have been opened, or demo mode switched on, while the claim was under
    // way. The handle would then land in the wrong settings.
    if (handle && dataOwner() === owner && !_isDemoMode) setSetting({ handle });
  }
  renderFwdAddress();
}

async function claimHandle(name: string): Promise<string> {
  const { ok, text } = await patientRequest(`${SETTINGS.SB_URL}/rest/v1/rpc/claim_handle`, {
    method: 'POST',
    body: JSON.stringify({ p_desired: name }),
  });
  // Text that isn't JSON throws here, which ensureHandle catches; a refusal or a value of another
  // type gives an empty string.
  const handle: unknown = ok ? JSON.parse(text) : '';
  return typeof handle === 'string' ? handle : '';
}

/** Tells the backend from which other addresses the business forwards its mail. */
export async function syncForwarding(): Promise<void> {
  const owner = dataOwner();
  if (!owner || _isDemoMode) return;
  const emails = [...new Set((BIZ.fwdEmails ?? []).map(folded))].filter(
    (email) => email.indexOf('@') > 0,
  );
  // Written first: a connection that fails in between must not leave the business without any.
  if (emails.length) {
    const rows = emails.map((email) => ({ user_id: owner, email }));
    const { ok } = await askTable('', 'POST', JSON.stringify(rows));
    if (!ok) return;
  }
  const kept = emails.map((email) => `&email=neq.${encodeURIComponent(email)}`);
  await askTable(`?user_id=eq.${owner}${kept.join('')}`, 'DELETE');
}

/**
 * The filter brings its own question mark, or is empty for the POST. Merging duplicates lets
 * addresses that are already stored be sent again with each sync.
 */
function askTable(filter: string, method: 'POST' | 'DELETE', body?: string) {
  return patientRequest(`${SETTINGS.SB_URL}/rest/v1/vlm_forwarding${filter}`, {
    method,
    headers: { Prefer: 'resolution=merge-duplicates,return=minimal' },
    ...(body && { body }),
  });
}

/** The card on the Inbox tab. */
export function fwdAddressCard(): TemplateResult {
  return html`<div class="panel" id="ib-fwd-card">
    <h2>Your job email address</h2>
    <div id="ib-fwd"></div>
  </div>`;
}

/** The same in the business settings. */
export function fwdAddressField(): TemplateResult {
  return html`<div class="field" id="s-fwd-field">
    <span class="label">Your job email address</span>
    <div id="s-fwd"></div>
    <span class="hint">
      Forward work orders here and they land in your Inbox automatically. Copy it to send to a
      property manager.
    </span>
  </div>`;
}

export function renderFwdAddress(): void {
  const address = fwdAddress();
  // Without an address this is either the hint about the name or an empty string, and the latter
  // hides the whole card.
  const card = address ? ownAddress(address) : missingName();
  element('ib-fwd-card').hidden = _isDemoMode || !card;
  // Without one there's nothing yet to forward to.
  element('s-fwd-field').hidden = !address;
  paint('s-fwd', address && addressRow(address));
  paint('ib-fwd', card);
}

function ownAddress(address: string): TemplateResult {
  return html`${addressRow(address)}
    <p class="soft">
      Forward work orders &amp; quote requests here and they’ll land in this inbox automatically.
    </p>`;
}

/**
 * Empty while a named business still has no handle, and for somebody who may not save settings and
 * so couldn't follow the hint.
 */
function missingName(): Paintable {
  if (BIZ.name?.trim() || !maySave('settings')) return '';
  return html`<p class="soft">Add your business name in Settings first</p>`;
}

function addressRow(address: string): TemplateResult {
  return html`<div class="fwd-address">
    <span>${address}</span>
    <button type="button" class="btn small" @click=${copyFwdAddress}>${ICO.copy} Copy</button>
  </div>`;
}

async function copyFwdAddress(): Promise<void> {
  const address = fwdAddress();
  if (!address) {
    toast('Add your business name in Settings first');
    return;
  }
  try {
    await copyText(address, 'Address copied ✓');
  } catch {
    // The address stands as text beside the button, so it can still be copied by hand.
    toast('Long-press the address to copy');
  }
}
