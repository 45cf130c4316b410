/*
 * Lays out the job form: one screen with three steps, for who and where, when, and what. The
 * fields carry ids but no values, and what happens on a change is left to the handlers passed in
 * from the form, the pickers and the save. Changes to the customer, address, date or time also run
 * jobStepCheck, so the steps keep up with what has been filled in.
 */
import { openJobFormAssignPicker } from '#features/crew/crew-assignee';
import { scheduling } from '#features/documents/schedule-approved';
import { pickContact } from '#features/inbox/device-contacts';
import { photoButtons } from '#features/photos/photo-picker';
import {
  autofillJob,
  jobNameTyped,
  openJobClientPicker,
  syncJobClientBtn,
} from '#features/records/customer-pickers';
import { checkHint, contactField } from '#ui/field-checks';
import { html, type TemplateResult } from '#ui/paint';
import { iconButton, pickField, screen } from '#ui/parts';
import { delJob, delJobSeries } from './job-deletion';
import { jobStepCheck, toggleOngoing, toggleRecur } from './job-form';
import { jobLinesBox } from './job-lines';
import { addJobPhoto } from './job-photos';
import { saveJob } from './job-save';
import { SERIES_FREQUENCIES } from './job-series';
import { openJobSlotPicker, syncJobWhenBtn, toggleJobWhenManual } from './job-when';

/**
 * Both delete buttons are laid out for every job, new or saved. Pressed without a saved job, or
 * for a job outside a series, their handlers return without deleting anything. After a deletion
 * they close the screen by the id given here.
 */
export function jobScreens(): TemplateResult {
  return screen({
    id: 'm-job',
    title: 'New Job',
    titleId: 'job-title',
    actions: html`
      <button type="button" class="btn danger small" id="j-del-series" @click=${delJobSeries}>
        Del Series
      </button>
      <button type="button" class="btn danger small" id="j-del" @click=${delJob}>Delete</button>
    `,
    body: html`${whoStep()}${whenStep()}${whatStep()}`,
    footer: html`<button type="button" class="btn gold" @click=${saveJob}>Save Job</button>`,
    // The link lives with the form: a job saved later must not be tied to the quote.
    onClosed: () => (scheduling._scheduleFromDocId = null),
  });
}

/**
 * The customer comes either from the list or as a typed name. The select stays hidden and holds
 * the chosen id, while the button above it opens the picker. Setting a select from code fires no
 * change event, so whatever chooses a customer there has to send one for onCustomer to run.
 */
function whoStep(): TemplateResult {
  // Filling in comes before the check, so that details brought in with the customer already count.
  const onCustomer = (event: Event) => {
    autofillJob((event.target as HTMLSelectElement).value);
    jobStepCheck();
  };
  // Runs at every keystroke, whereas jobNameTyped waits until the typed name is committed, usually
  // on leaving the field.
  const onName = () => {
    syncJobClientBtn();
    jobStepCheck();
  };
  // The ids go in as phone, name, email, which is not the order of the fields on the form.
  const onContacts = () => pickContact('j-phone', 'j-cname', 'j-cemail');
  return html`<section class="job-step">
    <h2>1. Who &amp; where?</h2>
    ${pickField({ id: 'j-cust', label: 'Customer', icon: 'user', open: openJobClientPicker })}
    <select id="j-cust" hidden @change=${onCustomer}></select>
    <label class="field">
      <span class="label">Or quick-add name</span>
      <input
        id="j-cname"
        autocomplete="off"
        placeholder="Name if not in list"
        @input=${onName}
        @change=${jobNameTyped}
      />
    </label>
    ${contactField('email', { id: 'j-cemail', label: 'Customer email', placeholder: 'name@example.com' })}
    <div class="field">
      <label class="label" for="j-phone">Customer Phone</label>
      <div class="field-button">
        <input
          id="j-phone"
          data-check="phone"
          type="tel"
          autocomplete="off"
          placeholder="0400 000 000"
        />
        ${iconButton('user', 'Pick from contacts', onContacts, '')}
      </div>
      ${checkHint('phone')}
    </div>
    <label class="field">
      <span class="label">Site Address</span>
      <input
        id="j-addr"
        autocomplete="off"
        placeholder="Full street address"
        @input=${jobStepCheck}
      />
    </label>
  </section>`;
}

/**
 * The date and time inputs hold the values even while their row is hidden, so they must stay in
 * the page when the day is chosen with the picker. Their change handler answers only to a person's
 * own input; code that sets them has to bring the button and the steps up to date itself.
 */
function whenStep(): TemplateResult {
  const onWhen = () => {
    syncJobWhenBtn();
    jobStepCheck();
  };
  return html`<section class="job-step" id="j-step-when">
    <h2>2. When?</h2>
    ${pickField({ id: 'j-when', label: 'Day and time', icon: 'cal', open: openJobSlotPicker })}
    <button type="button" class="link" id="j-when-toggle" @click=${toggleJobWhenManual}></button>
    <div class="field-row" id="j-when-manual" hidden>
      <label class="field">
        <span class="label">Date</span><input id="j-date" type="date" @change=${onWhen} />
      </label>
      <label class="field">
        <span class="label">Time</span><input id="j-time" type="time" @change=${onWhen} />
      </label>
    </div>
    <label class="switch">
      <input type="checkbox" id="j-ongoing" @change=${toggleOngoing} /><span>Ongoing job</span>
    </label>
  </section>`;
}

/**
 * The selects for duration and status start without options, and these have to be filled in before
 * a value is set, as a select cannot take a value that it has no option for. A new duration
 * refreshes the day and time button but does not check the steps again. The row for the crew
 * member starts hidden.
 */
function whatStep(): TemplateResult {
  return html`<section class="job-step" id="j-step-what">
    <h2>3. What?</h2>
    <div class="field">
      <label class="label" for="j-type">Job Description</label>
      <textarea
        id="j-type"
        rows="1"
        placeholder="Describe the work — e.g. Tap replacement"
      ></textarea>
      <div class="acd" id="j-type-ac"></div>
    </div>
    <label class="field">
      <span class="label">Site Contact</span>
      <input id="j-scontact" autocomplete="off" placeholder="Contact name at site" />
    </label>
    <div class="field-row">
      <label class="field">
        <span class="label">Job Price ($)</span>
        <input id="j-price" type="number" inputmode="decimal" min="0" step="0.01" />
      </label>
      <label class="field">
        <span class="label">Duration</span
        ><select id="j-dur" @change=${syncJobWhenBtn}></select>
      </label>
    </div>
    <label class="field">
      <span class="label">Status</span
      ><select id="j-status"></select>
    </label>
    <div id="j-who-row" hidden>
      ${pickField({
        id: 'j-who',
        label: 'Who’s doing this?',
        icon: 'users',
        open: openJobFormAssignPicker,
      })}
    </div>
    <label class="field">
      <span class="label">Notes</span>
      <textarea id="j-notes" placeholder="Access instructions, notes..."></textarea>
    </label>
    ${jobLinesBox()} ${photoBox()} ${recurringBox()}
  </section>`;
}

/**
 * The options are in the page from the start and only hidden, so the select has a value, at first
 * that of the first frequency, even when the job does not recur. The hint names the 'Del Series'
 * button by its words; whoever renames the button must change the hint too.
 */
function recurringBox(): TemplateResult {
  return html`<label class="switch">
      <input type="checkbox" id="j-recur" @change=${toggleRecur} /><span>Recurring job</span>
    </label>
    <div id="j-recur-options" hidden>
      <label class="field">
        <span class="label">Repeat every</span>
        <select id="j-freq">
          ${SERIES_FREQUENCIES.map(([value, label]) => html`<option value=${value}>${label}</option>`)}
        </select>
        <span class="hint">
          Repeats indefinitely — the next visit appears each time you complete the current one. Stop
          anytime with “Del Series”.
        </span>
      </label>
    </div>`;
}

/**
 * The handler gets no job id, unlike the one on the job's own screen, because a new job has none
 * until it is saved.
 */
function photoBox(): TemplateResult {
  return html`<div class="panel">
    <h3>Job Photos</h3>
    ${photoButtons(addJobPhoto)}
    <div id="job-photos-preview"></div>
  </div>`;
}
