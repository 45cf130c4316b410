/** A quote or invoice on the screen, laid out the way the customer sees it. */
import { fmtMoment, fmtShort } from '#core/days';
import {
  depositOf,
  dueDay,
  isPaidInvoice,
  issueDay,
  kindOf,
  owingOn,
  paymentsMade,
} from '#core/document-figures';
import { gstLabel, scopeOf, taxCode } from '#core/document-lines';
import { docSubtotal, docTotal, dollars, eachPrice, lineTotal, shownGst } from '#core/money';
import { toNumber } from '#core/numbers';
import { paymentLabel } from '#core/payment-methods';
import type { Doc, Job, LineItem } from '#core/types';
import { BIZ } from '#data/business';
import { siteContactHTML } from '#features/schedule/site-contact';
import { _docLicences } from '#features/settings/licences';
import { ICO, type IconName } from '#ui/icons';
import { html, nothing, type Paintable, type TemplateResult } from '#ui/paint';
import { bankAccount } from './bank-account';
import { savedCustomer } from './doc-recipient';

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
  return html`<p class="paper-approved">✅ <b>Approved</b> ${fmtMoment(approvedAt)}</p>`;
}

function letterhead(): Paintable {
  const lines = [
    BIZ.phone && `Phone: ${BIZ.phone}`,
    BIZ.email,
    BIZ.abn && `ABN: ${BIZ.abn}`,
    ..._docLicences().map(({ label, number }) => `${label}: ${number}`),
  ];
  const said = lines.filter(Boolean);
  if (!BIZ.logo && !BIZ.name && !said.length) return nothing;
  return html`<header class="paper-head">
    <div class="paper-logo">${BIZ.logo ? html`<img src=${BIZ.logo} alt="" />` : nothing}</div>
    <div>
      <b>${BIZ.name}</b>
      ${said.map((line) => html`<span>${line}</span>`)}
    </div>
  </header>`;
}

function titleRow(doc: Doc, isInvoice: boolean): TemplateResult {
  return html`<div class="paper-title">
    <h2>${kindOf(doc)}</h2>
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
  const line = (item: LineItem) =>
    html`<li>
      <p class="as-typed">${item.desc}</p>
      <div class="paper-strip">
        <span>Qty: ${item.qty}</span>
        <span>Unit: ${eachPrice(item.price)}</span>
        <span class="tax">${taxCode(doc)}</span>
        <b>${dollars(lineTotal(item))}</b>
      </div>
    </li>`;
  return html`<h3>Line Items</h3>
    <ul class="paper-lines">
      ${(doc.items ?? []).map(line)}
    </ul>`;
}

/** One price for everything: what is done, without what each part costs. */
function scopeOfWork(doc: Doc): TemplateResult {
  return html`<h3>Scope of Work</h3>
    <ul class="paper-lines">
      ${scopeOf(doc).map((text) => html`<li class="as-typed">${text}</li>`)}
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
    ? gst > 0 && row(gstLabel(doc), dollars(gst))
    : [row('Subtotal', dollars(docSubtotal(doc))), row('Tax', dollars(gst))];
  return html`<dl class="totals paper-totals">
    ${beforeTotal || nothing} ${row('Total', dollars(total), 'total')}
    ${
      isInvoice && !isPaidInvoice(doc) && paid > 0
        ? row('Paid', `-${dollars(paid)}`, 'received')
        : nothing
    }
    ${isInvoice ? paymentRows(doc) : nothing}
    ${isInvoice ? row('Balance due', dollars(owingOn(doc)), 'marked') : nothing}
  </dl>`;
}

function paymentRows(doc: Doc): Paintable {
  return paymentsMade(doc).map(
    ({ method, date, amount }) =>
      html`<div class="payment">
        <dt>${paymentLabel(method)}${date && ` · ${fmtShort(date)}`}</dt>
        <dd>${dollars(amount)}</dd>
      </div>`,
  );
}

function deposit(doc: Doc): Paintable {
  const amount = depositOf(doc);
  if (!amount) return nothing;
  return html`<section class="paper-deposit">
    <h3>${ICO.money} 50% Deposit Required</h3>
    <p class="amount">${dollars(amount)}</p>
    <p>Required before work begins</p>
    ${payColumns('Bank', `${doc.number} deposit`)}
  </section>`;
}

function howToPay({ number }: Doc): Paintable {
  const columns = payColumns('Bank deposit', number);
  return columns === nothing
    ? nothing
    : html`<h3>How to pay</h3>
        ${columns}`;
}

/** Where money can go; what the business hasn't set leaves no label behind. */
function payColumns(heading: string, reference: string): Paintable {
  const { payid } = BIZ;
  const account = bankAccount().map(([label, text]) => `${label}: ${text}`);
  if (!account.length && !payid) return nothing;
  return html`<div class="paper-pay">
    ${account.length ? payColumn('bank', heading, [...account, `Ref: ${reference}`]) : nothing}
    ${payid ? payColumn('mobile', 'PayID', [payid]) : nothing}
  </div>`;
}

function payColumn(icon: IconName, heading: string, lines: readonly string[]): TemplateResult {
  return html`<div>
    <h4>${ICO[icon]} ${heading}</h4>
    ${lines.map((line) => html`<span>${line}</span>`)}
  </div>`;
}
