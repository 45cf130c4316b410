/** Finds where the work is, in text that somebody wrote for people. */
import { ADDRESS } from './forwarded-mail';

const STREET_TYPES =
  'st|street|rd|road|ave|avenue|dr|drive|cres|crescent|ct|court|pl|place|ln|lane|tce|terrace|' +
  'pde|parade|hwy|highway|cct|circuit|blvd|boulevard|esp|esplanade|cl|close|gr|grove|way';
const STATES = 'qld|nsw|vic|wa|sa|act|nt|tas';

const NUMBER = String.raw`(?<![\w/.-])(?:(?:unit|apartment|apt|shop|suite|lot|villa)\s*\d+[a-z]?[\s,/]+)?\d{1,5}[a-z]?(?:\s?[/-]\s?\d{1,5}[a-z]?)?`;
const STREET = String.raw`${NUMBER}\s+(?:[\w'’-]+\s+){1,3}(?:${STREET_TYPES})\b\.?`;
/** The suburb follows a comma, or its own capitals. */
const SUBURB = String.raw`(?:,\s*[A-Z][\w'’-]*(?:[ ][A-Z][\w'’-]*){0,2}|(?:[ ][A-Z][\w'’-]*){1,2})?`;

/** Any spelling will do with a state and a postcode behind it. */
const WITH_POSTCODE = new RegExp(
  String.raw`${NUMBER}\s+[\w'’ -]{2,40}?[,\s]+[\w'’ -]{2,40}?[,\s]+(?:${STATES})[,\s]*\d{4}\b`,
  'i',
);
/** Without them the street's name must be written as one, or stand where an address would. */
const CAPITALS = new RegExp(
  String.raw`${NUMBER}\s+(?:[A-Z][\w'’-]*\s+){1,3}(?:${typesIn(capitalised)})\b\.?${SUBURB}`,
);
const AFTER_CUE = new RegExp(
  String.raw`(?:\b(?:at|address|property|location):?\s+|^)(${STREET})`,
  'im',
);

const LONGEST = 120;
const POSTCODE_LINE = new RegExp(String.raw`^[\w'’ ,-]*\b(?:(?:${STATES})[,\s]*)?\d{4}$`, 'i');

function typesIn(spelling: (type: string) => string): string {
  return STREET_TYPES.split('|').map(spelling).join('|');
}

function capitalised(type: string): string {
  return type[0].toUpperCase() + type.slice(1);
}

/** An address that a label names: its line, and the next one where that has the suburb. */
export function labelledAddress(whole: string): string {
  const [first = '', second = ''] = whole.split('\n').filter((line) => line.trim());
  const address = POSTCODE_LINE.test(second.trim())
    ? `${first.trim().replace(/,$/, '')}, ${second.trim()}`
    : first.trim();
  // Reply addresses of mail systems and links hold digits, too.
  const isElsewhere = ADDRESS.test(address) || /[@<>]|\w\.(?:com|net|org)\b|reply/i.test(address);
  return /\d/.test(address) && !isElsewhere ? tidy(address) : '';
}

export function addressIn(text: string): string {
  const found =
    WITH_POSTCODE.exec(text)?.[0] ?? CAPITALS.exec(text)?.[0] ?? AFTER_CUE.exec(text)?.[1] ?? '';
  return tidy(found.replace(/,?\s*\n\s*/g, ', '));
}

function tidy(address: string): string {
  return address
    .replace(/\s*[[(](?:https?:|map).*$/i, '')
    .replace(/[\s.,;:]+$/, '')
    .slice(0, LONGEST)
    .trim();
}
