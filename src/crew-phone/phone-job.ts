/** One job on a crew phone: where it is, and what the member reports from it. */
import { fmtTime } from '#core/days';
import { guarded } from '#core/guard';
import { contactPersonName, dotted } from '#core/text';
import { photoButtons } from '#features/photos/photo-picker';
import { _pqHydrate } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { jobDays } from '#features/schedule/job-look';
import { directionsLink } from '#features/schedule/on-my-way';
import { siteContactHTML } from '#features/schedule/site-contact';
import { type Action, actionBar } from '#ui/action-bar';
import { detailRow, phoneRow } from '#ui/details';
import { toast } from '#ui/message-bar';
import { element, html, nothing, paint, type Paintable, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { _screenStack, closeScreen, openScreen } from '#ui/screens';
import { empOpenExpense } from './phone-expense';
import { empSetState } from './phone-job-state';
import { empContactNumber, empOmwSms } from './phone-on-my-way';
import { addEmpJobPhoto } from './phone-photos';
import { empJobById, type PhoneJob } from './phone-store';
import { empTimerBlock } from './phone-timer';
import { empOpenTrip } from './phone-trip';
import { empOpenLine } from './phone-work-line';

/**
 * This id ties four places together: the frame that phoneJobScreen() builds, the check of the
 * screen stack, and the calls that open and close the screen.
 */
const SCREEN = 'm-empjob';

/**
 * The conditions follow empState: at '' both On my way and Done hold, at 'onway' only Done, at
 * 'done' only Re-open. The last three entries carry no condition on the state.
 */
const ACTIONS: readonly Action<PhoneJob>[] = [
  {
    label: 'On my way',
    icon: 'car',
    when: ({ empState }) => empState === '',
    run: ({ id }) => empSetState(id, 'onway'),
  },
  {
    label: '✓ Done',
    look: 'gold',
    when: ({ empState }) => empState !== 'done',
    run: ({ id }) => empSetState(id, 'done'),
  },
  {
    label: 'Re-open',
    look: 'wide',
    when: ({ empState }) => empState === 'done',
    // Back at '' the conditions of the first two buttons hold again, so a job that was re-opened
    // can be reported as on the way once more.
    run: ({ id }) => empSetState(id, ''),
  },
  { label: '+ What I did', look: 'side', run: ({ id }) => empOpenLine(id) },
  { label: '+ Expense', look: 'side', run: ({ id }) => empOpenExpense(id) },
  { label: '+ Trip', look: 'side', run: ({ id }) => empOpenTrip(id) },
];

/** The job that the screen was opened on last. */
let _empJobId = '';

/**
 * Builds only an empty frame. draw() fills the title, the body and the footer by their ids, so an
 * id changed here must change there too.
 */
export function phoneJobScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: '',
    titleId: 'emp-job-title',
    body: html`<div id="emp-job"></div>`,
    footer: html`<div id="emp-job-foot"></div>`,
  });
}

/**
 * The lookup comes before anything is changed: with an id that is no longer found, _empJobId and
 * whatever was drawn before stay as they were.
 */
export function empOpenJob(jobId: string): void {
  const job = empJobById(jobId);
  if (!job) {
    toast("That job isn't on your list any more");
    return;
  }
  _empJobId = jobId;
  draw(job);
  // When the screen is open already, drawing the new job into it is enough.
  if (!_screenStack.includes(SCREEN)) openScreen(SCREEN);
}

/** Keeps the open screen in step with the owner's changes and with what was just reported. */
export function _empRefreshJob(): void {
  // _empJobId keeps its value after the screen is closed, so the stack has to tell whether there's
  // anything to refresh. Without this check, a job that left the phone would bring up the message
  // below with no screen open.
  if (!_screenStack.includes(SCREEN)) return;
  const job = empJobById(_empJobId);
  if (job) {
    draw(job);
    return;
  }
  closeScreen(SCREEN);
  toast("That job isn't on your list any more");
}

/**
 * Serves both opening and refreshing, and paints all three places from the same job, so that
 * title, details and buttons agree on its state.
 */
function draw(job: PhoneJob): void {
  const { id, type, address } = job;
  // The owner's photos come without ids.
  const photos = (job.photos ?? []).map((photo) => ({
    ...photo,
    id: photo.id || photo.url || '',
    label: photo.label || 'general',
  }));
  paint('emp-job-title', type || 'Job');
  paint(
    'emp-job',
    html`<dl class="details">${rows(job)}</dl>
      ${directionsLink(address)} ${textLink(job)}
      <div class="section-head"><h2>Add job photos</h2></div>
      ${photoButtons((input, label) => addEmpJobPhoto(input, label, id))}
      ${
        photos.length
          ? html`<div class="section-head"><h2>Job photos</h2></div>
              ${photoTiles(photos, undefined, 'Waiting to upload')}`
          : nothing
      }
      ${guarded('crew timer', () => empTimerBlock(id)) ?? nothing}`,
  );
  paint('emp-job-foot', actionBar(ACTIONS, job, id));
  // Has to come after the paint, because it works on the content that was just put into this
  // element. Nothing here waits for it.
  void _pqHydrate(element('emp-job'));
}

/**
 * Missing values aren't treated alike: days, type and address fall back to a dash, while duration,
 * access and notes are handed to detailRow as they are, empty or not.
 */
function rows(job: PhoneJob): Paintable[] {
  const { date, dateTo, ongoing, multiDay, time, duration, type, address, phone } = job;
  const days = jobDays({ id: job.id, date, dateTo, ongoing, multiDay }) || '-';
  return [
    detailRow('When', dotted(days, fmtTime(time))),
    detailRow('Booked for', duration),
    detailRow('Job', html`<span class="as-typed">${type || '-'}</span>`),
    detailRow('Address', address || '-'),
    detailRow('Site contact', siteContactHTML(job.siteContact, true)),
    phoneRow(phone),
    detailRow('Access', job.access && html`<span class="as-typed">${job.access}</span>`),
    detailRow('Notes', job.notes && html`<span class="as-typed">${job.notes}</span>`),
  ];
}

/**
 * Without a number in the site contact or the phone there's no button at all. The row on the
 * schedule has no such check, which is why empOmwSms tests for a number again.
 */
function textLink(job: PhoneJob): Paintable {
  if (!empContactNumber(job)) return nothing;
  // A name of two words gives its first. An empty name splits into one empty text, and the button
  // then says "the site contact".
  const [first] = contactPersonName(job.siteContact).split(' ');
  return html`<button type="button" class="btn wide" @click=${() => empOmwSms(job.id)}>
    ✉ Text ${first || 'the site contact'} — on my way
  </button>`;
}
