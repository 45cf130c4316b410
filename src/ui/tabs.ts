export type TabId = 'week' | 'jobs' | 'docs' | 'clients' | 'inbox' | 'income' | 'exp';

/** Calls that go up: filled in src/app. */
export const tabHooks = {
  /** False refuses the tab (the hook says why). */
  allowed: (id: TabId): boolean => id !== undefined,
  draw: (id: TabId): void => void id,
};

/** Switches to a tab; every tab opens at its top. */
export function show(id: TabId): void {
  void id;
}
