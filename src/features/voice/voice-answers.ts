/** The words of short spoken answers. A refusal outweighs everything else that was said. */

const YES = words('yes yeah yep yup sure send ok okay please definitely absolutely go');
const NO = words('no nah nope not dont later draft just hold');
const SAVE = words(
  'yes yeah yep yup sure ok okay save saved confirm confirmed correct right go done good mark yeap',
);
const DONT_SAVE = words('no nah nope not dont cancel discard stop wait wrong scrap');
const KEEP = words('save saved draft keep leave');
const DISCARD = words('no nope nah cancel discard stop scrap wrong');

/** True, false, or null when it's neither. */
export function _voiceParseYesNo(heard: string | null | undefined): boolean | null {
  return answer(heard, YES, NO);
}

export function _voiceParseSaveConfirm(heard: string | null | undefined): boolean | null {
  return answer(heard, SAVE, DONT_SAVE);
}

export function _voiceHybridWord(heard: string | null | undefined): 'save' | 'discard' | null {
  const keeps = answer(heard, KEEP, DISCARD);
  if (keeps === null) return null;
  return keeps ? 'save' : 'discard';
}

export function _voiceWordsOf(text: string | null | undefined): string[] {
  return (text ?? '').toLowerCase().match(/[a-z0-9]+/g) ?? [];
}

function answer(
  heard: string | null | undefined,
  agreeing: ReadonlySet<string>,
  refusing: ReadonlySet<string>,
): boolean | null {
  // "Don't send it" must not count as "send".
  const said = _voiceWordsOf(heard?.replace(/['’]/g, ''));
  if (said.some((word) => refusing.has(word))) return false;
  return said.some((word) => agreeing.has(word)) ? true : null;
}

function words(list: string): ReadonlySet<string> {
  return new Set(list.split(' '));
}
