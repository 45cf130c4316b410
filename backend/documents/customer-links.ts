import { isObject } from '#core/text';
import type { BusinessSettings, Doc, DocType } from '#core/types';
import type { Query } from '../database/database';

/** What a business shows of itself to its customers. */
export type Business = Partial<BusinessSettings>;

/** What the link in a customer's mail leads to. */
export interface CustomerLink {
  token: string;
  /** The business's owner. */
  owner: string;
  docId: string;
  business: Business;
  /** Where the business works: its days count. */
  timeZone: string;
  /** The document as it is now; what was registered of it when no device has uploaded it yet. */
  doc: Partial<Doc>;
  /** The document was deleted or cancelled, or is no longer of the link's kind. */
  withdrawn: boolean;
  approvedAt: Date | null;
  /** What the customer approved; null when the quote itself wasn't there to be read. */
  approvedTotal: string | null;
}

interface LinkRow {
  owner: string;
  docId: string;
  metadata: unknown;
  approvedAt: Date | null;
  approvedTotal: string | null;
  payload: Doc | null;
  deleted: boolean | null;
}

const STATUSES: Record<DocType, string[]> = { quote: ['pending', 'approved'], invoice: ['pay'] };

/** Finds a quote by its approval token or an invoice by its pay token. */
export async function findCustomerLink(
  query: Query,
  type: DocType,
  token: string,
): Promise<CustomerLink | null> {
  const [row] = await query<LinkRow>(
    `select link.user_id as owner, quote_id as "docId", metadata, approved_at as "approvedAt",
       approved_total as "approvedTotal", payload, deleted
     from vlm_approvals as link
       left join vlm_records as record on record.user_id = link.user_id
         and record.type = 'docs' and record_id = quote_id
     where token = $1 and status = any ($2)`,
    [token, STATUSES[type]],
  );
  if (!row) return null;
  const metadata = isObject(row.metadata) ? row.metadata : {};
  const {
    depositRequired,
    depositAmount,
    quoteNumber: number,
  } = metadata as Partial<Doc> & {
    quoteNumber?: string;
  };
  const doc: Partial<Doc> = row.payload ?? { type, number, depositRequired, depositAmount };
  return {
    token,
    owner: row.owner,
    docId: row.docId,
    business: await businessDetails(query, row.owner),
    timeZone: knownTimeZone(metadata.timeZone),
    doc,
    withdrawn:
      !!row.deleted || doc.type !== type || ['cancelled', 'void'].includes(doc.status ?? ''),
    approvedAt: row.approvedAt,
    approvedTotal: row.approvedTotal,
  };
}

/** Links registered by older versions name no time zone, and a wrong one would fail the page. */
function knownTimeZone(name: unknown): string {
  const known = typeof name === 'string' && Intl.supportedValuesOf('timeZone').includes(name);
  return known ? name : 'Australia/Sydney';
}

/** From the business's settings alone: supervisors register links, too. */
async function businessDetails(query: Query, owner: string): Promise<Business> {
  // The record `settings` holds what older versions stored in one piece.
  const groups = await query<{ payload: Business }>(
    `select payload from vlm_records
     where user_id = $1 and type = 'settings' and record_id in ('settings', 'biz', 'money')
       and not deleted
     order by record_id = 'settings' desc`,
    [owner],
  );
  return Object.assign({}, ...groups.map(({ payload }) => payload)) as Business;
}

/**
 * Records the customer's approval of a total; the business's devices ask for it. The same approval
 * again changes nothing.
 */
export async function approveQuote(
  query: Query,
  token: string,
  total: string | null,
): Promise<void> {
  await query(
    `update vlm_approvals set status = 'approved', approved_at = now(), approved_total = $2
     where token = $1 and (status = 'pending' or approved_total <> $2)`,
    [token, total],
  );
}
