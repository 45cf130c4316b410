/** The lines of the document editor, drawn from its working copy. */
import { UNITS, unpricedCrewLineIdx } from '#core/document-lines';
import { freshId } from '#core/records';
import { posNum } from '#core/text';
import type { Draft, LineItem } from '#core/types';
import { crewLabel } from '#features/crew/crew-roster';
import { flashField } from '#ui/flash-field';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { element, html, ifDefined, live, paint, repeat, type TemplateResult } from '#ui/paint';
import { iconButton } from '#ui/parts';
import { draft } from './doc-draft';
import { docType } from './doc-form-look';
import { genLineReword, isRewording } from './doc-wording';
import { openCalc } from './price-calculator';
import { openProductPicker } from './saved-items';

/**
 * Only the frame: `renderLI` fills `d-lines` and needs it on the page by then.
 */
export function lineItemsBlock(): TemplateResult {
  return html`<div class="section-head"><h2>Line Items</h2></div>
    <div id="d-lines"></div>
    <div class="doc-buttons">
      <button type="button" class="btn" @click=${addLI}>+ Add Line</button>
      <button type="button" class="btn" @click=${openProductPicker}>Saved Items</button>
    </div>
    <dl class="totals" id="d-total"></dl>`;
}

/** Its id tells it from a line of the same words that somebody else adds. */
export function emptyLine(): Draft<LineItem> {
  // Amounts are strings, as the input fields write them. An empty price lets the placeholder show,
  // where a zero would look like a price that was entered.
  return { id: freshId('l_'), desc: '', qty: '1', price: '' };
}

/** For changes from outside a line's own fields: typing there writes the working copy directly. */
export function renderLI(): void {
  paint(
    'd-lines',
    html`${repeat(
      draft.lineItems,
      // Keyed by the line itself, so that no field changes hands when a line goes.
      (line) => line,
      lineTemplate,
    )}`,
  );
  // Follows every repaint of the lines, as it follows every amount typed in `amountField`. A new
  // description or unit doesn't call it.
  docType();
}

/**
 * The line object and its index do different work here. Typing writes to the object, while the
 * buttons and the field ids go by index. After a line is added or removed the list has to be
 * painted again, or a button would act on its neighbour.
 */
function lineTemplate(line: Draft<LineItem>, index: number): TemplateResult {
  const place = `Line ${index + 1}`;
  // While a line is being reworded its description is read-only, so nothing typed can collide with
  // the new text.
  const busy = isRewording(line);
  return html`<div class="doc-line" role="group" aria-label=${place}>
    <div class="doc-line-head">
      <h3>${place}</h3>
      <button
        type="button"
        class="btn small quiet ${busy ? 'busy' : ''}"
        @click=${() => genLineReword(index)}
      >
        ${busy ? 'Rewording...' : html`${ICO.spark} Reword`}
      </button>
      <button
        type="button"
        class="btn icon quiet"
        aria-label="Remove line"
        ?hidden=${draft.lineItems.length < 2}
        @click=${() => rmLI(index)}
      >
        ${ICO.close}
      </button>
    </div>
    <textarea
      class="doc-line-desc"
      id="d-line-desc-${index}"
      aria-label="Description"
      placeholder="Description of work"
      ?readonly=${busy}
      .value=${live(line.desc)}
      @input=${(event: Event) => {
        line.desc = (event.target as HTMLTextAreaElement).value;
      }}
    ></textarea>
    ${amountField(line, 'qty', 'Qty')} ${unitField(line)}
    ${amountField(line, 'price', 'Price ($)', `d-line-price-${index}`)}
    ${iconButton('calculator', 'Calculator', () => openCalc(index), '')}
  </div>`;
}

function amountField(
  line: Draft<LineItem>,
  field: 'qty' | 'price',
  label: string,
  id?: string,
): TemplateResult {
  // Writes into the line object that `draft.lineItems` holds, so the working copy is up to date
  // without a repaint.
  const write = (event: Event) => {
    const input = event.target as HTMLInputElement;
    // A price below zero is a discount.
    const amount = field === 'price' ? input.value : posNum(input.value);
    // Touches the field only when `posNum` has changed the text, which leaves ordinary typing
    // undisturbed. A price is taken as typed and never written back.
    if (amount !== input.value) input.value = amount;
    line[field] = amount;
    docType();
  };
  // `live` compares with what the field holds now, not with what was last drawn. Typing changes
  // the field without a repaint, so a later change back to the last drawn value would otherwise be
  // skipped.
  return html`<label class="field">
    <span class="label">${label}</span>
    <input
      type="number"
      id=${ifDefined(id)}
      inputmode="decimal"
      min=${ifDefined(field === 'qty' ? 0 : undefined)}
      step="any"
      placeholder=${field === 'price' ? '0.00' : ''}
      .value=${live(String(line[field]))}
      @input=${write}
    />
  </label>`;
}

function unitField(line: Draft<LineItem>): TemplateResult {
  // A line without a unit shows as 'item', but nothing is stored until the person picks one.
  const unit = line.unit || 'item';
  // A unit that `UNITS` doesn't list gets an option of its own, labelled with its own name.
  // Without it the select couldn't show what the line holds.
  const units = unit in UNITS ? UNITS : { ...UNITS, [unit]: unit };
  const write = (event: Event) => {
    line.unit = (event.target as HTMLSelectElement).value;
  };
  return html`<label class="field">
    <span class="label">Unit</span>
    <select @change=${write}>
      ${Object.entries(units).map(
        ([value, label]) =>
          html`<option value=${value} .selected=${live(value === unit)}>${label}</option>`,
      )}
    </select>
  </label>`;
}

function addLI(): void {
  draft.lineItems.push(emptyLine());
  renderLI();
  // The field exists only once `renderLI` has painted it, so the focus comes last. With two lines
  // before, the new one is at index 2 and its field is `d-line-desc-2`.
  element(`d-line-desc-${draft.lineItems.length - 1}`).focus();
}

function rmLI(index: number): void {
  // The editor keeps at least one line; the remove button is hidden by the same condition.
  if (draft.lineItems.length < 2) return;
  // The remaining line objects stay the same ones, so `repeat` moves their fields along with them.
  draft.lineItems.splice(index, 1);
  renderLI();
}

/** Takes the person to the first line from a crew phone that has no price; false without one. */
export function flashUnpricedCrewLine(): boolean {
  const index = unpricedCrewLineIdx(draft.lineItems);
  // An index with no line behind it gives undefined, and that is how "none found" turns into
  // false.
  const line = draft.lineItems[index];
  if (!line) return false;
  const who = crewLabel(line._by) || 'Your crew';
  toast(`${who} added this line — it has no price`);
  // Relies on the id that `lineTemplate` gives the price field at this index, so the two have to
  // change together.
  flashField(`d-line-price-${index}`);
  return true;
}
