/** A quote or invoice on the screen, laid out the way the customer sees it. */
import { fmtShort } from '#core/days';
import { docSubtotal, docTotal, shownGst } from '#core/money';
import { toNumber } from '#core/numbers';
import { paymentLabel } from '#core/payment-methods';
import type { Doc, Job, LineItem } from '#core/types';
import { BIZ } from '#data/business';
import { siteContactHTML } from '#features/schedule/site-contact';
import { ICO, type IconName } from '#ui/icons';
import { html, nothing, type Paintable, type TemplateResult } from '#ui/paint';
import { eventTime } from './activity-log';
import { balanceDue, dollars, dueDay, issueDay, scopeLine, unitPrice } from './doc-figures';
import { savedCustomer } from './doc-recipient';
import { _docLicences } from './doc-record';

/** `job` is the job that the document is linked to, while that exists. */
export function docPaper(doc: Doc, job: Job | undefined): TemplateResult {
  const isInvoice = doc.type === 'invoice';
  return html`<article class="paper">
    ${approvalBanner(doc)} ${letterhead()} ${titleRow(doc, isInvoice)} ${billTo(doc, job)}
    ${doc.bundle ? scopeOfWork(doc) : lineItems(doc)} ${totals(doc, isInvoice)} ${deposit(doc)}
    ${
      doc.notes
        ? html`<h3>Notes</h3>
            <p class="as-typed">${doc.notes}</p>`
        : nothing
    }
    ${isInvoice ? howToPay(doc) : nothing}
  </article>`;
}

function approvalBanner({ type, status, approvedAt }: Doc): Paintable {
  if (type !== 'quote' || status !== 'approved' || !approvedAt) return nothing;
  return html`<p class="paper-approved">✅ <b>Approved</b> ${eventTime(approvedAt)}</p>`;
}

function letterhead(): TemplateResult {
  const lines = [
    `Phone: ${BIZ.phone}`,
    BIZ.email,
    `ABN: ${BIZ.abn}`,
    ..._docLicences().map(({ label, number }) => `${label}: ${number}`),
  ];
  return html`<header class="paper-head">
    <div class="paper-logo">${BIZ.logo ? html`<img src=${BIZ.logo} alt="" />` : nothing}</div>
    <div>
      <b>${BIZ.name}</b>
      ${lines.map((line) => html`<span>${line}</span>`)}
    </div>
  </header>`;
}

function titleRow(doc: Doc, isInvoice: boolean): TemplateResult {
  return html`<div class="paper-title">
    <h2>${isInvoice ? 'Invoice' : 'Quote'}</h2>
    <dl>
      <div>
        <dt>Number</dt>
        <dd>${doc.number}</dd>
      </div>
      <div>
        <dt>Issued</dt>
        <dd>${fmtShort(issueDay(doc))}</dd>
      </div>
      ${
        isInvoice
          ? html`<div class="marked">
              <dt>Due</dt>
              <dd>${fmtShort(dueDay(doc))}</dd>
            </div>`
          : nothing
      }
    </dl>
  </div>`;
}

function billTo(doc: Doc, job: Job | undefined): TemplateResult {
  const customer = savedCustomer(doc);
  const site = doc.siteAddress || job?.address;
  const contact = doc.siteContact || job?.siteContact;
  return html`<h3>Bill to</h3>
    <p class="paper-customer">
      <b>${customer?.name || doc.customerName}</b>
      ${customer?.address ? html`<span>${customer.address}</span>` : nothing}
      ${site ? html`<small>Site: ${site}</small>` : nothing}
      ${contact ? html`<small>Contact: ${siteContactHTML(contact)}</small>` : nothing}
    </p>`;
}

function lineItems(doc: Doc): TemplateResult {
  const tax = doc.gst === '10' ? 'GST' : 'FRE';
  const line = (item: LineItem) =>
    html`<li>
      <p class="as-typed">${item.desc}</p>
      <div class="paper-strip">
        <span>Qty: ${item.qty}</span>
        <span>Unit: ${unitPrice(item, '$')}</span>
        <span class="tax">${tax}</span>
        <b>${dollars(toNumber(item.qty) * toNumber(item.price))}</b>
      </div>
    </li>`;
  return html`<h3>Line Items</h3>
    <ul class="paper-lines">
      ${(doc.items ?? []).map(line)}
    </ul>`;
}

/** One price for everything: what is done, without what each part costs. */
function scopeOfWork({ scope, items = [] }: Doc): TemplateResult {
  const lines = scope?.trim() ? [scope.trim()] : items.map(scopeLine);
  return html`<h3>Scope of Work</h3>
    <ul class="paper-lines">
      ${lines.map((text) => html`<li class="as-typed">${text}</li>`)}
    </ul>`;
}

function totals(doc: Doc, isInvoice: boolean): TemplateResult {
  const gst = shownGst(doc);
  const total = docTotal(doc);
  const paid = toNumber(doc.amountPaid);
  const row = (label: string, amount: string, look = '') =>
    html`<div class=${look}>
      <dt>${label}</dt>
      <dd>${amount}</dd>
    </div>`;
  const beforeTotal = doc.bundle
    ? gst > 0 && row('Includes GST (10%)', dollars(gst))
    : [row('Subtotal', dollars(docSubtotal(doc))), row('Tax', dollars(gst))];
  return html`<dl class="totals paper-totals">
    ${beforeTotal || nothing} ${row('Total', dollars(total), 'total')}
    ${
      isInvoice && doc.status !== 'paid' && paid > 0
        ? row('Paid', `-${dollars(paid)}`, 'received')
        : nothing
    }
    ${isInvoice ? paymentRows(doc) : nothing}
    ${
      isInvoice
        ? row('Balance due', dollars(Math.max(0, balanceDue(doc, total))), 'marked')
        : nothing
    }
  </dl>`;
}

function paymentRows({ payments = [] }: Doc): Paintable {
  return payments.map(
    ({ method, date, amount }) =>
      html`<div class="payment">
        <dt>${paymentLabel(method)}${date && ` · ${fmtShort(date)}`}</dt>
        <dd>${dollars(toNumber(amount))}</dd>
      </div>`,
  );
}

function deposit({ type, number, depositRequired, depositAmount }: Doc): Paintable {
  const amount = toNumber(depositAmount);
  if (type !== 'quote' || !depositRequired || amount === 0) return nothing;
  return html`<section class="paper-deposit">
    <h3>${ICO.money} 50% Deposit Required</h3>
    <p class="amount">${dollars(amount)}</p>
    <p>Required before work begins</p>
    <div class="paper-pay">
      ${payColumn('bank', 'Bank', [
        BIZ.bank,
        BIZ.accName,
        `BSB: ${BIZ.bsb}`,
        `AC#: ${BIZ.acc}`,
        `Ref: ${number} deposit`,
      ])}
      ${BIZ.payid ? payColumn('mobile', 'PayID', [BIZ.payid]) : nothing}
    </div>
  </section>`;
}

function howToPay({ number }: Doc): TemplateResult {
  return html`<h3>How to pay</h3>
    <div class="paper-pay">
      ${payColumn('bank', 'Bank deposit', [
        `Bank: ${BIZ.bank}`,
        `Name: ${BIZ.accName}`,
        `BSB: ${BIZ.bsb}`,
        `AC#: ${BIZ.acc}`,
        `Ref: ${number}`,
      ])}
      ${payColumn('mobile', 'PayID', ['Phone:', BIZ.payid])}
    </div>`;
}

function payColumn(icon: IconName, heading: string, lines: readonly string[]): TemplateResult {
  return html`<div>
    <h4>${ICO[icon]} ${heading}</h4>
    ${lines.map((line) => html`<span>${line}</span>`)}
  </div>`;
}
