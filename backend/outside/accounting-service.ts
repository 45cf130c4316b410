import { shownTotal } from '#core/money';
import type { Doc } from '#core/types';
import type { Query } from '../database/database';

/** Stands in for the accounting service on this machine: it keeps the drafts that it is sent. */

interface AccountingDraft {
  id: string;
  organisation: string;
  number: string;
  customer: string;
  total: number;
}

/**
 * Makes a draft of an invoice, or gives the reason why the service won't take it. For a request that has a
 * name it makes one, however often it comes.
 */
export async function addDraft(
  query: Query,
  organisation: string,
  request: string,
  invoice: Partial<Doc>,
): Promise<{ id: string; number: string } | { rejected: string }> {
  if (!invoice.items?.length) return { rejected: 'An invoice needs at least one line' };
  if (!invoice.date) return { rejected: 'An invoice needs a date' };
  const [draft] = await query<{ id: string; number: string }>(
    `insert into outside.accounting_drafts (organisation, request, number, customer, total)
     values ($1, $2, $3, $4, $5)
     on conflict (organisation, request) do update set request = excluded.request
     returning id, number`,
    [
      organisation,
      request || null,
      invoice.number ?? '',
      invoice.customerName,
      shownTotal(invoice),
    ],
  );
  return draft!;
}

/** All drafts, newest first. */
export async function allDrafts(query: Query): Promise<AccountingDraft[]> {
  return query<AccountingDraft>(
    `select id, organisation, number, customer, total::float8 as total
     from outside.accounting_drafts order by created_at desc`,
  );
}
