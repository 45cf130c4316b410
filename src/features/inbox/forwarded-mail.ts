/** A forwarded e-mail is a pile of messages, each under the lines that a mail program puts there. */
import { firstPart, folded } from '#core/text';
import { type LabelKind, labelledValues } from './order-labels';

/** Whoever wrote a message, as far as it says so. */
export interface Writer {
  name: string;
  email: string;
}

export interface ForwardedMessage extends Writer {
  subject: string;
  /** What they wrote, without greeting marks, disclaimers and the signature. */
  text: string;
  /** What stands below the text, in lines: their name, and how to reach them. */
  signature: string[];
}

/** Its bounds keep the search quick over long runs of letters, such as an encoded attachment. */
export const ADDRESS = /(?<![\w.+-])[\w.+-]{1,64}@[\w-]{1,63}(?:\.[\w-]{1,63}){0,6}\.[a-z]{2,24}/i;

const HEAD_LINE =
  /^(?<key>from|subject|sent|date|to|cc|bcc|reply-to|importance|attachments)\s*:\s*(?<value>.*)$/i;
/** More lines than any mail program puts above a message. */
const LONGEST_HEAD = 12;
const WROTE_LINE = /^on\s(?=.*(?:\d[:.]\d\d|@)).{6,300}wrote:$/i;
/** Such a line's date and time, up to the name. */
const WHEN =
  /^on\s.*\d[\d:.]*(?:\s*[ap]\.?m\b\.?)?(?:\s*(?:gmt|utc|a[ecw][sd]?t)\b[+-]?\d*)?[\s,]*/i;
/** Nobody quotes more. What a mail made to hold up the page has beyond them belongs to the last one. */
const MOST_MESSAGES = 60;
const FORWARD_LINE =
  /^(?:-+ ?(?:forwarded|original) message ?-+|begin forwarded message:|_{10,}|-{10,})$/i;
const GREETING =
  /^(?:hi|hello|hey|hiya|dear|good (?:morning|afternoon|evening)|morning|afternoon|g[’']day)\b[^.!?:]{0,40}$/i;
const FAREWELL =
  /^(?:(?:(?:kind|warm|best|many|yours)(?:est)?\s+)?(?:regards|thanks|thank you|cheers|ta|sincerely|faithfully|truly)|best wishes|all the best)(?:\s+(?:again|so much|very much|heaps|(?:and|&)(?: kind)? regards|in advance|mate))?\s*[,.!]*$|^--$/i;
/** What phones put below every mail. */
const PHONE_FOOTER = /^(?:sent (?:from|via) .{1,50}$|get outlook for |yahoo mail: )/i;
/** What mail systems add. It speaks of addresses, property and repairs that are nobody's. */
const NOTICE =
  /^\W*(?:disclaimer|confidential|important notice|(?:caution|warning)\s*:|external\b\W*(?:$|e-?mail|sender|message|this)|(?:please )?consider the environment|do(?: not|n[’']t) (?:click|open)\b|(?:you|some people)\b.{0,40}\bdon[’']t often get e-?mail from)|^\W*this (?:e-?mail|message|communication)\b.*\b(?:confidential|intended|privileged|originated|outside|external)/i;
/** Where a mail program has broken a line that was too long. */
export const LINE_BREAK = /(?<=[^\n]{50}[^\n.!?])\n(?=\S)/;

interface Line {
  text: string;
  /** How often it's quoted. */
  depth: number;
}

/**
 * The messages of a mail, the newest first: each one quotes the next. The first, always there, is the
 * sender's.
 */
export function readMessages(mail: string, sender: Writer): ForwardedMessage[] {
  const messages = [{ ...sender, subject: '', depth: 0, lines: [] as string[] }];
  const lines = linesOf(mail);
  let message = messages[0]!;
  for (let at = 0; at < lines.length; at++) {
    const { text, depth } = lines[at]!;
    const isFull = messages.length >= MOST_MESSAGES;
    const head = isFull ? null : headAt(lines, at);
    if (head) {
      at += head.length - 1;
      const next = lines.slice(at + 1, at + 5).find((line) => line.text);
      message = { ...head, depth: Math.max(depth, next?.depth ?? 0), lines: [] };
      messages.push(message);
    } else if (!text) {
      message.lines.push('');
    } else if (!FORWARD_LINE.test(text)) {
      // People also answer below what they quote, or between its lines.
      message = messages.findLast((each) => each.depth <= depth)!;
      if (message.depth < depth && !isFull) {
        message = { name: '', email: '', subject: '', depth, lines: [] };
        messages.push(message);
      }
      message.lines.push(text);
    }
  }
  return messages.map(({ name, email, subject, lines: written }) => ({
    name,
    email: email || addressOf(name, mail),
    subject,
    ...parted(written, name),
  }));
}

/** The lines that a mail program puts above a message: how many, and what they say of it. */
function headAt(
  lines: readonly Line[],
  at: number,
): (Writer & { subject: string; length: number }) | null {
  const { text } = lines[at]!;
  if (/^on\s/i.test(text)) {
    // Such a line is often broken in two.
    const joined = [text, `${text} ${lines[at + 1]?.text ?? ''}`];
    const place = joined.findIndex((line) => WROTE_LINE.test(line));
    if (place < 0) return null;
    const { name, email } = writerOf(joined[place]!);
    const own = name.replace(WHEN, '').replace(/,?(?:\s*wrote:)?$/i, '');
    return { name: own, email, subject: '', length: place + 1 };
  }
  const values = new Map<string, string>();
  let length = 0;
  for (const line of lines.slice(at, at + LONGEST_HEAD)) {
    const { key, value = '' } = HEAD_LINE.exec(line.text)?.groups ?? {};
    if (!key) break;
    values.set(key.toLowerCase(), value);
    length += 1;
  }
  const from = values.get('from');
  return from ? { ...writerOf(from), subject: values.get('subject') ?? '', length } : null;
}

/** What the first of these says that says anything of it. */
export function firstSaid<Entry>(
  entries: readonly Entry[],
  read: (entry: Entry) => string,
): string {
  for (const entry of entries) {
    const said = read(entry);
    if (said) return said;
  }
  return '';
}

/** A subject without the marks of having been forwarded and answered. */
export function plainSubject(subject: string): string {
  return subject.replace(/^(?:(?:fwd?|re)\s*:\s*)+/i, '').trim();
}

/**
 * Lines without the marks of quoting, of bold text and of fields that have to be filled in, and without
 * spaces that only look like some.
 */
function linesOf(mail: string): Line[] {
  return (
    mail
      .replace(/\r/g, '')
      .replace(/[\u00a0\u2007\u202f]/g, ' ')
      .replace(/[\u200b-\u200d\ufeff]/g, '')
      .replace(/\*(\S(?:[^*\n]*\S)?)\*/g, '$1')
      .replace(/(?<=\w) ?\*(?= ?(?:[:\t]|$))/gm, '')
      // Some programs go on in the same line.
      .replace(/\bwrote:[ \t]{2,}/gi, 'wrote:\n')
      .split('\n')
      .map((line) => {
        const marks = /^(?:\s*>)+/.exec(line)?.[0] ?? '';
        return { text: line.slice(marks.length).trim(), depth: marks.replace(/\s/g, '').length };
      })
  );
}

function writerOf(text: string): Writer {
  const email = ADDRESS.exec(text)?.[0] ?? '';
  const name = text
    .replace(/[<[(].*$/, '')
    .replace(/"/g, '')
    .trim();
  return { name: name.includes('@') ? '' : name, email };
}

/** Some programs name only the writer of what they quote; another line may tell the address. */
function addressOf(name: string, mail: string): string {
  const place = name ? mail.indexOf(`${name} <`) : -1;
  return place < 0 ? '' : writerOf(firstPart(mail.slice(place, place + 200), '>')).email;
}

function parted(lines: readonly string[], name: string): { text: string; signature: string[] } {
  const own = withoutNotices(lines);
  const labels = own.map((line) => labelledValues(line).map(({ kind }) => kind));
  const lastOf = (...kinds: LabelKind[]) =>
    labels.findLastIndex((found) => kinds.some((kind) => found.includes(kind)));
  const isSaid = (line: string) => line !== '' && !GREETING.test(line);
  // "Thanks." above what somebody has to say is no farewell, nor is one above the order.
  const start = Math.max(own.findIndex(isSaid), lastOf('contact', 'due', 'details'));
  // Many sign with nothing but their name. It may also head an order.
  const names = [name, firstPart(name, ' ')].filter(Boolean).map(folded);
  const startOfNames = Math.max(start, lastOf('address', 'work'));
  const farewell = own.findIndex(
    (line, at) =>
      (at > start && FAREWELL.test(line)) || (at > startOfNames && names.includes(folded(line))),
  );
  const end = farewell < 0 ? own.length : farewell;
  return {
    text: own.slice(0, end).join('\n').trim(),
    signature: own.slice(end).filter((line) => line && !FAREWELL.test(line)),
  };
}

/** A notice above the text stands alone, and below it there's nothing but notices. */
function withoutNotices(lines: readonly string[]): string[] {
  const written = lines.filter((line) => !PHONE_FOOTER.test(line));
  let start = 0;
  const goesOn = (at: number) => LINE_BREAK.test(written.slice(at - 1, at + 1).join('\n'));
  while (start < written.length && (!written[start] || NOTICE.test(written[start]!))) {
    do start += 1;
    while (goesOn(start));
  }
  const own = written.slice(start);
  const end = own.findIndex((line) => NOTICE.test(line));
  return end < 0 ? own : own.slice(0, end);
}
