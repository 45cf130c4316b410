/** Reads a photo or PDF of a receipt and begins a new expense with it. */
import { messageOf } from '#core/guard';
import { freshId } from '#core/records';
import type { Expense } from '#core/types';
import { _isDemoMode } from '#data/mode';
import { supervisorFeatureDenied } from '#data/roles';
import { _pqPut } from '#features/photos/photo-database';
import { _pqFlushOne } from '#features/photos/photo-queue';
import { _aiProxy } from '#services/ai';
import { isPdf, openFile, scanBlock, type ScannedFile } from '#services/scan-file';
import { ICO, type IconName } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { control, element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { screen, waiting } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { expenseDraft } from './expense-draft';
import { newExp } from './expense-form';
import { receiptLanded, _setReceiptBadge } from './receipt-badge';
import { readReceipt, receiptRequest } from './receipt-reading';

const SCREEN = 'm-photoscan';
const FOLDER = 'receipts';

/** The picked file; null before anything is picked and once the screen has closed. */
let picked: (ScannedFile & { name: string }) | null = null;

export function receiptScanScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: 'Scan Receipt',
    // Clearing the file also tells a reading that is still under way that nobody waits for it:
    // `scanPhoto` compares `picked` with the file it began with.
    onClosed: () => (picked = null),
    body: html`
      <p class="soft">
        Snap a photo, pick a screenshot from your gallery, or upload a PDF. AI reads the total, GST,
        date and store, and fills in a new expense for you to confirm.
      </p>
      <div id="scan-preview"></div>
      <div class="photo-buttons">
        ${pickButton('Camera', 'camera', 'scan-camera')}
        ${pickButton('Gallery', 'image', 'scan-gallery')} ${pickButton('PDF', 'doc', 'scan-pdf')}
      </div>
      <input
        type="file"
        id="scan-camera"
        accept="image/*"
        capture="environment"
        hidden
        @change=${photoSelected}
      />
      <input type="file" id="scan-gallery" accept="image/*" hidden @change=${photoSelected} />
      <input
        type="file"
        id="scan-pdf"
        accept="application/pdf,.pdf"
        hidden
        @change=${photoSelected}
      />
      <div id="scan-result" role="status"></div>
    `,
    footer: html`<button type="button" class="btn gold" id="scan-read" hidden @click=${scanPhoto}>
      Read Receipt
    </button>`,
  });
}

/**
 * The file inputs are hidden, so the button passes its click on to the one with this id, and the
 * browser opens its picker.
 */
function pickButton(label: string, icon: IconName, inputId: string): TemplateResult {
  return html`<button type="button" class="btn" @click=${() => control(inputId).click()}>
    ${ICO[icon]}${label}
  </button>`;
}

/**
 * Clears the preview and the message of the last visit before the screen shows.
 */
export function openPhotoScan(): void {
  if (supervisorFeatureDenied('Receipt scanning')) return;
  show(null);
  openScreen(SCREEN);
}

async function photoSelected(event: Event): Promise<void> {
  const input = event.target as HTMLInputElement;
  const file = input.files?.[0];
  if (!file) return;
  // A failure becomes null and ends in a message. The input is emptied afterwards either way,
  // because a browser reports no change when the same file is picked twice in a row.
  const opened = await openFile(file).catch(() => null);
  // The same file can be picked again.
  input.value = '';
  if (opened) show({ ...opened, name: file.name || 'receipt.pdf' });
  else say('This file can’t be opened. Pick another one.');
}

/**
 * Keeps the file and the screen in step: a new pick also wipes the message about the last one, and
 * the read button shows only while there is a file.
 */
function show(file: typeof picked): void {
  picked = file;
  paint('scan-preview', file ? preview(file) : nothing);
  paint('scan-result', nothing);
  element('scan-read').hidden = !file;
}

function preview({ type, data, name }: NonNullable<typeof picked>): TemplateResult {
  if (!isPdf({ type }))
    return html`<img src="data:${type};base64,${data}" alt="The picked receipt" />`;
  return html`<div class="card">
    <span class="card-title">${name}</span>
    <span class="card-line">PDF ready to read</span>
    <span class="card-side">${ICO.doc}</span>
  </div>`;
}

/** What no reading comes of can be kept all the same, and typed. */
function say(text: string, file?: ScannedFile): void {
  // The file is certain to be there, as the button that calls this is painted only when one was
  // given.
  const byHand = () => beginExpense(file!);
  paint(
    'scan-result',
    html`<p class="notice red">${text}</p>
      ${
        file
          ? html`<button type="button" class="btn wide" @click=${byHand}>Add it by hand</button>`
          : nothing
      }`,
  );
  element('scan-result').scrollIntoView({ block: 'nearest' });
}

async function scanPhoto(): Promise<void> {
  // Held in a constant because `picked` can change while the reading is awaited.
  const file = picked;
  if (!file) {
    toast('Please select a photo first');
    return;
  }
  if (!navigator.onLine) {
    say('Please try again when online', file);
    return;
  }
  const button = element('scan-read');
  button.classList.add('busy');
  paint(button, 'Reading...');
  paint('scan-result', waiting('Reading receipt...'));
  // `read` turns its failures into texts instead of throwing, so the button is set back below
  // whatever happens. That comes before the check on `picked`, since a file picked meanwhile needs
  // the same button.
  const outcome = await read(file);
  button.classList.remove('busy');
  paint(button, 'Read Receipt');
  // Whoever has left, or picked another file, is doing something else by now.
  if (picked !== file) return;
  // A text is the reason why there is no expense; the file goes along so that it can still be
  // added by hand.
  if (typeof outcome === 'string') say(outcome, file);
  else {
    beginExpense(file, outcome);
    toast('Receipt read ✓ Check the details and save');
  }
}

/**
 * The form has to be begun first, because `attachReceipt` writes the receipt's id into its draft.
 * That happens before its first `await`, so the form already shows its receipt when the scan
 * screen closes.
 */
function beginExpense(file: ScannedFile, read?: Partial<Expense>): void {
  newExp(read);
  void attachReceipt(file);
  closeScreen(SCREEN);
}

/** The expense that the receipt tells of, or why there is none. */
async function read(file: ScannedFile): Promise<Partial<Expense> | string> {
  try {
    const reply = await _aiProxy(receiptRequest(await scanBlock(file)));
    // A reply that reports the limit is answered here and never read as a receipt; its own message
    // goes before the general one.
    if (reply.cap_reached) {
      return reply.message || 'Monthly AI limit reached — you can add this receipt manually.';
    }
    const notOne = "That doesn't look like a receipt. Try a clearer photo of the docket.";
    // Null means that the picture shows no receipt. An answer that can't be read throws instead,
    // and comes out below as `Scan failed: Could not read this receipt`.
    return readReceipt(reply) ?? notOne;
  } catch (failure) {
    return `Scan failed: ${reasonOf(failure)}`;
  }
}

/** How browsers put a lost connection, which helps nobody. */
const LOST_CONNECTION = /failed to fetch|load failed|networkerror/i;

function reasonOf(failure: unknown): string {
  const reason = messageOf(failure, 'Unknown error');
  return LOST_CONNECTION.test(reason) ? 'No connection. Please try again when online' : reason;
}

/** Gives the open form its receipt, which is on its way to the image host from now on. */
async function attachReceipt(file: ScannedFile): Promise<void> {
  const createdAt = Date.now();
  const id = freshId('r_');
  const mime = isPdf(file) ? file.type : 'image/jpeg';
  const dataUrl = `data:${mime};base64,${file.data}`;
  // `receiptLanded` accepts an address only for the id that the draft waits for, so the id has to
  // be set before the receipt can land, in the demo as well as after an upload.
  expenseDraft._pendingReceiptId = id;
  _setReceiptBadge();
  if (_isDemoMode) {
    // Receipts of the demo stay in the page.
    receiptLanded(id, dataUrl);
    return;
  }
  const item = { id, dataUrl, mime, createdAt, folder: FOLDER, attempts: 0 };
  // Storing is awaited because the upload that follows is given nothing but the id. If storing
  // fails, a message says so and the form stays open.
  await _pqPut({ ...item, kind: 'receipt', label: 'receipt' }).catch(() =>
    toast('Could not save receipt to this device'),
  );
  void _pqFlushOne(id);
}
