/** The customer buttons of the job form and of the quote and invoice form. */
import { counted, dotted } from '#core/text';
import type { Customer } from '#core/types';
import { find } from '#data/records';
import { custsSorted, fillCustDD, jobCounts } from '#features/customers/customer-book';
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
  what: string;
  apply: (customer: Customer) => void;
  /** Lets the form follow the choice. */
  refresh: () => void;
}

const JOB_FORM: CustomerForm = {
  screen: 'm-job',
  select: 'j-cust',
  nameField: 'j-cname',
  what: 'Their details fill in automatically.',
  apply: (customer) => _rpApplyClientToJob(customer),
  refresh: () => jobStepCheck(),
};

const DOC_FORM: CustomerForm = {
  screen: 'm-doc',
  select: 'd-cust',
  nameField: 'd-cname',
  what: 'Their email, phone and address fill in automatically.',
  apply: (customer) => _rpApplyClientToDoc(customer),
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
        fillCustDD(form.select, customer.id);
        choose(form, customer.id);
        toast('Client saved ✓ and selected');
      });
      newClient();
    },
  });
}

function _rpClientItems(): PickerRow[] {
  const jobs = jobCounts();
  return custsSorted().map(({ id, name, type, phone, email, address, custTaxNo }) => {
    const count = jobs.get(id) ?? 0;
    const jobCount = count ? counted(count, 'job') : 'No jobs yet';
    return {
      id,
      title: name,
      sub: dotted(phone, email),
      meta: dotted(address, jobCount),
      badge: type,
      accent: 'blue',
      search: _rpNorm([name, phone, email, address, type, custTaxNo].join(' ')),
    };
  });
}

function choose(form: CustomerForm, id: string): void {
  _rpSetSelect(form.select, id);
  const customer = find('custs', id);
  if (customer) form.apply(customer);
  syncClientButton(form);
  form.refresh();
}

/** A pick replaces the details of whoever was chosen before; a site that was given stays. */
function _rpApplyClientToJob({ name, email, phone, address }: Customer): void {
  fill('j-cname', name);
  fill('j-cemail', email);
  fill('j-phone', phone);
  fillEmpty('j-addr', address);
}

function _rpApplyClientToDoc({ name, email, phone, address }: Customer): void {
  fill('d-cname', name);
  fill('d-cemail', email);
  fill('d-cphone', phone);
  fill('d-caddr', address);
  fillEmpty('d-addr', address);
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
