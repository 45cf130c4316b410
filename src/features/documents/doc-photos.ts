/** Photos of quotes and invoices that the customer sees. */
import { guarded } from '#core/guard';
import type { Photo, PhotoLabel } from '#core/types';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { showPhotoPicker } from '#features/photos/photo-picker';
import { _pqDel, _pqHydrate, addPickedPhotos } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { renderWeek } from '#features/schedule/schedule';
import { ICO } from '#ui/icons';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { _screenStack } from '#ui/screens';
import { draft } from './doc-draft';
import { renderDocs } from './doc-list';
import { viewVisit, visit } from './visit-viewer';

const FOLDER = 'doc_photos';
const LABELS = { before: 'Before', after: 'After', general: 'General' } as const;

/** The photo part of the document form. */
export function docPhotosBlock(): TemplateResult {
  return html`<div class="section-head"><h2>Job Photos</h2></div>
    <div class="doc-buttons">
      ${Object.entries(LABELS).map(
        ([label, name]) =>
          html`<button
            type="button"
            class="btn small"
            @click=${() => showPhotoPicker(label as PhotoLabel, 'doc')}
          >
            ${ICO.camera}${name}
          </button>`,
      )}
    </div>
    <div id="d-photos"></div>`;
}

export function addDocPhoto(input: HTMLInputElement, label: PhotoLabel): void {
  void addPickedPhotos(input, label, FOLDER, draft._docPhotos, renderDocPhotoPreview);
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
  const find = () => lists.docs.find(({ id }) => id === docId);
  if (!find()) return;
  // A pull may put another record in its place while a picture is being read.
  const photos = () => {
    const doc = find();
    return doc ? (doc.photos ??= []) : [];
  };
  void addPickedPhotos(input, label, FOLDER, photos, () => {
    save(K.docs, lists.docs);
    guarded('documents', renderDocs);
    guarded('schedule', renderWeek);
    if (visit._viewVisitId === docId && _screenStack.includes('m-visitd')) redrawVisit(docId);
  });
}

function redrawVisit(docId: string): void {
  const body = element('m-visitd').querySelector('.fs-body');
  const scrollTop = body?.scrollTop ?? 0;
  viewVisit(docId);
  if (body) body.scrollTop = scrollTop;
}
