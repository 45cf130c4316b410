/** The one way by which a plain message leaves the business. */
import { type Markup, markup, typedText } from '#core/markup';
import { freshId } from '#core/records';
import { BIZ } from '#data/business';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { dataOwner } from '#data/session';
import { logSentEmail } from '#features/documents/sent-log';
import { _openExternal } from '#platform/outside-links';
import { mayHaveGone, sendMail, tellUnsure } from '#services/mail';
import { INK, line, mailPage, row } from '#services/mail-parts';
import { toast } from '#ui/message-bar';

export interface Message {
  to: string;
  /** Without one the message's beginning is its subject. */
  subject: string;
  body: string;
  /** The job or the document in whose diary it shows. */
  jobId?: string | null;
  docId?: string | null;
}

const LONGEST_SUBJECT = 70;
const SHORTEST_SUBJECT = 6;

let _cmpSending = false;

/** True once it has gone out. The person hears what became of it here. */
export async function _cmpDeliver(message: Message): Promise<boolean> {
  if (_cmpSending) {
    toast('Your last email is still going out — this one isn’t sent yet');
    return false;
  }
  const { to, body } = message;
  const subject = message.subject || _cmpAutoSubject(body);
  const owner = dataOwner();
  _cmpSending = true;
  const failure = await sendMail({ to, subject, body: _cmpHtml(body) }).finally(() => {
    _cmpSending = false;
  });
  // The log is the next business's by then.
  if (dataOwner() !== owner) return false;
  const log = (status: 'sent' | 'failed' | 'unsure') =>
    logSentEmail(logged(message), to, subject, status);
  if (!failure) {
    log('sent');
    toast(`Email sent to ${to} ✓`);
    return true;
  }
  if (mayHaveGone(failure)) {
    log('unsure');
    tellUnsure(failure, to);
    return false;
  }
  log('failed');
  toast(`${failure} — opening your mail app`);
  const [address, title, text] = [to, subject, body].map(encodeURIComponent);
  _openExternal(`mailto:${address}?subject=${title}&body=${text}`);
  return false;
}

/** The log holds messages in the shape of documents. */
function logged({ body, jobId, docId }: Message): Parameters<typeof logSentEmail>[0] {
  const doc = find('docs', docId);
  const job = find('jobs', jobId);
  const about = job ?? doc;
  return {
    // In the document's diary it outlasts the job.
    id: doc?.id ?? freshId('msg_'),
    type: 'message',
    jobId: jobId || doc?.jobId,
    customerId: about?.customerId,
    customerName: about && customerOf(about),
    _emailBody: body,
  };
}

/** The first sentence, or as much of it as fits. */
export function _cmpAutoSubject(body: string): string {
  const [first = ''] = body.trim().split('\n');
  const sentence = /^(.{10,70}?)[.!?](?:\s|$)/.exec(first.trim())?.[1] ?? first;
  const subject = sentence.replace(/\s+/g, ' ').trim();
  if (subject.length < SHORTEST_SUBJECT) return `Message from ${BIZ.name || 'Kestravon'}`;
  if (subject.length <= LONGEST_SUBJECT) return subject;
  return `${subject.slice(0, LONGEST_SUBJECT - 3).replace(/\s+\S*$/, '')}…`;
}

/** The message as the client reads it, under the business's logo and over its details. */
export function _cmpHtml(body: string): Markup {
  const { name, logo, phone, email, abn } = BIZ;
  // The width as an attribute is for mail programs that know no largest width.
  const picture =
    logo &&
    markup`<img src="${logo}" alt="${name}" width="150" style="display:block;width:auto;max-width:150px;height:auto;margin:0 0 18px">`;
  const paragraphs = body
    .split(/\n\s*\n/)
    .map((text) => line(typedText(text.trim()), 'margin:0 0 14px'));
  const details = [phone, email, abn && `ABN ${abn}`].filter(Boolean).map((text) => line(text));
  const signature = line(
    markup`${name && line(name, `font-weight:bold;color:${INK}`)}${details}`,
    'margin:26px 0 0;padding:16px 0 0;border-top:1px solid #e5e5e5;font-size:13px;line-height:1.6;color:#555555',
  );
  return mailPage(
    name || 'Kestravon',
    row(
      markup`${picture}${paragraphs}${signature}`,
      'padding:28px 26px;font-size:15px;line-height:1.65',
    ),
  );
}
