/*
 * Draws the extra lines of the job form and lets the user add and remove them. The lines live in
 * jobDraft._jobLines, which openJobForm fills; each change alters that list in place and then
 * paints it again as a whole. Nothing is stored here: editedJob merges the lines into the job
 * later.
 */
import { dollars, eachPrice, lineTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import type { LineItem } from '#core/types';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { jobDraft } from './job-draft';

/** The box of the job form for work beyond the price. */
export function jobLinesBox(): TemplateResult {
  return html`<div class="panel">
    <h3>Extra work / line items</h3>
    <p class="hint">
      Add billable lines as you go — extras beyond the original scope. These pre-fill the invoice.
    </p>
    <div id="j-lines-list"></div>
    <label class="field">
      <span class="label">Description</span>
      <input id="j-line-desc" autocomplete="off" placeholder="e.g. extra sleepers" />
    </label>
    <div class="field-row">
      <label class="field">
        <span class="label">Qty</span>
        <input id="j-line-qty" type="number" inputmode="decimal" min="0" step="any" value="1" />
      </label>
      <label class="field">
        <span class="label">Price $</span>
        <input id="j-line-price" type="number" inputmode="decimal" step="0.01" />
      </label>
    </div>
    <button type="button" class="btn small wide" @click=${addJobLine}>+ Add line</button>
  </div>`;
}

export function renderJobLines(): void {
  const { _jobLines: lines } = jobDraft;
  paint(
    'j-lines-list',
    lines.length
      ? html`<ul class="job-lines">
          ${lines.map(jobLine)}
        </ul>`
      : html`<p class="soft">No extra lines yet.</p>`,
  );
}

/**
 * The place is the line's index when the list was painted. The Remove button can rely on it
 * because adding and removing both repaint the list.
 */
function jobLine(line: LineItem, place: number): TemplateResult {
  // A saved one has an id.
  return html`<li data-typed=${line.id ? nothing : ''}>
    <span class="job-line-desc">${line.desc}</span>
    <span class="soft">
      ${line.qty || 1} × ${eachPrice(line.price)} = ${dollars(lineTotal(line))}
    </span>
    <button type="button" class="btn small quiet" @click=${() => removeJobLine(place)}>
      Remove
    </button>
  </li>`;
}

export function addJobLine(): void {
  const desc = control('j-line-desc').value.trim();
  // The text is trimmed first, so spaces alone are refused as well, and the other inputs keep what
  // was typed.
  if (!desc) {
    toast('Line needs a description');
    flashField('j-line-desc');
    return;
  }
  // A quantity of zero or less becomes 1 in the line, so an entered 0 is stored as the text "1".
  // The price has no such check.
  const qty = toNumber(control('j-line-qty').value);
  const price = toNumber(control('j-line-price').value);
  // The new line has no id, which is how jobLine tells it from a saved one.
  jobDraft._jobLines.push({ desc, qty: String(qty > 0 ? qty : 1), price, unit: 'item' });
  clearLineInputs();
  renderJobLines();
}

/**
 * The form calls this on opening too, so that a half-typed line does not carry over to the next
 * job.
 */
export function clearLineInputs(): void {
  control('j-line-desc').value = '';
  control('j-line-qty').value = '1';
  control('j-line-price').value = '';
}

/**
 * Removal goes by place and not by content, as two lines may read the same.
 */
function removeJobLine(place: number): void {
  jobDraft._jobLines.splice(place, 1);
  renderJobLines();
}
