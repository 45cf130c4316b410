/** What a crew member paid for a job: typed, or read off the docket by the rail. */
import { toNumber } from '#core/numbers';
import { dotted } from '#core/text';
import type { PhotoQueueItem } from '#features/photos/photo-database';
import { _pqPut } from '#features/photos/photo-database';
import { _pqFlushOne } from '#features/photos/photo-queue';
import { warmRail } from '#features/rail/rail-call';
import { dataAddress } from '#services/data-address';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { control, element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { empPush, toastSent } from './phone-outbox';
import { empJobById, phoneId } from './phone-store';
import { type ReadReceipt, readReceiptPhoto, SCAN_FUNCTION } from './receipt-scan';

const SCREEN = 'm-empexp';
const FIELDS = { what: 'emp-exp-what', where: 'emp-exp-where', amount: 'emp-exp-amount' };

/** What the form is about. Each opening has its own, so that a late answer fills no other form. */
interface Form {
  jobId: string;
  /** The docket at full size: the business's record of the purchase. */
  photo: string;
  /**
   * Null until a scan has read something. Its date and gst have no field on the screen and reach
   * the expense from here.
   */
  read: ReadReceipt | null;
  isScanning: boolean;
  /** Requests so far that got no answer. */
  tries: number;
}

const emptyForm = (jobId = ''): Form => ({
  jobId,
  photo: '',
  read: null,
  isScanning: false,
  tries: 0,
});

/**
 * Replaced by a new object and never emptied in place: a step that waits keeps its own reference
 * and compares it with this one to learn whether its form is still the open one.
 */
let form = emptyForm();

/**
 * The typed values live in the inputs, which the functions below read and fill by id; only the
 * docket and its scan are kept in the form object. The visible button stands in for the hidden
 * file input, whose change event starts the reading.
 */
export function phoneExpenseScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: 'Add an expense',
    body: html`<p class="soft" id="emp-exp-job"></p>
      <button type="button" class="pick emp-scan" @click=${empScanReceipt}>
        ${ICO.camera}
        <span class="pick-main" id="emp-exp-scan-main"></span>
        <span class="pick-sub" id="emp-exp-scan-sub" role="status"></span>
      </button>
      <input
        type="file"
        id="emp-exp-file"
        accept="image/*"
        capture="environment"
        hidden
        @change=${empReceiptPicked}
      />
      <div id="emp-exp-thumb"></div>
      <label class="field">
        <span class="label">What did you buy?</span>
        <input id=${FIELDS.what} autocomplete="off" placeholder="e.g. Decking screws" />
      </label>
      <label class="field">
        <span class="label">Where from</span>
        <input id=${FIELDS.where} autocomplete="off" placeholder="e.g. Hardware store, Bardon" />
      </label>
      <label class="field">
        <span class="label">What you paid ($)</span>
        <input
          id=${FIELDS.amount}
          type="number"
          inputmode="decimal"
          min="0"
          step="0.01"
          placeholder="0.00"
        />
      </label>
      <p class="soft">Your boss adds it to the job and works out the rest.</p>`,
    footer: html`<button type="button" class="btn gold" @click=${empSaveExpense}>
      Send to your boss
    </button>`,
    // A scan that is still running finds another form here when it answers, and leaves the screen
    // alone.
    onClosed: () => (form = emptyForm()),
  });
}

export function empOpenExpense(jobId: string): void {
  form = emptyForm(jobId);
  const { type, address } = empJobById(jobId) ?? {};
  paint('emp-exp-job', `For: ${dotted(type || 'Job', address)}`);
  // The inputs hold their own text, which a new form object doesn't clear.
  for (const id of Object.values(FIELDS)) control(id).value = '';
  paint('emp-exp-thumb', nothing);
  _empScanSay('Snap the receipt', 'It reads the total off it — you just check it');
  // It starts while the docket is being framed.
  warmRail(SCAN_FUNCTION);
  openScreen(SCREEN);
}

function _empScanSay(main: string, sub = ''): void {
  paint('emp-exp-scan-main', main);
  paint('emp-exp-scan-sub', sub);
}

function empScanReceipt(): void {
  if (form.isScanning) return;
  // The same docket picked again would be no change otherwise.
  control('emp-exp-file').value = '';
  control('emp-exp-file').click();
}

async function empReceiptPicked(): Promise<void> {
  const file = control('emp-exp-file').files?.[0];
  if (!file) return;
  const own = form;
  // A file that can't be read becomes an empty string, which the test for a comma below turns into
  // a message.
  const photo = await dataAddress(file).catch(() => '');
  if (own !== form) return;
  // In a data address the comma parts the header from the content, as in
  // "data:image/png;base64,iVBO", so text without one holds no picture.
  if (!photo.includes(',')) {
    toast("Couldn't read that photo");
    return;
  }
  // What was read off an earlier docket goes, or its date and gst could be sent along with the new
  // photo.
  Object.assign(own, { photo, read: null });
  paint('emp-exp-thumb', html`<img class="emp-docket" src=${photo} alt="The receipt" />`);
  await empRunScan(own);
}

/** Fills what is still empty, and sends nothing: a misread total would end up on an invoice. */
async function empRunScan(own: Form): Promise<void> {
  if (own.isScanning) return;
  own.isScanning = true;
  // The callback counts a try on the form it belongs to and hands the count back to the reader.
  // The wording changes from the second try on, and only while that form is open.
  const result = await readReceiptPhoto(own.photo, () => {
    own.tries++;
    if (own === form) _empScanSay(own.tries === 1 ? 'Reading it…' : 'Still reading…');
    return own.tries;
  });
  // Cleared before the check for a stale form, so the flag is right for the form that was scanned
  // either way.
  own.isScanning = false;
  if (own !== form) return;
  _empScanSay(result.main, result.sub);
  if (!result.read) return;
  own.read = result.read;
  const { total, shop, what } = result.read;
  // An unread total leaves the field as it is, whereas 12.5 is filled in as 12.50.
  fillEmpty(FIELDS.amount, total === null ? '' : total.toFixed(2));
  fillEmpty(FIELDS.where, shop);
  fillEmpty(FIELDS.what, what);
}

/**
 * What the member has typed, even while the scan was running, wins over what was read. Spaces
 * alone count as empty.
 */
function fillEmpty(id: string, text: string): void {
  if (!control(id).value.trim()) control(id).value = text;
}

/**
 * Checks the description first, then the amount, and moves the focus to the first that is missing.
 * Nothing is sent or closed until both are there.
 */
function empSaveExpense(): void {
  const what = control(FIELDS.what).value.trim();
  const amount = toNumber(control(FIELDS.amount).value);
  if (!what) {
    missing('What did you buy?', FIELDS.what);
    return;
  }
  if (amount <= 0) {
    missing('How much was it?', FIELDS.amount);
    return;
  }
  // Taken out before the screen closes, because closing puts an empty form in place of this one.
  const { jobId, photo, read } = form;
  const where = control(FIELDS.where).value.trim();
  // One time serves the expense, its id and the receipt photo, so the two records agree on job and
  // moment.
  const at = Date.now();
  // Date and gst are added only if the scan found them. A gst of 0 is a finding and is sent, while
  // null is left out.
  const expense = {
    jobId,
    what,
    where,
    amount,
    at,
    ...(read?.date && { date: read.date }),
    ...(read?.gst != null && { gst: read.gst }),
  };
  void empPush('expense.added', expense, `exp_${jobId}_${at}`);
  if (photo) void keepReceipt(photo, jobId, at);
  closeScreen(SCREEN);
  toastSent('Sent to your boss');
}

function missing(message: string, fieldId: string): void {
  toast(message);
  element(fieldId).focus();
}

/** It waits with the other photos until it's uploaded; then the owner is told where it is. */
async function keepReceipt(dataUrl: string, employeeJobId: string, at: number): Promise<void> {
  const id = phoneId('er');
  const item: PhotoQueueItem = {
    id,
    dataUrl,
    folder: 'receipts',
    label: 'receipt',
    kind: 'receipt',
    employeeJobId,
    createdAt: at,
    attempts: 0,
  };
  // Stored before the upload is tried, since the upload is given nothing but the id.
  await _pqPut(item).catch(() => toast('Could not save photo to this device'));
  await _pqFlushOne(id);
}
