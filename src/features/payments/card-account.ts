/** The business's account at the card payment service, as the Money settings show it. */
import { messageOf } from '#core/guard';
import { efFetch } from '#data/backend-client';
import { BIZ } from '#data/business';
import { maySave } from '#data/roles';
import { setSetting } from '#data/settings-store';
import { SETTINGS } from '#platform/build-settings';
import { openExternalUrl, visitOutside } from '#platform/outside-links';
import { copyText } from '#ui/copy-text';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { html, paint, type TemplateResult } from '#ui/paint';

const DESCRIPTION =
  'Licensed tradesperson using Kestravon for job management, quoting and invoicing. Card payments are collected for invoiced work completed on-site for residential and commercial customers.';

interface AccountView {
  text: string;
  hue?: 'green' | 'gold' | 'red';
  /** The label of the button that starts the setup or goes on with it. */
  setUp?: string;
  dashboard?: boolean;
}

const SET_UP = '💳 Set Up Card Payments';

const VIEWS = {
  none: { text: 'Not connected — customers can only pay by bank transfer.', setUp: SET_UP },
  asking: { text: 'Checking Stripe status...' },
  unknown: { text: 'Could not check status — try again later', setUp: SET_UP },
  incomplete: {
    text: 'Setup incomplete — tap below to finish',
    hue: 'red',
    setUp: '💳 Complete Stripe Setup',
  },
  review: {
    text: '⏳ Stripe review in progress — almost there',
    hue: 'gold',
    dashboard: true,
  },
  active: {
    text: '✅ Stripe Connected — card payments active',
    hue: 'green',
    dashboard: true,
  },
} satisfies Record<string, AccountView>;

let shown: AccountView = VIEWS.asking;

interface AccountReply {
  accountId?: string;
  onboardingUrl?: string;
  chargesEnabled?: boolean;
  detailsSubmitted?: boolean;
  error?: string;
}

export function cardPaymentBlock(): TemplateResult {
  return html`<div class="section-head"><h2>Online Card Payments</h2></div>
    <div class="panel service" id="stripe-box"></div>
    <p class="hint">
      Let customers pay invoices by card. Takes ~5 minutes to set up. Money goes directly to your
      bank account via Stripe.
    </p>
    <details class="setup-tips">
      <summary>ⓘ Stripe Setup Tips</summary>
      <h3>Tips for Stripe Setup</h3>
      <ol>
        <li>No website? Choose to add a product description instead.</li>
        <li>Copy the description below into it.</li>
        <li>For the industry choose “Construction” or “Home Services”.</li>
        <li>Card payments are paid into the bank account that you enter there.</li>
      </ol>
      <div class="notice" id="stripe-desc-box">
        <p>${DESCRIPTION}</p>
        <button type="button" class="btn small" @click=${copyStripeDesc}>Copy</button>
      </div>
    </details>`;
}

/** `busy` stands on the setup button while it can't be pressed. */
function accountBox(busy: string): TemplateResult {
  const { text, hue = '', setUp, dashboard } = shown;
  return html`<p class="notice ${hue}" role="status">${text}</p>
    <button
      type="button"
      class="btn gold wide ${busy && 'busy'}"
      id="stripe-connect-btn"
      ?hidden=${!setUp}
      @click=${resumeStripeSetup}
    >
      ${busy || setUp}
    </button>
    <button
      type="button"
      class="btn wide"
      id="stripe-dashboard-btn"
      ?hidden=${!dashboard}
      @click=${openStripeDashboard}
    >
      View Stripe Dashboard
    </button>
    <button
      type="button"
      class="btn quiet wide"
      id="stripe-disconnect-btn"
      ?hidden=${!BIZ.stripeAccountId}
      @click=${disconnectStripe}
    >
      Disconnect Stripe
    </button>`;
}

function paintAccount(view: AccountView, busy = ''): void {
  shown = view;
  if (document.getElementById('stripe-box')) paint('stripe-box', accountBox(busy));
}

/** Asks how far the account is; true once there is nothing left for the owner to do. */
export async function updateStripeUI(): Promise<boolean> {
  const accountId = BIZ.stripeAccountId;
  if (!accountId) {
    paintAccount(VIEWS.none);
    return false;
  }
  // The buttons stay meanwhile: one of them may hold the focus.
  paintAccount({ ...shown, text: VIEWS.asking.text });
  const view = await viewOf(accountId);
  // It may have been disconnected while the answer was on its way.
  if (BIZ.stripeAccountId !== accountId) return true;
  noteCharging(view);
  paintAccount(view);
  return 'dashboard' in view;
}

/** Keeps what was learnt: the next start offers card payments at once. */
function noteCharging(view: AccountView): void {
  if (view === VIEWS.unknown) return;
  const stripeChargesEnabled = view === VIEWS.active;
  if (BIZ.stripeChargesEnabled === stripeChargesEnabled) return;
  BIZ.stripeChargesEnabled = stripeChargesEnabled;
  if (maySave('settings')) setSetting({ stripeChargesEnabled });
}

let learntOf = '';

/** Asks once a run about an account that isn't known to take cards. */
export async function learnCardAccount(): Promise<void> {
  const { stripeAccountId = '', stripeChargesEnabled } = BIZ;
  if (!stripeAccountId || stripeChargesEnabled || learntOf === stripeAccountId) return;
  learntOf = stripeAccountId;
  await updateStripeUI();
}

async function viewOf(accountId: string): Promise<AccountView> {
  try {
    const { error, ...account } = await askService({ action: 'status', accountId });
    if (error) return VIEWS.unknown;
    if (account.chargesEnabled) return VIEWS.active;
    return account.detailsSubmitted ? VIEWS.review : VIEWS.incomplete;
  } catch {
    return VIEWS.unknown;
  }
}

async function askService(request: object): Promise<AccountReply> {
  return (await efFetch('stripe-connect', request)).json();
}

/** Opens an account and sends the owner to the service, which asks for the rest. */
async function connectStripe(): Promise<void> {
  paintAccount(shown, 'Setting up...');
  try {
    const { email, name: businessName } = BIZ;
    const reply = await askService({ action: 'create', email, businessName });
    if (reply.accountId && reply.onboardingUrl) {
      setSetting({ stripeAccountId: reply.accountId });
      visitOutside(reply.onboardingUrl, updateStripeUI);
      toast('Complete the setup in Stripe');
    } else {
      toast(`Error: ${reply.error || 'Could not start setup'}`);
    }
  } catch (failure) {
    toast(`Failed to connect: ${messageOf(failure)}`);
  }
  paintAccount(shown);
}

/** Goes on with the setup of an account that exists; starts one otherwise. */
export async function resumeStripeSetup(): Promise<void> {
  const accountId = BIZ.stripeAccountId;
  if (!accountId) return connectStripe();
  paintAccount(shown, 'Loading...');
  try {
    const reply = await askService({ action: 'onboarding-link', accountId });
    if (reply.onboardingUrl) visitOutside(reply.onboardingUrl, updateStripeUI);
    else toast(`Error: ${reply.error || 'Could not generate link'}`);
  } catch (failure) {
    console.warn('[CARDS] no link to the setup', failure);
  }
  paintAccount(shown);
}

/** The account itself stays open at the service. */
async function disconnectStripe(): Promise<void> {
  const agreed = await ask(
    'Disconnect Stripe? Customers won’t be able to pay by card until you reconnect.',
    { yes: 'Disconnect', danger: true },
  );
  if (!agreed) return;
  BIZ.stripeChargesEnabled = false;
  setSetting({ stripeAccountId: '', stripeChargesEnabled: false });
  void updateStripeUI();
  toast('Stripe disconnected');
}

function openStripeDashboard(): void {
  openExternalUrl(SETTINGS.PAYMENT_DASHBOARD_URL);
}

async function copyStripeDesc(): Promise<void> {
  await copyText(DESCRIPTION);
}
