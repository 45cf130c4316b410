/** The customer's part of the document form. */
import { folded } from '#core/text';
import { find } from '#data/records';
import {
  autofillDoc,
  openDocClientPicker,
  syncDocClientBtn,
} from '#features/records/customer-pickers';
import { contactField } from '#ui/field-checks';
import { control, element, html, type TemplateResult } from '#ui/paint';
import { pickField } from '#ui/parts';
import { draft } from './doc-draft';

export function customerBlock(): TemplateResult {
  const onName = () => {
    syncDocClientBtn();
    _toggleSaveClientRow();
  };
  const onNameDone = () => {
    letGoOfCustomer();
    onName();
  };
  const onEmail = () => {
    draft.emailTyped = true;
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
        @change=${onNameDone}
      />
    </label>
    <div class="doc-pair">
      ${contactField('email', { id: 'd-cemail', label: 'Customer email', typed: onEmail })}
      ${contactField('phone', { id: 'd-cphone', label: 'Customer phone' })}
      <label class="field">
        <span class="label">Client address</span>
        <input id="d-caddr" autocomplete="off" placeholder="Their own, not the job site" />
      </label>
      <label class="field">
        <span class="label">CC email</span>
        <input id="d-ccemail" type="email" autocomplete="off" />
      </label>
    </div>
    <label class="tick" id="d-saveclient-row">
      <input type="checkbox" id="d-saveclient" /><span>Save to my clients</span>
    </label>
  `;
}

/** The controls that a picked customer's details stand in. */
const DETAILS = { email: 'd-cemail', phone: 'd-cphone', address: 'd-caddr' } as const;

/**
 * A typed name that isn't the picked customer's any more is somebody else's, and what was filled in
 * with that customer goes: the document must not reach them.
 */
function letGoOfCustomer(): void {
  const customer = find('custs', control('d-cust').value);
  const typed = folded(control('d-cname').value);
  if (!customer || !typed || typed === folded(customer.name)) return;
  control('d-cust').value = '';
  for (const [detail, id] of Object.entries(DETAILS)) {
    const field = control(id);
    if (field.value.trim() === customer[detail as keyof typeof DETAILS]) field.value = '';
  }
}

/** Offers to save a customer only while a new one is typed. */
export function _toggleSaveClientRow(): void {
  const typed = control('d-cname').value.trim();
  element('d-saveclient-row').hidden = !typed || Boolean(control('d-cust').value);
  if (!typed) control('d-saveclient').checked = false;
}
