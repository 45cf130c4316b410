import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { _personalSettingsKind } from '#data/personal-settings';
import { uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { openSetSection } from '#features/settings/settings-menu';
import { html, nothing, type Paintable } from '#ui/paint';

/**
 * Above a document's preview: what its customer will miss, and the way there. A new business may send
 * it all the same. `leave` closes what would lie over the settings.
 */
export function missingDetails(doc: Doc, leave?: () => void): Paintable {
  const missing = missingOn(doc);
  if (!missing.length) return nothing;
  const list = new Intl.ListFormat('en-AU', { type: 'disjunction' }).format(missing);
  const section = missing[0] === 'bank details' ? 'm-set-money' : 'm-set-business';
  const add = () => {
    leave?.();
    void openSetSection(section);
  };
  return html`<p class="notice gold missing">
    <span>Your customer sees no ${list} here.</span>
    <button type="button" class="btn small" @click=${add}>Add</button>
  </p>`;
}

/**
 * Whether the notice should be seen before a document goes out: each time while nobody can tell whom it
 * comes from, once for the rest.
 */
export function shouldSeeMissing(doc: Doc): boolean {
  const missing = missingOn(doc);
  if (!missing.length) return false;
  const seen = uidKey('quorvel_missing_seen');
  const wasSeen = readText(seen) === '1';
  writeText(seen, '1');
  return !wasSeen || missing.includes('business name');
}

function missingOn({ type, depositRequired }: Doc): string[] {
  // Who can't add them needn't hear of them.
  if (_personalSettingsKind()) return [];
  const { name, abn, acc, payid } = BIZ;
  const isToPay = type === 'invoice' || depositRequired;
  return [
    !name && 'business name',
    !abn && 'ABN',
    isToPay && !acc && !payid && 'bank details',
  ].filter((detail) => detail !== false && detail !== undefined);
}
