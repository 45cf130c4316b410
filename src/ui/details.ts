/** The rows of `<dl class="details">`: what a record says, and its note, written where it stands. */
import { control, html, ifDefined, nothing, type Paintable, type TemplateResult } from './paint';

/** Nothing for a value that is missing or empty. */
export function detailRow(label: string, value: Paintable | undefined): Paintable {
  if (!value) return nothing;
  return html`<div>
    <dt>${label}</dt>
    <dd>${value}</dd>
  </div>`;
}

export function phoneRow(phone: string | undefined): Paintable {
  return detailRow(
    'Phone',
    phone && html`<a href="tel:${String(phone).replace(/\s/g, '')}">${phone}</a>`,
  );
}

interface NoteParts {
  rowId?: string;
  fieldId: string;
  label: string;
  /** What stands there while nothing is written. */
  invitation: string;
  note: string | undefined;
  /** What the field opens with; null while nobody writes. */
  writing: string | null;
  start: () => void;
  save: () => void;
  cancel: () => void;
}

export function noteRow(parts: NoteParts): TemplateResult {
  return parts.writing === null ? noteButton(parts) : noteEditor(parts);
}

function noteButton({ rowId, label, invitation, note, start }: NoteParts): TemplateResult {
  return html`<div id=${ifDefined(rowId)}>
    <dt>${label}</dt>
    <dd>
      <button type="button" class="note ${note ? '' : 'soft'}" @click=${start}>
        <span class="as-typed">${note || invitation}</span>
      </button>
    </dd>
  </div>`;
}

function noteEditor({ rowId, fieldId, label, writing, save, cancel }: NoteParts): TemplateResult {
  return html`<div class="note-editor" id=${ifDefined(rowId)}>
    <dt><label for=${fieldId}>${label}</label></dt>
    <dd>
      <textarea id=${fieldId} .value=${writing ?? ''}></textarea>
      <button type="button" class="btn small" @click=${cancel}>Cancel</button>
      <button type="button" class="btn small gold" @click=${save}>Save Note</button>
    </dd>
  </div>`;
}

/** Takes the person to the note that was just opened for writing, its buttons included. */
export function openNoteField(fieldId: string): void {
  const field = control(fieldId);
  field.focus({ preventScroll: true });
  field.setSelectionRange(field.value.length, field.value.length);
  field.closest('.note-editor')?.scrollIntoView({ block: 'nearest' });
}
