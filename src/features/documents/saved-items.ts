/** The price list: a picker for the document editor, and a list to manage from the Saved tab. */
import { eachPrice } from '#core/money';
import { toNumber } from '#core/numbers';
import { changedFields, freshId } from '#core/records';
import type { SavedItem } from '#core/types';
import { lists } from '#data/lists';
import { change, find, put, remove } from '#data/records';
import { maySave } from '#data/roles';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import {
  control,
  element,
  focusField,
  html,
  nothing,
  paint,
  repeat,
  type TemplateResult,
} from '#ui/paint';
import { emptyState, iconButton, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { draft } from './doc-draft';
import { emptyLine, renderLI } from './doc-lines';

/** The screen was opened without a document to add items to. */
let _prodsManage = false;
/** The item in the form, null for a new one, and what the form showed of it. */
let edited: SavedItem | null = null;
/**
 * Filled by reading the inputs back, so that saveProd compares like with like.
 */
let shown: Partial<ReturnType<typeof formFields>> = {};

export function savedItemsScreen(): TemplateResult {
  // Enter in a field submits too. Without preventDefault the browser would load the page anew, and
  // novalidate leaves the checking to saveProd.
  const onSubmit = (event: Event) => {
    event.preventDefault();
    saveProd();
  };
  // The list and the Done button are empty here; open paints both, since they depend on how the
  // screen was opened.
  return screen({
    id: 'm-prods',
    title: 'Saved Items',
    body: html`
      <div id="prod-list"></div>
      <form id="p-form" novalidate @submit=${onSubmit}>
        <div class="section-head"><h2>ADD / EDIT SAVED ITEM</h2></div>
        <label class="field">
          <span class="label">Description</span>
          <input id="p-desc" autocomplete="off" placeholder="e.g. Labour - per hour" />
        </label>
        <div class="field-row">
          <label class="field">
            <span class="label">Unit Price ($)</span>
            <input id="p-price" type="number" inputmode="decimal" min="0" step="0.01" />
          </label>
          <label class="field">
            <span class="label">Qty (default)</span>
            <input
              id="p-qty"
              type="number"
              inputmode="decimal"
              min="0"
              step="0.5"
              placeholder="1"
            />
          </label>
        </div>
        <div class="doc-buttons">
          <button class="btn">Save Item</button>
          <button type="button" class="btn quiet" @click=${clearProdForm}>Clear</button>
        </div>
      </form>
    `,
    footer: html`<button
      type="button"
      class="btn gold"
      id="p-done"
      @click=${() => closeScreen('m-prods')}
    ></button>`,
  });
}

/**
 * Empties the form first, so that an item left in it from an earlier edit isn't what the next save
 * changes.
 */
export function openProductPicker(): void {
  clearProdForm();
  open(false);
}

export function openProdsManage(): void {
  open(true);
}

/**
 * The mode has to be set before the list is painted: itemCard and itemButtons read it while they
 * render.
 */
function open(manage: boolean): void {
  _prodsManage = manage;
  paint('p-done', manage ? '✓ Done' : '✓ Done — back to quote');
  renderProdPickerList();
  openScreen('m-prods');
}

/** The list of the open screen, and the form for those who may change it. */
export function renderProdPickerList(): void {
  const isEditor = maySave('prods');
  element('p-form').hidden = !isEditor;
  paint(
    'prod-list',
    lists.prods.length
      ? html`<div class="cards">${repeat(lists.prods, (item) => item.id, itemCard)}</div>`
      : emptyState('bookmark', `No saved items yet.${isEditor ? ' Add one below.' : ''}`),
  );
}

/**
 * Whoever may not save items still gets the buttons in the picker, because adding to a document
 * needs no such right. In the managing list there would be nothing for them to press.
 */
function itemCard({ id, desc, price }: SavedItem): TemplateResult {
  return html`<div class="card">
    <span class="card-title">${desc}</span>
    <span class="card-line">${eachPrice(price)} each</span>
    ${_prodsManage && !maySave('prods') ? nothing : itemButtons(id, desc)}
  </div>`;
}

/**
 * The item's id is part of the id of its quantity box, which is how addProdToDoc finds the box of
 * the card that was pressed.
 */
function itemButtons(id: string, desc: string | undefined): TemplateResult {
  return html`<span class="prod-buttons">
    <input
      type="number"
      id="prod-qty-${id}"
      aria-label="Quantity"
      inputmode="decimal"
      min="1"
      step="1"
      value="1"
    />
    ${
      _prodsManage
        ? nothing
        : html`<button type="button" class="btn" @click=${() => addProdToDoc(id)}>Add</button>`
    }
    ${
      maySave('prods')
        ? html`${iconButton('edit', `Edit ${desc}`, () => editProd(id))}
          ${iconButton('trash', `Delete ${desc}`, () => delProd(id))}`
        : nothing
    }
  </span>`;
}

/** Adds an item to the open document. The picker stays open for the next one. */
function addProdToDoc(id: string): void {
  const item = find('prods', id);
  if (!item) return;
  const box = control(`prod-qty-${id}`);
  // Less than one is raised to one: 0.5 becomes 1, while 2.5 stays as it is.
  const qty = Math.max(1, toNumber(box.value));
  // Two are enough to tell a lone line from several: without a second, the pop below can remove
  // just the first.
  const [first, second] = draft.lineItems;
  // The empty line that a new document starts with.
  if (first && !second && !first.desc && !first.price) draft.lineItems.pop();
  // Description and price are copied into the line, so a later change to the price list leaves the
  // document as it is.
  draft.lineItems.push({ ...emptyLine(), desc: item.desc ?? '', qty, price: toNumber(item.price) });
  renderLI();
  // The picker stays open, and a typed quantity would otherwise count for the next press as well.
  box.value = '1';
  toast(`Added ${qty}× ${item.desc}`);
}

/**
 * The one reading of the form, used for saving and for noting what was shown. A quantity that is
 * blank or 0 counts as 1.
 */
function formFields() {
  return {
    desc: control('p-desc').value.trim(),
    price: toNumber(control('p-price').value),
    qty: toNumber(control('p-qty').value) || 1,
  };
}

function saveProd(): void {
  const fields = formFields();
  // The description was trimmed, so one of mere spaces is refused too. The form keeps what was
  // typed.
  if (!fields.desc) {
    toast('Description required');
    flashField('p-desc');
    return;
  }
  // An item that was deleted meanwhile stays deleted.
  if (edited) change('prods', edited.id, changedFields(shown, fields));
  else put('prods', { id: freshId('p_'), ...fields });
  // Also forgets the edited item: the next save adds a new one instead of changing this one again.
  clearProdForm();
}

function editProd(id: string): void {
  const item = find('prods', id);
  if (!item) return;
  fillForm(item);
  element('p-form').scrollIntoView();
  focusField('p-desc');
}

function clearProdForm(): void {
  fillForm(null);
}

/**
 * Null empties the form and makes the next save add an item.
 */
function fillForm(item: SavedItem | null): void {
  edited = item;
  control('p-desc').value = item?.desc ?? '';
  // A price of 0 is shown as 0; a missing one leaves the box blank.
  control('p-price').value = String(item?.price ?? '');
  // An item without a quantity shows 1, as formFields would read it. For a new item the box stays
  // blank and its placeholder shows.
  control('p-qty').value = item ? String(toNumber(item.qty) || 1) : '';
  // Must come after the inputs are filled. A price kept as the text 12.50 is read as 12.5 here and
  // again on saving, so an untouched field doesn't look changed.
  shown = formFields();
}

function delProd(id: string): void {
  remove('prods', id);
}
