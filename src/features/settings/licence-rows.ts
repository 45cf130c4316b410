/** The trade licences of the business while its section is open; saving the section stores them. */
import type { Draft, Licence } from '#core/types';
import { html, paint, repeat, type TemplateResult } from '#ui/paint';
import { LIC_AUTHORITIES } from './licences';

/**
 * Each field is present here, so the inputs can bind to it and _collectLicences can trim it
 * without checking for undefined.
 */
type LicenceDraft = Draft<Required<Licence>>;

/** Copies: the rows change them as they are typed. */
let _licDraft: LicenceDraft[] = [];

/**
 * The inner div starts out empty and is filled by renderLicRows, so this block must be on the page
 * before showLicences runs.
 */
export function licenceBlock(): TemplateResult {
  return html`<div class="field">
    <span class="label">Trade Licences</span>
    <div id="s-licences"></div>
    <button type="button" class="btn small" @click=${licAdd}>+ Add licence</button>
    <span class="hint">
      Shown on your invoices & quotes near your ABN. Add each licence your trade requires.
    </span>
  </div>`;
}

/**
 * Starts the draft afresh from the stored licences, with an empty text for each missing field;
 * rows that were added but not saved are lost.
 */
export function showLicences(licences: readonly Partial<Licence>[]): void {
  _licDraft = licences.map(({ authority = '', label = '', number = '' }) => ({
    authority,
    label,
    number,
  }));
  renderLicRows();
}

/** The licences to store; one without a number says nothing on a quote. */
export function _collectLicences(): Licence[] {
  // Trimming comes before the filter, so a number made of blanks counts as none: “ 123 ” is stored
  // as “123”, while “  ” drops the licence. The draft itself is not changed by this.
  return _licDraft
    .map(({ authority, label, number }) => ({
      authority: authority.trim(),
      label: label.trim(),
      number: number.trim(),
    }))
    .filter(({ number }) => number);
}

/**
 * Needed after a row is added, removed or given another authority; typing needs no repaint. The
 * licence object is the key of its row, so rows must be changed in place: a fresh copy would count
 * as a new row.
 */
function renderLicRows(): void {
  paint(
    's-licences',
    _licDraft.length
      ? html`${repeat(_licDraft, (licence) => licence, licenceRow)}`
      : html`<p class="soft">
          No licences added. Tap “Add licence” if your trade requires one on invoices.
        </p>`,
  );
}

function licenceRow(licence: LicenceDraft): TemplateResult {
  // One that the table lacks, as from another version, stays what it is.
  const authorities = new Set([...Object.keys(LIC_AUTHORITIES), 'other', licence.authority]);
  // The set holds each name once: “VBA” gives ten choices, the nine of the table and “other”,
  // while an unlisted “Port Authority” adds an eleventh.
  return html`<div class="panel licence" role="group" aria-label="Licence">
    <select
      aria-label="Licensing authority"
      @change=${(event: Event) => licSetAuthority(licence, typed(event))}
    >
      ${[...authorities].map(
        (authority) =>
          html`<option value=${authority} ?selected=${authority === licence.authority}>
            ${authority === 'other' ? 'Other (type it)' : authority}
          </option>`,
      )}
    </select>
    <button type="button" class="btn quiet" @click=${() => licRemove(licence)}>Remove</button>
    ${licence.authority === 'other' ? authorityName(licence) : ''}
    <input
      placeholder="Licence number"
      aria-label="Licence number"
      autocomplete="off"
      .value=${licence.number}
      @input=${(event: Event) => (licence.number = typed(event))}
    />
  </div>`;
}

/**
 * Appears for “other” only. What is typed here becomes the name of the licence on documents, by
 * way of licLabelFor.
 */
function authorityName(licence: LicenceDraft): TemplateResult {
  return html`<input
    placeholder="e.g. Trade association member"
    aria-label="Name of the authority"
    autocomplete="off"
    .value=${licence.label}
    @input=${(event: Event) => (licence.label = typed(event))}
  />`;
}

function typed(event: Event): string {
  return (event.target as HTMLInputElement).value;
}

function licAdd(): void {
  _licDraft.push({ authority: 'QBCC', label: '', number: '' });
  renderLicRows();
}

/**
 * Compares the objects, not their texts, so of two rows with equal entries only the one tapped
 * goes.
 */
function licRemove(licence: Licence): void {
  _licDraft = _licDraft.filter((other) => other !== licence);
  renderLicRows();
}

/**
 * A listed authority needs no typed name, so the old one is cleared and does not reach storage.
 * The repaint shows or hides the name field.
 */
function licSetAuthority(licence: LicenceDraft, authority: string): void {
  licence.authority = authority;
  if (authority !== 'other') licence.label = '';
  renderLicRows();
}
