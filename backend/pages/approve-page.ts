import { fmtDate } from '#core/days';
import { depositOf } from '#core/document-figures';
import { type Markup, markup } from '#core/markup';
import { docTotal, dollars, shownTotal } from '#core/money';
import type { Doc } from '#core/types';
import type { Backend } from '../backend';
import { approveQuote, type CustomerLink, findCustomerLink } from '../documents/customer-links';
import { bankDetails, documentParts, unknownLink, withdrawnPage } from './document-parts';
import { businessPage, seeOther } from './site-page';

const INVOICED = 'This quote has been invoiced.';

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
  if (isInvoiced(link)) return quotePage(link, INVOICED);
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
    markup`${warning ? markup`<p class="notice red" role="alert">${warning}</p>` : ''}
    ${isApproved(link) ? thanks(link) : ''} ${hasNewPrice(link) ? newPrice(link) : ''}
    ${documentParts(doc)}
    ${doc.items ? '' : markup`<p>The work and its price are in the PDF that came with your email.</p>`}
    ${deposit(link)} ${isApproved(link) ? '' : wayToApprove(link, warning)}`,
    warning ? 409 : 200,
  );
}

function isApproved(link: CustomerLink): boolean {
  return (!!link.approvedAt || link.doc.status === 'approved') && !hasNewPrice(link);
}

/** Its work is billed: there is nothing left to agree to. */
function isInvoiced({ doc }: CustomerLink): boolean {
  return !!doc.invoicedId;
}

function hasNewPrice({ approvedTotal, doc }: CustomerLink): boolean {
  return approvedTotal !== null && approvedTotal !== totalOf(doc);
}

function newPrice({ approvedTotal }: CustomerLink): Markup {
  return markup`<p class="notice gold">
    You approved this quote at ${dollars(approvedTotal)}. Its price has changed since then.
  </p>`;
}

function thanks({ business, doc, approvedAt, timeZone }: CustomerLink): Markup {
  const time = approvedAt ?? (doc.approvedAt ? new Date(doc.approvedAt) : null);
  return markup`<p class="notice green" role="status">
    <strong>✓ Quote approved${time && ` on ${fmtDate(dayAt(time, timeZone))}`}</strong>
    Thank you. ${business.name || 'The business'} will be in touch about the next step.
  </p>`;
}

function deposit({ business, doc }: CustomerLink): Markup | string {
  // The stored amount may be older than the lines.
  const amount = doc.items ? depositOf(doc) : doc.depositRequired && doc.depositAmount;
  if (!amount) return '';
  return markup`<section class="panel">
    <h2>50% deposit: ${dollars(amount)}</h2>
    <p>Required before work begins.</p>
    ${bankDetails(business, `${doc.number} deposit`)}
  </section>`;
}

function wayToApprove(link: CustomerLink, warning: string): Markup | string {
  if (isInvoiced(link)) return warning ? '' : markup`<p class="notice gold">${INVOICED}</p>`;
  const { token, doc } = link;
  return markup`<form method="post" action="/approve" class="approval">
    <input type="hidden" name="token" value="${token}" />
    <input type="hidden" name="total" value="${totalOf(doc)}" />
    <button>✓ Approve This Quote${doc.items ? ` · ${dollars(docTotal(doc))}` : ''}</button>
  </form>`;
}

/** The day that a moment falls on in a time zone, as YYYY-MM-DD. */
function dayAt(time: Date, timeZone: string): string {
  const parts = new Intl.DateTimeFormat('en-AU', { timeZone }).format(time).split('/');
  return parts.toReversed().join('-');
}

/** Rounded as everywhere: the owner's devices compare it with their own. */
function totalOf(doc: Partial<Doc>): string {
  return shownTotal(doc).toFixed(2);
}
