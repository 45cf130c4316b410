/** Photos of quotes and invoices that the customer sees. */
import { guarded } from '#core/guard';
import type { Photo, PhotoLabel } from '#core/types';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { photoButtons } from '#features/photos/photo-picker';
import { _pqDel, _pqHydrate, addPickedPhotos } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { renderWeek } from '#features/schedule/schedule';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { draft } from './doc-draft';
import { renderDocs } from './doc-list';
import { findDoc } from './doc-record';

const FOLDER = 'doc_photos';

/** The photo part of the document form. */
export function docPhotosBlock(): TemplateResult {
  return html`<div class="section-head"><h2>Job Photos</h2></div>
    ${photoButtons('doc')}
    <div id="d-photos"></div>`;
}

/** Adds pictures to the form; those still being read when it is saved join the saved document. */
export function addDocPhoto(input: HTMLInputElement, label: PhotoLabel): void {
  const { opening, _docPhotos } = draft;
  void addPickedPhotos(
    input,
    label,
    FOLDER,
    () => (opening.savedAs ? photosOf(opening.savedAs) : _docPhotos),
    () => (opening.savedAs ? photosChanged() : renderDocPhotoPreview()),
  );
}

export function renderDocPhotoPreview(): void {
  paint('d-photos', photoTiles(draft._docPhotos, removeDocPhoto));
  void _pqHydrate(element('d-photos'));
}

function removeDocPhoto(photo: Photo): void {
  // The list stays the same one: pictures that are still being read join it.
  draft._docPhotos.splice(draft._docPhotos.indexOf(photo), 1);
  renderDocPhotoPreview();
  if (photo.pending) guarded('queued photo', () => _pqDel(photo.id));
}

/** Adds pictures straight to a saved quote, from its site-visit screen. */
export function addVisitDetailPhoto(
  input: HTMLInputElement,
  label: PhotoLabel,
  docId: string,
): void {
  if (!findDoc(docId)) return;
  void addPickedPhotos(input, label, FOLDER, () => photosOf(docId), photosChanged);
}

/** Asked for with every picture: a pull may put another record in its place in the meantime. */
function photosOf(docId: string): Photo[] {
  const doc = findDoc(docId);
  return doc ? (doc.photos ??= []) : [];
}

function photosChanged(): void {
  save(K.docs, lists.docs);
  guarded('documents', renderDocs);
  guarded('schedule', renderWeek);
}
