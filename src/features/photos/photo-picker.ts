import { capitalised } from '#core/text';
import type { PhotoLabel } from '#core/types';
import { addEmpJobPhoto } from '#crew-phone/phone-photos';
import { addDocPhoto, addVisitDetailPhoto } from '#features/documents/doc-photos';
import { addJobDetailPhoto, addJobPhoto } from '#features/jobs/job-photos';
import { ICO } from '#ui/icons';
import { control, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';

type PhotoContext = 'job' | 'doc' | 'job-detail' | 'visit-detail' | 'employee-job';

/** What the sheet was last opened for. */
let picking = { label: 'general' as PhotoLabel, context: 'job' as PhotoContext, targetId: '' };

/** The sheet that asks where a photo comes from, over whatever screen wants one. */
export function photoScreens(): TemplateResult {
  const onPick = (event: Event) => handlePickerFile(event.currentTarget as HTMLInputElement);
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

/** The buttons that add photos to a form, or to the record with the given id. */
export function photoButtons(context: PhotoContext, targetId = ''): TemplateResult {
  return html`<div class="photo-buttons">
    ${Object.entries(BUTTONS).map(
      ([label, text]) =>
        html`<button
          type="button"
          class="btn small"
          @click=${() => showPhotoPicker(label as PhotoLabel, context, targetId)}
        >
          ${ICO.camera}${text}
        </button>`,
    )}
  </div>`;
}

export function showPhotoPicker(
  label: PhotoLabel = 'general',
  context: PhotoContext = 'job',
  targetId = '',
): void {
  picking = { label, context, targetId };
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

/** Hands the chosen files to the place that asked for them. */
function handlePickerFile(input: HTMLInputElement): void {
  const { label, context, targetId } = picking;
  switch (context) {
    case 'job':
      addJobPhoto(input, label);
      break;
    case 'doc':
      addDocPhoto(input, label);
      break;
    case 'job-detail':
      addJobDetailPhoto(input, label, targetId);
      break;
    case 'visit-detail':
      addVisitDetailPhoto(input, label, targetId);
      break;
    case 'employee-job':
      addEmpJobPhoto(input, label, targetId);
      break;
  }
}
