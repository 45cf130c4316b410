/** The Business section of the settings: who the business is, as its quotes and invoices tell it. */
import { guarded } from '#core/guard';
import { TRADE_LABELS, TRADE_SCOPES } from '#core/trades';
import { BIZ, HOME_ADDR } from '#data/business';
import { setSetting } from '#data/settings-store';
import {
  ensureHandle,
  fwdAddressField,
  renderFwdAddress,
  syncForwarding,
} from '#features/inbox/forwarding-address';
import { geocodeAddress } from '#features/places/public-geocoder';
import { _saStore } from '#features/places/saved-addresses';
import { onTimerEnabledToggle } from '#features/timer/job-timer';
import { renderVehRows, vehicleBlock } from '#features/travel/vehicle-settings';
import { contactField } from '#ui/field-checks';
import { flashField } from '#ui/flash-field';
import { fillTexts, readTexts } from '#ui/form-texts';
import { toast } from '#ui/message-bar';
import { control, element, html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen } from '#ui/screens';
import { chosenLogo, logoBlock, showLogo } from './business-logo';
import { _collectLicences, licenceBlock, showLicences } from './licence-rows';
import { _businessSettingsDenied } from './settings-access';
import { _sc, _sv, isChanged, saveChanges, settingsHead } from './settings-section';

/** The plain texts of the section and the controls that hold them. */
const TEXTS = {
  trade: 's-trade',
  name: 's-name',
  abn: 's-abn',
  phone: 's-phone',
  email: 's-email',
  web: 's-web',
  ig: 's-ig',
  review: 's-review',
} as const;

/**
 * The trade hint names at most this many jobs and only counts the rest.
 */
const SUGGESTED_JOBS = 5;

/**
 * Builds the markup with its controls still empty. fillBusiness puts the stored values in and
 * looks the controls up by id, so this has to be on the page first.
 */
export function businessSection(): TemplateResult {
  return screen({
    id: 'm-set-business',
    title: 'Business',
    body: html`${detailsBlock()} ${logoBlock()} ${travelBlock()} ${timerBlock()} ${vehicleBlock()}`,
    footer: html`<button type="button" class="btn gold" @click=${saveSetBusiness}>
      ✓ Save Settings
    </button>`,
  });
}

/**
 * Filling and saving reach these inputs through the ids in TEXTS, so an id changed here must
 * change there as well. The licence rows and the forwarding address are not in that table and go
 * their own way.
 */
function detailsBlock(): TemplateResult {
  return html`${settingsHead('Business Details', 'biz')}
    <label class="field">
      <span class="label">Your Trade</span>
      <select id="s-trade" @change=${previewTradeScopes}>
        <option value="">Select your trade...</option>
        ${Object.entries(TRADE_LABELS).map(
          ([trade, label]) => html`<option value=${trade}>${label}</option>`,
        )}
      </select>
      <span class="hint" id="s-trade-jobs"></span>
    </label>
    <label class="field">
      <span class="label">Business Name *</span>
      <input id="s-name" autocomplete="organization" placeholder="e.g. Reed & Sons Roofing" />
    </label>
    ${contactField('abn', { id: 's-abn', label: 'ABN', placeholder: 'e.g. 12 345 678 901' })}
    ${licenceBlock()}
    ${contactField('phone', { id: 's-phone', label: 'Phone', placeholder: '0400 000 000', autocomplete: 'tel' })}
    ${contactField('email', { id: 's-email', label: 'Email', placeholder: 'you@example.com', autocomplete: 'email' })}
    <label class="field">
      <span class="label">Website</span>
      <input id="s-web" inputmode="url" autocomplete="url" placeholder="www.example.com" />
    </label>
    <label class="field">
      <span class="label">Instagram</span>
      <input id="s-ig" autocomplete="off" placeholder="@yourbusiness" />
    </label>
    <label class="field">
      <span class="label">Google Review Link</span>
      <input
        id="s-review"
        inputmode="url"
        autocomplete="off"
        placeholder="https://example.com/review"
      />
    </label>
    ${fwdAddressField()}`;
}

/**
 * Hiding s-home-block leaves the typed address in its input, so a save with kilometre logging
 * switched off still reads and stores it.
 */
function travelBlock(): TemplateResult {
  return html`${settingsHead('KM & Travel', 'ops')}
    <div class="field">
      <label class="switch">
        <input type="checkbox" id="s-km-enabled" @change=${onKmEnabledToggle} />
        <span>Log kilometres</span>
      </label>
      <span class="hint">
        The tax office’s logbook needs only 12 continuous weeks to stay valid for 5 years. Switching
        this off removes the KM buttons from job cards and stops the daily odometer prompt.
      </span>
    </div>
    <label class="field" id="s-home-block">
      <span class="label">Home Address (for KM logging)</span>
      <input id="s-home" autocomplete="street-address" placeholder="e.g. 12 Smith St, Bayside" />
      <span class="hint">Used as the start and end point for your daily KM chain.</span>
    </label>`;
}

/**
 * The switch hands its new state straight to the job timer when it changes; saveSetBusiness stores
 * the same state again with the rest of the form.
 */
function timerBlock(): TemplateResult {
  return html`${settingsHead('Job Timer', 'ops')}
    <div class="field">
      <label class="switch">
        <input
          type="checkbox"
          id="s-timer-enabled"
          @change=${() => onTimerEnabledToggle(_sc('s-timer-enabled'))}
        />
        <span>Time my jobs</span>
      </label>
      <span class="hint">
        Adds a start and stop timer to every job card. It times the job, not people: no pay rates,
        timesheets or payroll.
      </span>
    </div>`;
}

/**
 * Puts the stored values into the controls. Whatever was typed but not saved is replaced.
 */
export function fillBusiness(): void {
  fillTexts(TEXTS, BIZ);
  // Setting a select from code fires no change event, so the hint is refreshed by hand, and only
  // after fillTexts has set the trade it reads.
  previewTradeScopes();
  showLicences(BIZ.licences);
  void showLogo(BIZ.logo);
  control('s-home').value = HOME_ADDR;
  control('s-km-enabled').checked = BIZ.kmEnabled;
  // Here, too, no change event comes from setting the box, so the address block follows by hand.
  // Calling onKmEnabledToggle instead would also write the setting back on each opening.
  element('s-home-block').hidden = !BIZ.kmEnabled;
  control('s-timer-enabled').checked = BIZ.timerEnabled;
  renderVehRows();
  renderFwdAddress();
}

/** Says which jobs the chosen trade will have suggested. */
function previewTradeScopes(): void {
  const trade = _sv('s-trade');
  // An unknown trade and the empty choice both give an empty list, so the steps below need no
  // check of their own.
  const jobs = TRADE_SCOPES[trade] ?? [];
  // With 8 jobs this is 3, and the line names five and ends in “+ 3 more”. With 5 jobs it is 0 and
  // with none it is -5, and neither adds an ending.
  const more = jobs.length - SUGGESTED_JOBS;
  // A chosen trade without any jobs leaves the line empty, which wipes the hint of the trade
  // chosen before it.
  let line = trade ? '' : 'Select your trade to get job description suggestions when booking jobs.';
  if (jobs.length) line = `Job suggestions: ${jobs.slice(0, SUGGESTED_JOBS).join(', ')}`;
  if (more > 0) line += ` + ${more} more`;
  paint('s-trade-jobs', line);
}

/** Takes effect at once, and so does the job timer's switch. */
function onKmEnabledToggle(): void {
  const kmEnabled = _sc('s-km-enabled');
  element('s-home-block').hidden = !kmEnabled;
  setSetting({ kmEnabled });
}

/**
 * Checks access and the name before anything is stored. Waiting for the logo holds back
 * saveChanges and all that follows it, so the screen stays open until the logo is there.
 */
async function saveSetBusiness(): Promise<void> {
  if (_businessSettingsDenied()) return;
  // The name is the one field that must be filled. Without it the screen stays open and the other
  // entries remain as typed.
  if (!_sv('s-name')) {
    toast('Business name is required');
    flashField('s-name');
    return;
  }
  guarded('forwarding addresses', syncForwarding);
  // Read once, so that the stored address, the test for a change and the later lookup share one
  // text, even if the field is edited while the logo is awaited.
  const homeAddr = _sv('s-home');
  // When the address is the same as before, spreading false adds no key, so homeCoords is left out
  // of the changes. A different or emptied address sends it along as null.
  saveChanges({
    ...readTexts(TEXTS),
    licences: _collectLicences(),
    logo: await chosenLogo(),
    homeAddr,
    // Else trips would go on from the old house, should the new one never be found.
    ...(isChanged('homeAddr', homeAddr) && { homeCoords: null }),
    kmEnabled: _sc('s-km-enabled'),
    timerEnabled: _sc('s-timer-enabled'),
  });
  closeScreen('m-set-business');
  toast('Settings saved ✓');
  guarded('e-mail handle', ensureHandle);
  // Comes after saveChanges because locateHome throws away an answer whose address is no longer
  // HOME_ADDR. An emptied address is not looked up, and nobody waits for the answer: the screen
  // has closed by now.
  if (homeAddr) guarded('home address', () => locateHome(homeAddr));
}

/** Looks the address up afresh on every save: that also mends a pin in the wrong place. */
function locateHome(address: string): Promise<void> {
  return geocodeAddress(address, (homeCoords, place) => {
    // Meanwhile it may have been changed, or the business with it.
    if (HOME_ADDR !== address) return;
    // Nothing is written when no place was found, so the coordinates stay as the save left them:
    // null if the address had changed.
    if (!homeCoords) {
      toast('Couldn’t place your home address on the map — [S-HOME] check the address in Settings');
      return;
    }
    guarded('address book', () => _saStore(address, homeCoords));
    setSetting({ homeCoords });
    // Skips the first part of the place's name and keeps the next three: “12 Smith St, Bayside,
    // Kingston, Victoria, Australia” becomes “Bayside, Kingston, Victoria”. Without a place, or
    // with a name that has no comma, nothing is left and the shorter message is shown.
    const around = place?.display.split(',').slice(1, 4).join(',').trim();
    toast(around ? `Home located ✓ ${around}` : 'Home located ✓');
  });
}
