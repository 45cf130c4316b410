/** The fields that somebody has typed in since their form opened. What saves a form closes it. */
const typedIn = new Set<HTMLInputElement | HTMLTextAreaElement>();

export function followTyping(): void {
  document.addEventListener('input', ({ target }) => {
    const isField = target instanceof HTMLInputElement && target.type !== 'checkbox';
    if (isField || target instanceof HTMLTextAreaElement) typedIn.add(target);
  });
  const forget = ({ target }: Event) => {
    for (const field of typedIn) if ((target as Element).contains(field)) typedIn.delete(field);
  };
  document.addEventListener('surface-closed', forget, { capture: true });
}

/**
 * What somebody has typed in the places of a selector and hasn't saved yet: fields that still hold text, and
 * what an open form shows of emptied ones (`data-typed`).
 */
export function typedTexts(places: string): readonly (Element & { readonly type?: string })[] {
  const fields = [...typedIn].filter(({ value }) => value !== '');
  const shown = document.querySelectorAll<HTMLElement>('.open [data-typed]');
  return [...fields, ...shown].filter((typed) => typed.closest(places) !== null);
}
