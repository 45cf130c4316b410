import { CONTACT_CHECKS, type ContactCheck } from '#core/contact-checks';
import { html, ifDefined, type TemplateResult } from './paint';

/**
 * Says beneath a field what can't be right in it: `data-check="abn"` on the input, and this after
 * it. Nothing is refused for it.
 */
export function checkHint(check: ContactCheck): TemplateResult {
  return html`<span class="hint wrong">${CONTACT_CHECKS[check].says}</span>`;
}

interface ContactFieldParts {
  id: string;
  label: string;
  placeholder?: string;
  autocomplete?: string;
}

const TYPES: Partial<Record<ContactCheck, string>> = { phone: 'tel', email: 'email' };

/** A field for such a detail, with the keyboard that phones should offer for it. */
export function contactField(check: ContactCheck, parts: ContactFieldParts): TemplateResult {
  const { id, label, placeholder, autocomplete = 'off' } = parts;
  const type = TYPES[check];
  return html`<label class="field">
    <span class="label">${label}</span>
    <input
      id=${id}
      data-check=${check}
      type=${type ?? 'text'}
      inputmode=${ifDefined(type ? undefined : 'numeric')}
      autocomplete=${autocomplete}
      placeholder=${ifDefined(placeholder)}
    />${checkHint(check)}
  </label>`;
}

/** Marks a control whose text can't be right. Whoever fills one by code calls this, too. */
export function checkField(field: HTMLInputElement): void {
  const check = field.dataset?.check as ContactCheck | undefined;
  if (!check) return;
  const text = field.value.trim();
  field.ariaInvalid = String(text !== '' && !CONTACT_CHECKS[check].accepts(text));
}

const SHORT_YEAR = /^00(?=\d\d-)/;

/** Who types '26' means 2026, and the browser takes it for the year 26. */
function completeYear(field: HTMLInputElement): void {
  if (field.type !== 'date' || !SHORT_YEAR.test(field.value)) return;
  field.value = field.value.replace(SHORT_YEAR, '20');
  for (const event of ['input', 'change']) field.dispatchEvent(new Event(event, { bubbles: true }));
}

/** Follows what people type, on every screen. */
export function installFieldChecks(): void {
  document.addEventListener('input', (event) => checkField(event.target as HTMLInputElement));
  document.addEventListener('focusout', (event) => completeYear(event.target as HTMLInputElement));
  // The words would push away the very button whose press leaves the field, and it would do nothing.
  let left: Element | null = null;
  const leave = (field: Element | null) => {
    left?.classList.remove('leaving');
    field?.classList.add('leaving');
    left = field;
  };
  document.addEventListener('mousedown', () => leave(document.activeElement), { capture: true });
  document.addEventListener('mouseup', () => leave(null), { capture: true });
}
