import { hashOf } from '#core/text';
/** How addresses are compared: texts that name one place must come to the same key. */

const SHORT_WORDS: Record<string, string> = {
  mount: 'mt',
  saint: 'st',
  street: 'st',
  road: 'rd',
  drive: 'dr',
  dve: 'dr',
  avenue: 'ave',
  terrace: 'tce',
  parade: 'pde',
  highway: 'hwy',
  court: 'ct',
  place: 'pl',
};
const LONG_WORD = new RegExp(`\\b(?:${Object.keys(SHORT_WORDS).join('|')})\\b`, 'g');

/** Letter case and spacing aside, the text as it is: a stamp belongs to exactly this address. */
export function _geoNorm(text: string | undefined): string {
  return (text ?? '').toLowerCase().trim().replace(/\s+/g, ' ');
}

/** The key under which the address book keeps a place. */
export function _saNorm(text: string | undefined): string {
  return (text ?? '').toLowerCase().trim().replace(/[.,#]/g, ' ').replace(/\s+/g, ' ');
}

/** Also without the difference between 'Unit 3 12 Smith Street' and '3/12 Smith St'. */
export function _saLoose(text: string | undefined): string {
  return _saNorm(text)
    .replace(LONG_WORD, (word) => SHORT_WORDS[word]!)
    .replace(/\bunit +(\d+[a-z]?)\b/g, '$1/')
    .replace(/ *\/ */g, '/')
    .replace(/ +/g, ' ')
    .trim();
}

export function _saKeys(text: string | undefined): string[] {
  return [...new Set([_saNorm(text), _saLoose(text)])].filter((key) => key.trim());
}

/** The id of a place in the address book: every device finds the same one for an address. */
export function savedAddressId(key: string): string {
  return `sa_${Math.abs(hashOf(key))}`;
}
