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

/** Those in the places of a selector that still hold text. */
export function typedFields(places: string): (HTMLInputElement | HTMLTextAreaElement)[] {
  return [...typedIn].filter((field) => field.value !== '' && field.closest(places) !== null);
}
