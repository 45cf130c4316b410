/** The screen on which the owner reads one job and takes its next step. */
import { fmtTime, jobEnd } from '#core/days';
import { guarded } from '#core/guard';
import { needsInvoice, unsentQuote } from '#core/job-account';
import type { Job } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { jobWhoRow } from '#features/crew/crew-assignee';
import { recipientOf } from '#features/documents/doc-recipient';
import { invoiceMeant } from '#features/documents/invoice-from-job';
import { photoButtons } from '#features/photos/photo-picker';
import { _pqHydrate } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { jobDays } from '#features/schedule/job-look';
import { directionsLink } from '#features/schedule/on-my-way';
import { siteContactHTML } from '#features/schedule/site-contact';
import { byLineHTML } from '#features/team/attribution';
import { timerJobBlockHTML } from '#features/timer/timer-block';
import { renderJobTodos } from '#features/todos/record-todos';
import { actionBar } from '#ui/action-bar';
import { detailRow, phoneRow } from '#ui/details';
import { element, html, nothing, paint, type Paintable, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { badgeCls, statusLabel } from '#ui/status-look';
import { _screenStack, openScreen } from '#ui/screens';
import { refreshShown } from '#ui/shown-record';
import { emailCustomer, JOB_ACTIONS } from './job-detail-actions';
import { jobNote, notesRow } from './job-detail-note';
import { addJobDetailPhoto } from './job-photos';
import { unfinished } from './unfinished-jobs';

const SCREEN = 'm-jobd';
const NEXT_JOB_DELAY_MS = 260;

/** The job that the screen was opened on last. */
let _viewJobId = '';

/**
 * Title, body and footer start empty; drawJob paints them by their ids.
 */
export function jobDetailScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: '',
    titleId: 'jd-title',
    body: html`<div id="jd-body"></div>`,
    footer: html`<div id="jd-foot"></div>`,
    onClosed: openNextUnfinished,
  });
}

function openNextUnfinished(): void {
  // Taking the job out of the queue makes sure that it opens once. With two jobs waiting, closing
  // this screen opens the first, and closing that one opens the second. An action that leads to
  // another screen empties the queue before it closes this one, so nothing is found here.
  const next = unfinished._unfinishedQueue.shift();
  if (next) setTimeout(() => viewJob(next), NEXT_JOB_DELAY_MS);
}

export function viewJob(jobId: string): void {
  const job = find('jobs', jobId);
  if (!job) return;
  // The same job must also be on the topmost screen. If it lies under another screen, or was
  // closed, this counts as a new opening.
  const isOpen = jobId === _viewJobId && _screenStack.at(-1) === SCREEN;
  // A note begun on an earlier opening would otherwise show its field here and keep the footer
  // hidden. While the job is already open the note stays, so that calling this again does not
  // throw away what somebody is writing.
  if (!isOpen) jobNote.writing = null;
  _viewJobId = jobId;
  drawJob(job);
  if (!isOpen) openScreen(SCREEN);
}

/** Keeps the open screen in step: crew, customers and other devices change the job meanwhile. */
export function refreshJob(): void {
  // The job is looked up again by its id, because a save such as that of the note puts a new
  // object in place of the one drawn before.
  refreshShown(SCREEN, find('jobs', _viewJobId), drawJob, 'job');
}

/**
 * Paints the whole screen from one job. The body has to come first, since the to-dos and the
 * photos need elements that are made with it. The buttons come from the job's account, which is
 * worked out afresh at each drawing.
 */
function drawJob(job: Job): void {
  const { id, photos = [] } = job;
  paint('jd-title', customerOf(job) || 'Customer');
  paint(
    'jd-body',
    html`<dl class="details">${rows(job)}</dl>
      ${directionsLink(job.address)}
      <div class="section-head"><h2>Job Photos</h2></div>
      ${photoButtons((input, label) => addJobDetailPhoto(input, label, id))}
      ${photos.length ? photoTiles(photos) : html`<p class="soft">No job photos yet</p>`}
      ${guarded('job timer', () => timerJobBlockHTML(id)) ?? nothing}
      <div id="jobd-todos"></div>
      ${guarded('attribution', () => byLineHTML(job)) ?? nothing}`,
  );
  guarded('to-dos of the job', () => renderJobTodos(id));
  const account = accountOf(job);
  const invoice = invoiceMeant(account);
  // A quote that has yet to go out comes first, otherwise the last one, so that it can be sent
  // again. With no quote at all this is undefined, and 'Send Quote' is not offered.
  const quote = unsentQuote(job, account) ?? account.quotes.at(-1);
  // Makes the 'Invoice' button gold; it is offered either way.
  const isDue = needsInvoice(job, account);
  paint('jd-foot', actionBar(JOB_ACTIONS, { job, invoice, quote, isDue }, id));
  // A button there would leave the note behind, and a phone's keyboard needs the room.
  element('jd-foot').parentElement!.hidden = jobNote.writing !== null;
  // Runs once the photo tiles stand in the body, and nothing waits for it.
  void _pqHydrate(element('jd-body'));
}

function rows(job: Job): Paintable[] {
  const { status, time, duration, type, address, siteContact, customerId } = job;
  const customer = find('custs', customerId);
  // An empty number on the job counts as none, so the customer's own is shown instead.
  const phone = job.phone || customer?.phone;
  const email = recipientOf(job);
  // The dash appears only between two times. With just one known it stands alone, and with neither
  // the text is empty and the row shows '-'.
  const times = [fmtTime(time), fmtTime(jobEnd(job))].filter(Boolean).join(' – ');
  return [
    detailRow(
      'Status',
      html`<span class="badge ${badgeCls(status)}">${statusLabel(status)}</span>`,
    ),
    detailRow('Date', jobDays(job) || '-'),
    detailRow('Time', times || '-'),
    detailRow('Duration', duration || '-'),
    guarded('assignee', () => jobWhoRow(job)) ?? nothing,
    detailRow('Job', html`<span class="as-typed">${type || '-'}</span>`),
    detailRow('Address', address || '-'),
    detailRow('Site Contact', siteContactHTML(siteContact, true)),
    phoneRow(phone),
    detailRow(
      'Email',
      email &&
        html`<button type="button" class="link" @click=${() => emailCustomer(job, email)}>
          ${email}
        </button>`,
    ),
    notesRow(job),
  ];
}
