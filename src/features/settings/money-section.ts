/** The Money section of the settings: where customers pay, and what new invoices begin with. */
import { guarded } from '#core/guard';
import { BIZ, businessDefaults } from '#data/business';
import { setSetting } from '#data/settings-store';
import { accountingBlock, updateXeroUI } from '#features/accounting/accounting-link';
import { paymentDays } from '#features/documents/doc-start';
import { cardPaymentBlock, updateStripeUI } from '#features/payments/card-account';
import { contactField } from '#ui/field-checks';
import { fillTexts, readTexts } from '#ui/form-texts';
import { toast } from '#ui/message-bar';
import { control, element, html, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen } from '#ui/screens';
import { _businessSettingsDenied } from './settings-access';
import { _sc, _sv, saveChanges, settingsHead } from './settings-section';

/** The bank details and the controls that hold them. */
const TEXTS = {
  bank: 's-bank',
  accName: 's-acc-name',
  bsb: 's-bsb',
  acc: 's-acc',
  payid: 's-payid',
} as const;

/**
 * Saved as the payment terms when the field holds no number above zero.
 */
const PAYMENT_DAYS = 7;

/**
 * Two of the blocks are borrowed from the payments and accounting features. fillMoney and
 * saveSetMoney also use s-xero-autosend, which neither bankBlock nor invoiceBlock draws, so that
 * control has to be on the page for both.
 */
export function moneySection(): TemplateResult {
  return screen({
    id: 'm-set-money',
    title: 'Money',
    body: html`${bankBlock()} ${cardPaymentBlock()} ${accountingBlock()} ${invoiceBlock()}`,
    footer: html`<button type="button" class="btn gold" @click=${saveSetMoney}>
      ✓ Save Settings
    </button>`,
  });
}

/**
 * The five inputs are filled and saved through TEXTS; a field added here is left out of both until
 * its id is listed there.
 */
function bankBlock(): TemplateResult {
  return html`${settingsHead('Payments & Bank', 'money')}
    <label class="field">
      <span class="label">Bank Name</span>
      <input id="s-bank" autocomplete="off" placeholder="e.g. Bayside Bank" />
    </label>
    <label class="field">
      <span class="label">Account Name</span>
      <input id="s-acc-name" autocomplete="off" placeholder="Your Name" />
    </label>
    <div class="field-row">
      ${contactField('bsb', { id: 's-bsb', label: 'BSB', placeholder: '000-000' })}
      ${contactField('account', { id: 's-acc', label: 'Account Number', placeholder: '12345678' })}
    </div>
    <label class="field">
      <span class="label">PayID (phone or email)</span>
      <input id="s-payid" autocomplete="off" placeholder="0400 000 000" />
    </label>`;
}

/**
 * The two radio buttons share a name, so the browser keeps at most one of them chosen. The switch
 * for chasing invoices is stored as soon as it changes, while the other fields here wait for Save.
 */
function invoiceBlock(): TemplateResult {
  return html`${settingsHead('Invoice Defaults', 'defaults', 'tax')}
    <div class="field">
      <label class="switch">
        <input type="checkbox" id="s-gst" @change=${onGstToggle} />
        <span>Registered for GST</span>
      </label>
      <span class="hint">
        When on, new quotes and invoices default to 10% GST. GST breakdown shows in Income tab.
      </span>
    </div>
    <fieldset class="field" id="s-gst-method">
      <legend class="label">GST Accounting Method</legend>
      <div class="settings-choices">
        <label class="tick">
          <input type="radio" name="s-method" id="s-cash" /><span>Cash</span>
        </label>
        <label class="tick">
          <input type="radio" name="s-method" id="s-accruals" /><span>Accruals</span>
        </label>
      </div>
      <span class="hint">
        Cash: GST counted when invoices are paid. Accruals: GST counted when invoices are issued.
        Most sole traders use Cash — check with your accountant.
      </span>
    </fieldset>
    <label class="field">
      <span class="label">Default Payment Terms (days)</span>
      <input id="s-terms" type="number" inputmode="numeric" min="1" max="90" placeholder="7" />
    </label>
    <label class="field">
      <span class="label">Default Invoice Notes</span>
      <textarea
        id="s-notes"
        rows="3"
        placeholder="e.g. Payment within 7 days. EFT preferred."
      ></textarea>
    </label>
    <div class="field">
      <label class="tick">
        <input
          type="checkbox"
          id="s-auto-rem"
          @change=${() => setAutoReminders(_sc('s-auto-rem'))}
        />
        <span>Chase overdue invoices</span>
      </label>
      <span class="hint">
        When on, an overdue invoice is chased for you by email. Off by default — bank and PayID
        payments are marked paid by hand, so this avoids chasing someone who has already paid you.
      </span>
    </div>`;
}

/**
 * Fills the form from the stored values first and only then has the card payment and accounting
 * links bring their own parts up to date.
 */
export function fillMoney(): void {
  fillTexts(TEXTS, BIZ);
  control('s-gst').checked = BIZ.gstRegistered;
  // Anything but “accruals”, a missing method included, shows as Cash. Checking one radio button
  // clears the other.
  control(BIZ.accountingMethod === 'accruals' ? 's-accruals' : 's-cash').checked = true;
  // Setting the box from code fires no change event, so the method's visibility is set by hand,
  // after s-gst has its value.
  onGstToggle();
  control('s-terms').value = String(paymentDays());
  // New invoices carry this text, too, as long as the business has none of its own.
  control('s-notes').value = BIZ.defaultNotes || businessDefaults().defaultNotes;
  // The two switches default in opposite ways. Without a stored value reminders are off, since
  // only true counts, and the automatic sending below is on, since only false stops it.
  control('s-auto-rem').checked = BIZ.autoReminders === true;
  control('s-xero-autosend').checked = BIZ.autoXero !== false;
  guarded('card payments', updateStripeUI);
  guarded('accounting link', updateXeroUI);
}

/**
 * Only hides the choice. The radio buttons keep their state, so the accounting method is saved
 * even while GST is off.
 */
function onGstToggle(): void {
  element('s-gst-method').hidden = !_sc('s-gst');
}

/** Lets the backend chase overdue invoices by e-mail; the app itself sends nothing. */
function setAutoReminders(on: boolean): void {
  // Stored without waiting for Save, so leaving the screen does not undo it. A later save writes
  // the state of the box once more.
  setSetting({ autoReminders: on });
  toast(on ? 'Auto reminders on ✓' : 'Auto reminders off');
}

/** The account for card payments is none of its fields: only connecting and disconnecting write it. */
function saveSetMoney(): void {
  if (_businessSettingsDenied()) return;
  // An empty terms field parses to NaN, “0” gives 0 and “-3” is raised to 0; all three are falsy
  // and end as 7 days, while “14” stays 14. The notes are saved as shown, so the standard text
  // that fillMoney put in becomes the business's own. Emptied notes are stored empty, and the
  // standard text appears again at the next filling.
  saveChanges({
    ...readTexts(TEXTS),
    gstRegistered: _sc('s-gst'),
    accountingMethod: _sc('s-accruals') ? 'accruals' : 'cash',
    defaultPaymentDays: Math.max(0, parseInt(_sv('s-terms'), 10)) || PAYMENT_DAYS,
    defaultNotes: _sv('s-notes'),
    autoReminders: _sc('s-auto-rem'),
    autoXero: _sc('s-xero-autosend'),
  });
  closeScreen('m-set-money');
  toast('Settings saved ✓');
}
