/** Who wrote which message of a mail, and whose word counts first. */
import { folded } from '#core/text';
import { BIZ } from '#data/business';
import {
  _clientNameCore,
  businessDomainOf,
  isSameHouse,
} from '#features/customers/customer-matching';
import { readAddress } from '#features/customers/prefill-matching';
import { SETTINGS } from '#platform/build-settings';
import { type ForwardedMessage, readMessages, type Writer } from './forwarded-mail';
import { type LabelledValue, labelledValues } from './order-labels';
import { _myOwnEmails } from './own-emails';

/** A message with its labelled parts. */
export interface LabelledMessage extends ForwardedMessage {
  labels: readonly LabelledValue[];
}

interface MailThread {
  /**
   * What the customer wrote, the newest first, then what others had written to them, then the notes of
   * whoever forwarded it. Each rule takes the first of them that says anything.
   */
  inOrder: readonly LabelledMessage[];
  theirs: readonly ForwardedMessage[];
  newest: ForwardedMessage;
  passedOn: readonly ForwardedMessage[];
  subjects: readonly string[];
  /** They write about what they, or the user, had written before. */
  isAnswer: boolean;
}

/** What the forms on websites say of whoever fills them in. */
export const NAMED =
  /^(?:your |full |first |customer |client )?name(?:\s*[:\t]|$)\s*(\S.{1,58})$/im;
/** A form asks for it. Without it, what comes from the user may be an order that they have pasted in. */
const MESSAGE = /^(?:your |comment or |new )?(?:message|enquiry)\s*(?:[:\t]|$)/im;
const ASKS = /\b(?:please|can you|could|would|need|quote|price|attend|how much|work order)\b/i;

export function readThread(mail: string, sender: Writer): MailThread {
  const messages = withoutOwnName(readMessages(mail, sender));
  const asker = askerOf(messages);
  const theirs = messages.filter((message) => message === asker || isSameWriter(message, asker));
  const newest = theirs[0]!;
  const older = messages.slice(messages.indexOf(newest) + 1);
  const passedOn = older.filter((message) => !theirs.includes(message) && !isOwn(message.email));
  const notes = messages.filter((each) => !theirs.includes(each) && !passedOn.includes(each));
  return {
    inOrder: [...theirs, ...passedOn, ...notes.map(withoutOwnSignature)].map((message) => ({
      ...message,
      labels: labelledValues(message.text).filter(
        ({ kind }) => kind !== 'resident' || isOrder(message),
      ),
    })),
    theirs,
    newest,
    passedOn,
    subjects: messages.map(({ subject }) => subject),
    isAnswer: older.some((message) => theirs.includes(message) || isOwn(message.email)),
  };
}

/** The message of whoever asks for the work: others, the user among them, have only passed it on. */
function askerOf(messages: readonly ForwardedMessage[]): ForwardedMessage {
  const others = messages.filter(isStranger);
  const isUser = ({ name, email }: Writer) => name && _myOwnEmails().includes(folded(email));
  return (
    others.find(({ text }) => ASKS.test(text)) ??
    others.at(-1) ??
    // The business's website, another business that writes by this app, or a text without a name.
    messages.findLast((message) => message.text && !isUser(message)) ??
    messages[0]!
  );
}

function isStranger({ name, email }: Writer): boolean {
  return (name || email) !== '' && !isOwn(email);
}

/** Private people and the business's website name whoever asks, and nobody who lives there. */
function isOrder({ email }: Writer): boolean {
  return !email || (businessDomainOf(email) !== '' && !isOwn(email));
}

/** Also a colleague: the agency is the customer, whoever writes for it. */
function isSameWriter(one: ForwardedMessage, other: ForwardedMessage): boolean {
  return one.email && other.email
    ? isSameHouse(one.email, other.email)
    : one.name !== '' && one.name === other.name;
}

/**
 * Whoever bears the business's name is the business, from whichever address, or a program that writes
 * for others, as its website does. Only a person who writes alone may be a customer of the same name.
 */
function withoutOwnName(messages: readonly ForwardedMessage[]): ForwardedMessage[] {
  const isAlone = !messages.some((message) => isStranger(message) && !isOwnName(message.name));
  return messages.map((message) => {
    const { name, email, text, signature } = message;
    const isForm = NAMED.test(text);
    const isNamesake = isAlone && !isForm && !isOwn(email) && readAddress(email);
    const isOurs = name || email ? isOwn(email) : MESSAGE.test(text);
    if (isOwnName(name) ? isNamesake : !isForm || !isOurs) return message;
    const others = signature.filter((line) => !isOwnName(line));
    return { ...message, name: '', email: _myOwnEmails()[0] ?? '', signature: others };
  });
}

function isOwnName(name: string): boolean {
  const core = _clientNameCore(name);
  return core !== '' && core === _clientNameCore(BIZ.name ?? '');
}

/**
 * Also whoever else writes from the business's own domain: its staff, and the form on its website. The
 * mails that the app sends for it come from one address of the product.
 */
export function isOwn(email: string): boolean {
  const own = _myOwnEmails();
  const domain = businessDomainOf(email);
  return (
    (email !== '' && folded(email) === folded(SETTINGS.SENDING_EMAIL)) ||
    own.includes(folded(email)) ||
    (domain !== '' && own.map(businessDomainOf).includes(domain))
  );
}

/** Above a mail that they forward, people have their own name, phone and address. */
function withoutOwnSignature(message: ForwardedMessage): ForwardedMessage {
  const marks = [BIZ.name, BIZ.phone, ..._myOwnEmails()].filter(Boolean) as string[];
  const lines = message.text.split('\n');
  const start = lines.findIndex((line) => marks.some((mark) => line.includes(mark)));
  return {
    ...message,
    text: (start < 0 ? lines : lines.slice(0, start)).join('\n'),
    signature: [],
  };
}
