/**
 * The full-screen chooser through which a form picks a saved record. The choice itself is held by
 * a hidden select of the form, which everything else goes on reading and setting.
 */
import { guarded } from '#core/guard';
import { toast } from '#ui/message-bar';
import { control, element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';

export interface PickerRow {
  /** The value written into the hidden select. */
  id: string;
  title: string;
  sub?: string;
  meta?: string;
  badge?: string;
  /** The badge's hue, as `badgeCls` of #ui/status-look gives it. */
  badgeCls?: string;
  /** The hue of the stripe along the row's leading edge. */
  accent?: 'blue' | 'gold' | 'green';
  /** What typing is matched against, from `_rpNorm`. */
  search: string;
}

interface PickerGroup {
  label?: string;
  items: PickerRow[];
}

export interface RecordPickerOptions {
  title?: string;
  /** A line under the title. */
  what?: string;
  groups: PickerGroup[];
  /** Id of the current choice. */
  current?: string;
  /** Gets '' and no row when the choice was cleared. */
  onPick: (id: string, row?: PickerRow) => void;
  /** With both set, a button at the foot makes a new record. */
  newLabel?: string;
  onNew?: () => void;
  /** With it, a first row clears the choice. */
  noneLabel?: string;
  emptyText?: string;
  searchPlaceholder?: string;
}

/** So many rows are drawn, and as many more whenever scrolling nears their end. */
const ROWS_AT_ONCE = 60;
const NEAR_END_PX = 800;

/** The open picker. */
let _rpCtx: (RecordPickerOptions & { q: string; drawn: number }) | null = null;

export function recordPickerScreen(): TemplateResult {
  return html`<div @keydown=${onKey}>
    ${screen({
      id: 'm-recpick',
      title: '',
      titleId: 'rp-title',
      onClosed: () => (_rpCtx = null),
      body: html`
        <div class="record-search">
          <p id="rp-what" class="soft"></p>
          <input
            id="rp-search"
            type="search"
            aria-label="Search"
            autocomplete="off"
            autocorrect="off"
            autocapitalize="none"
            spellcheck="false"
            @input=${(event: Event) => rpSearch((event.target as HTMLInputElement).value)}
          />
          <p id="rp-count" class="soft" role="status"></p>
        </div>
        <div id="rp-list" @scroll=${drawMore}></div>
        <footer class="fs-foot" id="rp-foot"></footer>
      `,
    })}
  </div>`;
}

export function openRecordPicker(options: RecordPickerOptions): void {
  const groups = options.groups.filter((group) => group.items.length);
  _rpCtx = { ...options, groups, q: '', drawn: ROWS_AT_ONCE };
  const search = control('rp-search');
  search.value = '';
  search.placeholder = options.searchPlaceholder ?? 'Search…';
  renderRecordPicker();
  openScreen('m-recpick');
  element('rp-list').scrollTop = 0;
}

function closeRecordPicker(): void {
  closeScreen('m-recpick');
}

function renderRecordPicker(): void {
  if (!_rpCtx) return;
  const { title = 'Pick one', what = '', groups, current, noneLabel, newLabel, onNew } = _rpCtx;
  const { q, drawn, emptyText = 'Nothing to choose from yet.' } = _rpCtx;
  paint('rp-title', title);
  paint('rp-what', what);
  element('rp-what').hidden = !what;
  element('rp-foot').hidden = !newLabel || !onNew;
  paint('rp-foot', html`<button type="button" class="btn" @click=${rpNew}>+ ${newLabel}</button>`);

  const rows = groups.flatMap((group, groupIndex) =>
    group.items.map((row, index) => ({ group, groupIndex, row, index })),
  );
  const found = rows.filter(({ row }) => _rpMatch(q, row.search));
  const of = found.length < rows.length ? `${found.length} of ${rows.length}` : '';
  paint('rp-count', rows.length ? of || `${rows.length} to choose from` : '');

  if (!found.length) {
    const text = rows.length ? `Nothing matches “${q}”.` : emptyText;
    paint('rp-list', html`<p class="empty">${text}</p>`);
    return;
  }
  paint(
    'rp-list',
    html`
      ${
        noneLabel && !q
          ? html`<button type="button" class="record soft" @click=${() => rpPick(-1, -1)}>
              <span>${noneLabel}</span>${current ? nothing : tick()}
            </button>`
          : nothing
      }
      ${found.slice(0, drawn).map(({ group, groupIndex, row, index }, place) => {
        const isFirst = group !== found[place - 1]?.group;
        return html`${
          isFirst && group.label && groups.length > 1 ? html`<h2>${group.label}</h2>` : nothing
        }${recordRow(row, row.id === current, () => rpPick(groupIndex, index))}`;
      })}
    `,
  );
}

function recordRow(row: PickerRow, chosen: boolean, pick: () => void): TemplateResult {
  const { title, sub, meta, badge, badgeCls = 'grey', accent = '' } = row;
  return html`<button type="button" class="record ${accent}" @click=${pick}>
    <span class="card-title">${title || '(no name)'}</span>
    ${sub ? html`<span class="card-line">${sub}</span>` : nothing}
    ${meta ? html`<span class="card-line record-meta">${meta}</span>` : nothing}
    <span class="card-side">
      ${badge ? html`<span class="badge ${badgeCls}">${badge}</span>` : nothing}
      ${chosen ? tick() : nothing}
    </span>
  </button>`;
}

function tick(): TemplateResult {
  return html`<span class="record-tick" role="img" aria-label="Chosen">✓</span>`;
}

function rpSearch(text: string): void {
  if (!_rpCtx) return;
  Object.assign(_rpCtx, { q: text, drawn: ROWS_AT_ONCE });
  renderRecordPicker();
  element('rp-list').scrollTop = 0;
}

function drawMore(): void {
  const { scrollTop, clientHeight, scrollHeight } = element('rp-list');
  if (!_rpCtx || scrollTop + clientHeight < scrollHeight - NEAR_END_PX) return;
  _rpCtx.drawn += ROWS_AT_ONCE;
  renderRecordPicker();
}

/** Picks a row of a group; -1 and -1 stand for the row that clears the choice. */
function rpPick(groupIndex: number, index: number): void {
  const row = _rpCtx?.groups[groupIndex]?.items[index];
  if (!_rpCtx || (!row && groupIndex !== -1)) return;
  const { onPick } = _rpCtx;
  // Closed first, so that whatever the form opens next lands on the form.
  closeRecordPicker();
  if (!succeeds(() => onPick(row?.id ?? '', row))) toast('Could not use that one');
}

function rpNew(): void {
  const onNew = _rpCtx?.onNew;
  if (!onNew) return;
  closeRecordPicker();
  if (!succeeds(onNew)) toast('Could not open that');
}

function succeeds(call: () => void): boolean {
  return (
    guarded('record picker', () => {
      call();
      return true;
    }) === true
  );
}

/** Typing searches from anywhere on the screen; the arrows walk through search box and rows. */
function onKey(event: KeyboardEvent): void {
  const search = control('rp-search');
  const rows = [...element('rp-list').querySelectorAll('button')];
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (step) {
    const place = rows.indexOf(document.activeElement as HTMLButtonElement) + step;
    (rows[place] ?? (step < 0 ? search : rows.at(-1)))?.focus();
  } else if (event.key === 'Enter' && event.target === search) {
    if (search.value.trim()) rows[0]?.click();
  } else if (event.key === 'Escape') {
    closeRecordPicker();
  } else {
    const types = event.key.length === 1 && event.key !== ' ';
    if (types && !event.ctrlKey && !event.metaKey && !event.altKey) search.focus();
    return;
  }
  event.preventDefault();
}

/** Text as it is searched: the letters a to z and digits, everything else as one blank. */
export function _rpNorm(text: string | null | undefined): string {
  return (text ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}

/** Whether every word of the query stands somewhere in the row's search text. */
export function _rpMatch(query: string, search: string): boolean {
  return _rpNorm(query)
    .split(' ')
    .every((word) => search.includes(word));
}

/** Writes a choice into a form's hidden select, as if it had been changed by hand. */
export function _rpSetSelect(selectId: string, value: string): HTMLSelectElement | null {
  const select = document.getElementById(selectId) as HTMLSelectElement | null;
  if (!select) return null;
  select.value = value;
  // A choice that the list leaves out, such as a closed job, still holds.
  if (value && select.value !== value) select.add(new Option('(selected)', value, true, true));
  select.dispatchEvent(new Event('change', { bubbles: true }));
  return select;
}

/** Paints the button that opens a picker: `pickField` of #ui/parts. */
export function _rpSyncBtn(
  buttonId: string,
  mainId: string,
  subId: string,
  main: string,
  sub: string,
  chosen: boolean,
): void {
  const button = document.getElementById(buttonId);
  if (!button) return;
  button.classList.toggle('chosen', chosen);
  paint(mainId, main);
  paint(subId, sub);
}
