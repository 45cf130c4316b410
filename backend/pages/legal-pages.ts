import { markup } from '#core/markup';
import { sitePage } from './site-page';

export function termsPage(): Response {
  return sitePage(
    'Terms of Service',
    markup`<p>
        Kestravon helps self-employed tradespeople and small trade businesses run their work. By
        creating an account you agree to these terms.
      </p>
      <h2>Your account</h2>
      <p>
        Keep your password to yourself. You answer for what is done from your account and by the
        team members you invite; you can remove a member at any time.
      </p>
      <h2>Your data</h2>
      <p>
        What you enter stays yours. We store and process it to run the service for you and for
        nothing else. You can export it and delete your account from the settings.
      </p>
      <h2>Your business</h2>
      <p>
        You decide what goes into your quotes, invoices and tax figures. Kestravon’s totals and its
        AI-written text are there to help: check them before you send or lodge anything. They are
        not accounting, tax or legal advice.
      </p>
      <h2>Fair use</h2>
      <p>
        Don’t use Kestravon to break the law, to send unwanted mail or to reach other people’s data.
        We may close accounts that do.
      </p>
      <h2>The service</h2>
      <p>
        We work to keep Kestravon running and your data safe, but no service is without faults. The
        app keeps your records on your device, so you can go on working without a connection.
        Nothing here limits your rights under the Australian Consumer Law.
      </p>`,
  );
}

export function privacyPage(): Response {
  return sitePage(
    'Privacy Policy',
    markup`<p>This is what Kestravon keeps about you and your customers, and who gets to see it.</p>
      <h2>What we keep</h2>
      <ul>
        <li>Your email address and a scrambled form of your password.</li>
        <li>
          The records of your business: customers, jobs, quotes, invoices, expenses, trips, photos
          and settings. They are on your devices and, so that all of them agree, on our server.
        </li>
        <li>Which features are used, without names, amounts or other business content.</li>
      </ul>
      <h2>Who sees it</h2>
      <ul>
        <li>You and the team members you invite, each as far as their role goes.</li>
        <li>Your customers, when you send them a quote, an invoice or a link.</li>
        <li>
          The services that do a part of the work, and only for that part: sending mail, taking card
          payments, storing photos, finding addresses and routes, writing and reading text with AI,
          and your accounting software if you connect it.
        </li>
      </ul>
      <p>We don’t sell data and we don’t show advertising.</p>
      <h2>Your choices</h2>
      <p>
        You can see and correct everything in the app. Deleting your account in the settings removes
        your login and your business’s records from our server.
      </p>`,
  );
}
