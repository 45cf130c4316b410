import { randomUUID } from 'node:crypto';
import { type Attachment, type ParsedMail, simpleParser } from 'mailparser';
import addressparser from 'nodemailer/lib/addressparser';
import { UNSEEN_HEAD } from '#core/document-marker';
import { firstPart } from '#core/text';
import type { Backend } from '../backend';
import { textOfHtml } from './mail-text';

/** Where a mail's own address stands; a mail server on the way adds those of hidden recipients. */
const RECIPIENT_HEADERS = [
  'to',
  'cc',
  'bcc',
  'delivered-to',
  'x-original-to',
  'x-forwarded-to',
  'resent-to',
];

/** A mail that is forwarded as an attachment may hold another one. */
const DEEPEST_FORWARD = 3;

/** Each is read by every device, and that is paid for. */
const MOST_PDFS = 10;

/** In bytes. Pictures within the text are a letterhead's or a signature's, unless they're photos. */
const LARGEST_LOGO = 50_000;

/** In characters. Nobody writes more, and every device reads through all of it. */
const LONGEST_TEXT = 200_000;

/** What a mail says, and whatever it carries with it. */
interface Content {
  text: string;
  files: Attachment[];
}

/**
 * Puts a mail into the inbox of every business whose address it names, and answers these addresses.
 * Anybody may write to them: they're there to be handed out.
 */
export async function receiveMail(backend: Backend, raw: Uint8Array): Promise<string[]> {
  const mail = await readMail(raw);
  const businesses = await businessesNamed(backend, mail);
  const { text, files } = await contentOf(mail, 0);
  if (businesses.length > 0 && !isOwnDocument(mail, text)) {
    const pdfs = files.filter(isPdf).slice(0, MOST_PDFS);
    const sender = mail.from?.value[0];
    await backend.database.query(
      `insert into vlm_inbox (user_id, mail_id, mail_parts, sender, sender_name, subject, body,
         attachment_count, photo_count, attachment_mime, attachment_name, attachment_b64)
       select business, mail, $3, $4, $5, $6, $7, $8, $9, case when content is not null then 'application/pdf' end, name, content
       from unnest($1::uuid[], $2::uuid[]) as businesses (business, mail),
         unnest($10::text[], $11::text[]) with ordinality as pdfs (name, content, place)
       order by place`,
      [
        businesses.map(({ id }) => id),
        businesses.map(() => randomUUID()),
        Math.max(pdfs.length, 1),
        storable(sender?.address ?? ''),
        storable(sender?.name ?? ''),
        storable(mail.subject ?? ''),
        // Some programs quote what a document hides.
        storable(text.slice(0, LONGEST_TEXT).replace(UNSEEN_HEAD, '')),
        files.length,
        files.filter(({ contentType }) => contentType.startsWith('image/')).length,
        pdfs.length ? pdfs.map(({ filename = '' }) => storable(filename)) : [null],
        pdfs.length ? pdfs.map(({ content }) => content.toString('base64')) : [null],
      ],
    );
  }
  return businesses.map(({ handle }) => `${handle}@${backend.settings.inboxDomain}`);
}

function readMail(raw: Uint8Array): Promise<ParsedMail> {
  return simpleParser(Buffer.from(raw), { skipHtmlToText: true, skipTextToHtml: true });
}

async function businessesNamed(
  { database, settings }: Backend,
  { headerLines }: ParsedMail,
): Promise<{ id: string; handle: string }[]> {
  const handles = headerLines
    .filter(({ key }) => RECIPIENT_HEADERS.includes(key))
    // The addresses alone: a recipient's name can be anything, also somebody else's address.
    .flatMap(({ line }) => addressparser(line.slice(line.indexOf(':') + 1), { flatten: true }))
    .map(({ address }) => address.toLowerCase().split('@'))
    .filter(([, domain]) => domain === settings.inboxDomain)
    // A tag may follow the name: alex-electrical+strata@…
    .map(([name = '']) => firstPart(name, '+'));
  return database.query(
    'select user_id as id, handle from vlm_handles where handle = any ($1) order by handle',
    [handles],
  );
}

async function contentOf(mail: ParsedMail, depth: number): Promise<Content> {
  const whole: Content = { text: textOf(mail), files: [] };
  for (const file of mail.attachments) {
    if (file.contentType === 'message/rfc822' && depth < DEEPEST_FORWARD) {
      const forwarded = await readMail(file.content);
      const inner = await contentOf(forwarded, depth + 1);
      whole.text += `\n\n${headOf(forwarded)}\n\n${inner.text}`;
      whole.files.push(...inner.files);
    } else if (!file.related || isPdf(file) || file.size > LARGEST_LOGO) {
      whole.files.push(file);
    }
  }
  return whole;
}

/** Portals write little but "Please use a program that shows HTML" beside their markup. */
function textOf({ text = '', html }: ParsedMail): string {
  const plain = text.trim();
  const shown = textOfHtml(html || '');
  if (lengthOf(plain) * 3 > lengthOf(shown)) return plain;
  return shown.includes(plain) ? shown : `${plain}\n\n${shown}`;
}

function lengthOf(text: string): number {
  return text.replace(/https?:\S+|\s+/g, '').length;
}

/** The lines that mail programs put above a mail that they forward in the text. */
function headOf({ from, date, subject }: ParsedMail): string {
  return [
    '---------- Forwarded message ---------',
    `From: ${from?.text ?? ''}`,
    `Date: ${date?.toUTCString() ?? ''}`,
    `Subject: ${subject ?? ''}`,
  ].join('\n');
}

/** Many programs send a PDF without saying so. */
function isPdf({ contentType, filename = '', content }: Attachment): boolean {
  const isNamed = contentType.includes('pdf') || filename.toLowerCase().endsWith('.pdf');
  return isNamed && content.subarray(0, 1024).includes('%PDF-');
}

const FORWARDED_HEAD =
  /^[>*\t\xa0 ]*(?:(?:from|sent|date|to|cc|subject|reply-to):.*|-+ ?(?:forwarded|original) message ?-+|begin forwarded message:)$/gim;

/**
 * A quote or an invoice that the business has mailed and that comes back as a copy is no work. With a
 * customer's answer above it, it is.
 */
function isOwnDocument({ html }: ParsedMail, text: string): boolean {
  const shown = html ? textOfHtml(html.replaceAll('display:none', '')) : text;
  const place = shown.search(UNSEEN_HEAD);
  if (place < 0) return false;
  // "👍" is an answer, too.
  return !/[\p{L}\p{N}\p{Extended_Pictographic}]/u.test(
    shown.slice(0, place).replace(FORWARDED_HEAD, ''),
  );
}

/** The database takes no zero characters, which broken mail programs send. */
function storable(text: string): string {
  return text.replaceAll('\0', '');
}
