import { CONTACT_CHECKS } from '#core/contact-checks';
import { fmtDate } from '#core/days';
import { owingOn } from '#core/document-figures';
import { type Markup, markup } from '#core/markup';
import { dollars } from '#core/money';
import { findPerson } from '../auth/people';
import type { Backend } from '../backend';
import type { Query } from '../database/database';
import { deliverMail } from '../mail/mail-delivery';
import { type CustomerLink, findCustomerLink } from './customer-links';

/** How often an unpaid invoice is looked for. */
export const ROUND_MS = 15 * 60_000;

/**
 * Mails customers about invoices that are overdue, for the businesses that have switched this on: the
 * day after the due date and then once a week, for four weeks. Whoever switches it on after years
 * doesn't chase what was paid long ago and never recorded.
 */
export async function chaseOverdueInvoices(backend: Backend, now = new Date()): Promise<void> {
  for (const overdue of await overdueLinks(backend.database.query, now)) {
    // One odd record must not keep all the other customers from hearing of their invoices.
    await chase(backend, overdue, now).catch((failure: unknown) =>
      console.error('A customer couldn’t be chased', failure),
    );
  }
}

interface Overdue {
  token: string;
  /** Somebody chose the address that the invoice has of its own. */
  isTyped: boolean | null;
  own: string | null;
  saved: string | null;
}

/**
 * What was never mailed or made into a PDF has no link to pay with. Mail goes out by day: at ten in
 * Sydney the customers in Perth are up as well.
 */
function overdueLinks(query: Query, now: Date): Promise<Overdue[]> {
  return query(
    `with clock as (select $1::timestamptz at time zone 'Australia/Sydney' as time)
     select token, doc.payload -> 'custEmailTyped' = 'true' as "isTyped",
       doc.payload ->> 'custEmail' as own, customer.payload ->> 'email' as saved
     from clock, vlm_approvals as link
       join vlm_records as defaults on defaults.user_id = link.user_id
         and defaults.type = 'settings' and defaults.record_id = 'defaults'
       join vlm_records as doc on doc.user_id = link.user_id
         and doc.type = 'docs' and doc.record_id = quote_id
       left join vlm_records as customer on customer.user_id = link.user_id
         and customer.type = 'cust' and customer.record_id = doc.payload ->> 'customerId'
         and not customer.deleted
     where link.status = 'pay' and defaults.payload -> 'autoReminders' = 'true'
       and doc.payload ->> 'status' = 'sent'
       and extract(hour from time) between 10 and 17
       and left(doc.payload ->> 'dueDate', 10) < time::date::text
       and left(doc.payload ->> 'dueDate', 10) >= (time::date - 28)::text`,
    [now],
  );
}

/** An address that was only filled in follows the saved customer. */
function recipientOf({ isTyped, own, saved }: Overdue): string | undefined {
  return firstRight(isTyped ? [own, saved] : [saved, own]);
}

/** An address that can't be right is none. */
function firstRight(addresses: readonly (string | null | undefined)[]): string | undefined {
  return addresses.find((address) => address && CONTACT_CHECKS.email.accepts(address))?.trim();
}

/** Notes the mail before it goes: a customer rather misses one than gets it again and again. */
async function isTurnOf(query: Query, { owner, docId }: CustomerLink, now: Date): Promise<boolean> {
  const noted = await query(
    `insert into vlm_chased_invoices as chased (user_id, doc_id, chased_at) values ($1, $2, $3)
     on conflict (user_id, doc_id) do update set chased_at = excluded.chased_at
       where chased.chased_at <= excluded.chased_at - interval '7 days'
     returning doc_id`,
    [owner, docId, now],
  );
  return noted.length > 0;
}

async function chase(backend: Backend, overdue: Overdue, now: Date): Promise<void> {
  const { query } = backend.database;
  const recipient = recipientOf(overdue);
  if (!recipient) return;
  const { token } = overdue;
  const link = await findCustomerLink(query, 'invoice', token);
  if (!link || link.withdrawn || owingOn(link.doc) === 0) return;
  if (!(await isTurnOf(query, link, now))) return;
  const { business, doc, owner } = link;
  await deliverMail(backend, {
    from: business.name ?? '',
    replyTo: firstRight([business.email, (await findPerson(query, owner))?.email]) ?? '',
    to: recipient,
    cc: '',
    subject: `Invoice ${doc.number} is overdue`,
    html: letter(link, `${backend.address}/pay?token=${token}`).text,
    outbound: true,
    attachments: [],
  });
}

function letter({ business, doc }: CustomerLink, payPage: string): Markup {
  return markup`<p>Hi ${doc.customerName || 'there'},</p>
    <p>
      Invoice ${doc.number} was due on ${fmtDate(doc.dueDate)}, and ${dollars(owingOn(doc))} is
      still owing.
    </p>
    <p><a href="${payPage}">See the invoice and how to pay it</a></p>
    <p>Paid already? Thank you, and sorry for the bother.</p>
    <p>${business.name}<br />${business.phone}</p>`;
}
