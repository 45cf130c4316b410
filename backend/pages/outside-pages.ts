import { markup } from '#core/markup';
import { dollars } from '#core/money';
import { readLink } from '../auth/signed-links';
import type { Backend } from '../backend';
import { allDrafts } from '../outside/accounting-service';
import { cardPayments, submitCardDetails, tapTestCard } from '../outside/card-service';
import { SAMPLE_RECEIPTS, sampleReceipt, sampleWorkOrder } from '../outside/sample-receipts';
import { SAMPLE_WORK_ORDERS } from '../outside/sample-work-orders';
import { seeOther, sitePage } from './site-page';

/** The pages that the outside services would show the owner, played by this server. */

const STAND_IN = markup`<p class="notice gold">
  This page stands in for an outside service on your own machine. Nothing you do here is real.
</p>`;

export async function cardSetupPage(backend: Backend, request: Request): Promise<Response> {
  const token = new URL(request.url).searchParams.get('token') ?? '';
  if (!(await readLink(backend, 'card-setup', token))) return oldLink();
  return sitePage(
    'Set up card payments',
    markup`${STAND_IN}
      <p>The card service would ask for your business’s details and bank account here.</p>
      <form method="post" action="/card-setup">
        <input type="hidden" name="token" value="${token}" />
        <button name="review" value="passed">Finish the setup</button>
        <button name="review" value="waiting" class="plain">Finish, with a review to come</button>
      </form>`,
  );
}

export async function finishCardSetup(backend: Backend, request: Request): Promise<Response> {
  const form = new URLSearchParams(await request.text());
  const account = await readLink(backend, 'card-setup', form.get('token') ?? '');
  if (!account) return oldLink();
  const reviewed = form.get('review') === 'passed';
  await submitCardDetails(backend.database.query, account, reviewed);
  return sitePage(
    reviewed ? 'Card payments are active' : 'Your details are being reviewed',
    markup`<p>You can close this page and go back to Kestravon.</p>`,
  );
}

/** The payments that the card service has taken, and those that wait for a card. */
export async function paymentDashboard(backend: Backend): Promise<Response> {
  const payments = await cardPayments(backend.database.query);
  return sitePage(
    'Card payments',
    markup`${STAND_IN} ${payments.length === 0 ? markup`<p>No payments yet.</p>` : ''}
      <ul class="rows">
        ${payments.map(
          ({ id, description, amount, status }) =>
            markup`<li>
              <strong>${dollars(amount)}</strong>
              <span class="soft">${description}</span>
              ${
                status === 'succeeded'
                  ? markup`<span class="soft">Paid</span>`
                  : markup`<form method="post" action="/payment-dashboard">
                      <button name="payment" value="${id}">Tap a test card</button>
                    </form>`
              }
            </li>`,
        )}
      </ul>`,
  );
}

export async function tapCard(backend: Backend, request: Request): Promise<Response> {
  const form = new URLSearchParams(await request.text());
  await tapTestCard(backend.database.query, form.get('payment') ?? '');
  return seeOther('/payment-dashboard');
}

export async function consentPage(backend: Backend, request: Request): Promise<Response> {
  const token = new URL(request.url).searchParams.get('token') ?? '';
  if (!(await readLink(backend, 'accounting-consent', token))) return oldLink();
  return sitePage(
    'Connect your accounting',
    markup`${STAND_IN}
      <p>Kestravon will be able to add draft invoices to the organisation that you choose.</p>
      <form method="post" action="/accounting-consent">
        <input type="hidden" name="token" value="${token}" />
        <label>
          Organisation
          <input name="organisation" value="Practice books" required maxlength="80" />
        </label>
        <button>Allow access</button>
      </form>`,
  );
}

export async function giveConsent(backend: Backend, request: Request): Promise<Response> {
  const form = new URLSearchParams(await request.text());
  const business = await readLink(backend, 'accounting-consent', form.get('token') ?? '');
  if (!business) return oldLink();
  const organisation = form.get('organisation')?.trim() || 'Practice books';
  await backend.database.query(
    `insert into vlm_accounting_links (user_id, organisation) values ($1, $2)
     on conflict (user_id) do update set organisation = excluded.organisation`,
    [business, organisation],
  );
  return sitePage(
    `Connected to ${organisation}`,
    markup`<p>You can close this page and go back to Kestravon.</p>
      <p><a href="/accounting">Invoices sent there</a></p>`,
  );
}

/** The draft invoices that the accounting service has been sent. */
export async function accountingDrafts(backend: Backend): Promise<Response> {
  const drafts = await allDrafts(backend.database.query);
  return sitePage(
    'Draft invoices',
    markup`${STAND_IN} ${drafts.length === 0 ? markup`<p>No drafts yet.</p>` : ''}
      <ul class="rows">
        ${drafts.map(
          ({ number, customer, total, organisation }) =>
            markup`<li>
              <strong>${number} · ${dollars(total)}</strong>
              <span class="soft">${customer} · ${organisation}</span>
            </li>`,
        )}
      </ul>`,
  );
}

/** Files to try the scan of receipts and work orders with, where no AI service is set up. */
export async function samplePapers(_: Backend, request: Request): Promise<Response> {
  const { pathname, searchParams } = new URL(request.url);
  const name = searchParams.get('name') ?? '';
  const [names, paper, place] = pathname.startsWith('/sample-receipts')
    ? ([SAMPLE_RECEIPTS, sampleReceipt, 'Scan Receipt'] as const)
    : ([Object.keys(SAMPLE_WORK_ORDERS), sampleWorkOrder, 'Upload PDF or photo'] as const);
  if (names.includes(name)) {
    return new Response(await paper(name), {
      headers: {
        'Content-Type': 'application/pdf',
        'Content-Disposition': `attachment; filename="${name}.pdf"`,
      },
    });
  }
  return sitePage(
    'Sample papers',
    markup`<p>Save one and choose it under “${place}” in the app.</p>
      <ul>
        ${names.map((each) => markup`<li><a href="${pathname}?name=${each}">${each}</a></li>`)}
      </ul>`,
  );
}

function oldLink(): Response {
  return sitePage(
    'This link no longer works',
    markup`<p>Go back to Kestravon’s Money settings and start again.</p>`,
    400,
  );
}
