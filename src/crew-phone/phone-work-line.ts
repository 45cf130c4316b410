/** What a crew member did or used on a job. They never price it. */
import { toNumber } from '#core/numbers';
import { toast } from '#ui/message-bar';
import { control, focusField, html, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';
import { empPush, toastSent } from './phone-outbox';

/**
 * The job for which the dialog was last opened. The dialog is shared by all jobs, so empOpenLine
 * must set this before empSaveLine reads it.
 */
let _empLineJob = '';

export function phoneLineModal(): TemplateResult {
  return modal({
    id: 'm-empline',
    title: 'Add to the job',
    z: 400,
    body: html`<label class="field">
        <span class="label">What did you do or use?</span>
        <input id="emp-line-desc" autocomplete="off" placeholder="e.g. Replaced two fence posts" />
      </label>
      <label class="field">
        <span class="label">How many (optional)</span>
        <input id="emp-line-qty" type="number" inputmode="decimal" step="0.1" placeholder="1" />
      </label>
      <p class="soft">Your boss prices it. You never have to.</p>`,
    footer: html`<button type="button" class="btn" @click=${() => closeM('m-empline')}>
        Cancel
      </button>
      <button type="button" class="btn gold" @click=${empSaveLine}>Send</button>`,
  });
}

export function empOpenLine(jobId: string): void {
  _empLineJob = jobId;
  // Cleared at each opening, or a line cancelled on one job would show up on the next.
  control('emp-line-desc').value = '';
  control('emp-line-qty').value = '';
  openM('m-empline');
  focusField('emp-line-desc');
}

function empSaveLine(): void {
  const desc = control('emp-line-desc').value.trim();
  // A blank description sends nothing and leaves the dialog open with the quantity as entered.
  if (!desc) {
    toast('Say what you did or used');
    control('emp-line-desc').focus();
    return;
  }
  const qty = toNumber(control('emp-line-qty').value);
  const at = Date.now();
  // A quantity that isn't above zero becomes 1, as the placeholder suggests; 2.5 stays 2.5.
  const line = { jobId: _empLineJob, desc, qty: qty > 0 ? qty : 1, at };
  // The same moment goes into the line and its id, so equal lines sent at different moments remain
  // separate events.
  void empPush('line.added', line, `line_${_empLineJob}_${at}`);
  closeM('m-empline');
  toastSent('Sent to your boss');
}
