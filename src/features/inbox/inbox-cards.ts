/*
 * Paints the Inbox's two kinds of card. A forwarded e-mail gets buttons that open it, dismiss it
 * or lead to a job that may exist already; an uploaded order gets a plain card without buttons.
 * Colour and date come from the same helpers for both, and the list of an order's facts is
 * exported for use elsewhere. No state is kept here: each painting looks up the matching job and a
 * newer answer again.
 */
import { _localDay, fmtShort } from '#core/days';
import type { InboxLead } from '#core/types';
import type { ForwardedOrder, WorkOrderPrefill } from '#core/work-order';
import { viewJob } from '#features/jobs/job-detail';
import { ICO, type IconName } from '#ui/icons';
import { html, nothing, type Paintable, type TemplateResult } from '#ui/paint';
import { _contactLine } from './client-match';
import { shownDue } from './due-dates';
import { dismissInbox, fwdOrders, mailsSince } from './forwarded-orders';
import { jobFor } from './inbox-row';
import { answerTo } from './mail-cards';
import { openInboxView } from './work-order-view';

/**
 * The type demands an entry for each state, so a new one can't be added without its text. A PDF
 * without work in it has the state '', just like a mail without a PDF, and shows no line.
 */
const PDF_LINES: Record<ForwardedOrder['pdfState'], Paintable> = {
  '': nothing,
  reading: html`${ICO.scan} Reading attached PDF…`,
  late: '📄 PDF not read yet — details below are from the email text',
  done: '📄 Read from attached PDF',
  failed: '📄 PDF couldn’t be read — details below are from the email text',
  capped: '📄 PDF not read — monthly AI limit reached',
};

/** A forwarded e-mail: all its texts come from outside and stay texts. */
export function orderCard(order: ForwardedOrder): TemplateResult {
  const { id, type, from, full, at, pdfState, notKept } = order;
  const [hue, icon, kind] = looksOf(type);
  // The order number decides first, then the address, then a job of this customer where one side
  // has no address. That last match is loose, hence the "may" in the notice.
  const job = jobFor(order);
  // It may call off or change what somebody has booked already.
  const words = order.isAnswer || job ? order.firstWords : '';
  // Row numbers decide what is newer: for row 12 an answer in row 15 counts, one in row 9 doesn't.
  // The check below for a card of its own compares objects, not ids.
  const newer = answerTo(order, mailsSince());
  // Where its own card has gone, nothing else says what it was.
  const news = newer && !fwdOrders().includes(newer) ? `: “${newer.firstWords}”` : '';
  // `from` replaces the one in `full`, because it falls back to the sender's address or "Unknown
  // sender" where no customer was read.
  return html`<article class="card edge ${hue} inbox-order">
    <button type="button" class="cover card-title" @click=${() => openInboxView(id)}>
      ${ICO[icon]} ${kind}
    </button>
    ${words ? html`<blockquote class="as-typed">${words}</blockquote>` : nothing}
    ${orderFacts({ ...full, from })}
    ${newer ? html`<p class="notice orange">⚠ A newer email answers this one${news}</p>` : nothing}
    ${pdfState ? html`<p class="card-line">${PDF_LINES[pdfState]}</p>` : nothing}
    ${notKept ? html`<p class="card-line">${notKept}</p>` : nothing}
    ${
      job
        ? html`<button type="button" class="notice orange" @click=${() => viewJob(job.id)}>
            ⚠ A job for this client may already exist
          </button>`
        : nothing
    }
    <p class="card-line">${dayOf(at)} · Forwarded</p>
    <footer>
      <button type="button" class="btn small" @click=${() => dismissInbox(id)}>Dismiss</button>
      <span class="soft">Tap to view &amp; create →</span>
    </footer>
  </article>`;
}

/** What a work order says, whichever way it came in. */
export function orderFacts(order: Readonly<WorkOrderPrefill>): TemplateResult {
  const { from, customerId, orderNo, address, jobType, siteContact, phone, dueDate } = order;
  const isSaved = customerId ? html`<span class="badge green">SAVED CLIENT</span>` : nothing;
  return html`<dl>
    ${row('Customer', from && html`${from} ${isSaved}`)} ${row('Order No', orderNo)}
    ${row('Address', address, 'gold')} ${row('Work', jobType)}
    ${row('Site Contact', _contactLine(siteContact, phone))} ${row('Due', shownDue(dueDate))}
  </dl>`;
}

/**
 * A falsy value drops the row with its label, so callers pass fields unchecked. An empty `from`
 * must therefore stay '' and not become a template, which would count as a value.
 */
function row(label: string, value: Paintable, hue = ''): Paintable {
  return value
    ? html`<div>
        <dt>${label}:</dt>
        <dd class=${hue}>${value}</dd>
      </div>`
    : nothing;
}

/** An order that was uploaded: it's only there to look back on. */
export function leadCard({ type, from, address, jobType, at }: InboxLead): TemplateResult {
  const [hue] = looksOf(type);
  return html`<div class="card edge ${hue}">
    <span class="card-title">
      ${from || 'Unknown sender'}
      <span class="badge ${hue}">${type === 'work-order' ? 'Work Order' : 'Quote Req'}</span>
    </span>
    ${address ? html`<span class="card-line">${ICO.pin} ${address}</span>` : nothing}
    ${jobType ? html`<span class="card-line">${ICO.wrench} ${jobType}</span>` : nothing}
    <span class="card-line">${dayOf(at)}</span>
  </div>`;
}

/**
 * Whatever isn't 'work-order', undefined included, looks like a quote request. The badge of an
 * uploaded order splits the same way, so its colour and words agree.
 */
function looksOf(type: string | undefined): [hue: string, icon: IconName, kind: string] {
  return type === 'work-order'
    ? ['orange', 'wrench', 'Work Order']
    : ['green', 'doc', 'Quote Request'];
}

function dayOf(at: string | undefined): string {
  return fmtShort(_localDay(at));
}
