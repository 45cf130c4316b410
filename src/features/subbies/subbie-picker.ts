import { inDollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { freshId } from '#core/records';
import { byText, dotted } from '#core/text';
import type { Expense, Subbie } from '#core/types';
import { lists } from '#data/lists';
import { put } from '#data/records';
import { html, nothing, type TemplateResult } from '#ui/paint';
import { setupAutocomplete } from '#ui/type-ahead';

/** The expense form's payee: saved subbies are suggested there, and new ones saved from it. */

interface SubbieSuggestion {
  name: string;
  abn: string;
  addr: string;
  /** Dollars paid on subcontractor expenses. */
  total: number;
}

/** Expenses name their payee; only letter case and outer spaces may differ. */
export function payeeKey(name: string | undefined): string {
  return text(name).toLowerCase();
}

/** Spreadsheets and older versions have stored numbers here. */
function text(value: string | undefined): string {
  return String(value ?? '').trim();
}

/** By name, in plain character order. */
export function byPayee(a: { name: string }, b: { name: string }): number {
  return byText(payeeKey(a.name), payeeKey(b.name));
}

export function paidByPayee(expenses: readonly Expense[]): Map<string, number> {
  const paid = new Map<string, number>();
  for (const { paidTo, amount } of expenses) {
    const payee = payeeKey(paidTo);
    paid.set(payee, (paid.get(payee) ?? 0) + toNumber(amount));
  }
  return paid;
}

export function subbieNamed(name: string): Subbie | undefined {
  const payee = payeeKey(name);
  return payee ? lists.subbies.find((entry) => payeeKey(entry.name) === payee) : undefined;
}

/** Keeps the payee of a subcontractor expense: fills what is missing and never overwrites. */
export function subbieAutoCapture(name: string, abn: string, address: string): void {
  if (!name.trim()) return;
  const known = subbieNamed(name);
  const bringsNew = !known || (!known.abn && abn.trim()) || (!known.address && address.trim());
  if (!bringsNew) return;
  put('subbies', {
    ...(known ?? { id: freshId('sub_'), name: name.trim(), phone: '', note: '' }),
    abn: known?.abn || abn.trim(),
    address: known?.address || address.trim(),
  });
}

/** Whoever was paid most comes first. */
export function subbiePickList(): SubbieSuggestion[] {
  const paid = paidByPayee(lists.exps.filter(({ category }) => category === 'Subcontractors'));
  return lists.subbies
    .map(({ name, abn, address }) => ({
      name: text(name),
      abn: text(abn),
      addr: text(address),
      total: paid.get(payeeKey(name)) ?? 0,
    }))
    .filter((entry) => entry.name)
    .sort((a, b) => b.total - a.total || byPayee(a, b));
}

function subbieRow({ name, abn, addr, total }: SubbieSuggestion): TemplateResult {
  const details = dotted(abn && `ABN ${abn}`, addr);
  const paid = total > 0 ? `${inDollars(total)} paid` : '';
  return html`<span class="subbie-row">
    <span class="subbie-row-name">${name}</span>
    ${paid ? html`<span class="soft">${paid}</span>` : nothing}
    ${details ? html`<span class="subbie-row-details">${details}</span>` : nothing}
  </span>`;
}

/** Does nothing while the expense form isn't in the page. */
export function setupSubbiePicker(): void {
  setupAutocomplete('e-paidto', 'e-paidto-ac', {
    items: subbiePickList,
    label: (entry) => entry.name,
    row: subbieRow,
    onPick: ({ abn, addr }) => {
      fill('e-subtax', abn, true);
      fill('e-subaddr', addr, true);
    },
  });
}

/** A payee typed in full fills what is still empty; picking one replaces it. */
export function fillSubbieFromPaidTo(): void {
  const entry = subbieNamed(input('e-paidto')?.value ?? '');
  if (!entry) return;
  fill('e-subtax', entry.abn, false);
  fill('e-subaddr', entry.address, false);
}

function fill(id: string, value: string | undefined, replace: boolean): void {
  const field = input(id);
  if (field && value && (replace || !field.value)) field.value = value;
}

function input(id: string): HTMLInputElement | null {
  return document.getElementById(id) as HTMLInputElement | null;
}
