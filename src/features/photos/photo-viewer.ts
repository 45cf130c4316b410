/** The full-screen photo viewer that every thumbnail opens, on the photos of its gallery. */
import { addBackStep } from '#ui/back-steps';
import { cldUrl, originalUrl } from './image-delivery';
import { ICO } from '#ui/icons';
import { html, nothing, paint } from '#ui/paint';

const SWIPE_PX = 40;

/** Addresses of the open set, and which of them is on show. */
const _pv = { list: [] as string[], idx: 0, startX: 0, startY: 0, swiping: false };
let overlay: HTMLDialogElement | null = null;

/** `tapped` is a thumbnail of a gallery, or just the address of one image. */
export function viewPhoto(_photoId: string, tapped: HTMLImageElement | { src: string }): void {
  closePhotoOverlay();
  const set = tapped instanceof HTMLImageElement ? galleryOf(tapped) : [];
  _pv.list = (set.length ? set : [tapped.src]).map((address) =>
    // The gallery shows small copies, which would look coarse here.
    cldUrl(originalUrl(address), 'full'),
  );
  _pv.idx = Math.max(0, set.indexOf(tapped.src));

  // A modal dialog lies over every screen, keeps the focus and closes with Escape by itself.
  overlay = document.createElement('dialog');
  overlay.className = 'photo-viewer';
  overlay.setAttribute('aria-label', 'Photo');
  // The event comes late: the next photo may be open by then.
  overlay.addEventListener('close', ({ target }) => target === overlay && closePhotoOverlay());
  overlay.addEventListener('keydown', onKey);
  overlay.addEventListener('click', (event) => {
    if (event.target === overlay) closePhotoOverlay();
  });
  document.body.append(overlay);
  draw();
  overlay.showModal();
  addBackStep();
}

/** The images of the gallery that a thumbnail stands in, in their order and each once. */
function galleryOf(image: HTMLImageElement): string[] {
  const gallery = (image.closest('.photo') ?? image).parentElement;
  const images = [...(gallery?.querySelectorAll('img') ?? [])];
  return [...new Set(images.map(({ src }) => src).filter(Boolean))];
}

function draw(): void {
  if (!overlay) return;
  const several = _pv.list.length > 1;
  paint(
    overlay,
    html`
      <img
        src=${_pv.list[_pv.idx]}
        alt="Photo ${_pv.idx + 1} of ${_pv.list.length}"
        draggable="false"
        @touchstart=${onTouchStart}
        @touchend=${onTouchEnd}
      />
      <button type="button" class="photo-close" aria-label="Close" @click=${closePhotoOverlay}>
        ${ICO.close}
      </button>
      ${
        several
          ? html`<button
                type="button"
                class="photo-previous"
                aria-label="Previous photo"
                @click=${() => photoStep(-1)}
              >
                ‹
              </button>
              <button
                type="button"
                class="photo-next"
                aria-label="Next photo"
                @click=${() => photoStep(1)}
              >
                ›
              </button>
              <p class="photo-place">${_pv.idx + 1} / ${_pv.list.length}</p>`
          : nothing
      }
    `,
  );
}

/** One photo on or back; after the last comes the first. */
function photoStep(direction: 1 | -1): void {
  const { length } = _pv.list;
  if (!length) return;
  _pv.idx = (_pv.idx + direction + length) % length;
  draw();
}

function onKey(event: KeyboardEvent): void {
  if (event.key === 'ArrowRight') photoStep(1);
  if (event.key === 'ArrowLeft') photoStep(-1);
}

function onTouchStart({ touches }: TouchEvent): void {
  // Two fingers enlarge the photo.
  _pv.swiping = touches.length === 1;
  const { clientX, clientY } = touches[0]!;
  _pv.startX = clientX;
  _pv.startY = clientY;
}

function onTouchEnd({ changedTouches }: TouchEvent): void {
  const { clientX, clientY } = changedTouches[0]!;
  const [x, y] = [clientX - _pv.startX, clientY - _pv.startY];
  if (_pv.swiping && Math.abs(x) > SWIPE_PX && Math.abs(x) > Math.abs(y)) photoStep(x < 0 ? 1 : -1);
  _pv.swiping = false;
}

export function closePhotoOverlay(): void {
  if (!overlay) return;
  const closing = overlay;
  overlay = null;
  closing.close();
  closing.remove();
  Object.assign(_pv, { list: [], idx: 0, swiping: false });
}
