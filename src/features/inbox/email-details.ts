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
import { parseScanDate, writtenDate } from './due-dates';
import { firstSaid, type ForwardedMessage, plainSubject } from './forwarded-mail';
import { isOwn, type LabelledMessage, NAMED, readThread } from './mail-thread';
import { type LabelKind, type LabelledValue, labelledValues } from './order-labels';
import { _compactWorkOrderPrefill, withItem, withoutDone } from './scan-title';
import { addressIn, labelledAddress, sitesIn } from './site-address';
import {
  addressesIn,
  bearsName,
  isSamePerson,
  PHONE,
  phoneIn,
  sentencesOf,
  siteContact,
  withoutContact,
} from './site-contact';

/** What stands outside a mail's text. */
interface MailHead {
  /** The address and the name of whoever sent it to the inbox; '' when that was the user. */
  sender: string;
  senderName: string;
  subject: string;
  /** When it came. */
  day: string;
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
const OTHER_DATE =
  /\b(?:(?<!due )date|issued|raised|created|reported|logged|since|from|until|loss|sent)\b/i;
const DAY_FOLLOWS = /(?:day|\b(?:by|before|on|to|now)),?\s+(?:the\s+)?$/i;
const TAX_NUMBER = /[\s,]*\b(?:abn|acn)\b.*$/i;
/** "Customer name" is the resident's on an agency's order, and so is what stands below "Name". */
const CALLED = /^(?:your |full )?name[ \t]*[:\t][ \t]*(\S.{1,58})$/im;
const PERSON = /^\p{Lu}[\p{L}'’-]+(?: \p{Lu}[\p{L}'’-]+){1,2}$/u;
const WORD_OF_TITLE = /^(?:[\p{Lu}&]|(?:of|and|for|the)$)/u;
const JOB_TITLE = /\b(?:manager|officer|assistant|coordinator|administrator|director|team|desk)\b/i;
/** "Estimator, Fig Tree Homes" */
const POSITION =
  /^[^,]{0,40}\b(?:manager|officer|assistant|coordinator|administrator|director|estimator|supervisor)\b[^,]{0,20},\s*/i;
const ANSWER = /^(?:fwd?\s*:\s*)*re\s*:/i;
/** What somebody gives thanks for may be wanted still: "but it drips again", "on Friday, use the side door". */
const MAYBE_SAME_WORK = /\b(?:it|again|same|go ahead|on \w+day)\b/i;
const MOST_FIRST_WORDS = 500;
const LONGEST_DUE = 40;
const LONGEST_NAME = 60;

/** What a mail says of the work, and of what came before it. */
interface MailReading extends WorkOrderPrefill {
  /** What it says first: no rule reads "no need to attend". */
  firstWords: string;
  isAnswer: boolean;
  /** All places that the work is said to be at: the newest message may have put an older one right. */
  sites: readonly string[];
}

export function extractEmailDetails(mail: string, head: Partial<MailHead> = {}): MailReading {
  const { sender = '', senderName = '', subject = '', day = '' } = head;
  const thread = readThread(mail, { name: senderName, email: sender });
  const { inOrder, theirs, passedOn, newest } = thread;
  const subjects = [...thread.subjects, subject].filter(Boolean);
  const text = inOrder.map((message) => message.text).join('\n\n');
  const labels = inOrder.flatMap((message) => message.labels);
  const signatures = theirs.flatMap(({ signature }) => signature).join('\n');

  const prefill = emptyPrefill();
  const address = isOwn(newest.email) ? '' : newest.email;
  prefill.writer = newest.name ? spaced(newest.name, newest.email && `<${newest.email}>`) : address;
  const contact = siteContact(inOrder, passedOn);
  // The business's website writes for whoever has filled in its form, and the host's help address may
  // stand beside that.
  const isEnquiry = isOwn(newest.email) && nameOnForm(theirs, NAMED) !== '';
  const fields = labels
    .filter(({ kind }) => isEnquiry && kind === 'email')
    .map(({ value }) => firstPart(value, /\s(?!.*>)/));
  const said = fields.length ? fields.join('\n') : isEnquiry ? text : mail;
  const writer = isEnquiry ? { ...newest, name: '' } : newest;
  prefill.senderEmail = address || writtenAddress(withoutContact(said, contact, labels), writer);
  const saved = _customerByEmail(prefill.senderEmail);
  prefill.customerId = saved?.id ?? '';
  const named = saved?.name || customerName(theirs, prefill.senderEmail, labels, contact.name);
  prefill.from = named || nameOfDomain(prefill.senderEmail);
  prefill.siteContact = _siteContactStr(contact.name, contact.phone);
  prefill.phone = contact.phone || phoneIn(text) || phoneIn(signatures);
  // Below their name private people have the address of the work, and agencies that of the office.
  const home = businessDomainOf(newest.email) ? '' : signatures;
  const sites = sitesIn([...inOrder.map(siteAddress), ...[...subjects, home].map(addressIn)]);
  prefill.address = sites[0] ?? '';
  prefill.dueDate = firstSaid(inOrder, (message) => dueDate(message, day));
  // "Vale Plumbing" may want a ceiling patched, and greet "Reed Maintenance".
  const work = [prefill.from, BIZ.name]
    .filter(Boolean)
    .reduce((rest: string, name) => rest.replaceAll(name!, ''), text);
  prefill.jobType = jobType(work, labels, newest.subject || subject);
  prefill.orderNo = orderNumber([...subjects, text].join('\n'), labels);
  prefill.notes = orderNotes(prefill.orderNo, details(labels));
  // A customer who is named stands in their signature, not among the people whom they write of.
  // Neither does a business that writes from its own address.
  const isKnown = named || (businessDomainOf(newest.email) && readAddress(newest.email));
  const own = [isKnown ? '' : text, signatures].join('\n');
  _applyClientMatch(prefill, withoutContact(own, contact, labels));
  return {
    ..._compactWorkOrderPrefill(prefill),
    firstWords: newest.text.replace(/\n+/g, '\n').slice(0, MOST_FIRST_WORDS),
    isAnswer: thread.isAnswer || ANSWER.test(newest.subject || subject),
    sites,
  };
}

/** The mailbox of a role, not the name of anybody. */
function _isGenericMailbox(name: string): boolean {
  return GENERIC_MAILBOXES.has(name.toLowerCase().replace(/[^a-z]/g, ''));
}

/** The customer's address where their mail doesn't come with it. */
function writtenAddress(text: string, { name, signature }: ForwardedMessage): string {
  const addresses = addressesIn(text).filter((address) => readAddress(address) && !isOwn(address));
  if (!name) return addresses[0] ?? '';
  const signed = signature.join('\n');
  return addresses.find((address) => signed.includes(address) || bearsName(address, name)) ?? '';
}

function customerName(
  theirs: readonly ForwardedMessage[],
  email: string,
  labels: readonly LabelledValue[],
  onSite: string,
): string {
  const payer = valueOf(labels, 'customer');
  if (payer) return payer.slice(0, LONGEST_NAME);
  const label = firstPart(businessDomainOf(email), '.');
  const isBusiness = label !== '';
  const name = firstSaid(theirs, (message) => message.name);
  const ending = theirs.flatMap(({ text }) => text.split('\n').slice(-4));
  const signature = theirs.flatMap((message) => message.signature);
  const said = [...ending, ...signature, name].flatMap((line) => line.split(/\s[|–-]\s/));
  // The agency pays, not whoever writes for it.
  const company =
    isBusiness &&
    said
      .map((part) => part.replace(TAX_NUMBER, '').replace(POSITION, '').trim())
      .find((part) => readsLike(part, label));
  if (company) return company;
  const listed = nameOnForm(theirs, NAMED);
  if (listed && isOwn(theirs[0]!.email)) return listed;
  const isMailbox =
    _isGenericMailbox(name) ||
    (isBusiness &&
      (JOB_TITLE.test(name) || email.toLowerCase().startsWith(`${name.toLowerCase()}@`)));
  if (name && !isMailbox) return name.slice(0, LONGEST_NAME);
  // Below it an agency has its own name, and people whatever they like.
  const [first = '', second = ''] = signature.map((line) => firstPart(line, /\s\|\s/).trim());
  const signed = [isBusiness ? second : '', first].find((line) => isName(line) && isTitle(line));
  if (signed) return signed;
  // Forms ask for it, and many sign without a farewell. Portals end with whatever they like.
  const isSigned = !_isGenericMailbox(firstPart(email, '@'));
  const person =
    nameOnForm(theirs, CALLED) ||
    ending.find(
      (line) => isSigned && PERSON.test(line) && line !== listed && !labelledValues(line).length,
    );
  // Only private people open the door themselves.
  const isTenant = (isBusiness || !email) && isSamePerson(person ?? '', onSite);
  return isTenant ? '' : (person?.trim() ?? '');
}

function nameOnForm(messages: readonly ForwardedMessage[], label: RegExp): string {
  return firstSaid(messages, ({ text }) => label.exec(text)?.[1] ?? '');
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
    !/^[\d+(]|\d{3}|@|\w\.\w|[:!?]|\.$/.test(line) &&
    !JOB_TITLE.test(line)
  );
}

/** "Wattle & Co Real Estate", and no "Call me any time". */
function isTitle(line: string): boolean {
  return line.split(/\s+/).every((word) => WORD_OF_TITLE.test(word));
}

function valueOf(labelled: readonly LabelledValue[], kind: LabelKind): string {
  return labelled.find((entry) => entry.kind === kind && entry.value)?.value ?? '';
}

function siteAddress({ text, labels }: LabelledMessage): string {
  const named = labels.filter(({ kind }) => kind === 'address');
  return firstSaid(named, ({ whole }) => labelledAddress(whole)) || addressIn(text);
}

function dueDate({ text, labels }: LabelledMessage, day: string): string {
  const due = valueOf(labels, 'due');
  if (due) return writtenDate(due) || due.slice(0, LONGEST_DUE);
  return firstSaid(text.split('\n'), (line) => {
    const date = writtenDate(line);
    const [before = '', after = ''] = line.split(date, 2);
    // A date alone on its line belongs to a label above it.
    const isSaid = /\d{4}/.test(date) && /[a-z]{3}/i.test(`${before} ${after}`);
    // Without a year it may be a street: "12 March Street".
    const isDay = isSaid || (date !== '' && DAY_FOLLOWS.test(before));
    // What was before the mail is no time to do it by.
    return isDay && !OTHER_DATE.test(line) && parseScanDate(date) >= day ? date : '';
  });
}

function jobType(text: string, labelled: readonly LabelledValue[], subject: string): string {
  // "Job: 2214-88" is its number.
  const named = labelled.find(
    ({ kind, value }) => kind === 'work' && /[a-z]{3}/i.test(value),
  )?.value;
  // A description gives a better title than a word from somewhere in the mail.
  if (named || details(labelled)) return named ?? '';
  const sentences = sentencesOf(text);
  const title = workIn(sentences.map(withoutDone));
  const isClear = title.includes(' ') || !MAYBE_SAME_WORK.test(text);
  const work = isClear ? title : workIn(sentences);
  return work || (addressIn(subject) ? '' : plainSubject(subject)) || workIn(sentences);
}

function workIn(sentences: readonly string[]): string {
  const text = sentences.join('\n');
  // Whole beginnings of words: there's no lock in a block, and no door outdoors. The painter who
  // comes next week is another's work.
  const found = JOB_TYPES.find((type) =>
    new RegExp(`\\b${type}(?!\\w*(?:er|ian)s?\\b)`, 'i').test(text),
  );
  return found ? withItem(capitalised(found), sentences) : '';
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
