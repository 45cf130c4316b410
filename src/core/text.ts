import { toCents, toNumber } from './numbers';

const AMOUNT = new Intl.NumberFormat('en-AU', {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
});
const PRICE = new Intl.NumberFormat('en-AU', {
  minimumFractionDigits: 2,
  maximumFractionDigits: 4,
});

/** The figure of an amount, '1,234.50': tables write it so. Elsewhere `dollars` of `./money` does it. */
export function fmtMoney(amount: unknown): string {
  return AMOUNT.format(toCents(toNumber(amount)));
}

/** The same of the price of one: up to four decimals, where the amount for many follows from them. */
export function fmtPrice(price: unknown): string {
  return PRICE.format(toNumber(price));
}

/** What was typed without its minus signs; a half-typed number such as '12.' stays as it is. */
export function posNum(value: string | null | undefined): string {
  return (value ?? '').replaceAll('-', '');
}

/** '1 job', '2 jobs': for words that take an s. */
export function counted(count: number, word: string): string {
  return `${count} ${word}${count === 1 ? '' : 's'}`;
}

type Part = string | false | null | undefined;

/** 'Fri 3 Oct · 2:30pm': the parts that say something, on one line. */
export function dotted(...parts: readonly Part[]): string {
  return parts.filter(Boolean).join(' · ');
}

/** The same with dashes: 'QT-001 — Mary Smith'. */
export function dashed(...parts: readonly Part[]): string {
  return parts.filter(Boolean).join(' — ');
}

/** The same with blanks, for words and for sentences. */
export function spaced(...parts: readonly Part[]): string {
  return parts.filter(Boolean).join(' ');
}

/** The same with commas: 'Mary Smith, 5 High St'. */
export function listed(...parts: readonly Part[]): string {
  return parts.filter(Boolean).join(', ');
}

/** The same, each on a line of its own. */
export function lined(...parts: readonly Part[]): string {
  return parts.filter(Boolean).join('\n');
}

/** The same with an empty line between them. */
export function paragraphs(...parts: readonly Part[]): string {
  return parts.filter(Boolean).join('\n\n');
}

/** The part of an address before its first comma: where to go, without suburb and postcode. */
export function streetOf(address: string | undefined): string {
  return firstPart(String(address ?? ''), ',').trim();
}

/** What stands before the first mark; the whole text where there is none. */
export function firstPart(text: string, mark: string | RegExp): string {
  // Even an empty text has one part.
  return text.split(mark, 1)[0]!;
}

export function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** A text as it's compared with what somebody else has typed: without case and outer blanks. */
export function folded(text: unknown): string {
  return String(text ?? '')
    .trim()
    .toLowerCase();
}

export function _digitsOnly(text: unknown): string {
  return String(text ?? '').replace(/\D/g, '');
}

/** The digits of a phone number, an Australian country code folded into the leading 0. */
export function _normPhoneDigits(phone: unknown): string {
  return _digitsOnly(phone).replace(/^61(?=\d{9}$)/, '0');
}

/** A number that the same text always gives, and another one hardly ever. */
export function hashOf(text: string): number {
  let hash = 0;
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) | 0;
  return hash;
}

/** Sorts days, times and names in plain character order; what is missing comes first. */
export function byText(one = '', other = ''): number {
  return one < other ? -1 : Number(one > other);
}

/** An Australian phone number inside free text, however it is spaced. */
export const PHONE_NUMBER = /(?:0|\+?61[\s().-]*)[23478](?:[\s().-]*\d){8}/;

/** The first Australian phone number in a contact text, ready to dial. */
export function auContactNumber(text: string | undefined): string {
  const number = PHONE_NUMBER.exec(text ?? '')?.[0].replace(/[^\d+]/g, '') ?? '';
  return number.startsWith('61') ? `+${number}` : number;
}

/** The person in a contact text such as 'Jo Nguyen 0412 345 678 (tenant)'; '' when it isn't plain. */
export function contactPersonName(text: string | undefined): string {
  const name = (text ?? '')
    .replace(PHONE_NUMBER, ' ')
    .replace(/\([^)]*\)/g, ' ')
    .replace(/[^\p{L}\p{M} .'’-]/gu, ' ')
    .replace(/ +/g, ' ')
    .replace(/^[ .-]+|[ .-]+$/g, '');
  return name.length <= 30 && name.split(' ').length <= 3 ? name : '';
}

/** The object that a stored JSON text holds; null for a list, anything else and unreadable text. */
export function parseObject(text: string | null): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text ?? '');
    return isObject(value) ? value : null;
  } catch {
    return null;
  }
}

/** The entries of a stored JSON list; none for anything else and unreadable text. */
export function parseList<Entry = unknown>(text: string | null): Entry[] {
  try {
    const value: unknown = JSON.parse(text ?? '');
    return Array.isArray(value) ? value : [];
  } catch {
    return [];
  }
}

export function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
