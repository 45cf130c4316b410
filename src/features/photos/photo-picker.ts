import { capitalised } from '#core/text';
import type { PhotoLabel } from '#core/types';
import { ICO } from '#ui/icons';
import { control, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';

/** Takes the pictures that were picked to the form or record that asked for them. */
type AddPicked = (input: HTMLInputElement, label: PhotoLabel) => void;

/** What the sheet was last opened for. */
let picking: { label: PhotoLabel; add: AddPicked } | undefined;

/** The sheet that asks where a photo comes from, over whatever screen wants one. */
export function photoScreens(): TemplateResult {
  const onPick = ({ currentTarget }: Event) =>
    picking?.add(currentTarget as HTMLInputElement, picking.label);
  return html`${modal({
      id: 'photo-picker-sheet',
      title: 'Add Photo',
      titleId: 'picker-label-text',
      z: 450,
      sheet: true,
      body: html`
        <button type="button" class="btn wide" @click=${pickerTakePhoto}>
          ${ICO.camera}Take Photo
        </button>
        <button type="button" class="btn wide" @click=${pickerChooseGallery}>
          ${ICO.image}Choose from Gallery
        </button>
        <button type="button" class="btn quiet wide" @click=${closePhotoPicker}>Cancel</button>
      `,
    })}
    <input
      type="file"
      id="picker-camera"
      accept="image/*"
      capture="environment"
      hidden
      @change=${onPick}
    />
    <input type="file" id="picker-gallery" accept="image/*" multiple hidden @change=${onPick} />`;
}

const BUTTONS = { before: 'Before', after: 'After', general: 'General' } as const;

/** The buttons that add photos to a form or a record. */
export function photoButtons(add: AddPicked): TemplateResult {
  return html`<div class="photo-buttons">
    ${Object.entries(BUTTONS).map(
      ([label, text]) =>
        html`<button
          type="button"
          class="btn small"
          @click=${() => showPhotoPicker(label as PhotoLabel, add)}
        >
          ${ICO.camera}${text}
        </button>`,
    )}
  </div>`;
}

export function showPhotoPicker(label: PhotoLabel, add: AddPicked): void {
  picking = { label, add };
  paint('picker-label-text', `Add ${capitalised(label)} Photo`);
  openM('photo-picker-sheet');
}

function closePhotoPicker(): void {
  closeM('photo-picker-sheet');
}

function pickerTakePhoto(): void {
  openChooser('picker-camera');
}

function pickerChooseGallery(): void {
  openChooser('picker-gallery');
}

function openChooser(inputId: string): void {
  closePhotoPicker();
  // Picking the same picture again would be no change otherwise.
  control(inputId).value = '';
  control(inputId).click();
}
