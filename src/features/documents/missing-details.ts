import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { _personalSettingsKind } from '#data/personal-settings';
import { openSetSection } from '#features/settings/settings-menu';
import { html, nothing, type Paintable } from '#ui/paint';

/**
 * Above a document's preview: what its customer will miss, and the way there. A new business may send
 * it all the same. `leave` closes what would lie over the settings.
 */
export function missingDetails({ type, depositRequired }: Doc, leave?: () => void): Paintable {
  if (_personalSettingsKind()) return nothing;
  const { name, abn, acc, payid } = BIZ;
  const missing: string[] = [];
  if (!name) missing.push('business name');
  if (!abn) missing.push('ABN');
  const isAboutBusiness = missing.length > 0;
  if (!acc && !payid && (type === 'invoice' || depositRequired)) missing.push('bank details');
  if (!missing.length) return nothing;
  const list = new Intl.ListFormat('en-AU', { type: 'disjunction' }).format(missing);
  const section = isAboutBusiness ? 'm-set-business' : 'm-set-money';
  const add = () => {
    leave?.();
    void openSetSection(section);
  };
  return html`<p class="notice gold missing">
    <span>Your customer sees no ${list} here.</span>
    <button type="button" class="btn small" @click=${add}>Add</button>
  </p>`;
}
