/*
 * Takes customers from a CSV file into the `custs` records through three steps on one screen:
 * choose a file, match its columns, preview. `_impOnFile` fills `_impRows` once the file has
 * passed its checks, `_impToPreview` turns those rows into `_impPreviewList`, and `_impDoImport`
 * stores what is in that list. The chosen columns and type are kept only in the selects and read
 * when a button is pressed. The markup of `customerImportScreen` has to be in the page before
 * `openImport` runs, because the steps reach their elements by id.
 */
import { _impParseCSV, textOfCSV } from '#core/csv';
import { freshId } from '#core/records';
import { counted } from '#core/text';
import { lists } from '#data/lists';
import { put } from '#data/records';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { control, element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { CUSTOMER_TYPES } from './customer-book';
import {
  _impBuild,
  _impDedupe,
  _impGuess,
  hasCustomers,
  type ImportCandidate,
  type ImportColumns,
} from './import-columns';

type Step = 'file' | 'map' | 'preview';

/** The selectors of the second step, in their order. */
const COLUMNS: Record<keyof ImportColumns, string> = {
  name: 'Name / Company *',
  last: 'Last name — only if it’s a separate column',
  phone: 'Phone',
  email: 'Email',
  addr: 'Address',
  addr2: 'Address line 2 — only if split',
  city: 'Suburb / City',
  state: 'State',
  post: 'Postcode',
};

/**
 * Limits the cards drawn, not the import: of 30 new customers 12 are shown, then "… and 18 more",
 * and all 30 are stored.
 */
const PREVIEW_MAX = 12;

/** The file in hand. */
let _impRows: { headers: string[]; rows: string[][] } | null = null;
/** The customers that are ready to import. */
let _impPreviewList: ImportCandidate[] | null = null;

/**
 * All three steps stand in the markup at once and `_impShow` hides two of them, so the selects
 * keep their choices on the way back from the preview. The column selects start empty;
 * `_impRenderMap` fills them once the headers are known.
 */
export function customerImportScreen(): TemplateResult {
  return screen({
    id: 'm-import',
    title: 'Import Customers',
    body: html`
      <div id="imp-step-file" class="import-step">
        <p>
          Bring your customer list across: export it as a CSV file from your old job or accounting
          program, or from a spreadsheet, and choose it here.
        </p>
        <p class="soft">
          We match the columns and skip customers that you already have. Only customers come across;
          jobs, invoices and photos stay behind.
        </p>
        <button type="button" class="btn gold wide" @click=${() => control('imp-file').click()}>
          ${ICO.upload} Choose CSV file
        </button>
        <input
          id="imp-file"
          type="file"
          hidden
          accept=".csv,text/csv,text/plain"
          @change=${(event: Event) => _impOnFile(event.target as HTMLInputElement)}
        />
      </div>
      <div id="imp-step-map" class="import-step">
        <p>Match your columns — we’ve guessed, tweak anything that looks wrong.</p>
        ${columnFields().map(
          (field) =>
            html`<label class="field">
              <span class="label">${COLUMNS[field]}</span
              ><select id="imp-${field}"></select>
            </label>`,
        )}
        <label class="field">
          <span class="label">Set all as type</span>
          <select id="imp-type">
            ${CUSTOMER_TYPES.map((type) => html`<option>${type}</option>`)}
          </select>
        </label>
      </div>
      <div id="imp-step-preview" class="import-step"></div>
    `,
    footer: html`
      <button type="button" class="btn gold" id="imp-to-preview" @click=${_impToPreview}>
        Preview import →
      </button>
      <button type="button" class="btn" id="imp-to-map" @click=${() => _impShow('map')}>
        ← Columns
      </button>
      <button type="button" class="btn gold" id="imp-do-import" @click=${_impDoImport}>
        Import customers
      </button>
    `,
  });
}

/**
 * Drawing, filling and reading the selects all go through this list, so a field added to `COLUMNS`
 * reaches all three. The cast is needed because `Object.keys` is typed as plain strings.
 */
function columnFields(): (keyof ImportColumns)[] {
  return Object.keys(COLUMNS) as (keyof ImportColumns)[];
}

export function openImport(): void {
  forget();
  _impShow('file');
  openScreen('m-import');
}

/**
 * Emptying the input matters as much as the two variables: a browser reports no change when the
 * same file is picked again.
 */
function forget(): void {
  _impRows = null;
  _impPreviewList = null;
  control('imp-file').value = '';
}

function _impShow(step: Step): void {
  element('imp-step-file').hidden = step !== 'file';
  element('imp-step-map').hidden = step !== 'map';
  element('imp-step-preview').hidden = step !== 'preview';
  // The first step has no footer button, since choosing a file leads on by itself.
  element('imp-to-preview').hidden = step !== 'map';
  element('imp-to-map').hidden = step !== 'preview';
  element('imp-do-import').hidden = step !== 'preview';
  // The steps share one scrolling parent; without this the preview could open as far down as the
  // column list was left.
  element('imp-step-file').parentElement?.scrollTo(0, 0);
}

/**
 * Nothing is stored before the last check, so a refused file leaves the user at the first step.
 */
async function _impOnFile(input: HTMLInputElement): Promise<void> {
  const file = input.files?.[0];
  if (!file) return;
  let rows: string[][];
  try {
    // The raw bytes are handed over because `file.text()` would read any file as UTF-8; here
    // `textOfCSV` decides.
    rows = _impParseCSV(textOfCSV(new Uint8Array(await file.arrayBuffer())));
  } catch {
    toast('Could not read that file');
    return;
  } finally {
    input.value = ''; // The same file can be chosen again once it has been mended.
  }
  // An empty file gives no `headers`, and one with only a header line gives no `customers`; both
  // end at the same message.
  const [headers, ...customers] = rows;
  if (!headers || !customers.length) {
    toast('No rows found in that file');
    return;
  }
  const guessed = _impGuess(headers);
  // The header line goes along too: where no header is recognised, any cell holding just an e-mail
  // address or phone number lets the file through.
  if (!hasCustomers(guessed, rows)) {
    toast('No column with names, phones or e-mails in that file');
    return;
  }
  _impRows = { headers, rows: customers };
  _impRenderMap(headers, guessed);
  _impShow('map');
}

function _impRenderMap(headers: readonly string[], guessed: ImportColumns): void {
  for (const field of columnFields()) {
    // The name is the one field without "none". If no header fits it, as with "Kunde", the first
    // column is preselected.
    _impFillSelect(`imp-${field}`, headers, guessed[field], field !== 'name');
  }
  // Has to be one of `CUSTOMER_TYPES`: a select given an unknown value is left blank.
  control('imp-type').value = 'Other';
}

/**
 * An option's value is the column's index and its label the header, so equal headers stay
 * distinct. A blank third header reads "Column 3" and has the value "2".
 */
function _impFillSelect(
  id: string,
  headers: readonly string[],
  selected: number,
  allowNone: boolean,
): void {
  const columns = headers.map(
    (header, column) => new Option(header.trim() || `Column ${column + 1}`, String(column)),
  );
  element(id).replaceChildren(...(allowNone ? [new Option('— none —', '-1')] : []), ...columns);
  // Without a guess the first choice stands.
  if (selected >= 0) control(id).value = String(selected);
}

function _impToPreview(): void {
  // The fallback works on the string, before the conversion: "0" counts as filled, so the first
  // column survives, while a blank select becomes -1.
  const columns = Object.fromEntries(
    columnFields().map((field) => [field, Number(control(`imp-${field}`).value || -1)]),
  ) as Record<keyof ImportColumns, number>;
  if (columns.name < 0) {
    toast('Pick the Name column');
    return;
  }
  const rows = _impRows?.rows ?? [];
  const candidates = _impBuild(columns, rows);
  if (!candidates.length) {
    toast('No named rows found');
    return;
  }
  const { kept, skipped } = _impDedupe(candidates, lists.custs);
  _impPreviewList = kept;
  // Of 10 rows with 2 nameless and 3 known, this passes 5 kept, 3 skipped and 2 nameless; together
  // they account for each row below the header.
  paint('imp-step-preview', preview(kept, skipped, rows.length - candidates.length));
  _impShow('preview');
}

function preview(
  kept: readonly ImportCandidate[],
  skipped: number,
  nameless: number,
): TemplateResult {
  const more = kept.length - PREVIEW_MAX;
  return html`
    <h2>${counted(kept.length, 'new customer')} to import</h2>
    ${
      skipped
        ? html`<p class="soft">
            ${skipped} skipped — already in your list or repeated in the file
          </p>`
        : nothing
    }
    ${nameless ? html`<p class="soft">${nameless} left out — no name in that column</p>` : nothing}
    ${
      kept.length
        ? html`<div class="cards">${kept.slice(0, PREVIEW_MAX).map(candidateCard)}</div>`
        : emptyState(
            'users',
            'Nothing new to import',
            'Everyone in this file is already in your customers.',
          )
    }
    ${more > 0 ? html`<p class="soft">… and ${more} more</p>` : nothing}
  `;
}

/**
 * Only the name is sure to be filled, as `_impBuild` drops rows without one; the other lines go
 * when empty.
 */
function candidateCard({ name, phone, email, address }: ImportCandidate): TemplateResult {
  return html`<div class="card">
    <span class="card-title">${name}</span>
    ${phone ? html`<span class="card-line">${ICO.phone} ${phone}</span>` : nothing}
    ${email ? html`<span class="card-line">${ICO.mail} ${email}</span>` : nothing}
    ${address ? html`<span class="card-line">${address}</span>` : nothing}
  </div>`;
}

function _impDoImport(): void {
  // Compared with the saved customers once more, as they may have changed since the preview. A
  // second press after an import finds the list forgotten and stores nothing twice.
  const { kept } = _impDedupe(_impPreviewList ?? [], lists.custs);
  if (!kept.length) {
    toast('Nothing to import');
    return;
  }
  const type = control('imp-type').value;
  // The candidate is spread last, so a field added to `ImportCandidate` under one of the names
  // above would override the value set here.
  const imported = kept.map((candidate) => ({
    id: freshId('c_'),
    type,
    custTaxNo: '',
    notes: '',
    ...candidate,
  }));
  put('custs', ...imported);
  toast(`${counted(kept.length, 'customer')} imported`);
  closeScreen('m-import');
  forget();
}
