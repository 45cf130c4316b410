import { _localDay, fmtDate } from '#core/days';
import { docTotal } from '#core/money';
import { fmtMoney } from '#core/text';
import type { Doc } from '#core/types';
import type { Backend } from '../backend';
import { approveQuote, type CustomerLink, findCustomerLink } from '../documents/customer-links';
import { bankDetails, documentParts, unknownLink, withdrawnPage } from './document-parts';
import { type Html, html } from './html';
import { businessPage, seeOther } from './site-page';

/** Where a customer reads a quote and approves it. */
export async function approvePage(backend: Backend, request: Request): Promise<Response> {
  const token = new URL(request.url).searchParams.get('token') ?? '';
  return quotePage(await findCustomerLink(backend.database.query, 'quote', token));
}

export async function approve(backend: Backend, request: Request): Promise<Response> {
  const form = new URLSearchParams(await request.text());
  const { query } = backend.database;
  const link = await findCustomerLink(query, 'quote', form.get('token') ?? '');
  if (!link || link.withdrawn) return quotePage(link);
  // What is approved is what the customer has read.
  if (form.get('total') !== totalOf(link.doc)) {
    return quotePage(link, 'This quote has changed since you opened it. Please read it again.');
  }
  await approveQuote(query, link.token, link.doc.items ? totalOf(link.doc) : null);
  return seeOther(`/approve?token=${link.token}`);
}

function quotePage(link: CustomerLink | null, warning = ''): Response {
  if (!link) return unknownLink();
  const { business, doc, withdrawn } = link;
  if (withdrawn) return withdrawnPage(business, 'quote');
  return businessPage(
    business,
    `Quote ${doc.number ?? ''}`,
    html`${warning ? html`<p class="notice red" role="alert">${warning}</p>` : ''}
    ${isApproved(link) ? thanks(link) : ''} ${hasNewPrice(link) ? newPrice(link) : ''}
    ${documentParts(doc)}
    ${doc.items ? '' : html`<p>The work and its price are in the PDF that came with your email.</p>`}
    ${deposit(link)} ${isApproved(link) ? '' : approveButton(link)}`,
    warning ? 409 : 200,
  );
}

function isApproved(link: CustomerLink): boolean {
  return (!!link.approvedAt || link.doc.status === 'approved') && !hasNewPrice(link);
}

function hasNewPrice({ approvedTotal, doc }: CustomerLink): boolean {
  return approvedTotal !== null && approvedTotal !== totalOf(doc);
}

function newPrice({ approvedTotal }: CustomerLink): Html {
  return html`<p class="notice gold">
    You approved this quote at $${fmtMoney(approvedTotal)}. Its price has changed since then.
  </p>`;
}

function thanks({ business, doc, approvedAt }: CustomerLink): Html {
  const day = approvedAt?.toISOString() ?? doc.approvedAt;
  return html`<p class="notice green" role="status">
    <strong>✓ Quote approved${day ? ` on ${fmtDate(_localDay(day))}` : ''}</strong>
    Thank you. ${business.name || 'The business'} will be in touch about the next step.
  </p>`;
}

function deposit({ business, doc }: CustomerLink): Html | string {
  if (!doc.depositRequired || !doc.depositAmount) return '';
  return html`<section class="panel">
    <h2>50% deposit: $${fmtMoney(doc.depositAmount)}</h2>
    <p>Required before work begins.</p>
    ${bankDetails(business, `${doc.number} deposit`)}
  </section>`;
}

function approveButton({ token, doc }: CustomerLink): Html {
  return html`<form method="post" action="/approve" class="within-reach">
    <input type="hidden" name="token" value="${token}" />
    <input type="hidden" name="total" value="${totalOf(doc)}" />
    <button>✓ Approve This Quote${doc.items ? ` · $${fmtMoney(docTotal(doc))}` : ''}</button>
  </form>`;
}

function totalOf(doc: Partial<Doc>): string {
  return docTotal(doc).toFixed(2);
}
