/** The expenses that crew members have added, until somebody has saved them, billed on or not. */
import { dollars } from '#core/money';
import { dotted } from '#core/text';
import type { Expense } from '#core/types';
import { indexed } from '#data/indexed';
import { find } from '#data/records';
import { maySee } from '#data/roles';
import { editExp } from '#features/expenses/expense-form';
import { ICO } from '#ui/icons';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { crewLabel } from './crew-roster';

const NEW = 'new';
/**
 * Expenses marked `_crewNew` are grouped under one constant key, so the banner looks its list up
 * with a single `get`; the others give undefined for a key.
 */
const crewExpPending = indexed('exps', ({ _crewNew }) => (_crewNew ? NEW : undefined));

export function renderCrewExpBanner(): void {
  // Who may not see expenses gets an empty list, and so does everyone when none wait; `nothing`
  // then takes away a banner painted earlier.
  const waiting = (maySee('exps') && crewExpPending().get(NEW)) || [];
  paint('crew-exp-banner', waiting.length ? banner(waiting) : nothing);
}

/**
 * The list must hold at least one expense, which the caller checks; `first!` relies on it.
 */
function banner([first, ...others]: readonly Expense[]): TemplateResult {
  const { id, receiptUrl, _crewBy } = first!;
  const who = crewLabel(_crewBy);
  // With three waiting, `others` holds two and the title says 3.
  const title = others.length
    ? `${others.length + 1} CREW EXPENSES TO CHECK`
    : `${who.toUpperCase()} ADDED AN EXPENSE`;
  return html`<button type="button" class="crew-expense" @click=${() => editExp(id)}>
    ${ICO.receipt}
    <span>
      <strong>${title}</strong>
      <span>${facts(first!)}${receiptUrl ? ' · receipt attached' : ''}</span>
      ${others.length ? html`<span>First: ${who}</span>` : nothing}
      <span class="link">${receiptUrl ? 'See the receipt' : 'Open it'}</span>
    </span>
  </button>`;
}

function facts({ amount, paidTo, billedTo }: Expense): string {
  // Stays undefined when the expense isn't billed to a job or that job isn't found.
  const job = billedTo?.kind === 'job' ? find('jobs', billedTo.id) : undefined;
  return dotted(dollars(amount), paidTo?.trim(), job && (job.type || 'a job'));
}
