/** E-mail that the backend sends for the business. */
import type { Markup } from '#core/markup';
import { efFetch } from '#data/backend-client';
import { BIZ } from '#data/business';
import { HUNG_MS } from '#data/patient-request';
import { SETTINGS } from '#platform/build-settings';

export interface Mail {
  to: string;
  cc?: string;
  subject: string;
  body: Markup;
  attachment?: { fileName: string; base64: string };
  /** The product itself writes, not the business. */
  fromProduct?: boolean;
}

/** Answers what went wrong, for the person to read; '' when the backend has taken the mail. */
export async function sendMail(mail: Mail): Promise<'' | 'Send failed' | 'No connection'> {
  const { to, cc = '', subject, body, attachment, fromProduct = false } = mail;
  const request = {
    to,
    cc: isMailAddress(cc) ? cc : '',
    subject,
    htmlBody: body.text,
    ...(attachment && { pdfBase64: attachment.base64, fileName: attachment.fileName }),
    fromName: (!fromProduct && BIZ.name) || 'Kestravon',
    fromEmail: (!fromProduct && BIZ.email) || SETTINGS.SENDING_EMAIL,
    outbound: !fromProduct,
  };
  try {
    const response = await efFetch('send-email', request, AbortSignal.timeout(HUNG_MS));
    // The sign-in page of a public network answers everything with success, but not in JSON.
    await response.json();
    return response.ok ? '' : 'Send failed';
  } catch {
    return 'No connection';
  }
}

/** Something that a mail can be sent to. */
export function isMailAddress(text: string | undefined): boolean {
  return String(text ?? '').includes('@');
}
