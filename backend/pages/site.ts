import { markup } from '#core/markup';
import { callerAddress, THIS_MACHINE } from '../auth/caller-address';
import type { Backend } from '../backend';
import { Refusal } from '../refusal';
import { followLink, linkPage } from './account-pages';
import { appPage } from './app-page';
import { approve, approvePage } from './approve-page';
import { deliverToInbox, inboxPage, sendSample } from './inbox-page';
import { privacyPage, termsPage } from './legal-pages';
import { mailAttachment, mailBody, mailData, mailList, mailMessage } from './mail-pages';
import {
  accountingDrafts,
  cardSetupPage,
  consentPage,
  finishCardSetup,
  giveConsent,
  paymentDashboard,
  samplePapers,
  tapCard,
} from './outside-pages';
import { pay, payPage } from './pay-page';
import { photoArchive, photoGallery } from './photo-gallery-page';
import { siteFile } from './site-files';
import { sitePage } from './site-page';
import { TRY_PAGE, tryPage } from './try-page';
import { handOverText, voicePage } from './voice-page';

type Page = (backend: Backend, request: Request) => Response | Promise<Response>;

/** The public site's pages. Every other address belongs to the app's own files. */
const PAGES: Record<string, Page> = {
  'GET /confirmed': linkPage,
  'POST /confirmed': followLink,
  'GET /reset': linkPage,
  'POST /reset': followLink,
  'GET /approve': approvePage,
  'POST /approve': approve,
  'GET /pay': payPage,
  'POST /pay': pay,
  'GET /job-photos': photoGallery,
  'GET /job-photos.zip': photoArchive,
  'GET /card-setup': cardSetupPage,
  'POST /card-setup': finishCardSetup,
  'GET /accounting-consent': consentPage,
  'POST /accounting-consent': giveConsent,
  'GET /terms': termsPage,
  'GET /privacy': privacyPage,
};

/** Pages that exist only because this server runs on the reader's own machine. */
const LOCAL_PAGES: Record<string, Page> = {
  'GET /inbox': inboxPage,
  'POST /inbox': deliverToInbox,
  'POST /inbox/sample': sendSample,
  'GET /mail': mailList,
  'GET /mail.json': mailData,
  'GET /mail/message': mailMessage,
  'GET /mail/body': mailBody,
  'GET /mail/attachment': mailAttachment,
  'GET /payment-dashboard': paymentDashboard,
  'POST /payment-dashboard': tapCard,
  'GET /accounting': accountingDrafts,
  'GET /voice': voicePage,
  'POST /voice': handOverText,
  'GET /sample-receipts': samplePapers,
  'GET /sample-work-orders': samplePapers,
  [`GET ${TRY_PAGE}`]: tryPage,
};

export async function answerSite(backend: Backend, request: Request): Promise<Response> {
  return findPage(backend, request).catch((failure: unknown) => {
    if (!(failure instanceof Refusal) || failure.status !== 503) throw failure;
    const isPaying = new URL(request.url).pathname.startsWith('/pay');
    return sitePage(
      'This page can’t be shown right now',
      markup`<p>
        Please reload it in a moment. ${isPaying ? 'A payment is never charged twice.' : ''}
      </p>`,
      503,
    );
  });
}

async function findPage(backend: Backend, request: Request): Promise<Response> {
  const { hostname, pathname } = new URL(request.url);
  const name = `${request.method} ${pathname.replace(/(?<=.)\/$/, '')}`;
  const localPage = LOCAL_PAGES[name];
  if (localPage) {
    // A stranger's site can point its own name at this machine and read what it then gets, or send a
    // form here from the reader's own browser.
    const isStrangeForm =
      request.method === 'POST' && request.headers.get('sec-fetch-site') === 'cross-site';
    // A proxy on this machine may ask in its own name for whoever is behind it.
    const isElsewhere =
      !['127.0.0.1', 'localhost'].includes(hostname) ||
      callerAddress(backend, request) !== THIS_MACHINE;
    if (isStrangeForm || isElsewhere) throw new Refusal(403, {});
    return localPage(backend, request);
  }
  const page = PAGES[name]?.(backend, request) ?? (await siteFile(pathname));
  return page ?? appPage(backend, request);
}
