/** The moments at which features explain themselves: each waits until its screen stands. */
import { dashed } from '#core/text';
import { maySave } from '#data/roles';
import { canSwipe } from '#features/schedule/swipe-gesture';
import { kmLogged } from '#features/travel/trips';
import { IS_WEB_APP } from '#platform/browser-adapter';
import { _screenStack } from '#ui/screens';
import { coachAnchor, coachShow, coachWasSeen } from './coach-marks';

/**
 * Retries after the first look: 20 times 150 ms, so the search for the button ends after about 3
 * seconds.
 */
const CONNECT_LOOKS = 20;
const CONNECT_LOOK_MS = 150;

interface Hint {
  /**
   * The key under which a dismissal is remembered: with a new id, a hint counts as not seen.
   * _coachSeenObject drops ids with anything but letters, digits, _ and -, or with more than 80
   * characters.
   */
  id: string;
  /** What it points at. */
  at: string;
  /**
   * Milliseconds between the call and the moment the hint looks for its target.
   */
  afterMs: number;
  /** Asked for where it depends on what the login may do: nobody is offered what they're refused. */
  text: string | (() => string);
}

/**
 * The keys `clients`, `inbox` and `week` are also names of tabs, and coachForTab looks hints up by
 * them. `satisfies` checks each entry but keeps the exact keys, so a renamed one fails to compile
 * there.
 */
const HINTS = {
  clients: {
    id: 'c1_import',
    at: '#cust-import-btn',
    afterMs: 320,
    text: 'Switching from another job app? Export your clients from it as a CSV file — Xero, MYOB and Excel make one, too — then tap Import to bring them all in at once, without re-typing.',
  },
  inbox: {
    id: 'd2_inbox',
    at: '#inbox-scan-card',
    afterMs: 320,
    text: 'Forward a work order to your inbox email and it lands here — or scan a PDF or photo and the app reads it and fills the job in for you.',
  },
  week: {
    id: 'e1_swipedone',
    // Not a job that is done already.
    at: '#tl-list .tlr[data-id]:not(.tl-trip):has(.tl-done)',
    afterMs: 320,
    // Where kilometres aren't logged, the second part is false and the sentence ends after "mark
    // it done".
    text: () =>
      dashed(
        'Swipe a job card to the right to mark it done',
        kmLogged() && 'and the kilometres for that trip get logged for you automatically',
      ) + '.',
  },
  siteVisit: {
    id: 'd3_sitevisit',
    at: '#qa-sitevisit',
    afterMs: 260,
    text: 'Booked in to quote but can’t price it yet? Add a Site Visit — it shows on your schedule, and you price the quote up after you’ve been.',
  },
  receipt: {
    id: 'f1_receipt',
    at: '#qa-scanreceipt',
    afterMs: 260,
    text: 'Snap a receipt here and the app reads the supplier, total and GST — logged as an expense without typing a thing.',
  },
  roles: {
    id: 'team_roles',
    at: '#people-settings',
    afterMs: 380,
    text: 'Office is a second full-access login. A supervisor can handle jobs, clients, quotes, invoices and crew messages, but not Settings, Income totals, or adding and removing people. Every change carries their own name.',
  },
  voice: {
    id: 'v1_voiceguide',
    at: '#voice-guide-btn',
    afterMs: 340,
    // Each extra brings its own leading comma, so any mix reads well: with both it is "quote,
    // invoice, log trips, set reminders", with neither just "quote, invoice".
    text() {
      const more = (kmLogged() ? ', log trips' : '') + (maySave('todos') ? ', set reminders' : '');
      return `New to voice? Tap here for the full list of what you can say — book jobs, quote, invoice${more}. Or just say “Hey Kestravon” and talk.`;
    },
  },
  assignee: {
    id: 'team_assign',
    at: '#j-who-btn',
    afterMs: 360,
    text: 'Assigning here sends this same job to that person’s schedule. If you later unassign or reassign it, Kestravon updates the Job ID — it does not create a second job.',
  },
  roster: {
    id: 'team_crew_boundary',
    at: '#crew-roster',
    afterMs: 320,
    text: 'Crew phones receive only their assigned work and their direct business thread. Prices, quotes, invoices, Income and business settings are never sent to them.',
  },
  status: {
    id: 'team_status_no_tracking',
    at: '#crewtoday-body',
    afterMs: 300,
    text: 'This screen shows only what each crew member has tapped — on my way, started or done. Kestravon does not track or display their live location.',
  },
  messages: {
    id: 'team_private_messages',
    at: '#crewmsg-in',
    afterMs: 300,
    text: 'This is a private business thread between this account and the linked crew phone. There are no public profiles, and nobody outside the business can message them.',
  },
} satisfies Record<string, Hint>;

/**
 * A text that is a function is called when the timer fires, not when the hint is asked for, so it
 * follows what the login may do at that moment.
 */
function soon({ id, at, afterMs, text }: Hint): void {
  setTimeout(() => coachAnchor(id, at, typeof text === 'string' ? text : text()), afterMs);
}

/**
 * Other tabs have no hint and fall through. The swipe hint also needs canSwipe(), as it explains a
 * gesture.
 */
export function coachForTab(tab: string): void {
  if (tab === 'clients' || tab === 'inbox' || (tab === 'week' && canSwipe())) soon(HINTS[tab]);
}

/**
 * One hint per opening: the receipt has its turn only after the site visit has been seen.
 */
export function coachQuickAdd(): void {
  soon(coachWasSeen(HINTS.siteVisit.id) ? HINTS.receipt : HINTS.siteVisit);
}

export function coachTeamRoles(): void {
  soon(HINTS.roles);
}

export function coachVoice(): void {
  soon(HINTS.voice);
}

export function coachTeamJobAssignment(): void {
  soon(HINTS.assignee);
}

export function coachTeamRoster(): void {
  soon(HINTS.roster);
}

export function coachTeamStatus(): void {
  soon(HINTS.status);
}

export function coachTeamMessages(): void {
  soon(HINTS.messages);
}

/** The first time what the settings are for; later, how to take card payments. */
export function coachSettings(): void {
  // The two hints never come on the same visit: the search for the Stripe button starts only once
  // the set-up hint has been seen.
  if (coachWasSeen('settings_setup')) {
    lookForConnect(CONNECT_LOOKS);
    return;
  }
  setTimeout(() => {
    // Somebody who went straight on has found their way.
    if (_screenStack.at(-1) !== 'm-settings') return;
    // Takes no selector, unlike coachAnchor: this hint is about the whole screen.
    coachShow(
      'settings_setup',
      'This is where you make Kestravon yours — add your logo, ABN, payment terms and bank details. They go straight onto every quote and invoice, so you look the part and get paid faster.',
    );
  }, 450);
}

/** The button stands in a section that is opened after the menu, if at all. */
function lookForConnect(looksLeft: number): void {
  const button = document.getElementById('stripe-connect-btn');
  // A missing button gives undefined and one in a closed section a height of 0; both mean looking
  // again.
  if (button?.getBoundingClientRect().height) {
    coachAnchor('g2_stripe', '#stripe-connect-btn', connectText(), { fullWidth: true });
  } else if (looksLeft) {
    setTimeout(() => lookForConnect(looksLeft - 1), CONNECT_LOOK_MS);
  }
}

/**
 * Tap to Pay is mentioned only in the installed app on Android; the web app and other systems read
 * about the payment link alone.
 */
function connectText(): string {
  return !IS_WEB_APP && /Android/i.test(navigator.userAgent)
    ? 'Connect your bank through Stripe to take card payments. It powers Tap to Pay on this phone, and puts a card-payment link on your invoices.'
    : 'Connect your bank through Stripe to take card payments: your invoices get a card-payment link, so customers can pay online.';
}
