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
  for (const shown of document.querySelectorAll('.sc.active, .nb.active')) {
    shown.classList.remove('active');
    shown.removeAttribute('aria-current');
  }
  document.getElementById(`s-${id}`)?.classList.add('active');
  const button = document.querySelector(`.nb[data-s="${id}"]`);
  button?.classList.add('active');
  button?.setAttribute('aria-current', 'page');
  button?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  window.scrollTo(0, 0);
  guarded(`draw ${id}`, () => tabHooks.draw(id));
}
