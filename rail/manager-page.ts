/*
 * Serves a small website of plain forms, without accounts: the browser holds one cookie for each
 * link, with the token of the manager's end. `answerManager` picks a page by method and path, and
 * pages about a business go through `linked`, which checks that token before anything is read or
 * sent. What is shown of repairs is rebuilt from the connection's event log on each request.
 * Posting an order or a decision appends an event to that log and redirects to the business's
 * page, which then shows it.
 */
import { randomUUID } from 'node:crypto';
import { type Markup, markup } from '#core/markup';
import { dollars } from '#core/money';
import type { ManagerToOwner } from '#core/rail-events';
import { dotted } from '#core/text';
import { TRADE_LABELS } from '#core/trades';
import { callerAddress } from '../backend/auth/caller-address';
import { textOf } from '../backend/json-body';
import { siteFile } from '../backend/pages/site-files';
import { seeOther, sitePage } from '../backend/pages/site-page';
import { Refusal } from '../backend/refusal';
import { append, type LoggedEvent, wholeLog } from './event-functions';
import { confirmConnection, introducedBy } from './invite-functions';
import type { Rail } from './rail';
import { type Connection, liveConnectionOf } from './rail-access';

/**
 * A property manager to try things with: the links that were accepted in this browser, work orders to
 * send, and what the businesses have sent back.
 */

/** One for each link: what another site makes the browser accept can't take the place of the others. */
const COOKIE = 'manager-link-';
/**
 * In seconds, as Max-Age counts them.
 */
const YEAR_S = 365 * 86_400;

/**
 * These keys drive both the order form and what `sendOrder` picks out of it, so a field added here
 * appears in both. The type demands a label for each field of the event except `repair_id`, which
 * is made up on sending.
 */
const ORDER_FIELDS: Record<Exclude<keyof ManagerToOwner['job.created'], 'repair_id'>, string> = {
  job_summary: 'What is to be done',
  site_address: 'Address',
  site_contact_name: 'Who is on site',
  site_contact_phone: 'Their phone',
  work_order_no: 'Your work order number',
  agency_name: 'Agency',
  logged_by: 'Logged by',
  details: 'Details',
};

/**
 * Wording for statuses that the business reports; `entry` shows one that isn't listed here as it
 * came.
 */
const REPORTED = new Map<string, string>([
  ['scheduled', 'Scheduled'],
  ['completed', 'Work completed'],
  ['invoiced', 'Invoiced'],
  ['paid', 'Paid'],
  ['cancelled', 'Cancelled'],
]);

type Page = (rail: Rail, request: Request) => Promise<Response>;

/**
 * Keys are the method, a space and the path, without the query. What matches none of them is
 * looked for among the site's files.
 */
const PAGES: Record<string, Page> = {
  'GET /': startPage,
  'POST /link': acceptLink,
  'GET /business': businessPage,
  'POST /order': sendOrder,
  'POST /decision': sendDecision,
};

export async function answerManager(rail: Rail, request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  const page = PAGES[`${request.method} ${pathname}`];
  if (page) return page(rail, request);
  return (await siteFile(pathname)) ?? notFound();
}

function notFound(): Response {
  return sitePage(
    'Not found',
    markup`<p>There is nothing here. <a href="/">All businesses</a></p>`,
    404,
  );
}

async function startPage(rail: Rail, request: Request): Promise<Response> {
  const token = new URL(request.url).searchParams.get('link');
  if (token) return invitation(rail, token);
  // Each link catches its own refusal: one that has ended drops out of the list instead of failing
  // the whole page.
  const links = await Promise.all(
    [...linksOf(request).keys()].map((id) => linked(rail, request, id).catch(() => null)),
  );
  const live = links.filter((connection) => connection !== null);
  return sitePage(
    'Your tradespeople',
    live.length
      ? markup`<ul class="mails">
          ${live.map(
            ({ id, owner_name }) =>
              markup`<li><a href="/business?id=${id}"><strong>${owner_name || 'A business'}</strong></a></li>`,
          )}
        </ul>`
      : markup`<p>
          Nobody yet. A tradesperson starts the link in Kestravon, under Settings, Team, and sends you
          an address to open in this browser.
        </p>`,
  );
}

/** Programs that look at mail open its links, so it takes a press to accept one. */
async function invitation(rail: Rail, token: string): Promise<Response> {
  // Only looks the invite up and changes nothing, so the page can be opened repeatedly until
  // somebody accepts.
  const business = await introducedBy(rail, token);
  if (!business) return spentLink();
  const { name, trade = '', phone, email } = business;
  return sitePage(
    `Link with ${name || 'this business'}`,
    markup`<p class="soft">${dotted(TRADE_LABELS[trade] ?? trade, phone, email)}</p>
      <p>You can send them work orders, and their reports, quotes and invoices come back here.</p>
      <form method="post" action="/link">
        <input type="hidden" name="link" value="${token}" />
        <label>Your agency <input name="name" required autocomplete="organization" /></label>
        <button>Link</button>
      </form>`,
  );
}

function spentLink(): Response {
  return sitePage(
    'This link doesn’t work any more',
    markup`<p>It has been used or has expired: ask for a new one. <a href="/">All businesses</a></p>`,
    410,
  );
}

/**
 * Trades the invite for a token, uses that token once, and only then hands it to the browser as a
 * cookie.
 */
async function acceptLink(rail: Rail, request: Request): Promise<Response> {
  const form = await formOf(request);
  // Without a `code` in the body, `confirmConnection` takes this for a manager's link, and its
  // limit on guessed codes doesn't apply.
  const body = { link_token: form.get('link') ?? '', party: { name: form.get('name') } };
  let accepted: { connection_id: string; your_token: string };
  try {
    const address = callerAddress(rail.backend, request);
    accepted = (await confirmConnection({ rail, body }, address)) as typeof accepted;
  } catch (failure) {
    // A refusal below 500 means here that the link can't be accepted, whatever the reason, and
    // gets the same page. Other failures go on to the caller.
    if (failure instanceof Refusal && failure.status < 500) return spentLink();
    throw failure;
  }
  const { connection_id: id, your_token: token } = accepted;
  // The first use of the token: from now on nobody else gets one for this link.
  await liveConnectionOf({ rail, body: { connection_id: id, token } });
  // A redirect after the post: reloading the business's page then doesn't send the form again.
  const response = seeOther(`/business?id=${id}`);
  // The connection's id is part of the cookie's name, so a further link adds a cookie and replaces
  // none. HttpOnly keeps the token from scripts. With SameSite=Lax a form posted from another site
  // arrives without it, while a plain link to these pages still works.
  response.headers.set(
    'Set-Cookie',
    `${COOKIE}${id}=${token}; Path=/; Max-Age=${YEAR_S}; HttpOnly; SameSite=Lax`,
  );
  return response;
}

/**
 * A request's body can be read just once, so the handlers read it here and pass the form on to
 * `tell`.
 */
async function formOf(request: Request): Promise<URLSearchParams> {
  return new URLSearchParams(await request.text());
}

/** The tokens of the links that were accepted in this browser, by connection. */
function linksOf(request: Request): ReadonlyMap<string, string> {
  // Without a cookie header this gives one empty string, which the filter drops.
  const cookies = (request.headers.get('cookie') ?? '').split('; ');
  const links = cookies.filter((cookie) => cookie.startsWith(COOKIE));
  // "manager-link-a1=xyz" loses its prefix and becomes the pair "a1", "xyz".
  return new Map(links.map((cookie) => cookie.slice(COOKIE.length).split('=') as [string, string]));
}

/** Refuses a connection that this browser has no token of, or that has ended. */
async function linked(rail: Rail, request: Request, id: string): Promise<Connection> {
  const body = { connection_id: id, token: linksOf(request).get(id) };
  return (await liveConnectionOf({ rail, body })).connection;
}

async function businessPage(rail: Rail, request: Request): Promise<Response> {
  const id = new URL(request.url).searchParams.get('id') ?? '';
  // An unknown id, a missing token and an ended connection all get the same answer, so the page
  // doesn't tell which it was.
  const connection = await linked(rail, request, id).catch(() => null);
  if (!connection) return notFound();
  const log = await wholeLog(rail, connection);
  // Of a repair that was ordered over an earlier link only the reports are here.
  const repairIds = [...new Set(log.map(({ payload }) => textOf(payload.repair_id)))].toReversed();
  // The set keeps the order of first appearance: events for repairs A, B, A give A, B, and turned
  // round B, A, so the latest repair stands on top. Within a repair the events stay in the log's
  // order.
  const repairs = repairIds.map((repairId) =>
    repair(
      connection,
      repairId,
      log.filter(({ payload }) => textOf(payload.repair_id) === repairId),
    ),
  );
  return sitePage(
    connection.owner_name || 'A business',
    markup`<p><a href="/">All businesses</a> · <a href="/business?id=${id}">Look for news</a></p>
      ${repairs.length ? repairs : markup`<p>Their first work order starts here.</p>`}
      <section class="panel">
        <h2>New work order</h2>
        <form method="post" action="/order">
          <input type="hidden" name="id" value="${id}" />
          ${Object.entries(ORDER_FIELDS).map(([name, label]) => orderField(connection, name, label))}
          <button>Send work order</button>
        </form>
      </section>`,
  );
}

function orderField({ peer_name }: Connection, name: string, label: string): Markup {
  // `peer_name` is what the manager entered as their agency when accepting the link, so it's
  // filled in for them and can be changed.
  const value = name === 'agency_name' ? peer_name : '';
  const required = name === 'job_summary' ? markup`required` : '';
  return markup`<label>${label} <input name="${name}" value="${value}" ${required} /></label>`;
}

function repair({ id }: Connection, repairId: string, log: LoggedEvent[]): Markup {
  // The order may be absent from this log. Then the heading falls back to "Repair", and the
  // reports are still listed.
  const order = log.find(({ type }) => type === 'job.created')?.payload ?? {};
  const told = log.filter(({ type }) => type !== 'job.created').map(entry);
  // Both buttons submit the same form, and the one that is pressed supplies `status`. The hidden
  // repair id puts the decision under this repair when the page is next built.
  return markup`<section class="panel">
    <h2>${textOf(order.job_summary) || 'Repair'}</h2>
    <p class="soft">${dotted(textOf(order.site_address), textOf(order.work_order_no))}</p>
    <ul class="rows">${told}</ul>
    <form method="post" action="/decision">
      <input type="hidden" name="id" value="${id}" />
      <input type="hidden" name="repair" value="${repairId}" />
      <button name="status" value="approved">Approve</button>
      <button name="status" value="cancelled" class="plain">Cancel this repair</button>
    </form>
  </section>`;
}

/**
 * Quotes and invoices have a layout of their own; any other type is read as a change of status. An
 * "approved" from the manager's end reads "You: approved", and a "completed" from the business
 * reads "Work completed".
 */
function entry({ type, sender, payload }: LoggedEvent): Markup {
  if (type === 'quote.submitted') return quoteEntry(payload);
  if (type === 'invoice.issued') return invoiceEntry(payload);
  const status = textOf(payload.status);
  return markup`<li>${sender === 'peer' ? `You: ${status}` : (REPORTED.get(status) ?? status)}</li>`;
}

function quoteEntry({ quote_ref, quoted_price, lines }: LoggedEvent['payload']): Markup {
  // `pushEvent` checks no more than that a payload is an object, so `lines` can be missing or
  // something else; then the quote shows its total without rows.
  const rows = (Array.isArray(lines) ? lines : []).map(
    ({ description, amount }) =>
      markup`<tr><td>${textOf(description)}</td><td>${dollars(amount)}</td></tr>`,
  );
  return markup`<li>
    <strong>Quote ${textOf(quote_ref)} · ${dollars(quoted_price)}</strong>
    <table>${rows}</table>
  </li>`;
}

function invoiceEntry({
  invoice_ref,
  invoice_amount,
  invoice_url,
}: LoggedEvent['payload']): Markup {
  const address = textOf(invoice_url);
  return markup`<li>
    <strong>Invoice ${textOf(invoice_ref)} · ${dollars(invoice_amount)}</strong>
    ${/^https?:\/\//.test(address) ? markup`<a href="${address}">Open the PDF</a>` : ''}
  </li>`;
}

async function sendOrder(rail: Rail, request: Request): Promise<Response> {
  const form = await formOf(request);
  const names = Object.keys(ORDER_FIELDS);
  // Only the names in `ORDER_FIELDS` are taken, which keeps the form's connection id out of the
  // payload. A field that wasn't sent becomes an empty string.
  const order = Object.fromEntries(names.map((name) => [name, form.get(name)?.trim() ?? '']));
  // The new id is what later reports, quotes and decisions refer to, and by which `businessPage`
  // groups them.
  return tell(rail, request, form, 'job.created', { repair_id: randomUUID(), ...order });
}

async function sendDecision(rail: Rail, request: Request): Promise<Response> {
  const form = await formOf(request);
  const decision = { repair_id: form.get('repair') ?? '', status: form.get('status') ?? '' };
  return tell(rail, request, form, 'status.changed', decision);
}

/**
 * Both kinds of message end here: the sender's token is checked, the event appended, and the
 * browser sent back to the business's page.
 */
async function tell(
  rail: Rail,
  request: Request,
  form: URLSearchParams,
  type: string,
  payload: object,
): Promise<Response> {
  const id = form.get('id') ?? '';
  const connection = await linked(rail, request, id).catch(() => null);
  if (!connection) return notFound();
  // `append` gives an event id that it already knows its old place, so a fresh id makes each post
  // an event of its own. It can still refuse: with 413 for a payload over 100,000 characters, or
  // 403 when the connection has ended since the check above. Neither is caught here.
  await append(rail, connection, 'peer', { type, payload, eventId: `pm_${randomUUID()}` });
  return seeOther(`/business?id=${id}`);
}
