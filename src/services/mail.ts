/** E-mail that the backend sends for the business. */
import { CONTACT_CHECKS } from '#core/contact-checks';
import type { Markup } from '#core/markup';
import { efFetch } from '#data/backend-client';
import { BIZ } from '#data/business';
import { SB_SESSION } from '#data/session';
import { sendOnce } from '#data/single-sends';
import { SETTINGS } from '#platform/build-settings';
import { tell } from '#ui/dialogs';

/** The backend's answer when the mail server took the mail and said nothing more. */
const MAIL_SERVER_SILENT = 504;

interface Mail {
  to: string;
  cc?: string;
  subject: string;
  body: Markup;
  /** `says` tells whether it's the same paper: its bytes differ each time that it's made. */
  attachment?: { fileName: string; base64: string; paper: string; says: string };
  /** The product itself writes, not the business. */
  fromProduct?: boolean;
}

/**
 * What went wrong, for the person to read. After the last two the mail may have gone out; sent again after
 * 'Cut off', it doesn't arrive twice.
 */
export type MailFailure = 'Send failed' | 'No connection' | 'No answer' | 'Cut off';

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
    // Until the business has an address that can be right, replies go to whoever wrote.
    fromEmail:
      (!fromProduct && [BIZ.email, SB_SESSION?.user?.email].find(isMailAddress)) ||
      SETTINGS.SENDING_EMAIL,
    outbound: !fromProduct,
  };
  const says = [to, cc, subject, attachment?.says ?? body.text];
  const answer = await sendOnce(
    says,
    (id, signal) => efFetch('send-email', { ...request, id }, signal),
    attachment?.paper,
  );
  if (typeof answer === 'string') return answer;
  if (answer.ok) return '';
  return answer.status === MAIL_SERVER_SILENT ? 'No answer' : 'Send failed';
}

/** Whether the customer may have the mail: then it mustn't go out another way. */
export function mayHaveGone(failure: MailFailure): failure is 'No answer' | 'Cut off' {
  return failure === 'No answer' || failure === 'Cut off';
}

/** Sending it again, or another way, is for the person to decide. */
export function tellUnsure(failure: MailFailure, to: string): void {
  void tell(
    failure === 'Cut off'
      ? `The connection broke — your email to ${to} may have gone out. Send it again when you have signal: it won’t arrive twice.`
      : `No answer yet — your email to ${to} may have gone out. Check with them before you send it again.`,
  );
}

/** Something that a mail can be sent to, perhaps several addresses with commas. */
export function isMailAddress(text: string | undefined): boolean {
  return CONTACT_CHECKS.email.accepts(String(text ?? ''));
}
