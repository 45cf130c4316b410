import { hasGoneOut } from '#core/document-figures';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { maySave } from '#data/roles';
import { dataOwner } from '#data/session';
import { setSetting } from '#data/settings-store';
import { holdsWholeBusiness } from '#data/sync';
import { newDoc } from '#features/documents/doc-editor';
import { resetDocFilter } from '#features/documents/doc-filter';
import { openSetSection } from '#features/settings/settings-menu';
import { ICO } from '#ui/icons';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { iconButton } from '#ui/parts';
import { show } from '#ui/tabs';

/** What a new business needs, until its first quote or invoice has gone out. */
export function renderFirstSteps(): void {
  paint('first-steps', isNewBusiness() ? firstSteps() : nothing);
}

function isNewBusiness(): boolean {
  // The demo has none.
  const owner = dataOwner();
  if (!owner || !maySave('settings') || BIZ.firstStepsClosed) return false;
  // On a second device everything seems new until all of it is there.
  return holdsWholeBusiness(owner) && !lists.docs.some(hasGoneOut);
}

function firstSteps(): TemplateResult {
  const { name, abn, acc, payid } = BIZ;
  return html`<section class="panel first-steps">
    <div class="section-head">
      <h2>Get set up</h2>
      ${iconButton('close', 'Close for good', () => setSetting({ firstStepsClosed: true }))}
    </div>
    ${step('Add your name and ABN', name && abn, () => void openSetSection('m-set-business'))}
    ${step('Add your bank account or PayID', acc || payid, () => void openSetSection('m-set-money'))}
    ${step('Add or import your clients', lists.custs.length, () => show('clients'))}
    ${step('Send your first quote or invoice', false, openFirstDocument)}
  </section>`;
}

function step(text: string, done: unknown, open: () => void): TemplateResult {
  return html`<button type="button" class=${done ? 'done' : ''} @click=${open}>
    ${done ? html`<span role="img" aria-label="Done">${ICO.check}</span>` : html`<span></span>`}
    ${text}
  </button>`;
}

function openFirstDocument(): void {
  if (!lists.docs.length) {
    newDoc('quote');
    return;
  }
  // A filter that was left on could hide the draft.
  resetDocFilter();
  show('docs');
}
