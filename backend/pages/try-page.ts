import { markup } from '#core/markup';
import type { Backend } from '../backend';
import { sitePage } from './site-page';

/** Where people who try the app find what plays the outside world on this machine. */
export const TRY_PAGE = '/try';

export function tryPage({ settings }: Backend): Response {
  const { page, rail, phone, speechService, aiService, mailServer } = settings;
  const places: [address: string | null, name: string, purpose: string][] = [
    [
      page && '/',
      'A second device',
      'Kestravon in a browser: log in with your account. Where you’re logged in already, open it in a private window.',
    ],
    [
      speechService ? null : '/voice',
      'Speech to text',
      'Type what your next spoken request counts as. It also lists requests to start with.',
    ],
    [
      aiService ? null : '/sample-receipts',
      'Receipts',
      'Save one, then scan it in the app: New → Scan receipt.',
    ],
    [
      aiService ? null : '/sample-work-orders',
      'Work orders',
      'Save one, then upload it in the app’s Inbox.',
    ],
    [mailServer ? null : '/mail', 'Mail', 'What the app has sent, as your customers get it.'],
    ['/inbox', 'Forwarded mail', 'Sends a mail with work in it to your Inbox.'],
    ['/payment-dashboard', 'Card payments', 'Taps a test card on your phone, and lists payments.'],
    ['/accounting', 'Accounting', 'Invoices that the app has handed on.'],
    [phone, 'A crew phone', 'Add a crew member in the app, then join here with their code.'],
    [rail, 'A property manager', 'Sends you work orders and gets your quotes and invoices.'],
  ];
  return sitePage(
    'Try Kestravon',
    markup`<p>
        These pages play the outside world on your own machine. For a business full of jobs, hold the
        logo of the sign-in page for a moment: that opens the demo.
      </p>
      <ul class="rows">
        ${places.flatMap(([address, name, purpose]) =>
          address === null
            ? []
            : markup`<li>
                <a href="${address}"><strong>${name}</strong></a>
                <span class="soft">${purpose}</span>
              </li>`,
        )}
      </ul>`,
  );
}
