/** Full screens that stack over the tabs, and modal overlays. */

/** Calls that go up: filled in src/app. */
export const screenHooks = {
  /** False refuses to open a screen (the hook says why). */
  allowed: (id: string): boolean => id !== '',
  opened: (id: string): void => void id,
  closed: (id: string): void => void id,
  isCrewPhone: (): boolean => false,
};

/** Ids of the open screens, the top one last. */
export const _screenStack: string[] = [];

/** While true no bottom navigation comes back when the last screen closes. */
export let _navSuppressed = false;

export function suppressNavigation(on: boolean): void {
  _navSuppressed = on;
}

export function openScreen(id: string): void {
  void id;
}

export function closeScreen(id: string): void {
  void id;
}

export function openM(id: string): void {
  void id;
}

export function closeM(id: string): void {
  void id;
}

export function getTopModal(): HTMLElement | null {
  return null;
}

export function _navEl(): HTMLElement | null {
  return null;
}
