import { owingOn } from '#core/document-figures';
import { type Markup, markup } from '#core/markup';
import { dollars } from '#core/money';
import { LEAST_CARD_PAYMENT } from '#core/payment-methods';
import type { Backend } from '../backend';
import type { Query } from '../database/database';
import { type Business, type CustomerLink, findCustomerLink } from '../documents/customer-links';
import { chargeableAccount, noteLostPayment, payInvoice } from '../documents/invoice-payment';
import { TEST_CARDS } from '../outside/card-service';
import { bankDetails, documentParts, unknownLink, withdrawnPage } from './document-parts';
import { businessPage, seeOther } from './site-page';

const WARNINGS = {
  declined: 'The card was declined and nothing was charged. Try another one.',
  changed: 'Nothing was charged: this invoice has changed since you opened it. Please check it.',
};

/** Where a customer pays an invoice. */
export async function payPage(backend: Backend, request: Request): Promise<Response> {
  const token = new URL(request.url).searchParams.get('token') ?? '';
  const { query } = backend.database;
  const link = await findCustomerLink(query, 'invoice', token);
  if (link) await noteLostPayment(backend.database, link);
  return invoicePage(query, token);
}

export async function pay(backend: Backend, request: Request): Promise<Response> {
  const form = new URLSearchParams(await request.text());
  const { query } = backend.database;
  const token = form.get('token') ?? '';
  const link = await findCustomerLink(query, 'invoice', token);
  if (!link) return unknownLink();
  const balance = Number(form.get('balance'));
  const result = await payInvoice(backend.database, link, balance, form.get('card') ?? '');
  return result === 'paid'
    ? seeOther(`/pay?token=${token}`)
    : invoicePage(query, token, WARNINGS[result]);
}

async function invoicePage(query: Query, token: string, warning = ''): Promise<Response> {
  const link = await findCustomerLink(query, 'invoice', token);
  if (!link) return unknownLink();
  const { business, doc } = link;
  // A device uploads an invoice soon after it has registered its link.
  if (link.withdrawn || !doc.items) return withdrawnPage(business, 'invoice');
  return businessPage(
    business,
    `Invoice ${doc.number}`,
    markup`${warning ? markup`<p class="notice red" role="alert">${warning}</p>` : ''}
    ${owingOn(doc) > 0 ? await waysToPay(query, link) : thanks(business)} ${documentParts(doc)}`,
    warning ? 409 : 200,
  );
}

function thanks({ name }: Business): Markup {
  return markup`<p class="notice green" role="status">
    <strong>✓ Nothing left to pay</strong>
    This invoice is paid. Thank you from ${name || 'the business'}.
  </p>`;
}

async function waysToPay(query: Query, link: CustomerLink): Promise<Markup> {
  const { business, doc, token } = link;
  const balance = owingOn(doc);
  const byCard = balance >= LEAST_CARD_PAYMENT && !!(await chargeableAccount(query, link));
  const transfer = bankDetails(business, doc.number ?? '');
  return markup`<section class="panel">
    <h2>Balance due: ${dollars(balance)}</h2>
    ${byCard ? cardForm(token, balance) : ''}
    ${transfer ? markup`<p>${byCard ? 'Or pay' : 'Please pay'} by bank transfer:</p>` : ''}
    ${transfer} ${byCard || transfer ? '' : markup`<p>Please ask ${business.name || 'the business'} how you can pay.</p>`}
  </section>`;
}

function cardForm(token: string, balance: number): Markup {
  return markup`<form method="post" action="/pay">
    <input type="hidden" name="token" value="${token}" />
    <input type="hidden" name="balance" value="${balance}" />
    <label>
      Card
      <select name="card">
        ${Object.entries(TEST_CARDS).map(
          ([card, label]) => markup`<option value="${card}">${label}</option>`,
        )}
      </select>
      <span class="soft">Test cards only: no money moves.</span>
    </label>
    <button>Pay ${dollars(balance)}</button>
  </form>`;
}
