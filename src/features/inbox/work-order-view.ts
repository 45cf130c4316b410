/** One work order to read, and the ways to go on with it. */
import type { ForwardedOrder, WorkOrderPrefill } from '#core/work-order';
import { busyWhile } from '#ui/busy';
import { detailRow } from '#ui/details';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { html, nothing, type Paintable, paint, type TemplateResult } from '#ui/paint';
import { screen, waiting } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { saveAttachment } from './attached-pdf';
import { _contactLine } from './client-match';
import { shownDue } from './due-dates';
import { fwdOrders, ordersUsed } from './forwarded-orders';
import { type Destination, jobFromEmail, type OrderInHand } from './work-order-creation';

const SCREEN = 'm-workorder';

export interface ShownOrder extends OrderInHand {
  readonly isQuote: boolean;
  /** The mail that it came in with. */
  readonly mail?: ForwardedOrder;
}

/**
 * The order that was drawn last. Nothing clears it when the screen closes, and woCreate counts on
 * that: it closes the screen first and reads the order afterwards.
 */
let _woView: ShownOrder | null = null;

/**
 * Only the frame is laid out here, with an empty body that drawOrder paints by its id. The three
 * choices are the same for every order, so they stand in the footer, and each looks up the shown
 * order when it is pressed.
 */
export function workOrderScreen(): TemplateResult {
  const choice = (destination: Destination, look: string, label: string) =>
    html`<button type="button" class="btn wide ${look}" @click=${() => woCreate(destination)}>
      ${label}
    </button>`;
  return screen({
    id: SCREEN,
    title: '',
    titleId: 'workorder-title',
    body: html`<div id="workorder-body"></div>`,
    footer: html`<div class="workorder-choices">
      ${choice('goquote', 'gold', 'Site Visit — book a visit to quote')}
      ${choice('quote', '', 'Quote — write a quote now')}
      ${choice('job', '', 'Job — book the work in')}
    </div>`,
  });
}

/**
 * Takes an order with or without an id. Without one there is no forwarded order to look up again,
 * so woCreate uses the order just as it was handed over.
 */
export function openWoView(order: ShownOrder): void {
  drawOrder(order);
  openScreen(SCREEN);
}

export function openInboxView(id: string): void {
  const order = fwdOrders().find((candidate) => candidate.id === id);
  if (order) openWoView(forwarded(order));
  else toast('Email data unavailable');
}

/**
 * Any type but 'quote-request' is shown as a work order. The callback holds this one id, so using
 * the order leaves others from the same mail in the list.
 */
function forwarded(mail: ForwardedOrder): ShownOrder {
  const { id, full, type } = mail;
  const used = () => ordersUsed([id]);
  return { id, prefill: full, isQuote: type === 'quote-request', mail, used };
}

/** The PDF of a forwarded order may have been read since it was opened, or somebody took the order. */
export function refreshWoView(): void {
  // For an order without an id or a mail both are undefined, and the function ends without drawing
  // or closing anything.
  const { id: shown, mail } = _woView ?? {};
  // Judged by the copy on the screen, not by the list: that copy still says whether a PDF was
  // outstanding when it was drawn.
  const isToBeRead = mail?.pdfState === 'reading' || mail?.pdfState === 'late';
  const order =
    fwdOrders().find(({ id }) => id === shown) ??
    // The order may turn out to be in another of the mail's PDFs.
    fwdOrders().find(({ mailId }) => isToBeRead && mailId === mail.mailId);
  // Drawing also replaces _woView, so the footer buttons act on the order now shown, even if its
  // id is a different one.
  if (order) drawOrder(forwarded(order));
  else if (shown) {
    closeScreen(SCREEN);
    toast('Somebody else has dealt with this work order');
  }
}

function drawOrder(order: ShownOrder): void {
  _woView = order;
  paint('workorder-title', order.isQuote ? 'Quote Request' : 'Work Order');
  paint(
    'workorder-body',
    html`<h2>${orderKind(order.isQuote)}</h2>
      ${order.mail?.pdfState === 'reading' ? waiting('Reading attached PDF…') : nothing}
      ${facts(order.prefill)} ${order.mail ? mailOf(order.mail) : nothing}`,
  );
}

export function orderKind(isQuote: boolean): TemplateResult {
  return isQuote
    ? html`${ICO.doc} Quote Request Detected`
    : html`${ICO.wrench} Work Order Detected`;
}

function facts(prefill: Readonly<WorkOrderPrefill>): TemplateResult {
  const { from, orderNo, address, jobType, siteContact, phone, dueDate, notes, writer } = prefill;
  return html`<dl class="details">
      ${detailRow('Customer', from)} ${detailRow('Written by', writer)}
      ${detailRow('Order No', orderNo)} ${detailRow('Site Address', address)}
      ${detailRow('Work', jobType)} ${detailRow('Site Contact', _contactLine(siteContact, phone))}
      ${detailRow('Due', shownDue(dueDate))}
    </dl>
    ${section('Job Description', notes)}`;
}

/** The mail itself: what was read from it may be wrong, and it may hold more than one order. */
function mailOf(mail: ForwardedOrder): TemplateResult {
  const { hasPdf, notKept, full } = mail;
  // The button is taken from the event at once, as currentTarget is empty again after the event
  // has been handled.
  const save = ({ currentTarget }: Event) => busyWhile(currentTarget, () => saveAttachment(mail));
  return html`${hasPdf || notKept ? html`<h2>Attachments</h2>` : nothing}
  ${
    hasPdf
      ? html`<button type="button" class="btn" @click=${save}>Save attached PDF</button>`
      : nothing
  }
  ${notKept ? html`<p class="soft">${notKept}</p>` : nothing}
  ${section('Original Email', full.sourceEmail)}`;
}

/**
 * Without text the heading goes too, so no title stands over an empty paragraph.
 */
function section(title: string, text: string): Paintable {
  return text
    ? html`<h2>${title}</h2>
        <p class="as-typed">${text}</p>`
    : nothing;
}

function woCreate(destination: Destination): void {
  closeScreen(SCREEN);
  // A forwarded order is fetched again by its id, so the form starts from what the list holds now,
  // not from what was drawn earlier.
  if (_woView?.id) jobFromInbox(_woView.id, destination);
  else if (_woView) jobFromEmail(_woView, destination);
}

function jobFromInbox(id: string, destination: Destination): void {
  const order = fwdOrders().find((candidate) => candidate.id === id);
  if (!order) toast('Email data unavailable');
  else if (order.pdfState === 'reading') {
    // Only 'reading' holds the order back, since its details may still change. One whose PDF is
    // 'late' goes ahead with what is known.
    toast('Still reading the attached PDF — give it a few seconds, then create');
  } else jobFromEmail(forwarded(order), destination);
}
