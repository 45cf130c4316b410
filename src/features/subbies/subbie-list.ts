import { dollars } from '#core/money';
import { editedRecord, freshId } from '#core/records';
import type { Subbie } from '#core/types';
import { lists } from '#data/lists';
import { find, put, remove } from '#data/records';
import { maySave, maySee } from '#data/roles';
import { ask } from '#ui/dialogs';
import { contactField } from '#ui/field-checks';
import { flashField } from '#ui/flash-field';
import { fillTexts, readTexts } from '#ui/form-texts';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { element, focusField, html, nothing, paint, repeat, type TemplateResult } from '#ui/paint';
import { emptyState, iconButton, screen } from '#ui/parts';
import { drawRecord } from '#ui/odd-records';
import { openScreen } from '#ui/screens';
import { byPayee, paidByPayee, payeeKey, subbieNamed } from './subbie-picker';

/** The fields of the form and the controls that hold them. */
const FIELDS = {
  name: 'sub-name',
  abn: 'sub-abn',
  phone: 'sub-phone',
  address: 'sub-address',
  note: 'sub-note',
} as const;

type SubbieFields = Record<keyof typeof FIELDS, string>;

/** What the form started with: the entry (null for a new one) and the texts of its controls. */
let opened: { entry: Subbie | null; fields: Partial<SubbieFields> } = { entry: null, fields: {} };

export function subbieScreens(): TemplateResult {
  return screen({
    id: 'm-subbies',
    title: 'Subbies',
    body: html`
      <p class="soft">
        Subcontractors and regular payees.
        <span id="sub-auto">
          Anyone you name on a subcontractor expense is saved here automatically.
        </span>
      </p>
      <div id="subbie-list"></div>
      <div id="sub-form">${form()}</div>
    `,
    footer: html`<button type="button" class="btn gold" id="sub-save" @click=${saveSubbie}>
      Save Subbie
    </button>`,
  });
}

function form(): TemplateResult {
  return html`<div class="section-head"><h2>ADD / EDIT SUBBIE</h2></div>
    <label class="field">
      <span class="label">Name</span>
      <input id="sub-name" autocomplete="off" placeholder="e.g. Harbour Electrical" />
    </label>
    <div class="field-row">
      ${contactField('abn', { id: 'sub-abn', label: 'ABN (optional)' })}
      ${contactField('phone', { id: 'sub-phone', label: 'Phone (optional)' })}
    </div>
    <label class="field">
      <span class="label">Address (optional)</span><input id="sub-address" autocomplete="off" />
    </label>
    <label class="field">
      <span class="label">Notes (optional)</span><textarea id="sub-note"></textarea>
    </label>`;
}

export function openSubbies(): void {
  openScreen('m-subbies');
  _subClearForm();
  renderSubbies();
}

export function renderSubbies(): void {
  const isEditor = maySave('subbies');
  for (const id of ['sub-auto', 'sub-form', 'sub-save']) element(id).hidden = !isEditor;
  const paid = paidByPayee(maySee('exps') ? lists.exps : []);
  const entries = lists.subbies.toSorted(byPayee);
  paint(
    'subbie-list',
    entries.length
      ? html`<div class="cards">
          ${repeat(
            entries,
            (entry) => entry.id,
            (entry) =>
              drawRecord(entry, (shown) => subbieCard(shown, paid.get(payeeKey(shown.name)) ?? 0)),
          )}
        </div>`
      : emptyState(
          'users',
          'No subbies saved yet.',
          isEditor
            ? 'Add one below — or they save themselves when you log a subcontractor expense.'
            : 'The owner or office adds them.',
        ),
  );
}

function subbieCard({ id, name, abn, phone, note }: Subbie, paid: number): TemplateResult {
  return html`<div class="card">
    <span class="card-title">${name}</span>
    ${phone ? html`<span class="card-line">${ICO.phone} ${phone}</span>` : nothing}
    ${abn ? html`<span class="card-line">ABN ${abn}</span>` : nothing}
    ${paid > 0 ? html`<span class="card-line">${dollars(paid)} paid</span>` : nothing}
    ${note ? html`<span class="card-line subbie-note">${note}</span>` : nothing}
    ${
      maySave('subbies')
        ? html`<span class="card-side subbie-buttons">
            ${iconButton('edit', `Edit ${name}`, () => editSubbie(id))}
            ${iconButton('trash', `Remove ${name}`, () => delSubbie(id))}
          </span>`
        : nothing
    }
  </div>`;
}

function editSubbie(id: string): void {
  const entry = find('subbies', id);
  if (!entry) return;
  fillForm(entry);
  element('sub-form').scrollIntoView();
  focusField(FIELDS.name);
}

function _subClearForm(): void {
  fillForm(null);
}

function fillForm(entry: Subbie | null): void {
  fillTexts(FIELDS, entry ?? {});
  opened = { entry, fields: readTexts(FIELDS) };
}

function saveSubbie(): void {
  const fields = readTexts(FIELDS);
  if (!fields.name) {
    toast('Give them a name');
    flashField(FIELDS.name);
    return;
  }
  // A new entry named like a saved one adds to it: what the form leaves blank stays.
  const known = opened.entry ?? subbieNamed(fields.name);
  const subbie = known
    ? editedRecord(lists.subbies, known, opened.fields, fields)
    : { id: freshId('sub_'), ...fields };
  put('subbies', subbie);
  _subClearForm();
  toast('Subbie saved');
}

async function delSubbie(id: string): Promise<void> {
  const agreed = await ask('Remove this subbie? (Past expenses keep their records.)', {
    yes: 'Remove',
    danger: true,
  });
  if (!agreed) return;
  remove('subbies', id);
  // Saving the form of a removed entry would bring it back.
  if (opened.entry?.id === id) _subClearForm();
}
