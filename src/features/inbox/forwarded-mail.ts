/** A forwarded e-mail is a pile of messages, each under the lines that a mail program puts there. */

export interface ForwardedMessage {
  /** Who wrote it, as far as it says so. */
  name: string;
  email: string;
  subject: string;
  /** What they wrote, without greeting marks, disclaimers and the signature. */
  text: string;
  /** What stands after the farewell, in lines. */
  signature: string[];
}

/** Its bounds keep the search quick over long runs of letters, such as an encoded attachment. */
export const ADDRESS = /(?<![\w.+-])[\w.+-]{1,64}@[\w-]{1,63}(?:\.[\w-]{1,63}){0,6}\.[a-z]{2,24}/i;

const FROM_LINE = /^from\s*:\s*(?<sender>\S.*)$/i;
const WROTE_LINE =
  /^on\s.{6,60}?(?:,|\s(?:am|pm|at)\b)\s*(?<sender>[^,<>]{0,80}<[^<>]{3,90}>)\s*wrote:$/i;
const HEAD_LINE = /^(?:sent|date|to|cc|bcc|reply-to|importance|attachments)\s*:/i;
const SUBJECT_LINE = /^subject\s*:\s*(.*)$/i;
const FORWARD_LINE =
  /^(?:-+ ?(?:forwarded|original) message ?-+|begin forwarded message:|_{10,}|-{10,})$/i;
const FAREWELL =
  /^(?:(?:(?:kind|warm|best|many|yours)(?:est)?\s+)?(?:regards|thanks|thank you|cheers|ta|sincerely|faithfully|truly)|best wishes|all the best)(?:\s+(?:again|so much|very much|heaps|(?:and|&)(?: kind)? regards|in advance|mate))?\s*[,.!]*$|^--$|^sent from my /i;
/** What mail systems add. It speaks of addresses, property and repairs that are nobody's. */
const DISCLAIMER =
  /^(?:disclaimer|confidential|important notice|caution:|warning:|external email)|^this (?:e-?mail|message|communication)\b.*\b(?:confidential|intended|privileged)|^(?:please )?consider the environment/i;

/** The messages of a mail from the top down. The first one, always there, is the sender's. */
export function readMessages(mail: string, senderEmail: string): ForwardedMessage[] {
  const messages: { name: string; email: string; subject: string; lines: string[] }[] = [
    { name: '', email: senderEmail, subject: '', lines: [] },
  ];
  const lines = plainLines(mail);
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!;
    // The line before a quoted answer is often broken in two.
    const sender =
      FROM_LINE.exec(line)?.groups?.sender ??
      WROTE_LINE.exec(line)?.groups?.sender ??
      WROTE_LINE.exec(`${line} ${lines[at + 1] ?? ''}`)?.groups?.sender;
    if (!sender) {
      if (!FORWARD_LINE.test(line)) messages.at(-1)!.lines.push(line);
      continue;
    }
    if (!FROM_LINE.test(line) && !WROTE_LINE.test(line)) at += 1;
    const message = { ...senderOf(sender), subject: '', lines: [] };
    while (HEAD_LINE.test(lines[at + 1] ?? '') || SUBJECT_LINE.test(lines[at + 1] ?? '')) {
      at += 1;
      message.subject = SUBJECT_LINE.exec(lines[at]!)?.[1] ?? message.subject;
    }
    messages.push(message);
  }
  return messages.map(({ lines: written, ...head }) => ({ ...head, ...parted(written) }));
}

/** A subject without the marks of having been forwarded and answered. */
export function plainSubject(subject: string): string {
  return subject.replace(/^(?:(?:fwd?|re)\s*:\s*)+/i, '').trim();
}

/** Lines without the marks of quoting, of bold text and of spaces that only look like some. */
function plainLines(mail: string): string[] {
  return mail
    .replace(/\r/g, '')
    .replace(/[\u00a0\u2007\u202f]/g, ' ')
    .replace(/[\u200b-\u200d\ufeff]/g, '')
    .replace(/\*(\S(?:[^*\n]*\S)?)\*/g, '$1')
    .split('\n')
    .map((line) => line.replace(/^(?:\s*>)+/, '').trim());
}

function senderOf(text: string): { name: string; email: string } {
  const email = ADDRESS.exec(text)?.[0] ?? '';
  const name = text
    .replace(/[<[(].*$/, '')
    .replace(/"/g, '')
    .trim();
  return { name: name.includes('@') ? '' : name, email };
}

function parted(lines: string[]): { text: string; signature: string[] } {
  const disclaimer = lines.findIndex((line) => DISCLAIMER.test(line));
  const own = disclaimer < 0 ? lines : lines.slice(0, disclaimer);
  const farewell = own.findIndex((line) => FAREWELL.test(line));
  const end = farewell < 0 ? own.length : farewell;
  return {
    text: own.slice(0, end).join('\n').trim(),
    signature: own.slice(end + 1).filter(Boolean),
  };
}
