/** Reads a work order's text without the AI: enough to start a quote or a job with. */
import { _normPhoneDigits, capitalised, firstPart, PHONE_NUMBER } from '#core/text';
import type { WorkOrderPrefill } from '#core/work-order';
import { BIZ } from '#data/business';
import {
  _CLIENT_GENERIC_DOMAINS,
  _clientNameCore,
  _customerByEmail,
} from '#features/customers/customer-matching';
import { _applyClientMatch, _siteContactStr, emptyPrefill } from './client-match';
import { writtenDate } from './due-dates';
import { ADDRESS, type ForwardedMessage, plainSubject, readMessages } from './forwarded-mail';
import { type LabelKind, type LabelledValue, labelledValues } from './order-labels';
import { _myOwnEmails } from './own-emails';
import { _compactWorkOrderPrefill } from './scan-title';
import { addressIn, labelledAddress } from './site-address';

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

/** Not inside a longer number. */
const PHONE = new RegExp(`(?<![\\w+])\\(?${PHONE_NUMBER.source}(?!\\w)`);
/** Some of them read like a phone number. */
const OTHER_NUMBERS = /\b(?:abn|acn|bsb|fax|f:)\b[^\n\d]{0,12}[\d ()+]+/gi;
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
  prefill.senderEmail =
    asker.email && !isOwn(asker.email) ? asker.email : firstForeignAddress(mail);
  const saved = _customerByEmail(prefill.senderEmail);
  prefill.customerId = saved?.id ?? '';
  prefill.from = saved?.name || customerName(asker, prefill.senderEmail, labelled);
  const { name, phone } = siteContact(labelled) ?? writerOnSite(asker, passedOn);
  prefill.siteContact = _siteContactStr(name, phone);
  prefill.phone = phone || phoneIn(text) || phoneIn(asker.signature.join('\n'));
  prefill.address = siteAddress(asker, text, subjects, labelled);
  prefill.dueDate = dueDate(text, labelled);
  // "Vale Plumbing" may want a ceiling patched.
  const work = prefill.from ? text.replaceAll(prefill.from, '') : text;
  prefill.jobType = jobType(work, labelled, asker.subject || head.subject);
  prefill.orderNo = orderNumber(`${subjects}\n${text}`, labelled);
  prefill.notes = [prefill.orderNo && `Work Order #${prefill.orderNo}`, details(labelled)]
    .filter(Boolean)
    .join('\n');
  return _compactWorkOrderPrefill(_applyClientMatch(prefill, mail));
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
  const domain = domainOf(email.toLowerCase());
  return (
    own.includes(email.toLowerCase()) ||
    (isBusinessDomain(domain) && own.map(domainOf).includes(domain))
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

function firstForeignAddress(mail: string): string {
  const addresses = mail.match(new RegExp(ADDRESS, 'gi')) ?? [];
  return addresses.find((address) => !isOwn(address)) ?? '';
}

function domainOf(email: string): string {
  return email.slice(email.indexOf('@') + 1);
}

function isBusinessDomain(domain: string): boolean {
  return domain !== '' && !_CLIENT_GENERIC_DOMAINS.has(firstPart(domain, '.'));
}

function customerName(
  { name, text, signature }: ForwardedMessage,
  email: string,
  labelled: readonly LabelledValue[],
): string {
  const payer = valueOf(labelled, 'customer');
  if (payer) return payer.slice(0, LONGEST_NAME);
  const label = firstPart(domainOf(email.toLowerCase()), '.');
  const isBusiness = email !== '' && isBusinessDomain(label);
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
  if (person) return person.trim();
  if (!isBusiness) return '';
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

interface Contact {
  name: string;
  phone: string;
}

function siteContact(labelled: readonly LabelledValue[]): Contact | null {
  const place = labelled.findIndex(
    ({ kind, value }) => kind === 'contact' && value && !/^(?:contact|name|details)$/i.test(value),
  );
  const found = labelled[place];
  if (!found) return null;
  const { value, whole } = found;
  const own = phoneIn(value);
  const rest = own ? value.replace(own, ' ') : value;
  // With two people and two numbers nobody can tell which is whose.
  if (phoneIn(rest) && own) return { name: value, phone: own };
  const name = rest
    .replace(/\s+/g, ' ')
    .replace(/^name\s*:|[\s,;:|(–—-]+$/gi, '')
    .replace(/^[\s,;:|–—-]+/, '')
    .replace(/[\s,]+(?:ph|phone|mob|mobile|tel|[mpt])[.:]?$/i, '');
  const next = labelled.slice(place + 1, place + 4).find(isNumberOnly);
  return { name, phone: own || phoneIn(whole) || phoneIn(next?.value ?? '') };
}

/** "Tenant contact: M: 0491 570 156" below the tenant's name. */
function isNumberOnly({ kind, value }: LabelledValue): boolean {
  return kind === 'phone' || (kind === 'contact' && /^(?:[a-z]{1,6}[.:]?\s*)?[\d+(]/i.test(value));
}

/** Whoever lives there has written to the agency, and that has passed it on. */
function writerOnSite(asker: ForwardedMessage, passedOn: readonly ForwardedMessage[]): Contact {
  const writer = passedOn.find(
    ({ name, email }) => name && email && !isBusinessDomain(domainOf(email)),
  );
  if (!writer || !isBusinessDomain(domainOf(asker.email))) return { name: '', phone: '' };
  return { name: writer.name, phone: phoneIn([writer.text, ...writer.signature].join('\n')) };
}

/** The first number to ring that isn't the user's own. */
function phoneIn(text: string): string {
  const own = _normPhoneDigits(BIZ.phone);
  const found = text.replace(OTHER_NUMBERS, ' ').match(new RegExp(PHONE, 'g')) ?? [];
  const phone = found.find((number) => _normPhoneDigits(number) !== own) ?? '';
  return phone.includes(')') ? phone : phone.replace('(', '');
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
  const home = isBusinessDomain(domainOf(email)) ? '' : signature.join('\n');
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
