/*
 * Draws the Saved tab: a fixed frame of buttons and chips, and inside it the customers as cards.
 * `renderClients` reads `lists.custs` afresh on each call and paints into the `client-list`
 * element of `customersTab`, so the frame has to be in the page first and the call repeated when
 * customers change. A click on a card leads to the customer's form module, and Import to the
 * import screen.
 */
import { counted } from '#core/text';
import type { Customer } from '#core/types';
import { lists } from '#data/lists';
import { emptyList } from '#features/account/business-loading';
import { openProdsManage } from '#features/documents/saved-items';
import { openAddresses } from '#features/places/addresses-screen';
import { openSubbies } from '#features/subbies/subbie-list';
import { ICO } from '#ui/icons';
import { paintCards } from '#ui/long-list';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { custsSorted, jobCount } from './customer-book';
import { customerFormScreen, newClient, viewCust } from './customer-form';
import { customerImportScreen, openImport } from './customer-import';

/** The fixed part of the Saved tab; the list below it is painted by `renderClients`. */
export function customersTab(): TemplateResult {
  return html`
    <div class="section-head">
      <h1>Saved</h1>
      <button type="button" class="btn small" id="cust-import-btn" @click=${openImport}>
        Import
      </button>
      <button type="button" class="btn small" @click=${newClient}>+ New</button>
    </div>
    <div class="chips saved-chips">
      <button type="button" class="chip active" aria-current="page">Clients</button>
      <button type="button" class="chip" @click=${openAddresses}>Addresses</button>
      <button type="button" class="chip" @click=${openProdsManage}>Items &amp; Prices</button>
      <button type="button" class="chip" @click=${openSubbies}>Subbies</button>
    </div>
    <div id="client-list"></div>
  `;
}

/**
 * The import screen has to be in the page before its button is pressed, since `openImport` looks
 * up its elements by id.
 */
export function customerScreens(): TemplateResult {
  return html`${customerFormScreen()}${customerImportScreen()}`;
}

export function renderClients(): void {
  // Without customers the hint takes the place of the cards, and `paintCards` isn't called.
  if (!lists.custs.length) {
    const hint = 'Add your first one, or import the list you have.';
    paint('client-list', emptyList('user', 'No customers yet', hint));
    return;
  }
  paintCards('client-list', custsSorted(), customerCard);
}

/**
 * The click passes on the id, not the record drawn here. Type, phone and e-mail leave no gap when
 * empty, while the job line stays even at zero.
 */
function customerCard({ id, name, type, phone, email }: Customer): TemplateResult {
  return html`<button type="button" class="card customer" @click=${() => viewCust(id)}>
    <span class="card-title">${name}</span>
    ${type ? html`<span class="badge">${type}</span>` : nothing}
    ${phone ? html`<span class="card-line">${ICO.phone} ${phone}</span>` : nothing}
    ${email ? html`<span class="card-line">${ICO.mail} ${email}</span>` : nothing}
    <span class="card-line">${ICO.job} ${counted(jobCount(id), 'job')}</span>
  </button>`;
}
