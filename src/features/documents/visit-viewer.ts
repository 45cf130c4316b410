/** A booked site visit: what the owner needs on the way and on site, before the quote is priced. */
import { fmtDate, fmtTime } from '#core/days';
import { guarded } from '#core/guard';
import { editedNote } from '#core/records';
import type { Doc } from '#core/types';
import { logChanges } from '#data/change-log';
import { customerOf } from '#data/names';
import { find, put } from '#data/records';
import { coachAnchor } from '#features/coach/coach-marks';
import { openDocDiary } from '#features/diary/diary';
import { viewSourceEmail } from '#features/jobs/source-email';
import { showPhotoPicker } from '#features/photos/photo-picker';
import { _pqHydrate } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { directionsLink } from '#features/schedule/on-my-way';
import { siteContactHTML } from '#features/schedule/site-contact';
import { byLineHTML } from '#features/team/attribution';
import { renderVisitTodos } from '#features/todos/record-todos';
import { logKmFromVisit } from '#features/travel/trip-logging';
import { isVisitKmTicked, kmLogged } from '#features/travel/trips';
import { type Action, actionBar } from '#ui/action-bar';
import { detailRow, noteRow, openNoteField, phoneRow } from '#ui/details';
import { toast } from '#ui/message-bar';
import { control, element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { _screenStack, closeScreen, openScreen } from '#ui/screens';
import { refreshShown } from '#ui/shown-record';
import { editDoc } from './doc-editor';
import { addVisitDetailPhoto } from './doc-photos';

const SCREEN = 'm-visitd';
/**
 * Shared by the row that draws the field, the call that opens it and the save that reads it; all
 * three find it by this id.
 */
const NOTE_FIELD = 'visitd-note';
const COACH_DELAY_MS = 450;

/**
 * There is one such state for the whole app, so one visit at a time. An empty string in `writing`
 * means that a note is being started from nothing, so test it against null, not for being truthy.
 */
const visit = {
  /** The quote whose site-visit screen is open. */
  _viewVisitId: null as string | null,
  /** The site notes as they were when their field opened; null while nobody writes. */
  writing: null as string | null,
};

/**
 * The table can name `leaveToEdit` before it is declared, because function declarations are
 * hoisted. The id of the first button is also what the pricing hint points at, so change them
 * together.
 */
const VISIT_ACTIONS: readonly Action<Doc>[] = [
  {
    label: 'Price this quote',
    icon: 'money',
    look: 'gold',
    id: 'visitd-price-btn',
    run: leaveToEdit,
  },
  {
    // Worked out when the bar is drawn, so a trip logged while the screen is open shows its tick
    // only after a redraw.
    label: ({ id, visitDate = '' }) =>
      isVisitKmTicked(id, visitDate) ? 'KM logged ✓' : '+ Log KM',
    icon: 'car',
    when: ({ siteAddress }) => !!siteAddress && kmLogged(),
    run: ({ id }) => logKmFromVisit(id),
  },
  { label: 'Diary', icon: 'clip', look: 'side', run: ({ id }) => openDocDiary(id) },
  {
    label: 'Original Request',
    icon: 'mail',
    look: 'side',
    when: ({ sourceEmail }) => !!sourceEmail,
    run: ({ id }) => viewSourceEmail(id),
  },
  { label: 'Edit', icon: 'edit', look: 'side', run: leaveToEdit },
];

/**
 * Closes the visit first, so that it isn't left open underneath the editor.
 */
function leaveToEdit({ id }: Doc): void {
  closeScreen(SCREEN);
  editDoc(id);
}

/**
 * Just empty containers with fixed ids. `drawVisit` fills them by those ids, so they have to be in
 * the page before a visit is viewed.
 */
export function visitScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: '',
    titleId: 'visitd-title',
    body: html`<div id="visitd-body"></div>
      <div id="visitd-todos"></div>
      <div id="visitd-by"></div>`,
    footer: html`<div id="visitd-foot"></div>`,
  });
}

/**
 * An id that isn't found leaves the screen and its state as they were.
 */
export function viewVisit(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) return;
  // Has to be worked out before the state is overwritten and the screen opened. Coming back to
  // visit A while its screen is still in the stack keeps the text being written; going from A to
  // visit B drops it, or A's note could be saved to B.
  const isOpen = _screenStack.includes(SCREEN) && visit._viewVisitId === docId;
  // A note that is being written outlives a way back here through another screen.
  if (!isOpen) Object.assign(visit, { _viewVisitId: docId, writing: null });
  drawVisit(doc);
  openScreen(SCREEN);
  setTimeout(() => guarded('visit hint', explainPricing), COACH_DELAY_MS);
}

/** Keeps the open screen in step; it stays where it was scrolled to. */
export function refreshVisit(): void {
  // Looks the visit up anew by its id, so what is drawn is the current record and not the one the
  // screen was opened with.
  refreshShown(SCREEN, find('docs', visit._viewVisitId), drawVisit, 'visit');
}

/**
 * Repaints every part from the record and `visit.writing`, so whoever changes either of them has
 * to have it drawn again.
 */
function drawVisit(doc: Doc): void {
  paint('visitd-title', customerOf(doc) || 'Quote visit');
  paint('visitd-body', html`${rows(doc)} ${directionsLink(doc.siteAddress)} ${sitePhotos(doc)}`);
  // To-dos and attribution are guarded one by one: a failure in either must not keep the footer
  // and its buttons from being painted.
  guarded('to-dos of the visit', () => renderVisitTodos(doc.id));
  paint('visitd-by', guarded('attribution', () => byLineHTML(doc)) ?? nothing);
  paint('visitd-foot', actionBar(VISIT_ACTIONS, doc, doc.id));
  // A button there would leave the note behind, and a phone's keyboard needs the room.
  element('visitd-foot').parentElement!.hidden = visit.writing !== null;
  // Comes after the body is painted, as it works on the elements that are in it by then.
  void _pqHydrate(element('visitd-body'));
}

function explainPricing(): void {
  coachAnchor(
    'd4_pricevisit',
    '#visitd-price-btn',
    'Been to the site? Tap Price this quote to finish the price and send it. Site photos are included for the customer; site notes stay with your visit.',
  );
}

function rows(doc: Doc): TemplateResult {
  const { siteContact, notes } = doc;
  // The number on the quote goes first. An empty one falls through to the customer's record as
  // well, because of `||`.
  const phone = doc.phone || find('custs', doc.customerId)?.phone;
  return html`<dl class="details">
    ${detailRow('Status', html`<span class="badge gold">◉ Quote visit</span>`)}
    ${detailRow('Visit date', fmtDate(doc.visitDate))}
    ${detailRow('Time', fmtTime(doc.visitTime) || '-')}
    ${detailRow('Duration', doc.visitDuration || '1 hr')}
    ${detailRow('Customer', customerOf(doc) || 'Quote visit')}
    ${detailRow('Address', doc.siteAddress || '-')}
    ${detailRow('Work requested', asTyped(doc.description || '-'))}
    ${detailRow('Site Contact', siteContactHTML(siteContact, true))} ${phoneRow(phone)}
    ${noteRow({
      fieldId: NOTE_FIELD,
      label: 'Site notes',
      invitation: '+ Add site note',
      note: doc.visitNotes,
      writing: visit.writing,
      start: () => startInlineVisitNote(doc),
      save: () => saveInlineVisitNote(doc.id),
      cancel: cancelInlineVisitNote,
    })}
    ${detailRow('Quote notes / terms', notes && asTyped(notes))}
  </dl>`;
}

function asTyped(text: string): TemplateResult {
  return html`<span class="as-typed">${text}</span>`;
}

/**
 * The order matters: `writing` makes the redraw show the field, and only then is there a field to
 * open. The text kept here is also what the save compares with later.
 */
function startInlineVisitNote({ visitNotes = '' }: Doc): void {
  visit.writing = visitNotes;
  refreshVisit();
  openNoteField(NOTE_FIELD);
}

function saveInlineVisitNote(docId: string): void {
  // Fetched again, since the record may have changed while the note was being written. With
  // `writing` already null, a second save does nothing.
  const doc = find('docs', docId);
  if (!doc || visit.writing === null) return;
  const typed = control(NOTE_FIELD).value.trim();
  // Left as it was, it must not undo what another device has written meanwhile.
  if (typed !== visit.writing) {
    // Takes three texts: the note when the field opened, what was typed, and the note as it stands
    // now. Without the first, a change made here couldn't be told from one that arrived meanwhile.
    const visitNotes = editedNote(visit.writing, typed, doc.visitNotes);
    put('docs', logChanges(doc, { ...doc, visitNotes }, ['visitNotes']));
  }
  // Cleared before the redraw, which would otherwise show the field again and keep the footer
  // hidden. This also happens when nothing was changed.
  visit.writing = null;
  refreshVisit();
  toast('Site note saved');
}

/**
 * Drops what was typed without touching the record; the redraw brings back the stored note and the
 * footer.
 */
function cancelInlineVisitNote(): void {
  visit.writing = null;
  refreshVisit();
}

/**
 * The button holds on to this visit's id, so a photo picked later goes to the visit it was asked
 * for, whatever is on screen by then.
 */
function sitePhotos({ id, photos = [] }: Doc): TemplateResult {
  return html`<div class="section-head">
      <h2>Site Photos</h2>
      <button
        type="button"
        class="btn small"
        @click=${() => showPhotoPicker('site', (input, label) => addVisitDetailPhoto(input, label, id))}
      >
        + Add Photo
      </button>
    </div>
    <p class="soft">Included with the customer quote</p>
    ${photos.length ? photoTiles(photos) : html`<p>No site photos yet</p>`}`;
}
