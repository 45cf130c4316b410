/** Whoever lives where the work is, or opens the door: whom to ring, and never who pays. */
import { _digitsOnly, _normPhoneDigits, firstPart, PHONE_NUMBER } from '#core/text';
import { BIZ } from '#data/business';
import { _clientNameCore, businessDomainOf } from '#features/customers/customer-matching';
import { holdsWords } from '#features/customers/prefill-matching';
import { ADDRESS, firstSaid, type ForwardedMessage, LINE_BREAK } from './forwarded-mail';
import { isOwn, type LabelledMessage } from './mail-thread';
import type { LabelKind, LabelledValue } from './order-labels';

interface SiteContact {
  name: string;
  phone: string;
}

const NAME = String.raw`\p{Lu}[\p{L}'’-]+`;
/** Not inside a longer number. */
export const PHONE = new RegExp(`(?<![\\w+])\\(?${PHONE_NUMBER.source}(?!\\w)`);
/** What is said of whoever opens the door, without a label: "The tenant is Priya", "ring Priya Nolan". */
const ABOUT_SITE =
  /\b(?:tenants?|residents?|occup(?:ants?|iers?)|(?:arrange|arranging|for|gain|organise) access)\b/i;
/** "Contact Number: …" is a label. */
const RING_THEM = /\b(?:[Rr]ing|[Cc]all|[Pp]hone|[Tt]ext|[Cc]ontact)\s+(?!\p{L}+\s*:)\p{Lu}\p{Ll}/u;
/** "The tenant there is Elif Demir", "the new tenant, Elif, 0491 570 158". */
const NAMED_ON_SITE = new RegExp(
  String.raw`\b(?:[Tt]enant|[Rr]esident|[Oo]ccupant)s?(?:,|\b[^,.!?\d]{0,40}?\b(?:is|are|named|called)(?:\snow)?)\s+(${NAME}(?:(?:\s${NAME})+|(?=\W{1,3}(?:on\s)?${PHONE_NUMBER.source})))`,
  'u',
);
const THEIR_NUMBER =
  /\b(?:(?:her|his|their|new) (?:new |correct )?(?:number|phone|mobile)|(?:ring|call|text|phone) (?:her|him|them))\b/i;
/** Some of them read like a phone number. */
const OTHER_NUMBERS = /\b(?:abn|acn|bsb|fax|f:)\b[^\n\d]{0,12}[\d ()+]+/gi;

/** `messages` begin with the customer's newest, `passedOn` is what others had written to them. */
export function siteContact(
  messages: readonly LabelledMessage[],
  passedOn: readonly ForwardedMessage[],
): SiteContact {
  const { email } = messages[0]!;
  // The form on the user's own website writes for others.
  const isBusiness = businessDomainOf(email) !== '' && !isOwn(email);
  const labelled = messages.map(
    ({ labels }) => labelledContact(labels, 'contact') ?? labelledContact(labels, 'resident'),
  );
  const place = labelled.findIndex(Boolean);
  const found = labelled[place] ?? (isBusiness ? writerOnSite(passedOn) : null);
  const name = found?.name || firstSaid(labelled, (contact) => contact?.name ?? '');
  // The number may have changed since, and nobody writes a label above it then.
  const newer = place < 0 ? messages : messages.slice(0, place);
  const said = firstSaid(newer, ({ text }) => phoneOnSite(text, name));
  // At the right address somebody else lives, and the number is theirs.
  const next = said && firstSaid(newer, ({ text }) => personOnSite(text));
  if (next && !isSamePerson(next, name)) return { name: next, phone: said };
  // What an agency's text gives is for the work: its own number stands below its name. What is older
  // than the name is somebody else's.
  const about = isBusiness ? messages.slice(0, place < 0 ? undefined : place + 1) : [];
  return { name, phone: said || found?.phone || firstSaid(about, ({ text }) => phoneIn(text)) };
}

function personOnSite(text: string): string {
  return firstSaid(sentencesOf(text), (sentence) => NAMED_ON_SITE.exec(sentence)?.[1] ?? '');
}

/** "Ms Chloe Baxter" is Chloe Baxter. */
export function isSamePerson(one: string, other: string): boolean {
  const [name, longer] = [one, other].map(_clientNameCore).toSorted((a, b) => a.length - b.length);
  return name !== '' && holdsWords(longer!, name!);
}

/** The number of whoever opens the door, where a text speaks of them. */
function phoneOnSite(text: string, name: string): string {
  const names = _clientNameCore(name).split(' ');
  const isOfThem = (sentence: string) =>
    ABOUT_SITE.test(sentence) ||
    THEIR_NUMBER.test(sentence) ||
    (!name && RING_THEM.test(sentence)) ||
    _clientNameCore(sentence)
      .split(' ')
      .some((word) => word.length > 2 && names.includes(word));
  return firstSaid(sentencesOf(text).filter(isOfThem), phoneIn);
}

function labelledContact(labelled: readonly LabelledValue[], label: LabelKind): SiteContact | null {
  const place = labelled.findIndex(
    ({ kind, value }) => kind === label && value && !/^(?:contact|name|details)$/i.test(value),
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

/** Whoever lives there wrote first: the agency has passed it on, and its owner may have answered. */
function writerOnSite(passedOn: readonly ForwardedMessage[]): SiteContact | null {
  const writer = passedOn.findLast(({ name, email }) => name && email && !businessDomainOf(email));
  if (!writer) return null;
  return { name: writer.name, phone: phoneIn([writer.text, ...writer.signature].join('\n')) };
}

/** The first number to ring that isn't the user's own. */
export function phoneIn(text: string): string {
  const own = _normPhoneDigits(BIZ.phone);
  const found = text.replace(OTHER_NUMBERS, ' ').match(new RegExp(PHONE, 'g')) ?? [];
  const phone = found.find((number) => _normPhoneDigits(number) !== own) ?? '';
  return phone.includes(')') ? phone : phone.replace('(', '');
}

/**
 * A text without whoever is on site: they may well be saved as a customer themselves. The addresses
 * below their label are theirs, and so are those that bear their name.
 */
export function withoutContact(
  text: string,
  { name, phone }: SiteContact,
  labelled: readonly LabelledValue[] = [],
): string {
  const addresses = [
    ...labelled.filter(isTheirs).flatMap(({ whole }) => addressesIn(firstPart(whole, /\n\s*\n/))),
    ...addressesIn(text).filter((address) => isOfContact(address, name)),
  ];
  const people = name.replace(/\b(?:mr|mrs|ms|miss|dr)\b/gi, '').split(/[&,;/()\d]|\band\b/i);
  const marks = [...addresses, ...people]
    .map((mark) => mark.match(/[\p{L}\d]+/gu)?.join('[^\\p{L}\\d]+'))
    // However the number is written, with the country code or without.
    .concat(
      _digitsOnly(phone)
        .slice(-8)
        .replace(/(?!^)\d/g, '[ ().-]*$&'),
    )
    .filter(Boolean);
  const others = sentencesOf(text)
    .filter((sentence) => !ABOUT_SITE.test(sentence) && !RING_THEM.test(sentence))
    .join('\n');
  return marks.length ? others.replace(new RegExp(marks.join('|'), 'giu'), ' ') : others;
}

/** Also those that a mail program has broken over two lines. */
export function sentencesOf(text: string): string[] {
  return text.replace(new RegExp(LINE_BREAK, 'g'), ' ').split(/(?<=[.!?])\s+|\n/);
}

/** Also the address below the tenant's name and number. */
function isTheirs(
  { kind }: LabelledValue,
  place: number,
  labelled: readonly LabelledValue[],
): boolean {
  if (kind !== 'email') return kind === 'contact';
  const above = labelled.slice(0, place).findLast((entry) => entry.kind !== 'phone');
  return above?.kind === 'contact' || above?.kind === 'resident';
}

export function addressesIn(text: string): string[] {
  return text.match(new RegExp(ADDRESS, 'gi')) ?? [];
}

/** At a business it would be the agent who has the tenant's first name. */
export function isOfContact(address: string, name: string): boolean {
  return !businessDomainOf(address) && bearsName(address, name);
}

/** ruby.tran88@… for Ruby Tran. */
export function bearsName(address: string, name: string): boolean {
  const mailbox = firstPart(address.toLowerCase(), '@');
  return _clientNameCore(name)
    .split(' ')
    .some((word) => word.length > 2 && mailbox.includes(word));
}
