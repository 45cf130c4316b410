/** The logo of the business while its section is open; saving the section stores it. */
import { toast } from '#ui/message-bar';
import { control, element, html, type TemplateResult } from '#ui/paint';
import { settingsHead } from './settings-section';

const LARGEST_FILE = 500_000;
/** In pixels. Every PDF holds the logo, and prints it an inch wide. */
const LONGEST_EDGE = 600;

/** As a data address, or empty. A picture that was just chosen may still be on its way. */
let logo = Promise.resolve('');

export function logoBlock(): TemplateResult {
  const choose = () => control('s-logo-file').click();
  return html`${settingsHead('Logo', 'biz')}
    <img id="s-logo" alt="Your logo" hidden />
    <div class="field">
      <div class="settings-buttons">
        <button type="button" class="btn" @click=${choose}>Upload Logo</button>
        <button type="button" class="btn quiet" id="s-logo-clear" @click=${clearSettingsLogo}>
          Clear
        </button>
      </div>
      <input
        id="s-logo-file"
        type="file"
        hidden
        accept="image/png,image/jpeg"
        @change=${(event: Event) => settingsLogoUpload(event.target as HTMLInputElement)}
      />
      <span class="hint">PNG or JPG, under 500KB. Appears on your invoices and quotes.</span>
    </div>`;
}

export function chosenLogo(): Promise<string> {
  return logo;
}

export async function showLogo(chosen: string | Promise<string>): Promise<void> {
  const latest = (logo = Promise.resolve(chosen));
  const address = await latest;
  if (logo !== latest) return;
  control('s-logo').src = address;
  element('s-logo').hidden = !address;
  element('s-logo-clear').hidden = !address;
}

async function settingsLogoUpload(input: HTMLInputElement): Promise<void> {
  const file = input.files?.[0];
  input.value = ''; // The same file can be chosen again.
  if (!file) return;
  if (file.size > LARGEST_FILE) {
    toast('Logo must be under 500KB');
    return;
  }
  const before = logo;
  const read = readLogo(file).catch(() => {
    toast('Logo must be a PNG or JPG, under 500KB');
    return before;
  });
  await showLogo(read);
}

function clearSettingsLogo(): void {
  void showLogo('');
}

/** Written anew whatever its size: quotes can't show every picture that a browser can. */
async function readLogo(file: File): Promise<string> {
  const picture = await createImageBitmap(file);
  const scale = Math.min(1, LONGEST_EDGE / Math.max(picture.width, picture.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(picture.width * scale));
  canvas.height = Math.max(1, Math.round(picture.height * scale));
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  return canvas.toDataURL(file.type === 'image/jpeg' ? file.type : 'image/png', 0.9);
}
