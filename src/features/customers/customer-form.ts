import { guarded } from '#core/guard';
import { editedRecord, freshId } from '#core/records';
import type { Customer } from '#core/types';
import { lists } from '#data/lists';
import { find, put, remove } from '#data/records';
import { pickContact } from '#features/inbox/device-contacts';
import { ask } from '#ui/dialogs';
import { checkHint, contactField } from '#ui/field-checks';
import { flashField } from '#ui/flash-field';
import { fillTexts, readTexts } from '#ui/form-texts';
import { toast } from '#ui/message-bar';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { iconButton, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { CUSTOMER_TYPES } from './customer-book';

/** The fields of the form and the controls that hold them. */
const FIELDS = {
  name: 'c-name',
  type: 'c-type',
  phone: 'c-phone',
  email: 'c-email',
  address: 'c-address',
  custTaxNo: 'c-tax',
  notes: 'c-notes',
} as const;

/** What the form opened with: the customer (null for a new one) and the texts of its controls. */
let opened: { record: Customer | null; fields: Partial<Record<keyof typeof FIELDS, string>> } = {
  record: null,
  fields: {},
};
let _clientSavedHook: ((customer: Customer) => void) | null = null;

/**
 * The next save of a new customer calls this once, to fill the form that asked for one; the save
 * of an existing customer forgets it.
 */
export function armClientSavedHook(callback: (customer: Customer) => void): void {
  _clientSavedHook = callback;
}

export function customerFormScreen(): TemplateResult {
  return screen({
    id: 'm-client',
    title: 'New Customer',
    actions: html`<button type="button" class="btn danger small" id="c-delete" @click=${delClient}>
      Delete
    </button>`,
    body: html`
      <label class="field">
        <span class="label">Name / Company</span><input id="c-name" autocomplete="off" />
      </label>
      <label class="field">
        <span class="label">Type</span>
        <select id="c-type">
          ${CUSTOMER_TYPES.map((type) => html`<option>${type}</option>`)}
        </select>
      </label>
      <div class="field">
        <label class="label" for="c-phone">Phone</label>
        <div class="field-button">
          <input id="c-phone" data-check="phone" type="tel" autocomplete="off" />
          ${iconButton('user', 'Fill from contacts', fillFromContacts, '')}
        </div>
        ${checkHint('phone')}
      </div>
      ${contactField('email', { id: 'c-email', label: 'Email' })}
      <label class="field">
        <span class="label">Address</span><input id="c-address" autocomplete="off" />
      </label>
      ${contactField('abn', { id: 'c-tax', label: 'ABN' })}
      <label class="field"
        ><span class="label">Notes</span><textarea id="c-notes"></textarea>
      </label>
    `,
    footer: html`<button type="button" class="btn gold" @click=${saveClient}>
      Save Customer
    </button>`,
  });
}

function fillFromContacts(): Promise<void> {
  return pickContact(FIELDS.phone, FIELDS.name, FIELDS.email, FIELDS.address);
}

export function newClient(): void {
  openForm('New Customer', null);
}

export function viewCust(id: string): void {
  const customer = find('custs', id);
  if (customer) openForm('Edit Customer', customer);
}

function openForm(title: string, record: Customer | null): void {
  const shown: Partial<Customer> = record ?? { type: CUSTOMER_TYPES[0] };
  fillTexts(FIELDS, shown);
  opened = { record, fields: readTexts(FIELDS) };
  paint('m-client-title', title);
  element('c-delete').hidden = !record;
  openScreen('m-client');
}

export function saveClient(): void {
  const fields = readTexts(FIELDS);
  if (!fields.name) {
    toast('Name required');
    flashField(FIELDS.name);
    return;
  }
  const { record } = opened;
  const customer = record
    ? editedRecord(lists.custs, record, opened.fields, fields)
    : { id: freshId('c_'), ...fields };
  put('custs', customer);
  closeScreen('m-client');

  const hook = _clientSavedHook;
  _clientSavedHook = null;
  if (!record && hook) guarded('client saved', () => hook(customer));
}

export async function delClient(): Promise<void> {
  const id = opened.record?.id;
  if (!id || !(await ask('Delete this customer?', { yes: 'Delete', danger: true }))) return;
  remove('custs', id);
  closeScreen('m-client');
}
