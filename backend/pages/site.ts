import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import type { Backend } from '../backend';
import { Refusal } from '../refusal';
import { confirmedPage, resetPage, resetPassword } from './account-pages';
import { appPage } from './app-page';
import { approve, approvePage } from './approve-page';
import { privacyPage, termsPage } from './legal-pages';
import { mailAttachment, mailBody, mailData, mailList, mailMessage } from './mail-pages';
import {
  accountingDrafts,
  cardSetupPage,
  consentPage,
  finishCardSetup,
  giveConsent,
  paymentDashboard,
  sampleReceipts,
  tapCard,
} from './outside-pages';
import { pay, payPage } from './pay-page';
import { photoArchive, photoGallery } from './photo-gallery-page';
import css from './site.css?raw';

type Page = (backend: Backend, request: Request) => Response | Promise<Response>;

/** The public site's pages. Every other address belongs to the app's own files. */
const PAGES: Record<string, Page> = {
  'GET /confirmed': confirmedPage,
  'GET /reset': resetPage,
  'POST /reset': resetPassword,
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
  'GET /site.css': () => new Response(css, { headers: { 'Content-Type': 'text/css' } }),
  'GET /site.woff2': siteFont,
};

/** Pages that exist only because this server runs on the reader's own machine. */
const LOCAL_PAGES: Record<string, Page> = {
  'GET /mail': mailList,
  'GET /mail.json': mailData,
  'GET /mail/message': mailMessage,
  'GET /mail/body': mailBody,
  'GET /mail/attachment': mailAttachment,
  'GET /payment-dashboard': paymentDashboard,
  'POST /payment-dashboard': tapCard,
  'GET /accounting': accountingDrafts,
  'GET /sample-receipts': sampleReceipts,
};

/** The site stands without the app's page, so it takes the font from the package itself. */
async function siteFont(): Promise<Response> {
  const file = createRequire(import.meta.url).resolve(
    '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2',
  );
  return new Response(new Uint8Array(await readFile(file)), {
    headers: { 'Content-Type': 'font/woff2', 'Cache-Control': 'max-age=86400' },
  });
}

export async function answerSite(backend: Backend, request: Request): Promise<Response> {
  const { hostname, pathname } = new URL(request.url);
  const name = `${request.method} ${pathname.replace(/(?<=.)\/$/, '')}`;
  const localPage = LOCAL_PAGES[name];
  if (localPage) {
    // A stranger's site can point its own name at this machine and read what it then gets.
    if (!['127.0.0.1', 'localhost'].includes(hostname)) throw new Refusal(403, {});
    return localPage(backend, request);
  }
  return PAGES[name]?.(backend, request) ?? appPage(backend, pathname);
}
