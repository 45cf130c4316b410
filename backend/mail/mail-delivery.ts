import { createTransport } from 'nodemailer';
import type { Backend } from '../backend';
import { Refusal } from '../refusal';
import { keepMail, type Mail } from './mailbox';
import { textOfHtml } from './mail-text';

/** The app gives up after two minutes: it must hear of a refusal before that. */
const LIMITS = { connectionTimeout: 15_000, greetingTimeout: 15_000, socketTimeout: 60_000 };

/** Hands a mail to the mail server, or keeps it here when there is none. Fails when it's refused. */
export async function deliverMail(backend: Backend, mail: Mail): Promise<void> {
  const { mailServer, sendingEmail } = backend.settings;
  if (!mailServer) {
    await keepMail(backend.database.query, mail);
    return;
  }
  const transport = createTransport({ url: mailServer, ...LIMITS });
  const { rejected } = await transport
    .sendMail({
      // Mail in a stranger's name is taken for spam: the business stands beside our own address.
      from: { name: mail.from, address: sendingEmail },
      replyTo: mail.replyTo,
      to: mail.to,
      cc: mail.cc,
      subject: mail.subject,
      html: mail.html,
      text: textOfHtml(mail.html),
      attachments: mail.attachments.map(({ fileName, contentType, base64 }) => ({
        filename: fileName,
        contentType,
        content: base64,
        encoding: 'base64',
      })),
      // Many mail programs don't show pictures that stand in the markup itself.
      attachDataUrls: true,
      // The markup and the addresses come from outside.
      disableFileAccess: true,
      disableUrlAccess: true,
    })
    .catch((failure: unknown) => {
      throw refusalOf(failure);
    });
  // Some of the recipients may have been refused, and the copy taken.
  const refused = rejected.filter((address) =>
    mail.to.toLowerCase().includes(address.toLowerCase()),
  );
  if (refused.length > 0) {
    throw new Refusal(502, { error: `The mail server refused ${refused.join(', ')}.` });
  }
}

function refusalOf(failure: unknown): Refusal {
  const { response, code, originalCode, timeoutType } = failure as Record<
    string,
    string | undefined
  >;
  console.error('The mail server didn’t take a mail', code, response);
  if (response) return new Refusal(502, { error: `The mail server says: ${response}` });
  // Cut off or silent: it may have taken the mail all the same.
  const isCutOff = code === 'ECONNECTION' || originalCode === 'ECONNRESET';
  return isCutOff || timeoutType === 'SOCKET_TIMEOUT'
    ? new Refusal(504, { error: 'The mail server stopped answering: the mail may have gone out.' })
    : new Refusal(502, { error: 'The mail server can’t be reached.' });
}
