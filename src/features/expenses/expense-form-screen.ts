/** The fixed part of the expense form. */
import { fillSubbieFromPaidTo } from '#features/subbies/subbie-picker';
import { contactField } from '#ui/field-checks';
import { html, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { billOnBlock, renderExpBillPreview } from './bill-on-form';
import { categoriesByGroup } from './expense-categories';
import { onCategory, toggleExpRecur } from './expense-form';
import { delExp, saveExp } from './expense-save';

/**
 * Lays out the empty form; openForm fills it by id, sets the title and hides Delete for a new
 * expense. The ids are shared with the TEXTS map in expense-form.ts and with saveExp, so renaming
 * one means changing it there too. Options carry no value of their own, so the category's name is
 * what gets read and stored. The GST values '0' and '10' are the two that openForm and autoGst
 * set.
 */
export function expenseFormScreen(): TemplateResult {
  return screen({
    id: 'm-exp',
    title: 'New Expense',
    titleId: 'e-title',
    actions: html`<button type="button" class="btn danger small" id="e-del" @click=${delExp}>
      Delete
    </button>`,
    body: html`<div class="field-row">
        <label class="field">
          <span class="label">Date</span><input id="e-date" type="date" />
        </label>
        <label class="field">
          <span class="label">Amount ($)</span>
          <input
            id="e-amount"
            type="number"
            inputmode="decimal"
            step="0.01"
            placeholder="0.00"
            @input=${renderExpBillPreview}
          />
        </label>
      </div>
      <label class="field">
        <span class="label">Category</span>
        <select id="e-cat" @change=${onCategory}>
          ${Array.from(
            categoriesByGroup(),
            ([group, categories]) =>
              html`<optgroup label=${group}>
                ${categories.map((category) => html`<option>${category}</option>`)}
              </optgroup>`,
          )}
        </select>
      </label>
      ${subcontractorBlock()}
      <label class="field">
        <span class="label">GST</span>
        <select id="e-gst">
          <option value="0">No GST</option>
          <option value="10">Includes GST (10%)</option>
        </select>
      </label>
      <label class="field">
        <span class="label">Description / Receipt Ref</span>
        <input id="e-note" autocomplete="off" placeholder="e.g. Harbour Timber — receipt #4821" />
      </label>
      <p class="notice green" id="e-receipt" hidden></p>
      ${billOnBlock()} ${recurBlock()}`,
    footer: html`<button type="button" class="btn gold" @click=${saveExp}>Save Expense</button>`,
  });
}

/**
 * saveExp tells the frequencies apart by their values: monthly and quarterly go to startSeries,
 * while 'yearly' saves a single record marked as recurring. openForm unticks the box on each
 * opening and hides the whole block for an expense that already belongs to a series.
 */
function recurBlock(): TemplateResult {
  return html`<div class="panel" id="e-recur-block">
    <label class="switch">
      <input type="checkbox" id="e-recur" @change=${toggleExpRecur} />
      <span>Recurring expense</span>
    </label>
    <label class="field" id="e-recur-options" hidden>
      <span class="label">Frequency</span>
      <select id="e-freq">
        <option value="monthly">Monthly</option>
        <option value="quarterly">Quarterly</option>
        <option value="yearly">Yearly (log once)</option>
      </select>
    </label>
  </div>`;
}

/**
 * togSubFields shows this block only while the category is 'Subcontractors'. Hiding doesn't empty
 * the inputs: their texts are still read, and expenseFields drops them for another category.
 * Switching to another category and back therefore loses nothing that was typed.
 */
function subcontractorBlock(): TemplateResult {
  return html`<div id="e-sub-fields" hidden>
    <label class="field">
      <span class="label">Paid to</span>
      <input
        id="e-paidto"
        autocomplete="off"
        placeholder="Subcontractor name"
        @input=${fillSubbieFromPaidTo}
      />
      <div class="acd" id="e-paidto-ac"></div>
    </label>
    ${contactField('abn', { id: 'e-subtax', label: 'ABN', placeholder: 'e.g. 12 345 678 901' })}
    <label class="field">
      <span class="label">Address</span>
      <input id="e-subaddr" autocomplete="off" placeholder="Subcontractor address" />
    </label>
  </div>`;
}
