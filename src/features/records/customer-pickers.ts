/** The customer buttons of the job form and of the quote and invoice form. */
import { counted, dotted, folded } from '#core/text';
import { find } from '#data/records';
import { custsSorted, fillCustDD, jobCount } from '#features/customers/customer-book';
import { armClientSavedHook, newClient } from '#features/customers/customer-form';
import { _toggleSaveClientRow } from '#features/documents/doc-customer';
import { jobStepCheck } from '#features/jobs/job-form';
import { checkField } from '#ui/field-checks';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import type { ScreenId } from '#ui/screen-ids';
import { _screenStack } from '#ui/screens';
import {
  _rpNorm,
  _rpSetSelect,
  _rpSyncBtn,
  openRecordPicker,
  type PickerRow,
} from './record-picker';

interface CustomerForm {
  screen: ScreenId;
  /** The hidden select that holds the choice; the button's ids begin with it too. */
  select: 'j-cust' | 'd-cust';
  nameField: string;
  /** The controls that a picked customer's details are filled into. */
  details: readonly (readonly [id: string, detail: 'email' | 'phone' | 'address'])[];
  /** Where the work is: the customer's own address, unless another one was given. */
  site: string;
  what: string;
  /** Lets the form follow the choice. */
  refresh: () => void;
}

const JOB_FORM: CustomerForm = {
  screen: 'm-job',
  select: 'j-cust',
  nameField: 'j-cname',
  details: [
    ['j-cemail', 'email'],
    ['j-phone', 'phone'],
  ],
  site: 'j-addr',
  what: 'Their details fill in automatically.',
  refresh: () => jobStepCheck(),
};

const DOC_FORM: CustomerForm = {
  screen: 'm-doc',
  select: 'd-cust',
  nameField: 'd-cname',
  details: [
    ['d-cemail', 'email'],
    ['d-cphone', 'phone'],
    ['d-caddr', 'address'],
  ],
  site: 'd-addr',
  what: 'Their email, phone and address fill in automatically.',
  refresh: () => _toggleSaveClientRow(),
};

export function openJobClientPicker(): void {
  openClientPicker(JOB_FORM);
}

export function openDocClientPicker(): void {
  openClientPicker(DOC_FORM);
}

export function syncJobClientBtn(): void {
  syncClientButton(JOB_FORM);
}

export function syncDocClientBtn(): void {
  syncClientButton(DOC_FORM);
}

function openClientPicker(form: CustomerForm): void {
  openRecordPicker({
    title: 'Customer',
    what: form.what,
    groups: [{ label: 'Saved clients', items: _rpClientItems() }],
    current: control(form.select).value,
    searchPlaceholder: 'Search name, phone, email, address…',
    noneLabel: 'No saved client — I’ll type the name',
    emptyText: 'No saved clients yet. Add one and it’ll fill in every time after.',
    newLabel: 'New client',
    onPick: (id) => choose(form, id),
    onNew: () => {
      armClientSavedHook((customer) => {
        if (!_screenStack.includes(form.screen)) return;
        fillCustDD(form.select, control(form.select).value);
        choose(form, customer.id);
        toast('Client saved ✓ and selected');
      });
      newClient();
    },
  });
}

function _rpClientItems(): PickerRow[] {
  return custsSorted().map(({ id, name, type, phone, email, address, custTaxNo }) => {
    const jobs = jobCount(id);
    return {
      id,
      title: name,
      sub: dotted(phone, email),
      meta: dotted(address, jobs ? counted(jobs, 'job') : 'No jobs yet'),
      badge: type,
      accent: 'blue',
      search: _rpNorm([name, phone, email, address, type, custTaxNo].join(' ')),
    };
  });
}

/** A pick replaces the details of whoever was chosen before; a site that was given stays. */
function choose(form: CustomerForm, id: string): void {
  takeDetailsBack(form);
  _rpSetSelect(form.select, id);
  const customer = find('custs', id);
  if (customer) {
    fill(form.nameField, customer.name);
    for (const [field, detail] of form.details) fill(field, customer[detail]);
    fillEmpty(form.site, customer.address);
  }
  syncClientButton(form);
  form.refresh();
}

/** What came with the chosen customer goes with them; what somebody typed stays. */
function takeDetailsBack({ select, details, site }: CustomerForm): void {
  const customer = find('custs', control(select).value);
  for (const [field, detail] of [...details, [site, 'address'] as const]) {
    if (customer && control(field).value.trim() === customer[detail]?.trim()) fill(field);
  }
}

export function jobNameTyped(): void {
  letGoOfOther(JOB_FORM);
}

export function docNameTyped(): void {
  letGoOfOther(DOC_FORM);
}

/**
 * A typed name that isn't the chosen customer's any more is somebody else's: nothing may reach that
 * customer.
 */
function letGoOfOther(form: CustomerForm): void {
  const customer = find('custs', control(form.select).value);
  const typed = folded(control(form.nameField).value);
  if (customer && typed && typed !== folded(customer.name)) choose(form, '');
}

function fill(id: string, value = ''): void {
  const field = control(id);
  field.value = value;
  checkField(field);
}

function fillEmpty(id: string, value: string | undefined): void {
  if (value && !control(id).value.trim()) fill(id, value);
}

/** Runs whenever the job form's hidden select changes. */
export function autofillJob(customerId: string): void {
  const customer = find('custs', customerId);
  if (!customer) return;
  fillEmpty('j-addr', customer.address);
  fillEmpty('j-phone', customer.phone);
  fillEmpty('j-cemail', customer.email);
}

/** Runs whenever the document form's hidden select changes. */
export function autofillDoc(customerId: string): void {
  const customer = find('custs', customerId);
  if (!customer) return;
  fillEmpty('d-addr', customer.address);
  fillEmpty('d-cemail', customer.email);
  if (customer.phone) fill('d-cphone', customer.phone);
  if (customer.address) fill('d-caddr', customer.address);
  _toggleSaveClientRow();
}

function syncClientButton({ select, nameField }: CustomerForm): void {
  const paintButton = (main: string, sub: string, chosen = false) =>
    _rpSyncBtn(`${select}-btn`, `${select}-main`, `${select}-sub`, main, sub, chosen);
  const customer = find('custs', control(select).value);
  const typed = control(nameField).value.trim();
  if (customer) {
    const { name, phone, email, type } = customer;
    paintButton(name, dotted(phone, email) || type || 'Saved client', true);
  } else if (typed) paintButton(typed, 'Typed in — not a saved client');
  else paintButton('Pick a customer', 'Search your saved clients');
}
