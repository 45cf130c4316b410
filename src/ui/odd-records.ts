import { isObject } from '#core/text';
import { html, type TemplateResult } from './paint';

/**
 * Draws one record of a list. Another version, or an import, may have stored a number where text is
 * due: that record shows as well as it can, and never keeps the others from being seen.
 */
export function drawRecord<T extends { readonly id: string }>(
  record: T,
  draw: (record: T) => TemplateResult,
): TemplateResult {
  for (const version of [record, readable(record)]) {
    try {
      return draw(version);
    } catch (failure) {
      console.warn('[ODD RECORD]', record.id, failure);
    }
  }
  return html`<div class="card">
    <span class="card-title">${nameOf(record)}</span>
    <span class="card-line">Some of its details can’t be shown.</span>
  </div>`;
}

/** The record with its numbers as text, and without what isn't text, a switch or a list of entries. */
function readable<T extends object>(record: T): T {
  const fields = Object.entries(record).map(([field, value]: [string, unknown]) => {
    if (typeof value === 'number') return [field, String(value)];
    if (Array.isArray(value)) return [field, value.filter(isObject)];
    return [field, isObject(value) ? undefined : value];
  });
  return Object.fromEntries(fields) as T;
}

function nameOf(record: object): string {
  const { name, customerName, number, id } = record as Record<string, unknown>;
  return String(name || customerName || number || id);
}
