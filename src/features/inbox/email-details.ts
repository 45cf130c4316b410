/** Reads a work order's text without the AI: enough to start a quote or a job with. */
import { capitalised, firstPart, spaced } from '#core/text';
import { orderNotes, type WorkOrderPrefill } from '#core/work-order';
import { BIZ } from '#data/business';
import {
  _clientNameCore,
  _customerByEmail,
  businessDomainOf,
} from '#features/customers/customer-matching';
import { readAddress } from '#features/customers/prefill-matching';
import { _applyClientMatch, _siteContactStr, emptyPrefill } from './client-match';
import { writtenDate } from './due-dates';
import { type ForwardedMessage, plainSubject, readMessages } from './forwarded-mail';
import { type LabelKind, type LabelledValue, labelledValues } from './order-labels';
import { _myOwnEmails } from './own-emails';
import { _compactWorkOrderPrefill } from './scan-title';
import { addressIn, labelledAddress } from './site-address';
import {
  addressesIn,
  bearsName,
  PHONE,
  phoneIn,
  siteContact,
  withoutContact,
} from './site-contact';

/** What stands outside a mail's text. */
interface MailHead {
  /** Whoever sent it to the inbox; '' when that was the user. */
  sender: string;
  subject: string;
}

const GENERIC_MAILBOXES = new Set(
  (
    'accounts account info sales admin administration enquiries enquiry inquiries inquiry noreply ' +
    'donotreply bookings booking office reception support mail contact hello team service services ' +
    'help billing invoices invoice notifications notification alerts alert updates mailer ' +
    'postmaster webmaster noreplymail'
  ).split(' '),
);

const JOB_TYPES = [
  'pressure clean',
  'pressure wash',
  'lawn',
  'mow',
  'garden',
  'plumb',
  'electric',
  'paint',
  'repair',
  'fix',
  'install',
  'clean',
  'handyman',
  'maintenance',
  'flyscreen',
  'fly screen',
  'fence',
  'gutter',
  'tile',
  'carpet',
  'window',
  'door',
  'lock',
  'roof',
  'deck',
  'patio',
  'shed',
  'demolition',
  'rubbish',
  'removal',
];

const ORDER_NUMBER =
  /\b(?:order|job|po|claim|request)\s*(?:no\.?|number)?\s*(?:is\s|[:#]*)\s*((?:[a-z]{1,4}-?)?\d[\w/-]{2,})/i;
/** A date in such a line says when something was, not when the work is due. */
const OTHER_DATE = /\b(?:date|issued|raised|created|reported|logged|since|from|until|loss|sent)\b/i;
const ASKS = /\b(?:please|can you|could|would|need|quote|price|attend|how much|work order)\b/i;
const TAX_NUMBER = /[\s,]*\b(?:abn|acn)\b.*$/i;
const NAMED = /^(?:your |full )?name\s*[:\t]\s*(\S.{1,58})$/im;
const PERSON = /^\p{Lu}[\p{L}'’-]+(?: \p{Lu}[\p{L}'’-]+){1,2}$/u;
const JOB_TITLE = /\b(?:manager|officer|assistant|coordinator|administrator|director|team|desk)\b/i;
/** "Estimator, Fig Tree Homes" */
const POSITION =
  /^[^,]{0,40}\b(?:manager|officer|assistant|coordinator|administrator|director|estimator|supervisor)\b[^,]{0,20},\s*/i;
const LONGEST_DUE = 40;
const LONGEST_NAME = 60;

export function extractEmailDetails(
  mail: string,
  head: MailHead = { sender: '', subject: '' },
): WorkOrderPrefill {
  const messages = readMessages(mail, head.sender);
  const asker = askerOf(messages);
  const place = messages.indexOf(asker);
  const passedOn = messages.slice(place + 1);
  // What the customer wrote counts before what they passed on, and that before a forwarder's note.
  const inOrder = [asker, ...passedOn, ...messages.slice(0, place).map(withoutOwnSignature)];
  const text = inOrder.map((message) => message.text).join('\n\n');
  const lines = inOrder.flatMap((message) => [message.text, '', ...message.signature, '']);
  const labelled = labelledValues(lines.join('\n'));
  const subjects = [...messages.map((message) => message.subject), head.subject].join('\n');

  const prefill = emptyPrefill();
  prefill.writer = asker.name ? spaced(asker.name, asker.email && `<${asker.email}>`) : asker.email;
  const contact = siteContact(labelled, asker, passedOn);
  prefill.senderEmail =
    asker.email && !isOwn(asker.email)
      ? asker.email
      : writtenAddress(withoutContact(mail, contact, labelled), asker);
  const saved = _customerByEmail(prefill.senderEmail);
  prefill.customerId = saved?.id ?? '';
  const named = saved?.name || customerName(asker, prefill.senderEmail, labelled);
  prefill.from = named || nameOfDomain(prefill.senderEmail);
  prefill.siteContact = _siteContactStr(contact.name, contact.phone);
  prefill.phone = contact.phone || phoneIn(text) || phoneIn(asker.signature.join('\n'));
  prefill.address = siteAddress(asker, text, subjects, labelled);
  prefill.dueDate = dueDate(text, labelled);
  // "Vale Plumbing" may want a ceiling patched.
  const work = prefill.from ? text.replaceAll(prefill.from, '') : text;
  prefill.jobType = jobType(work, labelled, asker.subject || head.subject);
  prefill.orderNo = orderNumber(`${subjects}\n${text}`, labelled);
  prefill.notes = orderNotes(prefill.orderNo, details(labelled));
  // A customer who is named stands in their signature, not among the people whom they write of.
  // Neither does a business that writes from its own address.
  const isKnown = named || (businessDomainOf(asker.email) && readAddress(asker.email));
  const own = [isKnown ? '' : asker.text, ...asker.signature].join('\n');
  return _compactWorkOrderPrefill(
    _applyClientMatch(prefill, withoutContact(own, contact, labelled)),
  );
}

/** The mailbox of a role, not the name of anybody. */
function _isGenericMailbox(name: string): boolean {
  return GENERIC_MAILBOXES.has(name.toLowerCase().replace(/[^a-z]/g, ''));
}

/** The message of whoever asks for the work: others, the user among them, have only passed it on. */
function askerOf(messages: readonly ForwardedMessage[]): ForwardedMessage {
  const others = messages.filter(({ name, email }) => (name || email) && !isOwn(email));
  return others.find(({ text }) => ASKS.test(text)) ?? others.at(-1) ?? messages[0]!;
}

/** Also whoever else writes from the business's own domain: its staff, and the form on its website. */
function isOwn(email: string): boolean {
  const own = _myOwnEmails();
  const domain = businessDomainOf(email);
  return (
    own.includes(email.toLowerCase()) ||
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

/** The customer's address where their mail doesn't come with it. */
function writtenAddress(text: string, { name, signature }: ForwardedMessage): string {
  const addresses = addressesIn(text).filter((address) => !isOwn(address));
  if (!name) return addresses[0] ?? '';
  const signed = signature.join('\n');
  return addresses.find((address) => signed.includes(address) || bearsName(address, name)) ?? '';
}

function customerName(
  { name, text, signature }: ForwardedMessage,
  email: string,
  labelled: readonly LabelledValue[],
): string {
  const payer = valueOf(labelled, 'customer');
  if (payer) return payer.slice(0, LONGEST_NAME);
  const label = firstPart(businessDomainOf(email), '.');
  const isBusiness = label !== '';
  const ending = text.split('\n').slice(-4);
  const said = [...ending, ...signature, name].flatMap((line) => line.split(/\s[|–-]\s/));
  // The agency pays, not whoever writes for it.
  const company =
    isBusiness &&
    said
      .map((part) => part.replace(TAX_NUMBER, '').replace(POSITION, '').trim())
      .find((part) => readsLike(part, label));
  if (company) return company;
  const isMailbox =
    _isGenericMailbox(name) ||
    (isBusiness &&
      (JOB_TITLE.test(name) || email.toLowerCase().startsWith(`${name.toLowerCase()}@`)));
  if (name && !isMailbox) return name.slice(0, LONGEST_NAME);
  const [first = '', second = ''] = signature.map((line) => firstPart(line, /\s\|\s/).trim());
  if (isName(second)) return second;
  if (isName(first)) return first;
  // Forms ask for it, and many sign without a farewell. Portals end with whatever they like.
  const isSigned = !_isGenericMailbox(firstPart(email, '@'));
  const person =
    NAMED.exec(text)?.[1] ??
    ending.find((line) => isSigned && PERSON.test(line) && !labelledValues(line).length);
  return person?.trim() ?? '';
}

/** "North Side" for accounts@north-side.example. */
function nameOfDomain(email: string): string {
  const label = firstPart(businessDomainOf(email), '.');
  return label.replace(/[-_]+/g, ' ').replace(/\b[a-z]/g, (letter) => letter.toUpperCase());
}

/** "Bayside Strata Pty Ltd" for baysidestrata.example. */
function readsLike(line: string, label: string): boolean {
  if (!isName(line)) return false;
  const core = _clientNameCore(line).replaceAll(' ', '');
  const plain = label.replace(/[^a-z0-9]/g, '');
  return Math.min(core.length, plain.length) >= 4 && (core.includes(plain) || plain.includes(core));
}

function isName(line: string): boolean {
  return (
    line.length > 1 &&
    line.length <= LONGEST_NAME &&
    !/^[\d+(]|@|\w\.\w|[:!?]|\.$/.test(line) &&
    !JOB_TITLE.test(line)
  );
}

function valueOf(labelled: readonly LabelledValue[], kind: LabelKind): string {
  return labelled.find((entry) => entry.kind === kind && entry.value)?.value ?? '';
}

function siteAddress(
  { email, signature }: ForwardedMessage,
  text: string,
  subjects: string,
  labelled: readonly LabelledValue[],
): string {
  for (const { kind, whole } of labelled) {
    const address = kind === 'address' ? labelledAddress(whole) : '';
    if (address) return address;
  }
  // Below their name private people have the address of the work, and agencies that of the office.
  const home = businessDomainOf(email) ? '' : signature.join('\n');
  return addressIn(text, subjects, home);
}

function dueDate(text: string, labelled: readonly LabelledValue[]): string {
  const due = valueOf(labelled, 'due');
  if (due) return writtenDate(due) || due.slice(0, LONGEST_DUE);
  const dates = text
    .split('\n')
    // A date alone on its line belongs to a label above it.
    .filter(
      (line) => !OTHER_DATE.test(line) && /[a-z]{3}/i.test(line.replace(writtenDate(line), '')),
    )
    .map(writtenDate);
  return dates.find((date) => /\d{4}/.test(date)) ?? '';
}

function jobType(text: string, labelled: readonly LabelledValue[], subject: string): string {
  // "Job: 2214-88" is its number.
  const named = labelled.find(
    ({ kind, value }) => kind === 'work' && /[a-z]{3}/i.test(value),
  )?.value;
  // A description gives a better title than a word from somewhere in the mail.
  if (named || details(labelled)) return named ?? '';
  // Whole beginnings of words: there's no lock in a block, and no door outdoors. The painter who
  // comes next week is another's work.
  const found = JOB_TYPES.find((type) =>
    new RegExp(`\\b${type}(?!\\w*(?:er|ian)s?\\b)`, 'i').test(text),
  );
  if (found) return capitalised(found);
  return addressIn(subject) ? '' : plainSubject(subject);
}

function orderNumber(text: string, labelled: readonly LabelledValue[]): string {
  const numbers = labelled
    .filter(({ kind }) => kind === 'order')
    .map(({ value }) => /^[\s#]*([\w/-]*\d[\w/-]*)/.exec(value)?.[1]);
  const named = numbers.find(Boolean);
  return named ?? ORDER_NUMBER.exec(text.replace(new RegExp(PHONE, 'g'), ' '))?.[1] ?? '';
}

function details(labelled: readonly LabelledValue[]): string {
  const whole = labelled.find(({ kind, whole }) => kind === 'details' && whole)?.whole ?? '';
  return firstPart(whole, /\n\s*\n/).trim();
}
