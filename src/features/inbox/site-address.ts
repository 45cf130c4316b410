/** Finds where the work is, in text that somebody wrote for people. */
import { capitalised, folded } from '#core/text';
import { ADDRESS } from './forwarded-mail';

const SHORT_TYPES = 'st|rd|ave|dr|cres|ct|crt|pl|ln|tce|pde|hwy|cct|blvd|esp|cl|gr';
const LONG_TYPES =
  'street|road|avenue|drive|crescent|court|place|lane|terrace|parade|highway|circuit|boulevard|' +
  'esplanade|close|grove|way';
const STATES = 'qld|nsw|vic|wa|sa|act|nt|tas';

/** Of a word in a name: "Ångström", "O’Reilly". */
const LETTER = String.raw`[\p{L}\p{M}\d'’-]`;
const UNIT = `(?:${capitalsToo('unit|apartment|apt|flat|shop|suite|level|lot|villa')})`;
/** New streets have lots: "Lot 14, 8 Kingfisher Drive", "Lot 212 (No. 8) Sandalwood Way". */
const LOT = `(?:${capitalsToo('lot')})`;
const NUMBER = String.raw`(?<![\w/.-])(?:${UNIT}\s*\d+[a-z]?[\s,/]+)?(?:${LOT}\s+)?\d{1,5}[a-z]?(?:(?:(?<!\d{4})\s)?[/-]\s?\d{1,5}[a-z]?)?(?:\s\([^()\n]{0,5}\d{1,5}\))?`;
const STREET = String.raw`${NUMBER}\s+(?:${LETTER}+\s+){1,3}(?:(?:${SHORT_TYPES})\b\.?|(?:${LONG_TYPES})\b)`;
/** Of a suburb's name: "27 Eldernell Terrace Hamilton Tuesday" says when. */
const IN_SUBURB = String.raw`(?!\p{L}+day\b)\p{Lu}${LETTER}*`;
/** It follows a comma, or its own capitals: "8 Fernberg Rd. The tenant …" names none. */
const SUBURB = String.raw`(?!(?<=\.) \p{Lu}${LETTER}* \p{Ll})(?:(?:,\s*${IN_SUBURB}(?:[ ]${IN_SUBURB}){0,2}|(?:[ ]${IN_SUBURB}){1,2})(?:,?[ ]\d{4}\b)?)?`;

/** Any spelling will do with a state and a postcode behind it. */
const WITH_POSTCODE = new RegExp(
  // No number stands in a street's name: "hang 2 doors at 5 High St, Kew VIC 3101".
  String.raw`${NUMBER}\s+(?:(?<!\s)\d|[\p{L}\p{M}_'’ -]){2,40}?[,\s]+[\p{L}\p{M}\d'’ -]{2,40}?[,\s]+(?:${STATES})[,\s]*\d{4}\b`,
  'iu',
);
/** Without them the street's name must be written as one, or stand where an address would. */
const CAPITALS = new RegExp(
  // Only what is cut short ends in a full stop: "71 Gooch Street. Any day will do".
  String.raw`${NUMBER}\s+(?:\p{Lu}${LETTER}*\s+){1,3}(?:(?:${capitals(SHORT_TYPES)})\b\.?|(?:${capitals(LONG_TYPES)})\b)${SUBURB}`,
  'u',
);
const AFTER_CUE = new RegExp(
  String.raw`(?:\b(?:at|from|address|property|location|be(?=\s+\d+/)):?\s+|^)(${STREET})`,
  'imu',
);

/** "9/220 Days Road": the name of the street, and all that follows it. */
const STREET_AND_SUBURB = new RegExp(
  String.raw`^(?<street>.*?\d[a-z]?\s+(?<name>(?:${LETTER}+\s+){1,3})(?:${SHORT_TYPES}|${LONG_TYPES})\b\.?)(?<suburb>.*)$`,
  'iu',
);

/** "It's not 14/220 Days Road", "the keys are at our office, 220 Queens Parade". */
const ELSEWHERE = new RegExp(
  String.raw`\b(?:(?:not|instead of|rather than)\s+(?:at\s+|for\s+)?|keys?\b[^.\d]{0,40}\boffice\b[^.\d]{0,12})${STREET}`,
  'giu',
);

const LONGEST = 120;
const POSTCODE_LINE = new RegExp(
  String.raw`^[\p{L}\p{M}\d'’ ,-]*\b(?:(?:${STATES})[,\s]*)?\d{4}$`,
  'iu',
);

function capitals(words: string): string {
  return words
    .split('|')
    .flatMap((word) => [capitalised(word), word.toUpperCase()])
    .join('|');
}

function capitalsToo(words: string): string {
  return `${words}|${capitals(words)}`;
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

/**
 * The different ones of these addresses, in their order. One without its suburb takes that of another
 * in the same street: "It's 9/220 Days Road", writes the agency that has given the whole one before.
 */
export function sitesIn(addresses: readonly string[]): string[] {
  const all = addresses.filter(Boolean).map(inParts);
  const whole = all.map((site) => {
    const fuller = all.find(
      ({ name, suburb }) =>
        name === site.name &&
        suburb.length > site.suburb.length &&
        lettersOf(suburb).startsWith(lettersOf(site.suburb)),
    );
    return `${site.street}${(fuller ?? site).suburb}`;
  });
  return [...new Set(whole)];
}

function inParts(address: string): { street: string; name: string; suburb: string } {
  const {
    street = address,
    name = '',
    suburb = '',
  } = STREET_AND_SUBURB.exec(address)?.groups ?? {};
  return { street, name: folded(name), suburb };
}

function lettersOf(text: string): string {
  return folded(text).replace(/[^\p{L}\d]/gu, '');
}

/** The first one in a text, a whole one before one without its postcode. */
export function addressIn(written: string): string {
  const text = written.replace(ELSEWHERE, '');
  const found =
    WITH_POSTCODE.exec(text)?.[0] ?? CAPITALS.exec(text)?.[0] ?? AFTER_CUE.exec(text)?.[1] ?? '';
  return tidy(found.replace(/,?\s*\n\s*/g, ', '));
}

function tidy(address: string): string {
  return address
    .replace(/\t.*|\s*[[(](?:https?:|map).*$/i, '')
    .replace(/\s+/g, ' ')
    .replace(/[\s.,;:]+$/, '')
    .slice(0, LONGEST)
    .trim();
}
