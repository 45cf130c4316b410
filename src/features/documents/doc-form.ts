/** The fixed part of the document form; the editor fills it and adapts it to the document. */
import {
  clearVisitSlot,
  openVisitSlotPicker,
  syncVisitWhenBtn,
  toggleVisitWhenManual,
} from '#features/slots/visit-when';
import { reportAiContent } from '#services/ai';
import { control, html, type TemplateResult } from '#ui/paint';
import { pickField, screen } from '#ui/parts';
import { customerBlock } from './doc-customer';
import { draft } from './doc-draft';
import { docType, drawTotals, isUnpricedVisit } from './doc-form-look';
import { lineItemsBlock } from './doc-lines';
import { docPhotosBlock } from './doc-photos';
import { calculatorScreen } from './price-calculator';
import { savedItemsScreen } from './saved-items';
import { delDoc, saveAndPreviewDoc, saveAndSendDoc, saveDoc } from './doc-save';
import { generateScope } from './doc-wording';

/**
 * Puts the form beside the saved items and the calculator as screens of their own, so that all
 * three are in the page together.
 */
export function documentEditorScreens(): TemplateResult {
  return html`${docFormScreen()}${savedItemsScreen()}${calculatorScreen()}`;
}

/**
 * Lays out the form with empty controls. Other modules find these by id: fillDocForm writes the
 * values, docFormFields reads them back and docType hides rows that don't suit the type. The two
 * footer buttons have no label until docType paints one, so it has to run once the form is in the
 * page. The hidden d-jobid field carries the link to a job through an edit; left empty, it is read
 * back as null.
 */
function docFormScreen(): TemplateResult {
  return screen({
    id: 'm-doc',
    title: 'New Quote',
    actions: html`<button type="button" class="btn danger small" id="d-delete" @click=${delDoc}>
      Delete
    </button>`,
    body: html`
      <div class="field-row">
        <label class="field">
          <span class="label">Type</span>
          <select id="d-type" @change=${docType}>
            <option value="quote">Quote</option>
            <option value="invoice">Invoice</option>
          </select>
        </label>
        <label class="field">
          <span class="label">Date</span><input id="d-date" type="date" />
        </label>
      </div>
      ${visitBlock()} ${customerBlock()} ${workBlock()} ${lineItemsBlock()} ${priceBlock()}
      ${docPhotosBlock()} ${paidBlock()}
      <input id="d-jobid" type="hidden" />
    `,
    footer: html`
      <button type="button" class="btn gold" id="d-send" @click=${saveAndSendDoc}></button>
      <button type="button" class="btn" id="d-save" @click=${saveFromSecondButton}></button>
    `,
  });
}

/**
 * The second button has two jobs. The choice is made at the click, from the form as it is then: a
 * quote with a visit but no price is just saved, and anything else is saved and previewed.
 */
function saveFromSecondButton(): void {
  if (isUnpricedVisit()) saveDoc();
  else saveAndPreviewDoc();
}

/**
 * Offers two ways to set a visit, a slot picker and inputs for typing. The inputs are in the page
 * even while their block is hidden, and docFormFields reads date, time and length from them, so
 * their ids must stay whichever way was used. docType hides the whole row for an invoice.
 */
function visitBlock(): TemplateResult {
  // Changes in the three inputs bubble up to the block around them, so one listener serves them
  // all. The pick button is brought into line with the typed values, and docType runs because a
  // date can turn an unpriced quote into a booking, or back.
  const onChange = () => {
    syncVisitWhenBtn();
    docType();
  };
  // The length select is empty here; fillDocForm offers its choices, including a length that isn't
  // in the usual list.
  return html`<div id="d-visit-row">
    ${pickField({ id: 'd-visit', label: 'Site visit', icon: 'cal', open: openVisitSlotPicker })}
    <div class="doc-visit-links">
      <button type="button" class="link" id="d-visit-toggle" @click=${toggleVisitWhenManual}>
        type it in instead
      </button>
      <button type="button" class="link" id="d-visit-clear" @click=${clearVisitSlot}>
        clear visit
      </button>
    </div>
    <div id="d-visit-manual" hidden @change=${onChange}>
      <label class="field">
        <span class="label">Site visit date</span><input id="d-visit" type="date" />
      </label>
      <div class="field-row">
        <label class="field">
          <span class="label">Visit time</span><input id="d-visit-time" type="time" />
        </label>
        <label class="field">
          <span class="label">How long?</span
          ><select id="d-visit-duration"></select>
        </label>
      </div>
    </div>
  </div>`;
}

/**
 * These three inputs are filled and read through the TEXTS table in doc-fields.ts, so a renamed id
 * has to change there as well.
 */
function workBlock(): TemplateResult {
  return html`<div class="doc-pair">
      <label class="field">
        <span class="label">Site Address</span>
        <input id="d-addr" autocomplete="off" placeholder="Full street address" />
      </label>
      <label class="field">
        <span class="label">Site Contact</span>
        <input id="d-scontact" autocomplete="off" placeholder="Contact name at site" />
      </label>
    </div>
    <label class="field">
      <span class="label">Description / Job Ref</span>
      <input id="d-desc" autocomplete="off" />
      <div class="acd" id="d-desc-ac"></div>
    </label>`;
}

/**
 * Gathers what affects the price and how the client sees it. The GST options use the texts '0' and
 * '10' because documents store them that way and the code compares them as text. GST and the
 * deposit switch call drawTotals, since both change the sums shown but not which rows belong to
 * the type.
 */
function priceBlock(): TemplateResult {
  // The scope is copied to the draft on each keystroke, because docFormFields saves it from there
  // and renderBundleToggle writes the draft back into the field. Without this, switching the view
  // would bring back the older text.
  const onScope = (event: Event) => {
    draft._docScope = (event.target as HTMLTextAreaElement).value;
  };
  // The segments box is empty until renderBundleToggle paints its two buttons, and the scope
  // button gets its label elsewhere too.
  return html`<div class="doc-pair">
      <label class="field" id="d-gst-field">
        <span class="label">GST</span>
        <select id="d-gst" @change=${drawTotals}>
          <option value="0">No GST</option>
          <option value="10">Include GST (10%)</option>
        </select>
      </label>
      <div class="field">
        <span class="label" id="d-bundle-label">Client sees</span>
        <div class="segments" id="d-bundle" role="group" aria-labelledby="d-bundle-label"></div>
      </div>
    </div>
    <div id="d-scope-block">
      <label class="field">
        <span class="label">Scope of work (client-facing)</span>
        <textarea id="d-scope" @input=${onScope}></textarea>
      </label>
      <div class="doc-buttons">
        <button type="button" class="btn small" id="d-scope-btn" @click=${generateScope}></button>
        <button
          type="button"
          class="btn small quiet"
          @click=${() => reportAiContent('quote-scope', control('d-scope').value)}
        >
          Report AI content
        </button>
      </div>
    </div>
    <label class="field">
      <span class="label">Notes / Terms</span><textarea id="d-notes"></textarea>
    </label>
    <div id="d-deposit-row">
      <label class="switch">
        <input type="checkbox" id="d-deposit-req" @change=${drawTotals} />
        <span>Require 50% deposit to start work</span>
      </label>
      <p class="notice gold" id="d-deposit"></p>
    </div>`;
}

/**
 * Shown for invoices, while quotes have the visit and deposit rows instead. The status select is
 * filled by fillDocForm, so a status outside the usual three, such as a cancelled one, can be
 * offered and kept. The minimum of 0 is a limit for the browser's input; docFormFields applies its
 * own, so a typed -5 is stored as 0.
 */
function paidBlock(): TemplateResult {
  return html`<div class="field-row" id="d-paid-row">
    <label class="field">
      <span class="label">Invoice Status</span
      ><select id="d-status"></select>
    </label>
    <label class="field">
      <span class="label">Amount Paid ($)</span>
      <input id="d-paid" type="number" inputmode="decimal" min="0" step="0.01" placeholder="0.00" />
    </label>
  </div>`;
}
