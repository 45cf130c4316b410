/** One work order to read, and the ways to go on with it. */
import type { ForwardedOrder, WorkOrderPrefill } from '#core/work-order';
import { detailRow } from '#ui/details';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { html, nothing, type Paintable, paint, type TemplateResult } from '#ui/paint';
import { screen, waiting } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { _contactLine } from './client-match';
import { fwdOrders, ordersUsed } from './forwarded-orders';
import { type Destination, jobFromEmail, type OrderInHand } from './work-order-creation';

const SCREEN = 'm-workorder';

export interface ShownOrder extends OrderInHand {
  readonly isQuote: boolean;
  /** Its PDF will say more. */
  readonly isReading?: boolean;
}

let _woView: ShownOrder | null = null;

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

export function openWoView(order: ShownOrder): void {
  drawOrder(order);
  openScreen(SCREEN);
}

export function openInboxView(id: string): void {
  const order = fwdOrders().find((candidate) => candidate.id === id);
  if (order) openWoView(forwarded(order));
  else toast('Email data unavailable');
}

function forwarded({ id, full, type, pdfState }: ForwardedOrder): ShownOrder {
  const used = () => ordersUsed([id]);
  const isReading = pdfState === 'reading';
  return { id, prefill: full, isQuote: type === 'quote-request', isReading, used };
}

/** The PDF of a forwarded order may have been read since it was opened, or somebody took the order. */
export function refreshWoView(): void {
  const order = fwdOrders().find(({ id }) => id === _woView?.id);
  if (order) drawOrder(forwarded(order));
  else if (_woView?.id) {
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
      ${order.isReading ? waiting('Reading attached PDF…') : nothing} ${facts(order.prefill)}`,
  );
}

export function orderKind(isQuote: boolean): TemplateResult {
  return isQuote
    ? html`${ICO.doc} Quote Request Detected`
    : html`${ICO.wrench} Work Order Detected`;
}

function facts(prefill: Readonly<WorkOrderPrefill>): TemplateResult {
  const { from, orderNo, address, jobType, siteContact, phone, dueDate, notes } = prefill;
  // People who write in plain sentences give no description apart: their mail is it.
  const isDescribed = notes.replace(/^Work Order #.*/, '').trim() !== '';
  return html`<dl class="details">
      ${detailRow('Customer', from)} ${detailRow('Order No', orderNo)}
      ${detailRow('Site Address', address)} ${detailRow('Work', jobType)}
      ${detailRow('Site Contact', _contactLine(siteContact, phone))} ${detailRow('Due', dueDate)}
    </dl>
    ${section('Job Description', notes)}
    ${isDescribed ? nothing : section('Original Email', prefill.sourceEmail)}`;
}

function section(title: string, text: string): Paintable {
  return text
    ? html`<h2>${title}</h2>
        <p class="as-typed">${text}</p>`
    : nothing;
}

function woCreate(destination: Destination): void {
  closeScreen(SCREEN);
  if (_woView?.id) jobFromInbox(_woView.id, destination);
  else if (_woView) jobFromEmail(_woView, destination);
}

function jobFromInbox(id: string, destination: Destination): void {
  const order = fwdOrders().find((candidate) => candidate.id === id);
  if (!order) toast('Email data unavailable');
  else if (order.pdfState === 'reading') {
    toast('Still reading the attached PDF — give it a few seconds, then create');
  } else jobFromEmail(forwarded(order), destination);
}
