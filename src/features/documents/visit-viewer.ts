/** A booked site visit: what the owner needs on the way and on site, before the quote is priced. */
import { fmtDate, fmtTime } from '#core/days';
import { guarded } from '#core/guard';
import { editedRecord, withRecord } from '#core/records';
import type { Doc } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { K, logChanges, save } from '#data/store';
import { coachAnchor } from '#features/coach/coach-marks';
import { showPhotoPicker } from '#features/photos/photo-picker';
import { _pqHydrate } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { googleMapsTo } from '#features/schedule/on-my-way';
import { renderWeek } from '#features/schedule/schedule';
import { siteContactHTML } from '#features/schedule/site-contact';
import { byLineHTML } from '#features/team/team';
import { renderVisitTodos } from '#features/todos/visit-todos';
import { type Action, actionBar } from '#ui/action-bar';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import {
  control,
  element,
  html,
  nothing,
  paint,
  type Paintable,
  type TemplateResult,
} from '#ui/paint';
import { screen } from '#ui/parts';
import { _screenStack, closeScreen, openScreen } from '#ui/screens';
import { editDoc } from './doc-editor';
import { renderDocs } from './doc-list';

const COACH_DELAY_MS = 450;

export const visit = {
  /** The quote whose site-visit screen is open. */
  _viewVisitId: null as string | null,
  /** The site note as it was when its field opened; null while none is being written. */
  noteBefore: null as string | null,
};

const VISIT_ACTIONS: readonly Action<Doc>[] = [
  {
    label: 'Price this quote',
    icon: 'money',
    look: 'gold',
    id: 'visitd-price-btn',
    run: leaveToEdit,
  },
  { label: 'Edit', icon: 'edit', look: 'side', run: leaveToEdit },
];

function leaveToEdit({ id }: Doc): void {
  closeScreen('m-visitd');
  editDoc(id);
}

export function visitScreen(): TemplateResult {
  return screen({
    id: 'm-visitd',
    title: '',
    titleId: 'visitd-title',
    body: html`<div id="visitd-body"></div>
      <div id="visitd-todos"></div>
      <div id="visitd-by"></div>`,
    footer: html`<div id="visitd-foot"></div>`,
  });
}

/** Called again for the visit on the screen, it redraws it where it is. */
export function viewVisit(docId: string): void {
  const doc = lists.docs.find(({ id }) => id === docId);
  if (!doc) return;
  const isOpen = _screenStack.includes('m-visitd') && visit._viewVisitId === docId;
  if (!isOpen) Object.assign(visit, { _viewVisitId: docId, noteBefore: null });

  paint('visitd-title', customerOf(doc) || 'Quote visit');
  paint('visitd-body', html`${rows(doc)} ${directions(doc)} ${sitePhotos(doc)}`);
  guarded('to-dos of the visit', () => renderVisitTodos(docId));
  paint('visitd-by', guarded('attribution', () => byLineHTML(doc)) ?? nothing);
  paint('visitd-foot', actionBar(VISIT_ACTIONS, doc, docId));
  void _pqHydrate(element('visitd-body'));
  if (isOpen) return;

  openScreen('m-visitd');
  setTimeout(() => guarded('visit hint', explainPricing), COACH_DELAY_MS);
}

function explainPricing(): void {
  coachAnchor(
    'd4_pricevisit',
    '#visitd-price-btn',
    'Been to the site? Tap Price this quote to finish the price and send it. Site photos are included for the customer; site notes stay with your visit.',
  );
}

function rows(doc: Doc): TemplateResult {
  const phone = doc.phone || lists.custs.find(({ id }) => id === doc.customerId)?.phone;
  const row = (label: string, value: Paintable) =>
    html`<div>
      <dt>${label}</dt>
      <dd>${value}</dd>
    </div>`;
  return html`<dl class="details">
    ${row('Status', html`<span class="badge gold">◉ Quote visit</span>`)}
    ${row('Visit date', fmtDate(doc.visitDate))} ${row('Time', fmtTime(doc.visitTime) || '-')}
    ${row('Duration', doc.visitDuration || '1 hr')}
    ${row('Customer', customerOf(doc) || 'Quote visit')} ${row('Address', doc.siteAddress || '-')}
    ${row('Work requested', asTyped(doc.description || '-'))}
    ${doc.siteContact ? row('Site Contact', siteContactHTML(doc.siteContact, true)) : nothing}
    ${phone ? row('Phone', html`<a href="tel:${phone.replace(/\s/g, '')}">${phone}</a>`) : nothing}
    ${visit.noteBefore === null ? row('Site notes', noteButton(doc)) : noteEditor(doc)}
    ${doc.notes ? row('Quote notes / terms', asTyped(doc.notes)) : nothing}
  </dl>`;
}

function asTyped(text: string): TemplateResult {
  return html`<span class="as-typed">${text}</span>`;
}

function noteButton({ id, visitNotes }: Doc): TemplateResult {
  return html`<button
    type="button"
    class="note ${visitNotes ? '' : 'soft'}"
    @click=${() => startInlineVisitNote(id)}
  >
    ${asTyped(visitNotes || '+ Add site note')}
  </button>`;
}

function noteEditor({ id }: Doc): TemplateResult {
  return html`<div class="note-editor">
    <dt><label for="visitd-note">Site notes</label></dt>
    <dd>
      <textarea id="visitd-note" .value=${visit.noteBefore ?? ''}></textarea>
      <button type="button" class="btn small" @click=${() => cancelInlineVisitNote(id)}>
        Cancel
      </button>
      <button type="button" class="btn small gold" @click=${() => saveInlineVisitNote(id)}>
        Save Note
      </button>
    </dd>
  </div>`;
}

export function startInlineVisitNote(docId: string): void {
  const doc = lists.docs.find(({ id }) => id === docId);
  if (!doc) return;
  visit.noteBefore = doc.visitNotes ?? '';
  viewVisit(docId);
  const field = control('visitd-note');
  field.focus();
  field.setSelectionRange(field.value.length, field.value.length);
}

export function saveInlineVisitNote(docId: string): void {
  const doc = lists.docs.find(({ id }) => id === docId);
  if (!doc || visit.noteBefore === null) return;
  const visitNotes = control('visitd-note').value.trim();
  // Left as it was, it must not undo what another device has written meanwhile.
  const edited = editedRecord(lists.docs, doc, { visitNotes: visit.noteBefore }, { visitNotes });
  lists.docs = withRecord(lists.docs, logChanges(doc, edited, ['visitNotes']));
  save(K.docs, lists.docs);
  renderDocs();
  renderWeek();
  cancelInlineVisitNote(docId);
  toast('Site note saved');
}

export function cancelInlineVisitNote(docId: string): void {
  visit.noteBefore = null;
  viewVisit(docId);
}

function directions({ siteAddress }: Doc): Paintable {
  if (!siteAddress) return nothing;
  return html`<a class="btn wide" href=${googleMapsTo(siteAddress)} target="_blank" rel="noopener">
    ${ICO.nav} Navigate - Google Maps
  </a>`;
}

function sitePhotos({ id, photos = [] }: Doc): TemplateResult {
  return html`<div class="section-head">
      <h2>Site Photos</h2>
      <button
        type="button"
        class="btn small"
        @click=${() => showPhotoPicker('site', 'visit-detail', id)}
      >
        + Add Photo
      </button>
    </div>
    <p class="soft">Included with the customer quote</p>
    ${photos.length ? photoTiles(photos) : html`<p>No site photos yet</p>`}`;
}
