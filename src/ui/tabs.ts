import { guarded } from '#core/guard';

export type TabId = 'week' | 'jobs' | 'docs' | 'clients' | 'inbox' | 'income' | 'exp';

/** Calls that go up: filled in src/app. */
export const tabHooks = {
  /** False refuses the tab (the hook says why). */
  allowed: (id: TabId): boolean => id !== undefined,
  draw: (id: TabId): void => void id,
};

/** Switches to a tab; every tab opens at its top. */
export function show(id: TabId): void {
  if (!tabHooks.allowed(id)) return;
  // Scrolled while the old tab still stands: on the new one that would lay it out once more.
  window.scrollTo(0, 0);
  for (const shown of document.querySelectorAll('.nb.active')) {
    shown.classList.remove('active');
    shown.removeAttribute('aria-current');
  }
  const button = document.querySelector(`.nb[data-s="${id}"]`);
  button?.classList.add('active');
  button?.setAttribute('aria-current', 'page');
  button?.scrollIntoView({ block: 'nearest', inline: 'nearest' });

  for (const page of document.querySelectorAll('.sc.active')) page.classList.remove('active');
  document.getElementById(`s-${id}`)?.classList.add('active');
  guarded(`draw ${id}`, () => tabHooks.draw(id));
}
