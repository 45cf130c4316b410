/*
 * Fills the job form, opens it and reads it back. New and saved jobs alike go through openJobForm,
 * which resets the shared jobDraft, fills the controls from it and the given record, and then
 * keeps in jobDraft.opened what the form started with. That snapshot has to come after the
 * controls are filled, because jobFields reads it from them. For a job that starts empty, the
 * later steps of the form stay locked until a customer or a site is entered.
 */
import { guarded } from '#core/guard';
import { toNumber } from '#core/numbers';
import { draftOf } from '#core/record-versions';
import { TRADE_SCOPES } from '#core/trades';
import type { Job, JobStatus } from '#core/types';
import { BIZ } from '#data/business';
import { find } from '#data/records';
import { coachMark } from '#features/coach/coach-marks';
import { coachTeamJobAssignment } from '#features/coach/coach-triggers';
import { jobFormWhoInit } from '#features/crew/crew-assignee';
import { fillCustDD } from '#features/customers/customer-book';
import {
  type CustomerPrefill,
  matchPrefillCustomer,
  readAddress,
} from '#features/customers/prefill-matching';
import { isChosenAddress, shownAddress } from '#features/documents/doc-recipient';
import { scheduling } from '#features/documents/schedule-approved';
import { syncJobClientBtn } from '#features/records/customer-pickers';
import { fillTexts, readTexts } from '#ui/form-texts';
import { control, element, paint } from '#ui/paint';
import { openScreen } from '#ui/screens';
import { statusLabel } from '#ui/status-look';
import { setupAutocomplete } from '#ui/type-ahead';
import { jobDraft } from './job-draft';
import { clearLineInputs, renderJobLines } from './job-lines';
import { loadJobPhotos } from './job-photos';
import { FORM_STATUSES, JOB_DURATIONS, type JobFields } from './job-record';
import { resetJobWhen } from './job-when';

/** What a new job form may start with: a work order, a voice request. */
export type JobPrefill = CustomerPrefill &
  Pick<
    Job,
    'custEmail' | 'phone' | 'type' | 'address' | 'siteContact' | 'notes' | 'status' | 'sourceEmail'
  > & { clientPhone?: string };

/** The fields that a text control holds as they are. */
const TEXTS = {
  date: 'j-date',
  time: 'j-time',
  duration: 'j-dur',
  custEmail: 'j-cemail',
  phone: 'j-phone',
  address: 'j-addr',
  siteContact: 'j-scontact',
  type: 'j-type',
  notes: 'j-notes',
} as const;

/**
 * The customer book is searched only when the prefill names a customer, a site or a type of work.
 * Other details, such as notes alone, are still filled in, but the steps then start locked. A
 * matched customer's name and phone win over those of the prefill.
 */
export function newJob(date = '', prefill: JobPrefill = {}): void {
  const known = Boolean(prefill.customerName || prefill.address || prefill.type);
  const customer = known ? matchPrefillCustomer(prefill) : null;
  openJobForm('New Job', {
    ...prefill,
    date,
    customerId: customer?.id,
    customerName: customer?.name ?? prefill.customerName,
    custEmail: readAddress(customer?.email, prefill.custEmail, prefill.senderEmail),
    phone: customer?.phone || prefill.clientPhone || prefill.phone,
    // The work order's site stays: the customer may own many.
    address: prefill.address || customer?.address,
  });
  // A date that was passed in is already in its control by now, even though its step is still
  // locked.
  if (known) unlockAllSteps();
  else lockSteps(true, true);
}

/**
 * An id that is no longer stored opens nothing.
 */
export function editJob(id: string): void {
  const job = find('jobs', id);
  if (!job) return;
  openJobForm('Edit Job', { ...job, custEmail: shownAddress(job) }, job);
  unlockAllSteps();
}

/** Fills the form and opens it: on a saved record, or on what a new job starts with. */
export function openJobForm(title: string, start: Partial<Job>, record: Job | null = null): void {
  // A new job has no id yet; the empty one comes first so that a saved job's own id replaces it.
  const shown = draftOf({ id: '', ...start });
  // Each opening drops the link to a document, so whoever books from one has to set it after this
  // call, not before.
  scheduling._scheduleFromDocId = null;
  // This has to precede the drawing and reading below: renderJobLines takes its lines from
  // jobDraft, and jobFields takes the address, source email and assignee from it.
  Object.assign(jobDraft, {
    editJobId: record?.id ?? null,
    _jobLines: shown.lineItems ?? [],
    _jobSourceEmail: shown.sourceEmail ?? '',
    _jobFormWho: shown.assignedTo ?? '',
    address: { custEmail: shown.custEmail, custEmailTyped: shown.custEmailTyped },
  } satisfies Partial<typeof jobDraft>);
  paint('job-title', title);
  element('j-del').hidden = !record;
  element('j-del-series').hidden = !record?.seriesId;
  // Without a record the time is 08:00, even if the start brings another one.
  fillControls({ ...shown, time: record ? shown.time : '08:00' });
  renderJobLines();
  loadJobPhotos(shown.photos ?? []);
  guarded('assignee', () => jobFormWhoInit(jobDraft._jobFormWho));
  resetJobWhen();
  // The lists are copied because adding and removing lines or photos changes those of the draft in
  // place, and a shared list would hide the change. A new job starts from empty fields, so that
  // all it holds counts as entered.
  jobDraft.opened = {
    record,
    // A length and status that the form had to fill in are saved like a change.
    fields: record ? { ...jobFields(), duration: record.duration, status: record.status } : {},
    lines: record ? [...jobDraft._jobLines] : [],
    photos: record ? [...jobDraft._jobPhotos] : [],
    madeFrom: '',
    savedAs: '',
    stepsOpen: false,
  };
  // A trade without a list of scopes gets no suggestions.
  setupAutocomplete('j-type', 'j-type-ac', { items: () => TRADE_SCOPES[BIZ.trade] ?? [] });
  openScreen('m-job');
  guarded('assignee hint', coachTeamJobAssignment);
}

/**
 * Every control is written, also for missing values, so that nothing stays behind from the job
 * shown before.
 */
function fillControls(shown: Partial<Job>): void {
  const { status = 'pending', seriesId } = shown;
  const duration = shown.duration || '1 hr';
  // Spoken lengths, and statuses that follow from documents, are not among the choices.
  fillSelect('j-dur', JOB_DURATIONS, duration);
  fillSelect('j-status', FORM_STATUSES, status, (value) =>
    value === 'paid' ? 'Invoice paid' : statusLabel(value),
  );
  // The duration goes in with its default, because j-dur is one of the texts as well and would
  // otherwise get the record's own value, which may be missing.
  fillTexts(TEXTS, { ...shown, duration });
  fillCustDD('j-cust', shown.customerId);
  control('j-cname').value = shown.customerName ?? '';
  // A price of zero leaves the field empty, so that the placeholder can be seen.
  control('j-price').value = toNumber(shown.price) ? String(toNumber(shown.price)) : '';
  // Whoever types what the customer is to pay would have GST added to that.
  for (const id of ['j-price', 'j-line-price']) {
    control(id).placeholder = BIZ.gstRegistered ? 'before GST' : '0.00';
  }
  // Planned work over several days turns the switch on too: a multiDay job from 2 to 4 February
  // shows it on even if its own ongoing is false. Turning it off is what makes editedJob clear the
  // range.
  control('j-ongoing').checked = Boolean(shown.ongoing || (shown.multiDay && shown.dateTo));
  // A series ends by its own button, not by the switch.
  control('j-recur').checked = Boolean(seriesId);
  control('j-recur').disabled = Boolean(seriesId);
  element('j-recur-options').hidden = true;
  control('j-freq').value = '14';
  clearLineInputs();
  syncJobClientBtn();
}

/**
 * A chosen value that is not offered is added as the last option, for example quote-pending after
 * cancelled. Without that option the select would go blank, and the next read of the form would
 * lose the value.
 */
function fillSelect(
  id: string,
  offered: readonly string[],
  chosen: string,
  label: (value: string) => string = String,
): void {
  const values = offered.includes(chosen) ? offered : [...offered, chosen];
  element(id).replaceChildren(...values.map((value) => new Option(label(value), value)));
  control(id).value = chosen;
}

/** What the form holds now. */
export function jobFields(): JobFields {
  // No choice becomes null, which also decides what a blank name turns into below: null beside a
  // chosen customer, an empty string without one.
  const customerId = control('j-cust').value || null;
  // With the row hidden, assignedTo is left out altogether rather than sent empty, since an empty
  // value stands for a job that nobody is assigned to.
  const withCrew = !element('j-who-row').hidden;
  const texts = readTexts(TEXTS);
  return {
    ...texts,
    custEmailTyped: isChosenAddress({ ...texts, customerId }, jobDraft.address),
    customerId,
    customerName: control('j-cname').value.trim() || (customerId ? null : ''),
    price: toNumber(control('j-price').value),
    status: control('j-status').value as JobStatus,
    ongoing: control('j-ongoing').checked,
    sourceEmail: jobDraft._jobSourceEmail,
    ...(withCrew && { assignedTo: jobDraft._jobFormWho }),
  };
}

/**
 * The steps open in the order in which work arrives: the slot picker places a job by the drive to
 * its site, so the site comes first.
 */
export function jobStepCheck(): void {
  // Once the flag is set, emptying a field locks nothing again until the form is next opened.
  if (jobDraft.opened.stepsOpen) return;
  const known = ['j-cust', 'j-cname', 'j-addr'].some((id) => control(id).value.trim());
  // With an address but no date, the first step opens and the second stays locked; it needs both.
  // Spaces alone do not count as an entry.
  lockSteps(!known, !known || !control('j-date').value);
}

export function unlockAllSteps(): void {
  lockSteps(false, false);
}

/**
 * True locks a step. An inert element takes neither clicks nor focus, so its controls need no
 * disabling of their own, while code can still fill them.
 */
function lockSteps(when: boolean, what: boolean): void {
  element('j-step-when').inert = when;
  element('j-step-what').inert = what;
}

/**
 * Only turning the switch on brings the hint. The setting itself is not kept here, as jobFields
 * reads the checkbox.
 */
export function toggleOngoing(): void {
  if (!control('j-ongoing').checked) return;
  coachMark(
    'j_ongoing',
    'Ongoing job — for multi-day work. It shows on your schedule every day until you mark it done.',
  );
}

/**
 * The options follow the switch both ways; the hint comes only when it is turned on.
 */
export function toggleRecur(): void {
  const recurring = control('j-recur').checked;
  element('j-recur-options').hidden = !recurring;
  if (!recurring) return;
  coachMark(
    'j_recur',
    'Recurring job — repeats on a schedule (weekdays Mon–Fri, weekly, fortnightly, monthly). The app queues the next one for you each time you finish.',
  );
}
