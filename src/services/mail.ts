/** E-mail that the backend sends for the business. */
import type { Markup } from '#core/markup';
import { efFetch } from '#data/backend-client';
import { BIZ } from '#data/business';
import { HUNG_MS } from '#data/patient-request';
import { SB_SESSION } from '#data/session';
import { SETTINGS } from '#platform/build-settings';
import { tell } from '#ui/dialogs';

/** The backend's answer when the mail server took the mail and said nothing more. */
const MAIL_SERVER_SILENT = 504;

interface Mail {
  to: string;
  cc?: string;
  subject: string;
  body: Markup;
  attachment?: { fileName: string; base64: string };
  /** The product itself writes, not the business. */
  fromProduct?: boolean;
}

/** What went wrong, for the person to read. After 'No answer' the mail may have gone out. */
export type MailFailure = 'Send failed' | 'No connection' | 'No answer';

/** Answers '' when the backend has taken the mail. */
export async function sendMail(mail: Mail): Promise<'' | MailFailure> {
  const { to, cc = '', subject, body, attachment, fromProduct = false } = mail;
  const request = {
    to,
    cc: isMailAddress(cc) ? cc : '',
    subject,
    htmlBody: body.text,
    ...(attachment && { pdfBase64: attachment.base64, fileName: attachment.fileName }),
    fromName: (!fromProduct && BIZ.name) || 'Kestravon',
    // Until the business has an address, replies go to whoever wrote.
    fromEmail: (!fromProduct && (BIZ.email || SB_SESSION?.user?.email)) || SETTINGS.SENDING_EMAIL,
    outbound: !fromProduct,
  };
  try {
    const response = await efFetch('send-email', request, AbortSignal.timeout(HUNG_MS));
    // The sign-in page of a public network answers everything with success, but not in JSON.
    await response.json();
    if (response.ok) return '';
    return response.status === MAIL_SERVER_SILENT ? 'No answer' : 'Send failed';
  } catch (failure) {
    const isLate = failure instanceof Error && failure.name === 'TimeoutError';
    return isLate ? 'No answer' : 'No connection';
  }
}

/** Sending it again, or another way, is for the person to decide: the customer may have it. */
export function tellUnsure(to: string): void {
  void tell(
    `No answer yet — your email to ${to} may have gone out. Check with them before you send it again.`,
  );
}

/** Something that a mail can be sent to. */
export function isMailAddress(text: string | undefined): boolean {
  return String(text ?? '').includes('@');
}
