/** What asks for action above the days of the Schedule: cards for single records, tiles for counts. */
import { fmtDate, todayStr } from '#core/days';
import { owingOn } from '#core/document-figures';
import {
  isUnpriced,
  type JobAccount,
  lateQuote,
  nextToBill,
  unsentInvoice,
} from '#core/job-account';
import { docTotal, dollars } from '#core/money';
import { streetOf } from '#core/text';
import type { Doc, Job, StoredRecord } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { customerOf } from '#data/names';
import { crewLabel } from '#features/crew/crew-roster';
import { invoiceFromJob } from '#features/documents/doc-lifecycle';
import { goOverdueInvoices, goQuotesAttention } from '#features/documents/doc-list';
import { viewDoc } from '#features/documents/doc-viewer';
import { scheduleQuoteNow } from '#features/documents/schedule-approved';
import { endQuote } from '#features/documents/unclear-answers';
import { viewJob } from '#features/jobs/job-detail';
import { ICO, type IconName } from '#ui/icons';
import { drawRecord } from '#ui/odd-records';
import { element, html, nothing, paint, repeat, type TemplateResult } from '#ui/paint';
import { scrollToFirstUnfinished, unfinishedPastJobs } from './past-jobs';
import { endDay, jobDays } from './job-look';
import { shortDay } from './timeline-days';
import { goToday } from './timeline-scroll';
import {
  approvedNeedingSchedule,
  invoicesToSend,
  overdueInvoices,
  quotesNeedingAttention,
  quotesToSend,
} from './work-lists';

/** The sections above the timeline, in order; each is hidden while it has no cards. */
export function workSections(): TemplateResult {
  // The ids tie these sections to renderNeedsInvoicing and renderQuotePending, which look them up
  // by name. This has to be in the page before either runs. They start hidden so that no empty
  // heading shows until the first painting.
  return html`<div class="work">
    <section id="needs-invoicing-section" hidden></section>
    <section id="quote-pending-section" hidden></section>
    <section id="wk-yesterday" hidden></section>
  </div>`;
}

/**
 * Fills one of the sections of workSections. Cards are keyed by record id, so a card keeps its
 * element when others come or go, and ids must not repeat within a list. Jobs and documents may
 * share a list: the card function tells them apart.
 */
function paintSection<T extends StoredRecord>(
  id: string,
  heading: TemplateResult,
  records: readonly T[],
  card: (record: T) => TemplateResult,
): void {
  // Set on each painting, so a section comes back when its list fills again. An empty list is
  // still painted, which clears the old cards out from under the hidden section.
  element(id).hidden = !records.length;
  paint(
    id,
    html`<div class="section-head"><h2>${heading}</h2></div>
      <div class="strip">
        ${repeat(
          records,
          (record) => record.id,
          (record) => drawRecord(record, card),
        )}
      </div>`,
  );
}

/** Work that isn't billed, or whose invoice didn't go out, and earlier jobs that nobody has marked done. */
export function renderNeedsInvoicing(): void {
  // Read once, so that both sections judge by the same day even if midnight falls between them.
  const today = todayStr();
  const unbilled = invoicesToSend(today);
  // The list mixes finished jobs with invoices still to send. The presence of the field number
  // marks a document, whatever its value; a job that gained a field of that name would get the
  // wrong card.
  paintSection(
    'needs-invoicing-section',
    html`⚡ Needs Invoicing <span class="badge gold">${unbilled.length}</span>`,
    unbilled,
    (record) => ('number' in record ? awaitedCard(record, 'gold') : invoicingCard(record)),
  );
  // The same list that renderDashTiles counts under 'To mark done', so a change to what counts as
  // unfinished belongs in unfinishedPastJobs, where both follow it.
  paintSection(
    'wk-yesterday',
    html`<span class="tl-orange">${ICO.warn} Earlier jobs — not marked done</span>`,
    unfinishedPastJobs(today),
    unfinishedCard,
  );
}

/**
 * The account is worked out once and handed to both lateQuote and nextStep, so the badge and the
 * Schedule button rest on the same figures. The card is an article, not a button like its
 * neighbours, because it holds buttons of its own.
 */
function invoicingCard(job: Job): TemplateResult {
  const { id, type, assignedTo, date, address } = job;
  const account = accountOf(job);
  const late = lateQuote(job, account);
  // Schedule is offered only where this finds a quote, and it acts on that quote's id, not on the
  // job's.
  return html`<article class="card edge gold">
    <h3 class="card-title">${type || 'Job'}</h3>
    <span class="card-line">${customerOf(job)}</span>
    <span class="badge gold">⚡ ${nextStep(job, account)}</span>
    ${
      assignedTo
        ? html`<span class="card-line tl-who">finished by ${crewLabel(assignedTo)}</span>`
        : nothing
    }
    <span class="card-line">${ICO.cal} ${fmtDate(date)} ${place(address)}</span>
    <div class="card-buttons">
      <button type="button" class="btn gold small" @click=${() => invoiceFromJob(id)}>
        ${ICO.money}Invoice
      </button>
      ${
        late
          ? html`<button type="button" class="btn small" @click=${() => scheduleQuoteNow(late.id)}>
              ${ICO.cal}Schedule
            </button>`
          : nothing
      }
      <button type="button" class="btn small" @click=${() => viewJob(id)}>View</button>
    </div>
  </article>`;
}

/**
 * The order decides, as several answers can fit one job. An invoice that exists but hasn't gone
 * out comes first, since the next step is to send it, not to write another. A missing price comes
 * before the question of billing, or such a job would read 'Needs Invoice' with no amount to put
 * on it.
 */
function nextStep(job: Job, account: JobAccount): string {
  const unsent = unsentInvoice(account);
  if (unsent) return `${unsent.number} not sent`;
  if (isUnpriced(job, account)) return 'No price yet';
  // Only a person can tell: nothing more may be owed.
  const isAsked = account.invoices.length > 0 && !nextToBill(account).length;
  // With one invoice and nothing left to bill, the card asks. With one invoice and a part left, or
  // with no invoice at all, it says 'Needs Invoice'.
  return isAsked ? 'Anything else to bill?' : 'Needs Invoice';
}

/**
 * Dated by the end of the job, where invoicingCard shows its start: work of several days is late
 * only once its last day has passed. The tap opens the job and marks nothing by itself.
 */
function unfinishedCard(job: Job): TemplateResult {
  return html`<button type="button" class="card edge orange" @click=${() => viewJob(job.id)}>
    <span class="card-title">${job.type || 'Job'}</span>
    <span class="card-line">${customerOf(job)}</span>
    <span class="badge orange">Not done</span>
    <span class="card-line">${ICO.cal} ${fmtDate(endDay(job))} ${place(job.address)}</span>
  </button>`;
}

/** The section "Quotes to Send": jobs whose quote hasn't gone out, and quotes that didn't get away. */
export function renderQuotePending(): void {
  // Jobs and quotes are mixed here, and told apart by number as in renderNeedsInvoicing. A job
  // whose quote is still to go out stands for that quote, so the badge counts it once.
  const unsent = quotesToSend();
  paintSection(
    'quote-pending-section',
    html`Quotes to Send <span class="badge purple" id="qp-count">${unsent.length}</span>`,
    unsent,
    (record) => ('number' in record ? awaitedCard(record, 'purple') : quotePendingCard(record)),
  );
}

/** A draft that its customer waits for. They may have it, where the answer to a send was lost. */
function awaitedCard(doc: Doc, hue: string): TemplateResult {
  // Serves invoices in the gold section and quotes in the purple one, so the hue comes from the
  // caller. The tap opens the document and sends nothing, which leaves room to find out whether it
  // has arrived.
  const { id, number, description, siteAddress } = doc;
  return html`<button type="button" class="card edge ${hue}" @click=${() => viewDoc(id)}>
    <span class="card-title">${customerOf(doc) || '-'}</span>
    ${description ? html`<span class="card-line">${description}</span>` : nothing}
    <span class="badge ${hue}">${number} still to send</span>
    <span class="card-line"><b>${dollars(docTotal(doc))}</b> ${place(siteAddress)}</span>
  </button>`;
}

/**
 * A job can wait for its quote before it has a day; the calendar icon then goes too, so that it
 * doesn't stand alone.
 */
function quotePendingCard(job: Job): TemplateResult {
  const days = jobDays(job);
  return html`<button type="button" class="card edge purple" @click=${() => viewJob(job.id)}>
    <span class="card-title">${customerOf(job) || '-'}</span>
    <span class="card-line">${job.type || '-'}</span>
    <span class="badge purple">Quote Pending</span>
    <span class="card-line">
      ${days ? html`${ICO.cal} ${days}` : nothing} ${place(job.address)}
    </span>
  </button>`;
}

/** One card for each approved quote that still needs a day. */
export function renderNeedsSchedulingCards(): TemplateResult | typeof nothing {
  // Unlike the sections above, this is returned to timelineList and drawn with it. Giving back
  // nothing keeps an empty strip out of the page.
  const quotes = approvedNeedingSchedule();
  if (!quotes.length) return nothing;
  return html`<div class="strip">${repeat(quotes, (quote) => quote.id, needsSchedulingCard)}</div>`;
}

/**
 * A quote with an invoice can still be listed, when part of it is left to do or to bill. Only then
 * does 'That’s all' appear, to end the quote without scheduling the rest. Its promise isn't
 * awaited here. Where there is no site address, the quote's number fills the line.
 */
function needsSchedulingCard(quote: Doc): TemplateResult {
  const { id, number, description, siteAddress, invoicedId } = quote;
  return html`<article class="card edge gold">
    <h3 class="card-title">${description || `Work from quote ${number ?? ''}`}</h3>
    <span class="card-line">${customerOf(quote)}</span>
    <span class="badge gold">⚡ Needs Schedule</span>
    <span class="card-line">
      <b>${dollars(docTotal(quote))}</b> ${siteAddress ? place(siteAddress) : number}
    </span>
    <div class="card-buttons">
      <button type="button" class="btn gold small" @click=${() => scheduleQuoteNow(id)}>
        ${ICO.cal}Schedule
      </button>
      <button type="button" class="btn small" @click=${() => viewDoc(id)}>View</button>
      ${
        invoicedId
          ? html`<button type="button" class="btn small" @click=${() => void endQuote(quote)}>
              That’s all
            </button>`
          : nothing
      }
    </div>
  </article>`;
}

/**
 * Gives nothing for an empty address as well as a missing one, so the pin never stands without a
 * street.
 */
function place(address: string | undefined): TemplateResult | typeof nothing {
  return address ? html`<span>${ICO.pin} ${streetOf(address)}</span>` : nothing;
}

/** The four counts, each the way to the list behind its number. */
export function renderDashTiles(today: string, booked: number): TemplateResult {
  // The other three counts are worked out here, but booked comes from timelineList, which has
  // today's work at hand. It adds jobs and visits, not trips: two jobs and a visit make 3.
  // Cancelled jobs are among them, as jobsOnDate keeps those in view.
  const unfinished = unfinishedPastJobs(today).length;
  const overdue = overdueInvoices();
  const sent = quotesNeedingAttention();
  // Invoices are summed by owingOn, quotes below by their whole total.
  const owing = sum(overdue, owingOn);
  return html`<div class="tiles">
    ${_dashTile('cal', booked, 'Jobs today', shortDay(today), goToday, 'blue')}
    ${_dashTile(
      'warn',
      unfinished,
      'To mark done',
      unfinished ? 'From earlier — tap to fix' : 'All up to date',
      scrollToFirstUnfinished,
      'green',
    )}
    ${_dashTile('money', overdue.length, 'Overdue', dollars(owing), goOverdueInvoices, 'red')}
    ${_dashTile(
      'doc',
      sent.length,
      'Quotes out',
      dollars(sum(sent, docTotal)),
      goQuotesAttention,
      'purple',
    )}
  </div>`;
}

/**
 * The function is bound to the click as it stands, so the click event becomes its first argument.
 * One with an optional parameter needs an arrow function around it.
 */
function _dashTile(
  icon: IconName,
  count: number,
  label: string,
  line: string,
  open: () => void,
  hue: string,
): TemplateResult {
  return html`<button type="button" class="tile ${hue}" @click=${open}>
    <span class="tile-icon">${ICO[icon]}</span>
    <b>${count}</b>
    <span class="tile-label">${label}</span>
    <span class="tile-line">${line}</span>
  </button>`;
}

/**
 * An empty list gives 0, so a tile without documents still shows an amount.
 */
function sum(docs: readonly Doc[], amount: (doc: Doc) => number): number {
  return docs.reduce((total, doc) => total + amount(doc), 0);
}
