/** The customer's part of the document form. */
import {
  autofillDoc,
  docNameTyped,
  openDocClientPicker,
  syncDocClientBtn,
} from '#features/records/customer-pickers';
import { contactField } from '#ui/field-checks';
import { control, element, html, type TemplateResult } from '#ui/paint';
import { pickField } from '#ui/parts';

export function customerBlock(): TemplateResult {
  const onName = () => {
    syncDocClientBtn();
    _toggleSaveClientRow();
  };
  return html`
    ${pickField({ id: 'd-cust', label: 'Customer', icon: 'user', open: openDocClientPicker })}
    <select
      id="d-cust"
      hidden
      @change=${(event: Event) => autofillDoc((event.target as HTMLSelectElement).value)}
    ></select>
    <label class="field">
      <span class="label">Or quick name</span>
      <input
        id="d-cname"
        autocomplete="off"
        placeholder="Name if not in list"
        @input=${onName}
        @change=${docNameTyped}
      />
    </label>
    <div class="doc-pair">
      ${contactField('email', { id: 'd-cemail', label: 'Customer email' })}
      ${contactField('phone', { id: 'd-cphone', label: 'Customer phone' })}
      <label class="field">
        <span class="label">Client address</span>
        <input id="d-caddr" autocomplete="off" placeholder="Their own, not the job site" />
      </label>
      ${contactField('email', { id: 'd-ccemail', label: 'CC email' })}
    </div>
    <label class="tick" id="d-saveclient-row">
      <input type="checkbox" id="d-saveclient" /><span>Save to my clients</span>
    </label>
  `;
}

/** Offers to save a customer only while a new one is typed. */
export function _toggleSaveClientRow(): void {
  const typed = control('d-cname').value.trim();
  element('d-saveclient-row').hidden = !typed || Boolean(control('d-cust').value);
  if (!typed) control('d-saveclient').checked = false;
}
