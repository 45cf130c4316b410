/** Photos of quotes and invoices that the customer sees. */
import { guarded } from '#core/guard';
import type { Photo, PhotoLabel } from '#core/types';
import { photoButtons } from '#features/photos/photo-picker';
import { _pqDel, _pqHydrate, addPickedPhotos } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { addPhoto } from '#features/photos/photo-uses';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { draft } from './doc-draft';

const FOLDER = 'doc_photos';

/** The photo part of the document form. */
export function docPhotosBlock(): TemplateResult {
  return html`<div class="section-head"><h2>Job Photos</h2></div>
    ${photoButtons(addDocPhoto)}
    <div id="d-photos"></div>`;
}

/** Adds pictures to the form; those still being read when it is saved join the saved document. */
export function addDocPhoto(input: HTMLInputElement, label: PhotoLabel): void {
  const { opening, _docPhotos } = draft;
  void addPickedPhotos(input, label, FOLDER, (photo) => {
    if (opening.savedAs) {
      addPhoto('docs', opening.savedAs, photo);
    } else {
      _docPhotos.push(photo);
      renderDocPhotoPreview();
    }
  });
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
  void addPickedPhotos(input, label, FOLDER, (photo) => addPhoto('docs', docId, photo));
}
