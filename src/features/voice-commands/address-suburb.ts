/** The suburb of an address as somebody typed it, to be said aloud. It's never guessed. */

const POSTCODE = /[\s,]*\b\d{4}$/;
const STATE = /[\s,]*\b(?:NSW|VIC|QLD|SA|WA|TAS|NT|ACT)\.?$/i;
const LONGEST = 28;
const MOST_WORDS = 3;

/** What follows the last word for a street, where no comma parts the two. */
const AFTER_STREET =
  /.*\b(?:st|street|rd|road|ave|avenue|av|dr|drive|ct|court|cl|close|cres|crescent|pde|parade|hwy|highway|tce|terrace|pl|place|way|blvd|boulevard|ln|lane|esplanade|cct|circuit|cir|circle)\.?\s+([a-z' -]{2,31})$/i;

/** "Oakdale" of '4 Hill St, OAKDALE QLD 4000'; '' where it can't be told. */
export function _suburbFromAddress(address: string | null | undefined): string {
  const text = (address ?? '')
    .trim()
    .replace(/\s+/g, ' ')
    .replace(POSTCODE, '')
    .replace(STATE, '')
    .replace(/[\s,]+$/, '');
  const pieces = text
    .split(',')
    .map((piece) => piece.trim())
    .filter(Boolean);
  const last = pieces.length > 1 ? tidied(pieces.at(-1)) : '';
  return last || tidied(AFTER_STREET.exec(text)?.[1]);
}

function tidied(text = ''): string {
  const name = text.trim();
  const isName = /^[a-z][a-z' -]*$/i.test(name) && name.length <= LONGEST;
  if (!isName || name.split(' ').length > MOST_WORDS) return '';
  return name.toLowerCase().replace(/(^| )[a-z]/g, (start) => start.toUpperCase());
}
