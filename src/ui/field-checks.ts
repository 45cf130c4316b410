import { CONTACT_CHECKS, type ContactCheck } from '#core/contact-checks';
import { html, type TemplateResult } from './paint';

/**
 * Says beneath a field what can't be right in it: `data-check="abn"` on the input, and this after
 * it. Nothing is refused for it.
 */
export function checkHint(check: ContactCheck): TemplateResult {
  return html`<span class="hint wrong">${CONTACT_CHECKS[check].says}</span>`;
}

/** Marks a control whose text can't be right. Whoever fills one by code calls this, too. */
export function checkField(field: HTMLInputElement): void {
  const check = field.dataset?.check as ContactCheck | undefined;
  if (!check) return;
  const text = field.value.trim();
  field.ariaInvalid = String(text !== '' && !CONTACT_CHECKS[check].accepts(text));
}

/** Follows what people type, on every screen. */
export function installFieldChecks(): void {
  document.addEventListener('input', (event) => checkField(event.target as HTMLInputElement));
}
