import type { Photo } from '#core/types';
import { viewPhoto } from './photo-viewer';
import { ICO } from '#ui/icons';
import { html, ifDefined, nothing, repeat, type TemplateResult } from '#ui/paint';
import { cldUrl } from './image-delivery';

/**
 * The photos of a record or form as tiles. Call `_pqHydrate` on the painted place afterwards: those
 * not uploaded yet take their image from the device.
 */
export function photoTiles(
  photos: readonly Photo[],
  remove?: (photo: Photo) => void,
  waits = 'uploading…',
): TemplateResult {
  return html`<div class="photos">
    ${repeat(
      photos,
      (photo) => photo.id,
      (photo) => photoTile(photo, waits, remove),
    )}
  </div>`;
}

function photoTile(photo: Photo, waits: string, remove?: (photo: Photo) => void): TemplateResult {
  const label = photo.label || 'photo';
  const open = (event: Event) => {
    const image = (event.currentTarget as HTMLElement).querySelector('img');
    if (image) viewPhoto(photo.id, image);
  };
  return html`<figure class="photo ${photo.pending && !photo.url ? 'pending' : ''}">
    <button type="button" class="photo-open" aria-label="View ${label}" @click=${open}>
      <img
        data-photo=${photo.id}
        src=${ifDefined(cldUrl(photo.url ?? photo.data, 'thumb') || undefined)}
        alt=""
      />
      <span class="photo-note">${waits}</span>
    </button>
    <figcaption>${label}</figcaption>
    ${
      remove
        ? html`<button
            type="button"
            class="photo-remove"
            aria-label="Remove ${label}"
            @click=${() => remove(photo)}
          >
            ${ICO.close}
          </button>`
        : nothing
    }
  </figure>`;
}
