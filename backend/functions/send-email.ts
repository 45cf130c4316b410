import { deliverMail } from '../mail/mail-delivery';
import type { Mail } from '../mail/mailbox';
import { mailOnce } from '../mail/mail-once';
import { Refusal } from '../refusal';
import { personOf } from '../auth/access-tokens';
import { businessOf } from '../auth/businesses';
import type { FunctionCall } from './function-call';

/** Sends a mail in the business's name. Customers' replies go to the business, not to us. */
export async function sendEmail({ backend, caller, body }: FunctionCall): Promise<Response> {
  const text = (name: string) => (typeof body[name] === 'string' ? body[name].trim() : '');
  const to = text('to');
  const cc = text('cc');
  const outbound = body.outbound !== false;
  // People who are signed out may report AI-written text, which goes to our own mailbox alone.
  if (outbound || cc || to !== backend.settings.reviewEmail) personOf(caller);
  if (!to.includes('@')) throw new Refusal(400, { error: 'The mail has no recipient.' });
  const pdf = text('pdfBase64');
  if (pdf && !Buffer.from(pdf, 'base64').toString('latin1').startsWith('%PDF-')) {
    throw new Refusal(400, { error: 'The attachment is no PDF file.' });
  }
  const mail: Mail = {
    from: text('fromName'),
    replyTo: text('fromEmail'),
    to,
    cc,
    subject: text('subject'),
    html: text('htmlBody'),
    outbound,
    attachments: pdf
      ? [
          {
            fileName: text('fileName') || 'document.pdf',
            contentType: 'application/pdf',
            base64: pdf,
          },
        ]
      : [],
  };
  const id = text('id');
  const business =
    caller.sub && (await businessOf(backend.database.query, caller.sub, ['office', 'supervisor']));
  // Earlier versions of the app give their mails no id.
  await (id && business ? mailOnce(backend, business, id, mail) : deliverMail(backend, mail));
  return Response.json({ sent: true });
}
